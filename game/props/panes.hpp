/// Panes of glass, and the shards that their pieces leave where they meet the ground. Shots and scripts break them;
/// blasts don't.
#pragma once

#include "game/props/pieces.hpp"

namespace game {

/// False when there was no room, or when it is broken and leaves no frame.
bool shatter_prop_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number);
GUEST_ROUTINE(0x800A41E0, shatter_prop_spawn);
void shatter_prop_update(Ptr<ObjectSlot> pane);
GUEST_ROUTINE(0x800A47EC, shatter_prop_update);
void shatter_prop_draw(Ptr<ObjectSlot> pane);
GUEST_ROUTINE(0x800A4ED4, shatter_prop_draw);
void shatter_prop_parts_init(Ptr<BrokenThing> pane);
GUEST_ROUTINE(0x800A46E4, shatter_prop_parts_init);

// One entry longer than the tables below, which cover 22 pieces.
inline constexpr GlobalArray<0x8010EEC8, Ptr<DisplayCommand>, 23> pane_pieces;
// Relative to the pane, two entries to a piece: the last piece, 21, has 42 and 43.
inline constexpr GlobalArray<0x8010EF24, s16, 44> pane_places; // x and y
inline constexpr GlobalArray<0x8010EF7C, float, 22> pane_turns;
// Copied into the record when the pane shatters, not when it is put up.
inline constexpr GlobalArray<0x8010EFD4, Vector, 22> pane_speeds;
inline constexpr GlobalArray<0x8010F0DC, Vector, 22> pane_spins;
// Factors that pieces_rain gives to piece_fly and piece_bounce. Spin about y has none, as the
// factor there is a plain 1.
union PaneConstants {
    u8 bytes[40];
    Field<0x00, double> flat_bounce;
    Field<0x08, double> gravity;
    Field<0x10, double> upward_bounce;
    Field<0x18, double> spin_x_bounce;
    Field<0x20, double> spin_z_bounce;
};
static_assert(fits(&PaneConstants::flat_bounce, &PaneConstants::gravity, &PaneConstants::upward_bounce,
                   &PaneConstants::spin_x_bounce, &PaneConstants::spin_z_bounce));
inline constexpr Global<0x80119B10, PaneConstants> pane_constants;

// --- shards: four at a time ------------------------------------------------------------------------------------------

bool shard_burst_spawn(float x, float y, float z, float pitch, float heading, float roll, s16 area);
GUEST_ROUTINE(0x800A5B58, shard_burst_spawn);
void shard_burst_update(Ptr<ObjectSlot> shards);
GUEST_ROUTINE(0x800A55A0, shard_burst_update);
void shard_burst_draw(Ptr<ObjectSlot> shards);
GUEST_ROUTINE(0x800A57D8, shard_burst_draw);

// The record of one burst. The four shards share the frame count and the area, while place, speed
// and landings are kept for each. Places are in world coordinates, unlike those of a pane's
// pieces.
union Shards {
    u8 bytes[680];
    Array<0x018, Vector, 4> places;
    Array<0x048, Vector, 4> angles;
    Array<0x078, Vector, 4> speeds;
    Array<0x0A8, Vector, 4> spins;
    // Built in the update, and converted to the fixed ones below when drawn.
    Array<0x0D8, Matrix, 4> matrices;
    Array<0x198, FixedMatrix, 4> fixed_matrices;
    // Landings, counted up to 5 and no further.
    Array<0x298, u8, 4> bounces;
    Field<0x29C, s32> frames;
    // Starts as 0xF, all four, and is worked out anew as the shards move.
    Field<0x2A0, u16> shown; // a bit for each
    Field<0x2A2, s16> area;
    Field<0x2A4, s16> in_use;
    // Set at the spawn; the update goes by `frames` instead.
    Field<0x2A6, s16> state; // see BreakState
};
static_assert(fits(&Shards::places, &Shards::angles, &Shards::speeds, &Shards::spins, &Shards::matrices,
                   &Shards::fixed_matrices, &Shards::bounces, &Shards::frames, &Shards::shown, &Shards::area,
                   &Shards::in_use, &Shards::state));
// Moves before it turns, so that each shard turns about its own place.
void shard_burst_matrices(Ptr<Shards> shards);
GUEST_ROUTINE(0x800A5420, shard_burst_matrices);

inline constexpr GlobalArray<0x8010F1E4, Ptr<DisplayCommand>, 4> shard_models;
inline constexpr GlobalArray<0x8010F1F4, s16, 8> shard_places; // x and y
inline constexpr GlobalArray<0x8010F204, float, 4> shard_turns;
// Along the world's axes, whichever way the broken piece was turned.
inline constexpr GlobalArray<0x8010F214, Vector, 4> shard_speeds;
inline constexpr GlobalArray<0x8010F244, Vector, 4> shard_spins;
// Not in the order of PaneConstants: gravity comes first here, and one spin factor serves all
// three axes.
union ShardConstants {
    u8 bytes[32];
    Field<0x00, double> gravity;
    Field<0x08, double> flat_bounce;
    Field<0x10, double> spin_bounce;
    Field<0x18, double> upward_bounce;
};
static_assert(fits(&ShardConstants::gravity, &ShardConstants::flat_bounce, &ShardConstants::spin_bounce,
                   &ShardConstants::upward_bounce));
inline constexpr Global<0x80119B38, ShardConstants> shard_constants;

/// What glass reflects, an image of 32 x 32 texels.
inline constexpr u32 glass_image = 0x802B65B8;

} // namespace game
