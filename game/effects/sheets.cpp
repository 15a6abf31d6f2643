/*
 * Draws large flat sheets whose texture slides diagonally over them. One sheet follows the player
 * below the ceiling of his area; the other exists on one map, waits at the bottom until a prop
 * message arrives, then rises, thickens and hurts the player. The ceiling sheet's spawn also
 * starts the rising one where it belongs. Each update advances the texture shift kept in motion,
 * and each draw passes that shift to load_drifting_image before the model is drawn. The flag
 * rising_sheet_active links the rising sheet's update to its draw.
 */
#include "game/effects/sheets.hpp"

#include "game/characters/damage.hpp"
#include "game/game_state.hpp"
#include "game/props/messages.hpp"
#include "game/stage/stages.hpp"
#include "game/upward_calls.hpp"
#include "game/world/areas.hpp"
#include "game/world/character.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr s16 poisoned_map = 17, poisoned_area = 9;
constexpr float lowest = -310;

Ptr<ObjectSlot> spawn(Point place, float size, ObjectRoutine update, ObjectRoutine draw) {
    return effect_spawn({.place = place, .scale = {size, 1, size}, .model = haze_model, .draw_key = 32, .in_use = 2},
                        update, draw);
}
void drift(const SpriteEffect& sheet, double by) {
    // Here motion is no speed but the shift of the image along s and t. Equal steps on both make
    // it slide diagonally.
    sheet.motion->x += by;
    sheet.motion->y += by;
}
// A negative area would index far outside the table once cast to u32, so it counts as area 0.
const Area& area_of(const Character& character) { return stage_areas[u32(std::max<s16>(character.area, 0))]; }

} // namespace

void load_drifting_image(u32 colour, float shift_s, float shift_t) {
    using namespace gfx;
    constexpr TileAxis edge{mirrored, 6};
    // A mix is (a - b) * c + d. The colour is thus the primitive colour alone, while the texel
    // only scales its alpha.
    constexpr Mix plain{zero, zero, zero, primitive}, cover{texel, zero, primitive, zero};
    append(main_gfx_pointer, {pipe_sync(), primitive_colour(colour, 255), combine(plain, cover, unchanged, unchanged)});
    load_image(drifting_image, {grey, bits_4, edge, edge, 64, 64}, shift_s, shift_t);
}

// --- under the ceiling -----------------------------------------------------------------------------------------------

bool spawn_ceiling_sheet(Ptr<ObjectSlot> player) {
    const auto slot = spawn({0, 500, 0}, 3, callback<ceiling_sheet_update>, callback<ceiling_sheet_draw>);
    if (!slot) return false;
    slot->owner = player;
    // On the poisoned map the answer is that of the second spawn, so false can come back with the
    // ceiling sheet already in place.
    return current_map != poisoned_map || spawn_rising_sheet();
}
void ceiling_sheet_update(Ptr<ObjectSlot> slot) {
    const HazeConstants& constants = *haze_constants;
    const SpriteEffect& sheet = effect_of(slot);
    const Character& player = *slot->owner->record.as<Character>();
    const float ceiling = area_of(player).ceiling;
    // under_ceiling is negative, so the sheet hangs just below a ceiling. Where the ceiling is not
    // above the limit, it floats at 500.
    const bool has_ceiling = constants.lowest_ceiling < ceiling;
    *sheet.position = {player.position->x, has_ceiling ? float(ceiling + constants.under_ceiling) : 500,
                       player.position->z};
    drift(sheet, constants.drift);
    effect_place(slot);
}
void ceiling_sheet_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& sheet = effect_of(slot);
    const Character& player = *slot->owner->record.as<Character>();
    if (stage_data_index == 39 || area_of(player).flags.has(Area::closed)) return;
    load_drifting_image(stage_data_index == 29 ? 0xFFFFFFFF : 0x404040FF, sheet.motion->x, sheet.motion->y);
    view_fog_set(player.area);
    effect_draw_model(sheet.effect);
}

// --- from below ------------------------------------------------------------------------------------------------------

bool spawn_rising_sheet() {
    // The flag is a global that outlasts the slot, so a new sheet has to clear it to wait for its
    // own message.
    rising_sheet_active = 0;
    return bool(spawn({6400, lowest, 4500}, 1, callback<rising_sheet_update>, callback<rising_sheet_draw>));
}
void rising_sheet_update(Ptr<ObjectSlot> slot) {
    constexpr u16 key = 0x64;
    constexpr s32 frames_between_hurts = 30, damage = 2;
    const HazeConstants& constants = *haze_constants;
    const SpriteEffect& sheet = effect_of(slot);
    drift(sheet, constants.rising_drift);
    if (next_prop_message(key)) rising_sheet_active = 1;
    if (rising_sheet_active) {
        // Height is tested before the step, so the sheet may end up to one step above highest.
        if (constants.highest > sheet.position->y) sheet.position->y += constants.rise;
        // Reaches 240 after 120 active frames.
        if (sheet.timer < 240) sheet.timer += 2; // its density
        const Ptr<Character> player = player_records[0];
        // The increment stands first so that it counts even with no player or with him elsewhere.
        // The 30 frames therefore run from the start of the rise, not from his entering the area,
        // and he may be hurt on his first frame there.
        if (++sheet.counter % frames_between_hurts == 0 && player && player->area == poisoned_area) {
            character_apply_damage_without_pause(damage, player); // which leaves him open to all else
            if (player->health == 0) event_trigger(EventTrigger::player_died, 0);
        }
    } else {
        sheet.position->y = lowest;
    }
    effect_place(slot);
}
void rising_sheet_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    // Skipped unless the poisoned area is one of the two current areas of the first entry.
    if (!rising_sheet_active || !AreaPair{current_areas[0].first, current_areas[0].second}.has(poisoned_area)) return;
    const SpriteEffect& sheet = effect_of(slot);
    load_drifting_image(0xB4B46400 | (u32(sheet.timer) & 255), sheet.motion->x, sheet.motion->y);
    // Culling is off for this model so that the sheet shows from above and below. The last command
    // turns it on again, with the other modes, for whatever is drawn next.
    append(main_gfx_pointer, {geometry(cull_back, 0)});
    view_fog_set(poisoned_area);
    effect_draw_model(sheet.effect);
    append(main_gfx_pointer, {geometry(0, depth_buffered | shaded | cull_back | fogged | lit | smooth)});
}

extern const std::span<const RoutineEntry> sheet_routines{
    routines<spawn_ceiling_sheet, ceiling_sheet_update, ceiling_sheet_draw, spawn_rising_sheet, rising_sheet_update,
             rising_sheet_draw>};

} // namespace game
