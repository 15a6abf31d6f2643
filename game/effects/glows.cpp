/*
 * Spawns and runs short-lived glowing sprites: glows, flashes, orbs that gather particles, a
 * towering blast, and markers and flares tied to the cradle. A spawner asks `effect_spawn` for a
 * slot, gives it an update and a draw routine, and returns false if none was had. Each frame's
 * update advances the counters kept in the sprite, then either places it again or frees the slot
 * and leaves it alone. Effects start one another: a pulse starts a gathering orb, which draws in
 * particles and ends in a flash and a glow. `timer` and `counter` change their meaning from sprite
 * to sprite.
 */
#include "game/effects/glows.hpp"

#include "game/effects/fire_grids.hpp"
#include "game/effects/sparks.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/props/cradle.hpp"
#include "game/sound/requests.hpp"
#include "game/weapons/missiles.hpp"

#include <algorithm>
#include <numbers>

namespace game {
namespace {

constexpr float quarter_turn = std::numbers::pi_v<float> / 2;
constexpr Point lying{quarter_turn, 0, 0};
// Colours keep their alpha in the lowest byte, so `blue` has an alpha of 0xBE, or 190. Colours
// whose alpha is worked out while drawing are written with a low byte of 00 and joined with
// `alpha`.
constexpr u32 white = 0xFFFFFFFF, blue = 0x001EFFBE;

// The mask keeps a density out of range from spilling into the colour bytes. It wraps and does not
// clamp: 260 would become 4, so callers have to stay within 0 to 255 themselves.
u32 alpha(s32 density) { return u32(density) & 255; }

// The sprite is const, but its fields lead to the slot's own data, so this does change it. Depth,
// `z`, keeps its scale; a negative `by` shrinks, with no stop at zero.
void grow(const SpriteEffect& sprite, double by) {
    sprite.scale->x += by;
    sprite.scale->y += by;
}

/// An orb that gathers draws in a ring of particles at these times.
void draw_in_particles(const SpriteEffect& orb, float size) {
    // The times are matched exactly, so an orb must add one to its timer once a frame and before
    // calling this, or a batch is skipped or repeated. The last batch, at 105, lives 40 frames and
    // is gone at about 145, before either orb ends.
    constexpr s32 times[]{35, 55, 75, 95, 105};
    if (std::ranges::find(times, orb.timer.value()) == std::end(times)) return;
    // Turns a draw and a sign into an offset in steps of ten: a draw of 7 with the sign set gives
    // -70.
    const auto signed_way = [](s32 way, s32 sign) { return float(10 * (sign ? -way : way)); };
    for (int i = 0; i < 20; ++i) {
        // Separate declarations fix the order of the four draws. As arguments of the call below,
        // they could be evaluated in any order.
        const s32 x = chance_below(16), z = chance_below(16), x_sign = chance_below(2), z_sign = chance_below(2);
        spawn_converging_particle(orb.position->x, orb.position->y, orb.position->z, signed_way(x, x_sign), 0,
                                  signed_way(z, z_sign), size);
    }
}

} // namespace

// --- light that grows or flashes -------------------------------------------------------------------------------------

bool spawn_glow(float x, float y, float z, float growth) {
    const auto slot = effect_spawn({.place = {x, y, z}, .angles = lying, .model = glow_square}, callback<glow_update>,
                                   callback<glow_draw>);
    // A glow stays where it is, so `motion->x` is free to hold how much its scale grows each
    // frame.
    if (slot) effect_of(slot).motion->x = growth;
    return bool(slot);
}
void glow_update(Ptr<ObjectSlot> slot) {
    const SpriteEffect& glow = effect_of(slot);
    // The glow grows 40 times and is freed by the update after that. With a growth of 4, as the
    // orbs and the blast ask for, 160 is added to its width and height.
    if (glow.counter >= 40) {
        object_free(slot);
        return;
    }
    grow(glow, glow.motion->x);
    glow.timer = (glow.timer + 1) % 4;
    ++glow.counter;
    effect_place(slot);
}
void glow_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& glow = effect_of(slot);
    effect_draw(effect_matrix(glow), {glow_image, {}, white, 0xFFC80064}, glow.model);
}

