/*
 * Gives fixed answers to calls about matches: the two spawners report that nothing was created,
 * and the setup, settings and item routines return without touching any state. Only
 * match_item_not_in_play looks at its argument. The table at the end lists all of them as
 * routines, so callers reach them like any others.
 */
#include "game/pending.hpp"

#include "game/boot/boot.hpp"
#include "game/camera/camera.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/skeleton.hpp"
#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/trigonometry.hpp"
#include "game/menus/dialog.hpp"
#include "game/objects/screen_record.hpp"
#include "game/sound/driver/playing.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/system/pad_input.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/overlay.hpp"
#include "game/two_d/text.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/areas.hpp"
#include "game/world/character.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/placements.hpp"

namespace game {

// --- the player ------------------------------------------------------------------------------------------------------

bool pointer_arrow_spawn(Ptr<ObjectSlot>) { return false; }

// --- stages ----------------------------------------------------------------------------------------------------------

bool spawn_flow_object() { return false; }
void versus_match_setup() {}
// Goes by the placement alone and asks nothing about the current match: a trigger of kind 12, 13
// or 14 is out of play, while kind 15, or kind 12 without the trigger bit, is not.
bool match_item_not_in_play(Ptr<PropPlacement> item) {
    return item->behaviour.has(PropPlacement::is_trigger) && item->kind >= 12 && item->kind <= 14;
}
// The item keeps the place and the state it came with.
void match_item_place(Ptr<Prop>) {}
void match_item_update_2(Ptr<ObjectSlot>) {}
void match_item_update_3(Ptr<ObjectSlot>) {}
void match_item_update_4(Ptr<ObjectSlot>) {}
void flow_settings_restore() {}
void flow_reset_counters() {}

extern const std::span<const RoutineEntry> pending_routines{
    routines<match_item_not_in_play, match_item_place, match_item_update_2, match_item_update_3,
             match_item_update_4, pointer_arrow_spawn, spawn_flow_object, versus_match_setup, flow_settings_restore,
             flow_reset_counters>};

} // namespace game
