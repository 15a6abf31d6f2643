/*
 * Serves scripts that name a place: one routine moves a player to a marker, the other finds a zone
 * by its id. The move looks the marker up first and then copies the start position, heading and
 * zone into the character, so a failed lookup leaves him as he was.
 */
#include "game/events/places.hpp"

#include "game/characters/pose_update.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/player/gait.hpp"
#include "game/scenes/sequences.hpp"
#include "game/stage/stage_setup.hpp"
#include "game/stage/stages.hpp"
#include "game/world/areas.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"
#include "game/world/map_tables.hpp"

namespace game {

/// Or he would go on with it at the new place: through a door that isn't there, at a gun.
static void end_action_at_old_place(const Character& player) {
    end_action_in_play(player);
    player.state = s16(PlayerState::stands);
    player.phase = u8(MovePhase::starts);
    player.intents |= Character::will_idle;
}

void event_place_player_at_marker(s16 marker, s32 player) {
    const u32 i = u32(player);
    // Kept even when the player doesn't exist or the marker isn't found.
    entrance = marker;
    if (!player_records[i] || !start_at_marker(i, marker, marker_turn)) return;

    const Character& character = *player_records[i];
    if (game_mode_bits.has(play_is_updated) && !event_camera_on) end_action_at_old_place(character);
    copy(character.position, player_starts[i]);
    character.angles->y = start_headings[i];
    character.zone = start_zones[i];
    // Only the low 12 bits number the zone: 0x3012 asks for the area of zone 0x012.
    character.area = area_of_zone(character.zone & 0xFFF);
    character.flags.clear(Character::blends_from_pose);
    character.flags |= Character::was_put_elsewhere;
    // These two work on the character, so they come after his new position, zone and area.
    notice_ground(character);
    area_flags_update(player_records[i]);
}

s16 group_record_find(s16 id) {
    for (s32 i = 0; i < zone_count; ++i) {
        const Zone& zone = stage_zones[u32(i)];
        if (zone.flags.has(Zone::script) && zone.id == id) return s16(i);
    }
    return -1;
}

extern const std::span<const RoutineEntry> event_place_routines{
    routines<event_place_player_at_marker, group_record_find>};

} // namespace game
