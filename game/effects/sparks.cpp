/*
 * Makes three short-lived effects: a flickering strip of lightning between two points, a spray of
 * seven sparks that fall to a floor, and a beam that drops from a height. Each has a spawn that
 * fills a pool slot and hooks up its update and draw, and each update frees the slot after a fixed
 * number of frames. The lightning uses the shared sprite effect record and builds its matrix anew
 * when drawn, to face the eye. Sparks and beam keep world coordinates in their vertices, so they
 * are drawn as lines under the identity matrix.
 */
#include "game/effects/sparks.hpp"

#include "game/camera/camera.hpp"
#include "game/effects/sprite_effects.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/weapons/missiles.hpp"

#include <algorithm>

namespace game {

// --- lightning -------------------------------------------------------------------------------------------------------

namespace {
// Bits that can be combined: 3 does both, 0 leaves the line as it is.
enum Flip : s16 { width_is_flipped = 1, way_is_turned = 2 };

Point opposite(Point way) { return {-way.x, -way.y, -way.z}; }

/// Turns it over, or round, or neither.
void flicker(const SpriteEffect& line, s32 flips) {
    // The sign of scale x is the mirror flag that turn_to_eye and spark_line_draw go by, so the
    // width must never be made positive on the way.
    if (flips & width_is_flipped) line.scale->x = -line.scale->x;
    if (flips & way_is_turned) *line.motion = opposite(*line.motion);
    // Exclusive or keeps the net state: variant 1 with flips 3 becomes 2, since the second width
    // flip undoes the first.
    line.variant = s16(line.variant ^ flips);
}

/// A strip along the line whose flat side faces the eye.
void turn_to_eye(const SpriteEffect& line) {
    const bool in_scene = game_mode_bits.has(mode_event) || event_camera_on;
    const Point eye = in_scene ? event_eye[0] : player_eye[0], way = *line.motion, middle = *line.position;
    const Point view{middle.x - eye.x, middle.y - eye.y, middle.z - eye.z};
    // The cross product of way and view is at right angles to both, so the strip can turn about
    // its own length until its flat side meets the eye.
    const Point across{view.z * way.y - view.y * way.z, view.x * way.z - view.z * way.x,
                       view.y * way.x - view.x * way.y};
    const float length = distance_between({}, across);
    // The product is zero when the eye lies on the line itself, and dividing by it would ruin the
    // matrix. The matrix then stays as it was. Written with a negation, the test also catches a
    // NaN.
    if (!(length > 0)) return;
    constexpr float model_length = 200;
    // Dividing by the length here makes across a unit vector and gives it the strip's width in one
    // step. A negative width mirrors the image.
    const float width = line.scale->x / length;
    line.matrix->axes[0] = {across.x * width, across.y * width, across.z * width};
    // The model is 200 long, so dividing by that makes it span the distance between the two
    // points: a way of 600 scales it by 3.
    line.matrix->axes[1] = {way.x / model_length, way.y / model_length, way.z / model_length};
    *line.matrix->translation = middle;
}
} // namespace

bool spawn_spark_line(Ptr<Vector> from, Ptr<Vector> to) {
    const double half = spark_line_constants->half;
    const Point a = *from, b = *to;
    const float length = float(distance_between(a, b) / spark_line_constants->half_length);
    const Ptr<ObjectSlot> slot =
        effect_spawn({.place = {float((a.x + b.x) / half), float((a.y + b.y) / half), float((a.z + b.z) / half)},
                      .scale = {0.5f, length, length}},
                     callback<spark_line_update>, callback<spark_line_draw>);
    if (!slot) return false;
    const SpriteEffect& line = effect_of(slot);
    *line.motion = {a.x - b.x, a.y - b.y, a.z - b.z};
    // turn_to_eye writes only two axes and the translation, so the rest has to start from the
    // identity.
    matrix_copy(line.matrix, identity_matrix);
    flicker(line, chance_below(4));
    return true;
}

void spark_line_update(Ptr<ObjectSlot> slot) {
    const SpriteEffect& line = effect_of(slot);
    // The counter moves every second frame and the flicker every fourth. Counted from zero, the
    // slot is freed on the eighth update, when the counter reaches 4.
    if (++line.timer % 2 != 0) return;
    if (++line.counter % 2 == 0) flicker(line, chance_below(4));
    if (line.counter >= 4) object_free(slot);
}

void spark_line_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    const SpriteEffect& line = effect_of(slot);
    if (!object_in_view_test(line.position, 1)) return;
    // Done at draw time because both the eye and the flips may have changed since the last frame.
    turn_to_eye(line);
    append(main_gfx_pointer, {load_matrix(effect_matrix(line)), pipe_sync()});
    // The low bit of the counter swaps the two images every second frame.
    load_image(spark_line_images[u32(line.counter) & 1], {.s = mirrored_once, .height = 64});
    // Glow blends from the bluish environment colour at texel 0 to the white primitive colour at
    // texel 1. Lit is not for the strip: it is set after the triangles, for what is drawn next.
    constexpr Mix glow{primitive, environment, texel, environment}, cover{zero, zero, zero, texel},
        lit{texel, zero, shade, zero};
    // Only a negative width reverses the winding. Turning the way negates across as well, and two
    // reversed axes cancel out.
    const bool flipped = line.scale->x < 0; // so that the same side is the front
    append(main_gfx_pointer,
           {primitive_colour(0xFFFFFFFF, 255), environment_colour(0x8080FF40), pipe_sync(),
            combine(glow, cover, unchanged, unchanged), render_mode(translucent_surface),
            load_vertices(spark_line_corners, 4), flipped ? triangles(0, 2, 1, 0, 3, 2) : triangles(0, 1, 2, 0, 2, 3),
            pipe_sync(), render_mode(view_surface), combine(lit, cover, unchanged, unchanged)});
}