bool spawn_flash(float x, float y, float z) {
    return bool(effect_spawn({.place = {x, y, z}, .angles = lying, .scale = {2, 2, 2}, .model = glow_square},
                             callback<flash_update>, callback<flash_draw>));
}
void flash_update(Ptr<ObjectSlot> slot) {
    // The flash is placed by three updates and freed by the fourth.
    if (++effect_of(slot).counter > 3) object_free(slot);
    else effect_place(slot);
}
void flash_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& flash = effect_of(slot);
    effect_draw(effect_matrix(flash), {flash_image, {}, white, 0xFFC800FF}, flash.model);
}

bool flight_spark_spawn(float x, float y, float z) {
    constexpr float size = 0.15f;
    return bool(effect_spawn({.place = {x, y, z}, .scale = {size, size, size}, .model = spark_square, .in_use = 2},
                             callback<flight_spark_update>, callback<flight_spark_draw>));
}
void flight_spark_update(Ptr<ObjectSlot> slot) {
    const SpriteEffect& spark = effect_of(slot);
    // Compares before it counts, so the code below sees 1 to 5 and the sixth update frees the
    // spark.
    if (spark.timer++ >= 5) {
        object_free(slot);
        return;
    }
    // The size is worked out afresh from the timer, not taken from the last frame, so the 0.15 set
    // at the start holds only until the first update.
    const float size = float(spark_light_constants->spark_size - spark.timer * spark_light_constants->spark_loss);
    *spark.scale = {size, size, size};
    effect_place(slot);
}
void flight_spark_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& spark = effect_of(slot);
    // The alpha falls from 215 at timer 1 to 55 at timer 5, which keeps it above zero for the
    // spark's whole life.
    effect_draw(effect_matrix(spark, {spark_light_constants->spark_turn}),
                {flight_spark_image, {}, blue, 0xFFFFFF00 | alpha(255 - 40 * spark.timer)}, spark.model);
}

// --- what gathers ----------------------------------------------------------------------------------------------------

bool spawn_converging_particle(float x, float y, float z, float from_x, float, float from_z, float size) {
    constexpr float frames = 40;
    // No particle may start in line with the centre on either axis: an offset of zero becomes 10.
    // The unnamed height argument is ignored, so particles move level with the orb.
    if (from_x == 0) from_x = 10;
    if (from_z == 0) from_z = 10;
    const auto slot = effect_spawn({.place = {x + from_x, y, z + from_z},
                                    .angles = lying,
                                    .scale = {size, size, size},
                                    .model = spark_square,
                                    .in_use = 2},
                                   callback<converging_particle_update>, callback<converging_particle_draw>);
    // One fortieth of the way back to the centre for each frame. A particle that starts 80 to the
    // side moves by -2.
    if (slot) *effect_of(slot).motion = {from_x / -frames, 0, from_z / -frames};
    return bool(slot);
}
void converging_particle_update(Ptr<ObjectSlot> slot) {
    const SpriteEffect& particle = effect_of(slot);
    // The fortieth update frees the particle before moving it, so it makes 39 moves. The one that
    // began at 80 was last seen 2 away from the centre.
    if (++particle.timer >= 40) {
        object_free(slot);
        return;
    }
    *particle.position = moved(*particle.position, *particle.motion);
    effect_place(slot);
}
void converging_particle_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& particle = effect_of(slot);
    effect_draw(effect_matrix(particle), {ring_image, glow_shape, blue, 0xFFFFFFC8}, particle.model);
}

// Both orbs start almost at nothing and get their size from their updates; only the routines
// differ.
static bool spawn_orb(Point place, ObjectRoutine update, ObjectRoutine draw) {
    return bool(effect_spawn(
        {.place = place, .angles = lying, .scale = {0.01f, 0.01f, 0.01f}, .model = spark_square, .in_use = 2}, update,
        draw));
}

