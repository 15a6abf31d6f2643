/// Puffs of fire: a flame stream sheds them. They fly along it, slow down where it ends, grow, burn out and rise as
/// smoke.
#pragma once

#include "game/objects/model_drawing.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union FlamePuff {
    enum State : s16 { burns = 0, fades = 1 };
    u8 bytes[200];
    Inner<0x00, SmallEffectRecord> effect;
    Inner<0x24, Vector> stop; // where the stream ended
    Inner<0x30, Vector> motion;
    Field<0xB8, s32> image;
    Field<0xBC, s32> counter; // while it fades, how dense it is
    Field<0xC6, s16> state;
};
static_assert(fits(&FlamePuff::stop, &FlamePuff::motion, &FlamePuff::image, &FlamePuff::counter, &FlamePuff::state));

void flame_stream_emit_puffs(Ptr<ObjectSlot> stream, Ptr<Vector> end);
GUEST_ROUTINE(0x800BA77C, flame_stream_emit_puffs);
bool spawn_flame_puff(Ptr<ObjectSlot> stream, Ptr<Vector> place, Ptr<Vector> motion, Ptr<Vector> stop, float size);
GUEST_ROUTINE(0x800B9E40, spawn_flame_puff);
void flame_puff_update(Ptr<ObjectSlot> puff);
GUEST_ROUTINE(0x800BA0D4, flame_puff_update);
void flame_puff_draw(Ptr<ObjectSlot> puff);
GUEST_ROUTINE(0x800BA448, flame_puff_draw);

/// Makes an image of fire the texture: 32 x 32 texels of grey and alpha, 8 bits each.
void load_fire_image(u32 image);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr GlobalArray<0x8010F850, u32, 8> puff_images;
inline constexpr GlobalArray<0x8010F9C8, DisplayCommand, 21> inner_puff_model;
inline constexpr GlobalArray<0x8010FA70, DisplayCommand, 30> outer_puff_model;

union FlamePuffConstants {
    u8 bytes[112];
    Field<0x00, double> first_turn; // towards the viewer
    Field<0x08, double> brake;
    Field<0x10, double> turn;
    Field<0x18, double> stop_distance;
    Field<0x20, double> growth;
    Field<0x28, double> rise;
    Field<0x30, double> fading_rise;
    Field<0x38, double> fading_growth;
    // Of the five that come at once, each starts farther out, slower and larger.
    Field<0x40, double> step;
    Field<0x48, double> start_chance;
    Field<0x50, double> start_scale;
    Field<0x58, double> speed_chance;
    Field<0x60, double> first_speed;
    Field<0x68, double> speed_scale;
};
static_assert(fits(&FlamePuffConstants::first_turn, &FlamePuffConstants::brake, &FlamePuffConstants::turn,
                   &FlamePuffConstants::stop_distance, &FlamePuffConstants::growth, &FlamePuffConstants::rise,
                   &FlamePuffConstants::fading_rise, &FlamePuffConstants::fading_growth, &FlamePuffConstants::step,
                   &FlamePuffConstants::start_chance, &FlamePuffConstants::start_scale,
                   &FlamePuffConstants::speed_chance, &FlamePuffConstants::first_speed,
                   &FlamePuffConstants::speed_scale));
inline constexpr Global<0x8011A940, FlamePuffConstants> flame_puff_constants;

} // namespace game