// --- what a shot strikes off -----------------------------------------------------------------------------------------

static void colour(const Vertex& end, std::array<u8, 4> rgba) {
    for (s32 i = 0; i < 4; ++i) end.colour[i] = rgba[size_t(i)];
}

bool hit_spray_spawn(float x, float y, float z, float floor) {
    const Ptr<ObjectSlot> slot = object_alloc(16, 4, 128);
    if (!slot) return false;
    slot->role = keeper_role;
    slot->enable_bits |= event_is_updated;
    slot->update = callback<hit_spray_update>;
    slot->draw = callback<hit_spray_draw>;
    const Ptr<Sparks> sparks = slot->record.as<Sparks>();
    // Clearing the record also starts frame at 0, which the update counts from.
    fill_memory(sparks.address, 0, sizeof(Sparks));
    sparks->in_use = 2;
    sparks->floor = floor;

    const SparkConstants& constants = *spark_constants;
    matrix_start();
    // Turns the spray relative to the first camera's yaw, or to 0 without a camera. matrix_point
    // below puts each motion through this matrix.
    matrix_rotate_y(float((cameras[0] ? float(cameras[0]->yaw) : 0) + constants.turn));
    for (s32 i = 0; i < Sparks::count; ++i) {
        colour(sparks->vertices[2 * i], {0xFF, 0xFF, 0xC0, 0xFF});
        colour(sparks->vertices[2 * i + 1], {0xFF, 0xD0, 0x80, 0xBF});
        for (const s32 end : {2 * i, 2 * i + 1}) sparks->places[end] = Point{x, y, z};
        // Aside runs from -4 to 3 and up from 0 to 7. The same up feeds both the rise and the
        // forward speed, so sparks that climb faster also fly farther.
        const s32 aside = chance_below(8) - 4, up = chance_below(8);
        sparks->motions[i] =
            matrix_point(2 * (aside + constants.added_speed), constants.rise * (up - 2 + constants.added_speed),
                         up * constants.added_speed);
    }
    return true;
}

