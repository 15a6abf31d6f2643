/*
 * Simulates fire in two grids of bytes, with a colour in the upper half of each byte and its heat
 * in the lower half. Each update carries the heat up from row to row, cools and smooths it, and
 * lights new embers near the lower edge for the next update to lift. The slots have no draw
 * routine; the grids themselves serve as images. The second fire climbs faster and ends with the
 * cradle's burning.
 */
#include "game/effects/fire_grids.hpp"

#include "game/effects/sprite_effects.hpp"
#include "game/game_state.hpp"
#include "game/math/random.hpp"
#include "game/props/cradle.hpp"

namespace game {
namespace {

constexpr s32 columns = fire_columns, rows = fire_rows, cells = columns * rows, middle = columns / 2;

s32 heat(u8 cell) { return cell & 0x0F; }

/// Fire that would leave the grid above or below is gone.
void put(Ptr<u8> grid, s32 cell, s32 value) {
    // Only the two ends of the grid are checked: a step aside from column 31 lands in column 0 of
    // the next row.
    if (cell >= 0 && cell < cells) grid[cell] = u8(value);
}
s32 aside() {
    // For draws that are not negative this gives -1 to 2, with 0 and 1 twice as likely, so flames
    // lean towards higher columns.
    const s32 right = s32(random_u32()) % 3, left = s32(random_u32()) % 2;
    return right - left;
}
// Takes off 0, 2, 4 or 6 if the draw is not negative. Callers pass a heat of 7 or more, which then
// stays above zero.
s32 cooled(s32 hot) { return hot - 2 * (s32(random_u32()) % 4); }

/// What is hottest flares up at two places. Near the top the flames come together.
void rise(Ptr<u8> grid, s32 row, s32 column, s32 left, s32 colour) {
    // Callers go from the top down and have already read the row written here, so heat climbs one
    // row a pass and not to the top at once.
    const s32 above = (row - 1) * columns + column;
    if (row < 10) return put(grid, above + (column < middle ? 1 : -1), left | colour);
    if (left == 15) put(grid, above + aside(), left | colour);
    put(grid, above + aside(), left | colour);
}

/// The heat of a cell and its neighbours, spread evenly.
s32 smoothed(Ptr<u8> grid, s32 cell) {
    // Neighbours count along the whole grid, so the end of a row borders on the start of the next.
    // Heats of 6, 3 and 3 give 4.
    const s32 before = cell > 0 ? heat(grid[cell - 1]) : 0, after = cell + 1 < cells ? heat(grid[cell + 1]) : 0;
    return (heat(grid[cell]) + before + after) / 3;
}

bool spawn(ObjectRoutine update) {
    const Ptr<ObjectSlot> slot = object_alloc(5, 4, not_drawn);
    if (!slot) return false;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated | mode_event;
    slot->update = update;
    slot->draw = null;
    *slot->record.as<s16>() = 1; // in use
    return true;
}

} // namespace

// --- the stage's -----------------------------------------------------------------------------------------------------

bool spawn_stage_fire_grid() {
    if (!spawn(callback<stage_fire_grid_update>)) return false;
    fill_memory(fire_grid_a.address, 0, cells);
    return true;
}

void stage_fire_grid_update(Ptr<ObjectSlot> slot) {
    const Ptr<u8> grid = fire_grid_a;
    for (s32 row = 2; row < rows; ++row) {
        for (s32 column = 0; column < columns; ++column) {
            const u8 cell = grid[row * columns + column];
            // The lowest 15 rows keep their heat; above them weak heat is halved, 5 to 2, and
            // strong heat cools by lot.
            const s32 hot = heat(cell), left = row >= 20 ? hot : hot < 7 ? hot >> 1 : cooled(hot);
            rise(grid, row, column, left, cell & 0xF0);
        }
    }
    for (s32 cell = columns; cell < cells; ++cell)
        if (heat(grid[cell]) <= 6) grid[cell] = u8((grid[cell] & 0xF0) | smoothed(grid, cell));

    const Ptr<u8> embers = grid + (rows - 1) * columns;
    for (s32 column = 8; column < 24; ++column) {
        const s32 colour = chance_below(8), ember = chance_below(8);
        const bool is_edge = column < 10 || column == 23, is_side = column < 12 || column > 20;
        // At the edge, colour 5 and ember 3 give 0x2B, since the shift by 3 lets the colour add to
        // the heat. The sides give 0x53 and the middle, with its top bit forced, 0xD3.
        embers[column] = u8((is_edge ? colour << 3 : is_side ? colour << 4 : (colour | 8) << 4) | ember);
    }
    slot->drawable = 1;
}

// --- the cradle's ----------------------------------------------------------------------------------------------------

bool spawn_cradle_fire_grid() {
    if (!spawn(callback<cradle_fire_grid_update>)) return false;
    for (u32 row = 0; row < fire_rows; ++row) fill_memory(fire_grid_b.address + row * fire_columns + 10, 0, 12);
    return true;
}
bool cradle_fire_grid_clear() {
    fill_memory(fire_grid_b.address, 0, cells);
    return true;
}

static void light_flares(Ptr<u8> grid) {
    // Each ember takes its colour from the time at which the one before it was lit.
    enum Ember { flame, tip, high, white };
    constexpr struct {
        u8 row, column;
        Ember ember;
    } embers[]{{31, 10, flame}, {31, 21, flame}, {32, 11, flame}, {32, 20, flame}, {32, 10, tip},
               {32, 21, tip},   {33, 12, high},  {33, 13, high},  {33, 14, high},  {33, 19, high},
               {33, 18, high},  {33, 17, high},  {33, 11, flame}, {33, 20, flame}, {34, 14, white},
               {34, 15, white}, {34, 16, white}, {34, 17, white}, {34, 13, high},  {34, 18, high}};
    for (const auto& [row, column, ember] : embers) {
        const s32 time = chance_below(16);
        // A time of 5 gives 0x2F for flame, 0x2A for tip, 0x5F for high and 0xDF for white.
        const s32 colour = (time & 6) << 3, high_colour = time << 4;
        grid[row * columns + column] = u8(ember == flame  ? colour | 0x0F
                                          : ember == tip  ? colour + 10
                                          : ember == high ? (high_colour & 0x70) | 0x0F
                                                          : high_colour | 0x8F);
    }
}

void cradle_fire_grid_update(Ptr<ObjectSlot> slot) {
    if (!cradle || !cradle->motions.has(cradle_is_burning)) {
        object_free(slot);
        return;
    }
    const Ptr<u8> grid = fire_grid_b;
    for (s32 row = 1; row < rows; ++row) {
        for (s32 column = 0; column < columns; ++column) {
            const u8 cell = grid[row * columns + column];
            const s32 hot = heat(cell);
            // Cold cells are skipped, so they wipe out no flame above them.
            if (hot != 0) rise(grid, row, column, hot < 9 ? hot >> 1 : cooled(hot), cell & 0xF0);
        }
    }
    for (s32 cell = 0; cell < cells; ++cell) {
        const s32 hot = heat(grid[cell]);
        // Moves the whole grid up another row, so this fire climbs two rows an update, and the top
        // row falls out through put. Writing a row behind the reading means that smoothed sees
        // unmoved values.
        put(grid, cell - columns, (grid[cell] & 0xF0) | (hot >= 4 ? hot : smoothed(grid, cell)));
    }
    light_flares(grid);
    slot->drawable = 1;
}

extern const std::span<const RoutineEntry> fire_grid_routines{
    routines<spawn_stage_fire_grid, stage_fire_grid_update, spawn_cradle_fire_grid, cradle_fire_grid_update,
             cradle_fire_grid_clear>};

} // namespace game