bool spawn_gathering_orb(float x, float y, float z) {
    return spawn_orb({x, float(y - glow_constants->orb_depth), z}, callback<gathering_orb_update>,
                     callback<gathering_orb_draw>);
}
void gathering_orb_update(Ptr<ObjectSlot> slot) {
    const GlowConstants& constants = *glow_constants;
    const SpriteEffect& orb = effect_of(slot);
    // `timer` drives the stages below, while `counter` only drives the fading and is held at zero
    // in the last stage.
    const s32 time = ++orb.timer;
    ++orb.counter;
    draw_in_particles(orb, 0.025f);
    const Point place = *orb.position;
    if (time == 150) spawn_flash(place.x, place.y, place.z);
    // The orb grows through time 99, then shrinks from 100 to 164, with the flash at 150 in the
    // midst of the shrinking.
    if (time < 100) {
        grow(orb, constants.orb_growth);
    } else if (time < 165) {
        // Each axis is checked by itself, so that a step never takes the scale below zero and
        // turns the sprite inside out.
        if (orb.scale->x >= constants.orb_loss) orb.scale->x -= constants.orb_loss;
        if (orb.scale->y >= constants.orb_loss) orb.scale->y -= constants.orb_loss;
    } else {
        // The orb rests at 165, and at 166 a glow covers its return to a tiny size. It grows again
        // from 171 to 259 and is freed at 261.
        if (time == 166) {
            spawn_glow(place.x, place.y, place.z, 4);
            *orb.scale = {0.01f, 0.01f, 0.01f};
        }
        if (time >= 171 && time <= 259) grow(orb, constants.orb_late_growth);
        if (time > 260) {
            object_free(slot);
            return;
        }
        // `gathering_orb_draw` subtracts this from 255. It has faded the orb to 91 by time 164;
        // zero makes it fully opaque again.
        orb.counter = 0;
    }
    effect_place(slot);
}
void gathering_orb_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& orb = effect_of(slot);
    effect_draw(effect_matrix(orb), {ring_image, glow_shape, blue, 0xFFFFFF00 | alpha(255 - orb.counter)}, orb.model);
}

bool spawn_charge_orb(float x, float y, float z) {
    return spawn_orb({x, y, z}, callback<charge_orb_update>, callback<charge_orb_draw>);
}
void charge_orb_update(Ptr<ObjectSlot> slot) {
    const SparkLightConstants& constants = *spark_light_constants;
    const SpriteEffect& orb = effect_of(slot);
    const s32 time = ++orb.timer;
    draw_in_particles(orb, 0.06f);
    // At 151 the orb gives way to a glow above it and a falling beam below it. Both are spawned
    // from its place before the slot is freed.
    if (time > 150) {
        const Point place = *orb.position;
        spawn_glow(place.x, float(place.y + constants.glow_over_orb), place.z, 4);
        spawn_falling_beam(place.x, float(place.y - constants.beam_under_orb), place.z);
        object_free(slot);
        return;
    }
    // Grows for 99 frames and shrinks for the 51 from 100 to 150.
    grow(orb, time < 100 ? double(constants.orb_growth) : -double(constants.orb_loss));
    effect_place(slot);
}
void charge_orb_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& orb = effect_of(slot);
    effect_draw(effect_matrix(orb), {ring_image, glow_shape, blue, white}, orb.model);
}

bool spawn_pulse(float x, float y, float z) {
    return bool(effect_spawn({.place = {x, y, z}, .angles = lying, .model = pulse_model, .in_use = 2},
                             callback<pulse_update>, callback<pulse_draw>));
}
void pulse_update(Ptr<ObjectSlot> slot) {
    const GlowConstants& constants = *glow_constants;
    const SpriteEffect& pulse = effect_of(slot);
    const s32 time = ++pulse.timer;
    // Every third frame moves on one image. Image 15 is reached at time 45; from 48 on, the last
    // three, 13 to 15, repeat until the pulse is gone.
    if (time % 3 == 0 && ++pulse.counter > 15) pulse.counter = 13;
    if (time == 10)
        spawn_gathering_orb(pulse.position->x, float(pulse.position->y - constants.orb_under_pulse), pulse.position->z);
    // Shrinking starts at 46 and has no fixed end: the pulse is freed, unplaced, as soon as its
    // width falls below zero.
    if (time >= 46) grow(pulse, -double(constants.pulse_loss));
    if (pulse.scale->x < 0) object_free(slot);
    else effect_place(slot);
}
void pulse_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    const SpriteEffect& pulse = effect_of(slot);
    // Two neighbouring images are loaded, and the second is held at 15 so as not to read past the
    // table.
    const s32 image = std::clamp<s32>(pulse.counter, 0, 15);
    append(main_gfx_pointer, {load_matrix(effect_matrix_scaled_again(pulse)), pipe_sync()});
    load_images(pulse_images[u32(image)], pulse_images[u32(std::min(image + 1, 15))],
                {grey, bits_4, repeated, repeated});
    // The alpha goes 0, 85, 170 over the three frames that an image is kept and is back at 0 when
    // `counter` moves on. At time 44, images 14 and 15 are loaded with 170.
    append(main_gfx_pointer, {primitive_colour(0xFFFFFF00 | u32(pulse.timer % 3 * 85), 255),
                              environment_colour(0x3264FFFF), call(pulse.model)});
}