void hit_spray_update(Ptr<ObjectSlot> slot) {
    const SparkConstants& constants = *spark_constants;
    const Sparks& sparks = *slot->record.as<Sparks>();
    // Tested before the increment: frame gets to 7 and the eighth update frees the slot. The
    // sparks move on frames 2, 4 and 6, so three times in all.
    if (sparks.frame > 6) {
        object_free(slot);
        return;
    }
    if (++sparks.frame % 2 != 0) return;
    for (s32 i = 0; i < Sparks::count; ++i) {
        const Vector &head = sparks.places[2 * i], &tail = sparks.places[2 * i + 1], &motion = sparks.motions[i];
        // The tail takes the head's old place before the head moves, so each line covers the last
        // step. The other way round it would have no length.
        tail = Point(head);
        motion.y -= constants.gravity;
        head = moved(head, motion);
        if (head.y > sparks.floor) continue;
        head.y = sparks.floor;
        motion.y *= constants.bounce;
        // Chance gives 1 to 4 times speed_kept, drawn separately for x and z, so a spark also
        // changes direction when it lands.
        motion.x *= (chance_below(4) + 1) * constants.speed_kept;
        motion.z *= (chance_below(4) + 1) * constants.speed_kept;
    }
    // Reached first on the second frame. Until then head and tail share one point and there is no
    // line to show.
    slot->drawable = 1;
}

void hit_spray_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    const Sparks& sparks = *slot->record.as<Sparks>();
    // The places are floats that the update works on; the vertices that the display list loads are
    // refreshed from them at each draw.
    for (s32 i = 0; i < 2 * Sparks::count; ++i) line_end_set(sparks.vertices[i], sparks.places[i]);
    constexpr Mix plain{zero, zero, zero, shade};
    append(main_gfx_pointer, {load_matrix(fixed_identity_matrix), pipe_sync(), geometry(cull_back | lit | fogged, 0),
                              geometry(0, depth_buffered | shaded | smooth), combine(plain, plain),
                              render_mode(translucent_lines), load_vertices(sparks.vertices, 2 * Sparks::count)});
    // Ends are paired as in the record: 0 with 1, 2 with 3, up to 12 with 13.
    for (u32 i = 0; i < Sparks::count; ++i) append(main_gfx_pointer, {line(2 * i, 2 * i + 1, 0)});
}

// --- the falling beam ------------------------------------------------------------------------------------------------

bool spawn_falling_beam(float x, float y, float z) {
    const Ptr<ObjectSlot> slot = object_alloc(1, 4, 128);
    if (!slot) return false;
    slot->enable_bits |= event_is_updated | mode_event;
    slot->update = callback<falling_beam_update>;
    slot->draw = callback<falling_beam_draw>;
    slot->drawable = 1;
    const FallingBeam& beam = *slot->record.as<FallingBeam>();
    beam.in_use = 2;
    beam.frame = 0;
    *beam.position = {x, y, z};
    // Both ends start at the same point, so the beam has no length until the update pulls the
    // lower one down.
    for (s32 i = 0; i < 2; ++i) {
        line_end_set(beam.ends[i], {x, y, z});
        colour(beam.ends[i], {240, 240, 255, 120});
    }
    return true;
}

/// Its lower end falls first, and then the upper one.
void falling_beam_update(Ptr<ObjectSlot> slot) {
    constexpr s32 step = 200, length = 1600;
    const FallingBeam& beam = *slot->record.as<FallingBeam>();
    // The slot lives for 100 frames and is freed on the next update, long after both ends have
    // come to rest.
    if (++beam.frame > 100) {
        object_free(slot);
        return;
    }
    // Lower end on frames 1 to 24, upper end from frame 25 on. This is a reference into the
    // vertex, so the assignment below moves the end itself.
    const auto& height = beam.ends[beam.frame < 25 ? 1 : 0].position[1];
    // Each end stops 1600 below the start, which takes 8 steps of 200. From 1000 the lower end
    // reaches -600 on frame 8 and the upper one on frame 32, where the beam has shrunk to nothing.
    height = s16(std::max(height - step, to_s32(float(beam.position->y)) - length));
}

void falling_beam_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    // The two ready-made lists stand on either side of the line, so the vertices and the line
    // command must stay between them.
    append(main_gfx_pointer,
           {load_matrix(fixed_identity_matrix), call(falling_beam_begin),
            load_vertices(slot->record.as<FallingBeam>()->ends, 2), line(0, 1, 0), call(falling_beam_end)});
}

extern const std::span<const RoutineEntry> spark_routines{
    routines<spawn_spark_line, spark_line_update, spark_line_draw, hit_spray_spawn, hit_spray_update, hit_spray_draw,
             spawn_falling_beam, falling_beam_update, falling_beam_draw>};

} // namespace game
