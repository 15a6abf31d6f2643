/*
 * Runs the flame at a rocket's tail and the smoke pieces it drops. The flame reaches its rocket
 * through the slot's owner, copies its position and direction on each update, and frees itself
 * once the rocket has no hit points. Every fourth frame it leaves a piece of smoke, which has no
 * owner and so fades out by its own frame count even when rocket and flame are gone.
 */
#include "game/effects/trail_flames.hpp"

#include "game/effects/images.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/weapons/hand/muzzle_flash.hpp"
#include "game/weapons/missiles.hpp"

namespace game {

static const Missile& rocket_of(Ptr<ObjectSlot> flame) { return *flame->owner->record.as<Missile>(); }

// --- the flame -------------------------------------------------------------------------------------------------------

bool trail_flame_spawn(Ptr<ObjectSlot> rocket, float x, float y, float z, Ptr<Vector> angles) {
    const Ptr<ObjectSlot> slot = object_alloc(15, 4, 32);
    if (!slot) return false;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated | mode_event;
    slot->owner = rocket;
    slot->update = callback<trail_flame_update>;
    slot->draw = callback<trail_flame_draw>;
    const TrailFlame& flame = *slot->record.as<TrailFlame>();
    const Placement& placement = *flame.effect->placement;
    *placement.position = {x, y, z};
    *placement.angles = {angles->x, float(angles->y + trail_flame_constants->first_turn), 0};
    *placement.scale = {0.6f, 0.6f, 0.6f};
    *flame.last_piece = {-1, -1, -1}; // nowhere yet
    // The first update turns image -1 into 0, and then it alternates 1, 0, 1. Should a draw come
    // before that, its mask makes 1 of -1, still a valid index.
    flame.frame = 0;
    flame.image = -1;
    flame.effect->in_use = 2;
    small_effect_matrix_build(flame.effect);
    slot->drawable = 1;
    return true;
}

/// Where the flame is now; the piece lies along the way from the last one.
static void leave_piece(const TrailFlame& flame, const Missile& rocket) {
    const Point place = *flame.effect->placement->position, last = *flame.last_piece;
    const Local<Vector> angles;
    // A last x of zero or less means that there is no last piece, as the -1 set at the spawn does.
    // The rocket's own direction then stands in for the way between two pieces.
    if (last.x > 0) {
        const Bearing way = bearing_between(last, place);
        *angles = {way.pitch, way.heading, 0};
    } else {
        *angles = {rocket.pitch, rocket.heading, 0};
    }
    trail_piece_spawn(place.x, place.y, place.z, angles, rocket.speed);
    *flame.last_piece = place;
}

void trail_flame_update(Ptr<ObjectSlot> slot) {
    const TrailFlame& flame = *slot->record.as<TrailFlame>();
    const Missile& rocket = rocket_of(slot);
    // Pieces come at frames 4, 8, 12 and so on; the first test keeps frame 0 from leaving one.
    // This runs before the position is copied below, so a piece lies where the flame was put by
    // the update before.
    if (flame.frame >= 4 && flame.frame % 4 == 0) leave_piece(flame, rocket);
    ++flame.frame;
    flame.image = flame.image < 1 ? flame.image + 1 : 0;
    // Nothing may touch the record after the slot is freed, hence the return before the placement
    // is written.
    if (rocket.hit_points <= 0) {
        object_free(slot);
        return;
    }
    const Placement& placement = *flame.effect->placement;
    copy(placement.position, rocket.position);
    placement.angles->x = rocket.pitch;
    placement.angles->y = rocket.heading + trail_flame_constants->turn;
    small_effect_matrix_build(flame.effect);
}

void trail_flame_draw(Ptr<ObjectSlot> slot) {
    const TrailFlame& flame = *slot->record.as<TrailFlame>();
    // The rocket may have lost its last hit points after the flame's own update, with the slot not
    // yet freed.
    if (rocket_of(slot).hit_points <= 0) return;
    const u32 image = u32(flame.image) & 1;
    matrix_to_fixed(flame.effect->matrix, flame.effect->fixed_matrix);
    fire_layers_draw(flame.effect->fixed_matrix, {trail_flame_images[image], small_flash},
                     {trail_flame_jet_images[image], small_flash_jet});
}

// --- the smoke -------------------------------------------------------------------------------------------------------

bool trail_piece_spawn(float x, float y, float z, Ptr<Vector> angles, float length) {
    const Ptr<ObjectSlot> slot = object_alloc(18, 4, 32);
    if (!slot) return false;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated | mode_event;
    slot->update = callback<trail_piece_update>;
    slot->draw = callback<trail_piece_draw>;
    const TrailFlameConstants& constants = *trail_flame_constants;
    const TrailPiece& piece = *slot->record.as<TrailPiece>();
    // The model's half length times this z scale is 2 * length, so a piece is 4 * length long in
    // all. With the rocket's speed as length, that spans the four frames between two pieces if
    // speed is counted per frame.
    const Placement& placement = *piece.placement;
    *placement.position = {x, y, z};
    *placement.angles = {angles->x, float(angles->y + constants.smoke_turn), 0};
    *placement.scale = {0.2f, 0.2f, 2 * float(length / constants.half_length)};
    piece.image = 0;
    piece.frame = 0;
    piece.in_use = 2;
    piece.slot = slot;
    // Built once and kept, because a piece never moves: its update changes only frame and image.
    matrix_start();
    copy(current_matrix->translation, placement.position);
    matrix_turn_zyx(*placement.angles);
    matrix_scale(placement.scale->x, placement.scale->y, placement.scale->z);
    matrix_copy(piece.matrix, current_matrix);
    slot->drawable = 1;
    return true;
}

void trail_piece_update(Ptr<ObjectSlot> slot) {
    constexpr s16 thinnest = 4;
    const TrailPiece& piece = *slot->record.as<TrailPiece>();
    // The sixteenth update brings the frame to 16, which the draw skips, and the seventeenth frees
    // the slot.
    if (piece.frame > 15) {
        object_free(slot);
        return;
    }
    // Up to frame 10 the image is frame % 3, so the smoke flickers through 0, 1 and 2; from frame
    // 11 it stays at the thinnest.
    if (++piece.frame > 10) piece.image = thinnest;
    else piece.image = s16((piece.image + 1) % 3);
}

void trail_piece_draw(Ptr<ObjectSlot> slot) {
    const TrailPiece& piece = *slot->record.as<TrailPiece>();
    if (piece.frame >= 16) return;
    // The low byte of 11 - 12 * frame equals 267 - 12 * frame here: frame 7 gives -73, which is
    // 183, and frame 15 gives 87. So the density falls from 255 to 183 at once and then by 12 a
    // frame.
    const u32 density = piece.frame < 7 ? 255 : u32(11 - 12 * piece.frame) & 255;
    matrix_to_fixed(piece.matrix, piece.fixed_matrix);
    fire_layers_draw(piece.fixed_matrix, {wide_flash_images[0], small_flash},
                     {trail_smoke_images[u32(piece.image)], small_flash_jet}, 0xFFFFFF00 | density);
}

extern const std::span<const RoutineEntry> trail_flame_routines{
    routines<trail_flame_spawn, trail_flame_update, trail_flame_draw, trail_piece_spawn, trail_piece_update,
             trail_piece_draw>};

} // namespace game