// --- a blast as high as a tower --------------------------------------------------------------------------------------

static void play_blast(u16 sound) { sound_play(4, sound, 127, 64, sound_get_acoustics_reverb()); }

bool spawn_blast(float x, float y, float z) {
    return bool(effect_spawn(
        {.place = {x, y, z}, .scale = {0.1f, 0.1f, 0.1f}, .model = blast_model, .draw_key = 2, .in_use = 2},
        callback<blast_update>, callback<blast_draw>));
}
void blast_update(Ptr<ObjectSlot> slot) {
    // The names do not tell which blast plays which: both kinds play 85 at once and 84 later, and
    // distance only changes when.
    constexpr u16 near_sound = 85, far_sound = 84;
    const GlowConstants& constants = *glow_constants;
    const SpriteEffect& blast = effect_of(slot);
    if (blast.counter >= 150) {
        object_free(slot);
        return;
    }
    const s32 time = ++blast.counter;
    // Here `timer` is the number of the image, going round the table, and `counter` is the age.
    blast.timer = (blast.timer + 1) % s32(blast_images.count);
    const Point place = *blast.position;
    if (time == 1) {
        for (const u8 lies : {0, 1}) spawn_blast_ring(place.x, place.y, place.z, lies);
        spawn_glow(place.x, float(place.y + constants.blast_glow_height), place.z, 4);
        play_blast(near_sound);
    }
    const bool is_far = place.z > 5000; // and is heard and seen later
    if (is_far && time == 40) spawn_glow(place.x, float(place.y + constants.far_blast_glow_height), place.z, 4);
    // A near blast sounds at 4 and grows from 5 on; a far one sounds at 44 and grows from 45. Both
    // are freed after 150 frames, so the far one has 106 frames of growth and the near one 146.
    if (time == (is_far ? 44 : 4)) play_blast(far_sound);
    if (time > (is_far ? 44 : 4)) {
        const double growth = is_far ? constants.far_blast_growth : constants.blast_growth;
        blast.scale->x += growth;
        blast.scale->z += growth;
        blast.scale->y += is_far ? constants.far_blast_rise : constants.blast_rise;
    }
    effect_place(slot);
}
void blast_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    const SpriteEffect& blast = effect_of(slot);
    // Nothing is drawn until the second update, so the tiny starting size with its rings and glow
    // comes first.
    if (blast.counter < 2) return;
    const u32 image = u32(blast.timer) % blast_images.count;
    // The lookup mode outlasts this model in the display list. It is switched on for the palette
    // image and has to be switched off again after the call, or what is drawn next would be looked
    // up too.
    append(main_gfx_pointer, {load_matrix(effect_matrix(blast)), pipe_sync(), texture_lookup(rgba_lookup)});
    load_image(blast_images[image], {.format = colour_index, .s = mirrored_once});
    load_colours(blast_palettes[image], 16);
    append(main_gfx_pointer, {call(blast.model), texture_lookup(no_lookup)});
}

bool spawn_blast_ring(float x, float y, float z, u8 lies) {
    constexpr EffectStart pillar{.place{}, .scale = {0.01f, 5, 0.01f}, .in_use = 2},
        ray{.place{}, .angles = {quarter_turn, -quarter_turn * 2 / 3, 0}, .scale = {5, 0.02f, 0.02f}, .in_use = 2};
    // A copy, since the place and model are filled in for each ring. The pillar is thin and tall;
    // the ray is long, thin and tilted by -60 degrees.
    EffectStart start = lies ? ray : pillar;
    start.place = {x, lies ? y + 10 : y, z};
    start.model = spark_square;
    const auto slot = effect_spawn(start, callback<blast_ring_update>, callback<blast_ring_draw>);
    // The ray starts near the end of the count in `blast_ring_update`: it is placed at 99 and 100
    // and freed by its third update, while the pillar is placed a hundred times.
    if (slot && lies) effect_of(slot).timer = 98;
    return bool(slot);
}
void blast_ring_update(Ptr<ObjectSlot> slot) {
    const SpriteEffect& ring = effect_of(slot);
    ++ring.counter;
    if (++ring.timer > 100) object_free(slot);
    else effect_place(slot);
}
void blast_ring_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& ring = effect_of(slot);
    effect_draw(effect_matrix(ring, {spark_light_constants->ring_turn, false}), {ring_image, glow_shape}, ring.model);
}

