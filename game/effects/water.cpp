/*
 * Lays a water surface out of tiles that share one wave mesh. spawn_water makes a centre tile, its
 * neighbours in a square and, around a 3 x 3 square, pieces for the ring farther out. The centre's
 * update does the thinking for all: it chooses place and height, moves the waves and the drifting
 * image, and lists the ring points that are in view. The other tiles only read the results,
 * through their owner or the shared point list, and each tile draws itself with the centre's
 * drift.
 */
#include "game/effects/water.hpp"

#include "game/effects/sheets.hpp"
#include "game/events/game_flags.hpp"
#include "game/game_state.hpp"
#include "game/math/trigonometry.hpp"
#include "game/props/messages.hpp"
#include "game/stage/stages.hpp"
#include "game/weapons/hits.hpp"
#include "game/world/character.hpp"

#include <algorithm>
#include <cmath>

namespace game {
namespace {

constexpr u8 water_flag = 99; // of the game: the water has come, and stays
// Serves as a height and as a mark: is_seen hides a tile that isn't above it.
constexpr float nowhere = -10000;

/// Where a map has its water.
struct Place {
    s16 map;
    bool goes_with_player;
    float y;
    // With 0 the water always stands at y and the game flag isn't asked.
    u16 key = 0; // of the message that lets it come
    // Used in place of y once the flag is set. On map 0 both equal y, so there the flag only makes
    // the water visible.
    float rises_from = 0, rises_to = 0;
};
constexpr Place places[]{
    {0, true, -90, 0x06, -90, -90},
    {9, false, -270},
    {11, false, -270},
    {13, true, -170},
    {14, true, -420},
    {23, true, -370},
    {25, true, -370},
    {16, true, nowhere, 0x64, -50, 0},
    {20, false, -30, 0x14, -30, 20},
    {21, false, -30, 0x14, -30, 20},
    {26, false, -30, 0x14, -30, 20},
};

const WaterTile& tile_of(Ptr<ObjectSlot> slot) { return *slot->record.as<WaterTile>(); }
// Works for the centre too, since spawn makes it its own owner.
const WaterTile& centre_of(Ptr<ObjectSlot> tile) { return tile_of(tile->owner); }

/// Large waters have 5 x 5 tiles and nothing around them; others have 3 x 3.
s32 tiles_in_row() { return stage_data_index == 6 || stage_data_index == 24 ? 5 : 3; }
// Rows are odd, so half the count is the middle number: 9 / 2 is 4 and 25 / 2 is 12.
s32 number_of_centre() { return tiles_in_row() * tiles_in_row() / 2; }

Ptr<ObjectSlot> spawn(Ptr<ObjectSlot> centre, u16 in_use, s32 number, bool is_wide, ObjectRoutine update) {
    const Ptr<ObjectSlot> slot = object_alloc(15, 4, 32);
    if (!slot) return slot;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated;
    // An empty centre means that this slot is the centre. The owner must be set before centre_of
    // is used below.
    slot->owner = centre ? centre : slot;
    slot->update = update;
    slot->draw = callback<wave_surface_draw>;
    const Ptr<WaterTile> tile = slot->record.as<WaterTile>();
    // Clears what the lines below don't set, so that drift, wave phase and the count of still
    // frames start at zero.
    fill_memory(tile.address, 0, sizeof(WaterTile));
    const SmallEffectRecord& effect = *tile->effect;
    const float size = is_wide ? 2 : 1;
    *effect.placement->scale = {size, 1, size};
    if (centre) copy(effect.placement->position, centre_of(slot).effect->placement->position);
    effect.in_use = in_use;
    effect.model = water_tile_model;
    tile->number = s16(number);
    small_effect_matrix_build(tile->effect);
    slot->drawable = 1;
    return slot;
}

// --- the centre ------------------------------------------------------------------------------------------------------

void place_centre(const WaterTile& centre, Point player) {
    const Placement& placement = *centre.effect->placement;
    const Vector& position = *placement.position;
    // This stage data has one fixed place, whatever the map, and never looks at the table or the
    // flag.
    if (stage_data_index == 24) {
        position = {5000, 30, 5000};
        return;
    }
    const auto place = std::ranges::find(places, current_map.value(), &Place::map);
    // A map without an entry hides its water but leaves x and z alone.
    if (place == std::end(places)) {
        position.y = nowhere;
        return;
    }
    if (place->goes_with_player) { // in whole tiles, so that waves stay where they are
        const float tile = float(water_constants->tile_size * placement.scale->x);
        // Rounds to the nearest whole tile, below zero too: with tiles of 100, 149 gives 100, 151
        // gives 200 and -60 gives -100.
        const auto snapped = [&](float at) { return std::floor(at / tile + 0.5f) * tile; };
        position.x = snapped(player.x);
        position.z = snapped(player.z);
    } else {
        position.x = 4600;
        position.z = 4850;
    }
    if (place->key && next_prop_message(place->key)) game_flag_set(water_flag, 1);
    constexpr float rise = 0.25f;
    // On map 16 the height is lifted from nowhere to -50, and then climbs by 0.25 a frame to reach
    // 0 after 200 frames. A height already above the goal is cut down to it at once.
    position.y = place->key && game_flag_test(water_flag)
                     ? std::min(std::max<float>(position.y, place->rises_from) + rise, place->rises_to)
                     : place->y;
}

/// Who stands still for ten seconds has calm water.
void swell(const WaterTile& centre, bool player_moves) {
    const WaterConstants& constants = *water_constants;
    auto& still = centre.still_frames;
    // The count stops at 301, and from then on the waves sink instead of growing. Any movement
    // sets it to 0, and they grow again in the same frame. Each limit is tested before the step,
    // so the amplitude can pass it by less than one step.
    if (player_moves || still <= 300) {
        if (player_moves) still = 0;
        else ++still;
        if (wave_amplitude < constants.highest_waves) wave_amplitude += constants.waves_grow;
    } else if (wave_amplitude > constants.lowest_waves) {
        wave_amplitude -= constants.waves_calm_down;
    }
}

bool is_seen(const WaterTile& tile) {
    // The height can't tell here, because map 0 has its water at -90 even before the flag is set.
    if (current_map == 0) return game_flag_test(water_flag);
    return tile.effect->placement->position->y > nowhere;
}

/// All tiles share one mesh. It changes while a frame is built, when no earlier list with water is still to be read.
void raise_waves(const WaterTile& centre) {
    for (s32 i = 0; i < s32(wave_steps); ++i) {
        const s16 height = to_s16(sin_f32(float(centre.wave - i * water_constants->wave_step)) * wave_amplitude);
        // Each step along the wave is a pair of vertices at one height, so crests run straight
        // across the tile. Tiles drawn in the same frame write the same heights, as phase and
        // amplitude change in the centre's update.
        wave_mesh[u32(2 * i)].position[1] = wave_mesh[u32(2 * i + 1)].position[1] = height;
    }
}

u32 colour_of(const WaterTile& tile) {
    if (stage_data_index == 24) return water_colours[0];
    if (current_map == 0) return water_colours[3];
    if (current_map == 6) return water_colours[4];
    // An exact comparison works for a height that is copied unchanged from the table to the centre
    // and on to its tiles. Water that rises would match only on the very frame it has that height.
    return water_colours[tile.effect->placement->position->y == water_constants->height_of_third_colour ? 2 : 1];
}

} // namespace

bool spawn_water() {
    const s32 row = tiles_in_row();
    const bool is_wide = row == 5 || stage_data_index == 7;
    // The centre must come first, since the others take their position and owner from it. Only its
    // failure is reported; a neighbour that gets no slot is simply left out.
    const Ptr<ObjectSlot> centre = spawn({}, 16, number_of_centre(), is_wide, callback<wave_centre_update>);
    if (!centre) return false;
    // 10000 lies above every goal in the table, so if the flag is set the first update cuts the
    // height to rises_to. If it isn't, that update puts y there, and a later message makes the
    // water rise slowly.
    tile_of(centre).effect->placement->position->y = -nowhere; // water that had come before is up at once
    wave_amplitude = 5;
    wave_piece_count = 0;
    // Goes over all numbers; spawn_wave_tile leaves out the one that the centre already has.
    for (s32 i = 0; i < row * row; ++i) spawn_wave_tile(centre, i);
    if (row == 3)
        for (s32 i = 0; i < s32(most_wave_pieces); ++i) spawn_wave_piece(centre, i);
    water_height = nowhere;
    return true;
}

void wave_centre_update(Ptr<ObjectSlot> slot) {
    const WaterConstants& constants = *water_constants;
    const WaterTile& centre = tile_of(slot);
    const Ptr<Character> player = player_records[0];
    // Without a player, water that would follow one is centred on the origin.
    place_centre(centre, player ? Point(*player->position) : Point{});
    centre.shift_s += constants.drift;
    centre.shift_t += constants.drift;
    centre.wave += constants.wave_speed;
    // Has to follow place_centre, so that the height others read belongs to this frame.
    water_height = float(centre.effect->placement->position->y - constants.surface_depth);
    if (stage_data_index != 24) swell(centre, player && (player->motion->x != 0 || player->motion->z != 0));
    small_effect_matrix_build(centre.effect);
    // Comes after the centre has moved, because the ring is measured from its new position.
    wave_piece_search(slot);
}

void wave_surface_draw(Ptr<ObjectSlot> slot) {
    const WaterTile &tile = tile_of(slot), &centre = centre_of(slot);
    if (!is_seen(tile)) return;
    raise_waves(centre);
    // All tiles take the centre's shifts, which keeps their images drifting in step.
    load_drifting_image(colour_of(tile), centre.shift_s, centre.shift_t);
    view_fog_set(player_records[0] ? s16(player_records[0]->area) : s16(0));
    small_effect_draw_model(tile.effect);
}

// --- its neighbours --------------------------------------------------------------------------------------------------

void spawn_wave_tile(Ptr<ObjectSlot> centre, s32 number) {
    if (number != number_of_centre())
        spawn(centre, 16, number, tile_of(centre).effect->placement->scale->x == 2, callback<wave_tile_update>);
}

void wave_tile_update(Ptr<ObjectSlot> slot) {
    const WaterTile& tile = tile_of(slot);
    const Placement& placement = *tile.effect->placement;
    const Point centre = *centre_of(slot).effect->placement->position;
    const s32 row = tiles_in_row(), number = tile.number;
    const float size = float(water_constants->tile_size * centre_of(slot).effect->placement->scale->x);
    *placement.position = {centre.x + float(number % row - row / 2) * size, centre.y,
                           centre.z + float(number / row - row / 2) * size};
    if (stage_data_index == 10) wave_tile_scale_step(pointer_to(tile));
    small_effect_matrix_build(tile.effect);
}

/// On one set of stage data the tiles overlap, until a door opens and the water runs out into the next area.
void wave_tile_scale_step(Ptr<WaterTile> tile) {
    constexpr float overlapping = 1.2f, step = 0.01f;
    const Vector& scale = *tile->effect->placement->scale;
    const bool runs_out = current_areas[0].first != 0 && current_areas[0].second != 0;
    // Shrinks from 1.2 to 1 in about 20 frames and stays there; as soon as either area is 0 it is
    // back at 1.2.
    scale.x = scale.z = runs_out ? std::max(scale.x - step, 1.0f) : overlapping;
}

// --- farther out -----------------------------------------------------------------------------------------------------

void spawn_wave_piece(Ptr<ObjectSlot> centre, s32 number) {
    spawn(centre, 256, number, stage_data_index == 7, callback<wave_piece_update>);
}

void wave_piece_update(Ptr<ObjectSlot> slot) {
    const WaterTile& piece = tile_of(slot);
    const s32 number = piece.number;
    // A piece has no fixed place: number 2 takes the third point found in view this time. Pieces
    // beyond the count hide but keep their slots, and show again when more points are found.
    slot->drawable = number < wave_piece_count;
    if (!slot->drawable) return;
    const WaterPoint& point = wave_points[u32(number)];
    *piece.effect->placement->position = {float(point.x), centre_of(slot).effect->placement->position->y,
                                          float(point.z)};
    if (stage_data_index == 10) wave_tile_scale_step(pointer_to(piece));
    small_effect_matrix_build(piece.effect);
}

void wave_piece_search(Ptr<ObjectSlot> slot) {
    const Ptr<WaterTile> centre = slot->record.as<WaterTile>();
    wave_search_grid(centre);
    wave_piece_count = 0;
    // The limit on the count belongs here, as wave_point_test writes to wave_points without
    // checking for room.
    for (u32 i = 0; i < wave_candidates.count && wave_piece_count < s32(most_wave_pieces); ++i)
        wave_point_test(centre, pointer_to(wave_candidates[i]));
}

/// The ring around the nine tiles: two steps from the centre.
void wave_search_grid(Ptr<WaterTile> centre) {
    const Placement& placement = *centre->effect->placement;
    const float size = float(water_constants->piece_size * placement.scale->x);
    // Marks every candidate as empty first, so that those the ring doesn't fill are passed over by
    // wave_point_test.
    for (u32 i = 0; i < wave_candidates.count; ++i) wave_candidates[i].x = no_water_point;
    u32 count = 0;
    for (s32 x = -2; x <= 2; ++x) {
        for (s32 z = -2; z <= 2; ++z) {
            // Skips the inner 3 x 3, which the tiles cover, and leaves 25 - 9 = 16 points.
            if (std::abs(x) != 2 && std::abs(z) != 2) continue;
            const WaterPoint& point = wave_candidates[count++];
            point.x = to_s16(placement.position->x + float(x) * size);
            point.z = to_s16(placement.position->z + float(z) * size);
        }
    }
}

bool wave_point_test(Ptr<WaterTile> centre, Ptr<WaterPoint> point) {
    if (point->x == no_water_point) return false;
    const Placement& placement = *centre->effect->placement;
    const Local<Vector> place;
    *place = {float(point->x), placement.position->y, float(point->z)};
    // The reach is half a piece's width, so a piece counts by its extent and not just by its
    // middle.
    if (!object_in_view_test(place, float(water_constants->piece_size * placement.scale->x / 2))) return false;
    // The count is the next free index, so the copy has to come before it goes up.
    copy(wave_points[u32(wave_piece_count)], point);
    ++wave_piece_count;
    return true;
}

extern const std::span<const RoutineEntry> water_routines{
    routines<spawn_water, wave_centre_update, wave_surface_draw, spawn_wave_tile, wave_tile_update, spawn_wave_piece,
             wave_piece_update, wave_piece_search, wave_search_grid, wave_point_test, wave_tile_scale_step>};

} // namespace game