// --- on the cradle ---------------------------------------------------------------------------------------------------

static bool cradle_has(CradleMotion motion) { return !machine_is_elsewhere() && cradle && cradle->motions.has(motion); }

static Ptr<ObjectSlot> spawn_marker(ObjectRoutine update, ObjectRoutine draw) {
    return effect_spawn({.place{}, .scale = {0.9f, 0.9f, 0.9f}, .model = glow_square}, update, draw);
}
// Keeps a marker at an offset from the cradle and turned by the line from `event_target[0]` to
// `event_eye[0]`. `turn` is taken off the pitch.
static void keep_on_cradle(Ptr<ObjectSlot> slot, double x, double y, double z, double turn) {
    // This has to come before `cradle` is read below, as it also covers a null cradle.
    if (!cradle_has(cradle_is_intact)) {
        object_free(slot);
        return;
    }
    const SpriteEffect& marker = effect_of(slot);
    ++marker.counter;
    const Point machine = *cradle->position, eye = event_eye[0], target = event_target[0];
    *marker.position = {float(machine.x + x), float(machine.y + y), float(machine.z + z)};
    *marker.angles = {float(atan2_f32(plan_distance(target, eye), eye.y - target.y) - turn),
                      atan2_f32(eye.x - target.x, eye.z - target.z), 0};
    effect_place(slot);
    // The count goes round in 61 frames. `draw_marker` shows 0 to 31 and hides 32 to 60, so the
    // marker blinks: 32 frames on, 29 off.
    if (marker.counter >= 61) marker.counter = 0;
}
static void draw_marker(Ptr<ObjectSlot> slot, u32 bright, u32 dim) {
    constexpr s16 eyrie = 3;
    const SpriteEffect& marker = effect_of(slot);
    // The record is checked for null before its area is read. The cradle is asked again because
    // drawing is a routine of its own.
    if (player_records[0] && player_records[0]->area == eyrie && cradle_has(cradle_is_intact) && marker.counter <= 31)
        effect_draw(effect_matrix(marker), {flash_image, {}, bright, dim}, marker.model);
}

bool spawn_follow_marker() { return bool(spawn_marker(callback<follow_marker_update>, callback<follow_marker_draw>)); }
void follow_marker_update(Ptr<ObjectSlot> slot) {
    constexpr s32 lid = 5;
    const GlowConstants& c = *glow_constants;
    // The arguments are evaluated before `keep_on_cradle` can check the cradle, hence the test for
    // null here. The height follows part 5 as it moves.
    keep_on_cradle(slot, c.marker_x, cradle ? c.marker_y + cradle->places[lid].y : 0.0, -double(c.marker_z),
                   c.marker_turn);
}
void follow_marker_draw(Ptr<ObjectSlot> slot) { draw_marker(slot, 0xFF6464FF, 0xFF0000FF); }

bool spawn_green_follow_marker() {
    const auto slot = spawn_marker(callback<green_follow_marker_update>, callback<green_follow_marker_draw>);
    // A head start of ten frames puts its blinking out of step with the other marker when both are
    // spawned together.
    if (slot) effect_of(slot).timer = effect_of(slot).counter = 10;
    return bool(slot);
}
void green_follow_marker_update(Ptr<ObjectSlot> slot) {
    const GlowConstants& c = *glow_constants;
    keep_on_cradle(slot, 0, -double(c.marker_b_y), c.marker_b_z, c.marker_b_turn);
}
void green_follow_marker_draw(Ptr<ObjectSlot> slot) { draw_marker(slot, 0x64FF64FF, 0x64FF00FF); }

namespace {
struct Flare {
    // An index into `cradle->places`, whose entry is added to the flare's own offset.
    s32 part; // on which it burns
    Point place;
    Point scale;
    u32 colour;
};
// Only `pillar` has a width of 4, and `spawn_flare` knows it by that. Another shape with this
// width would be turned as well.
constexpr Point high{3, 5, 1}, flat{3, 0.5f, 1}, square{3, 1, 1}, pillar{4, 7, 1};
// The index is the variant given to `spawn_flare`. The part and place of the first row are not
// used, as `flare_update` puts that flare at `event_target[0]`.
constexpr Flare flares[]{
    {0, {}, high, 0xFF7D0000}, // before the eye
    {0, {37, -9, -131}, high, 0xFF910000},
    {0, {-37, -9, -131}, high, 0xFF910000},
    {1, {286, 17, -201}, flat, 0xFF500000},
    {1, {-286, 17, -201}, flat, 0xFF500000},
    {0, {0, -170, -240}, flat, 0xFF500000},
    {1, {-286, 50, -260}, square, 0xFF910000},
    {1, {286, 50, -260}, square, 0xFF910000},
    {0, {76, 38, -201}, high, 0xFF7D0000},
    {0, {-76, 38, -201}, high, 0xFF7D0000},
    {1, {136, 16, -301}, pillar, 0xFF640000},
    {1, {-136, 16, -301}, pillar, 0xFF640000},
};
const Flare& flare_of(const SpriteEffect& sprite) {
    // The cast makes a negative number huge, so that it fails the range check too. Whatever is out
    // of range, such as 12, gets row 1.
    const u32 variant = u32(sprite.timer);
    return flares[variant < std::size(flares) ? variant : 1];
}
} // namespace

bool spawn_flare(u8 variant) {
    const auto slot = effect_spawn({.place{}, .model = flare_model}, callback<flare_update>, callback<flare_draw>);
    if (!slot) return false;
    const SpriteEffect& sprite = effect_of(slot);
    // Not a time here: it keeps the variant for the flare's whole life, and `flare_of` finds the
    // row by it.
    sprite.timer = variant;
    sprite.counter = 180; // fades
    const Flare& flare = flare_of(sprite);
    *sprite.scale = flare.scale;
    *sprite.angles = {0, quarter_turn, flare.scale.x == pillar.x ? quarter_turn : 0};
    // The flare still has the empty place it was spawned with; `flare_update` works out the real
    // one.
    slot->drawable = 0;
    return true;
}
void flare_update(Ptr<ObjectSlot> slot) {
    // Flares have no lifetime of their own and go when the cradle stops burning. The check also
    // guards the reading of `cradle` below.
    if (!cradle_has(cradle_is_burning)) {
        object_free(slot);
        return;
    }
    const SpriteEffect& sprite = effect_of(slot);
    const Flare& flare = flare_of(sprite);
    *sprite.position =
        sprite.timer == 0 ? event_target[0] : moved(moved(*cradle->position, flare.place), cradle->places[flare.part]);
    effect_place(slot);
}
void flare_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& sprite = effect_of(slot);
    effect_draw(effect_matrix(sprite),
                {flare_image, glow_shape, white, flare_of(sprite).colour | alpha(180 - sprite.counter)}, sprite.model);
    // The count falls with each drawing, not each update, and it makes the flare appear: alpha is
    // 0 at first, then 6, and reaches 180 at the thirty-first drawing, where it stays.
    sprite.counter = std::max(sprite.counter - 6, 0);
}

// A const at namespace level is private to its source file unless declared `extern`. Helpers such
// as `spawn_orb` and `keep_on_cradle` are called only from here and are not listed.
extern const std::span<const RoutineEntry> glow_routines{
    routines<spawn_glow, glow_update, glow_draw, spawn_flash, flash_update, flash_draw, flight_spark_spawn,
             flight_spark_update, flight_spark_draw, spawn_converging_particle, converging_particle_update,
             converging_particle_draw, spawn_gathering_orb, gathering_orb_update, gathering_orb_draw, spawn_charge_orb,
             charge_orb_update, charge_orb_draw, spawn_pulse, pulse_update, pulse_draw, spawn_blast, blast_update,
             blast_draw, spawn_blast_ring, blast_ring_update, blast_ring_draw, spawn_follow_marker,
             follow_marker_update, follow_marker_draw, spawn_green_follow_marker, green_follow_marker_update,
             green_follow_marker_draw, spawn_flare, flare_update, flare_draw>};

} // namespace game
