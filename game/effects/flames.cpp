/*
 * Runs sprite effects for fire, smoke and glow, which share one kind of record but use its timer,
 * counter and variant in different ways. Flames and smoke puffs step through a row of images, each
 * mixed with the next, and are freed after the last; a start below zero delays them. The glow, the
 * machine's smoke and the puff of a shot count frames and change their place or density instead.
 * The burst routines combine single sprites with staggered starts and report true even if there
 * was no room, while the single spawns report false.
 */
#include "game/effects/flames.hpp"

#include "game/effects/fire_grids.hpp"
#include "game/game_state.hpp"
#include "game/math/random.hpp"
#include "game/math/trigonometry.hpp"
#include "game/props/great_bird.hpp"
#include "game/world/areas.hpp"
#include "game/world/character.hpp"
#include "game/world/lights.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr s32 last_image = images_of_flames - 1;
constexpr s32 frames_per_flame = 2, frames_per_smoke = 5; // for each image

// --- beginning -------------------------------------------------------------------------------------------------------

/// Within a metre around the place.
Point scattered(Point place) {
    const auto offset = [] {
        // Draws that are not negative give -7 to 9 steps of 6, so -42 to 54 on each axis; the
        // places lean towards larger values.
        const s32 ahead = s32(random_u32()) % 10, back = s32(random_u32()) % 8;
        return float(6 * (ahead - back));
    };
    place.x += offset();
    place.y += offset();
    place.z += offset();
    return place;
}

bool spawn(Point place, float size, s32 start, Ptr<DisplayCommand> model, ObjectRoutine update, ObjectRoutine draw) {
    const Ptr<ObjectSlot> slot =
        effect_spawn({.place = place, .scale = {size, size, size}, .model = model}, update, draw);
    if (!slot) return false;
    // A negative start makes the sprite wait: burn counts it up, and it is not drawn before it
    // reaches 0.
    effect_of(slot).timer = start;
    effect_stand(effect_of(slot));
    return true;
}

ObjectRoutine smoke_draw_of(s32 look) {
    return look == dark_smoke    ? callback<smoke_sprite_draw_dark>
           : look == light_smoke ? callback<smoke_sprite_draw_light>
                                 : ObjectRoutine();
}

// --- living ----------------------------------------------------------------------------------------------------------

void burn(Ptr<ObjectSlot> slot, s32 frames_per_image, double rise) {
    const SpriteEffect& sprite = effect_of(slot);
    const s32 time = ++sprite.timer;
    if (time < 0) return;
    // Time 0 is left out, as it divides evenly too and would skip an image at the start. With 5
    // frames for each image, the steps come at 5, 10, 15.
    if (time > 0 && time % frames_per_image == 0) ++sprite.counter;
    sprite.position->y += rise;
    if (sprite.counter > last_image) object_free(slot);
}

// What sets flames and smoke apart. The lowest byte of bright and dim has to be 0, because
// draw_burning puts the share of the next image and the opacity there.
struct BurningLook {
    Ptr<u32> images;
    ImageShape shape;
    s32 frames_per_image;
    Ptr<u8> fades;
    s32 fades_from; // this frame on
    u32 bright, dim;
    Facing facing;
    u8 detail = 255; // models may mix by it, too
};
void draw_burning(const SpriteEffect& sprite, const BurningLook& look) {
    using namespace gfx;
    const s32 time = sprite.timer, image = std::min<s32>(sprite.counter, last_image);
    // How far the sprite has gone over to the next image: 2 frames into an image of 5, it is 2 *
    // 255 / 5 = 102. The time must not be negative, which both callers check.
    const u32 next_share = u32(time % look.frames_per_image * 255 / look.frames_per_image);
    // The fade grows with each frame past fades_from: a table value of 20 gives 60 after 3 frames,
    // and so an opacity of 195. The mask wraps, so a product of 256 would be opaque again, and
    // before fades_from only a table value of 0 keeps the sprite opaque.
    const u32 faded = u32((time - look.fades_from) * look.fades[image]) & 255;
    effect_stand(sprite);
    append(main_gfx_pointer, {load_matrix(effect_matrix(sprite, look.facing)), pipe_sync()});
    // The last image has no successor and is mixed with itself.
    load_images(look.images[image], look.images[std::min(image + 1, last_image)], look.shape);
    append(main_gfx_pointer, {primitive_colour(look.bright | next_share, look.detail),
                              environment_colour(look.dim | (255 - faded)), call(sprite.model)});
}

void draw_flame(Ptr<ObjectSlot> slot, Ptr<u32> images, double turn) {
    constexpr ImageShape shape{gfx::grey_alpha, gfx::bits_8, repeated, repeated};
    const SpriteEffect& flame = effect_of(slot);
    if (flame.timer < 0) return;
    draw_burning(flame, {images, shape, frames_per_flame, flame_fades, 10, 0xFFFFFF00, 0xFF7D0000, {turn, true, true}});
}
void draw_smoke(Ptr<ObjectSlot> slot, u32 bright, u32 dim, double turn, u8 detail) {
    constexpr ImageShape shape{gfx::grey, gfx::bits_4, repeated, repeated};
    const Facing facing{.turn = turn, .scales = true, .upright_in_scenes = true};
    const SpriteEffect& smoke = effect_of(slot);
    if (smoke.timer < 0 || !object_in_view_test(smoke.position, 1)) return;
    draw_burning(smoke, {smoke_images, shape, frames_per_smoke, smoke_fades, 25, bright, dim, facing, detail});
}

} // namespace

// --- flames and smoke ------------------------------------------------------------------------------------------------

bool spawn_smoke_sprite(Ptr<Vector> place, Ptr<Vector>, s32 look, s32 start, float size) {
    Point at = *place;
    // A sprite that starts at once stands right above the place. A delayed one is higher,
    // scattered and smaller, so that the sprites of a group do not coincide.
    at.y += start == 0 ? 50 : 90;
    if (start != 0) {
        at = scattered(at);
        size = float(size - flame_constants->scattered_smoke_loss);
    }
    return spawn(at, size, start, smoke_model, callback<smoke_sprite_update>, smoke_draw_of(look));
}

bool spawn_flame_sprite(Ptr<Vector> place, Ptr<Vector>, s32 start, float size, s32 look) {
    Point at = *place;
    at.y += 50;
    if (start != 0) at = scattered(at);
    const double loss = start == 0 ? flame_constants->flame_loss : flame_constants->scattered_flame_loss;
    const ObjectRoutine draw = look == plain_flame   ? callback<flame_sprite_draw>
                               : look == flash_flame ? callback<flame_sprite_draw_alt>
                                                     : ObjectRoutine();
    if (!spawn(at, float(size - loss), start, flame_model, callback<flame_sprite_update>, draw)) return false;
    // The flash belongs to the area of the first player, not to the flame's place, and each such
    // flame starts it anew.
    if (look == flash_flame && player_records[0]) {
        flash_frame = 0;
        flashing_area = player_records[0]->area;
    }
    return true;
}

bool spawn_rising_smoke_puff(Ptr<Vector> place, Ptr<Vector>, s32 look, s32 start, float size) {
    return spawn({place->x, place->y + 50, place->z}, size, start, smoke_model, callback<rising_smoke_update>,
                 smoke_draw_of(look));
}

// Three flames that light up 4 frames apart, the first right above the place and the others
// scattered. Mind the order of arguments: flames take start, size, look, but smoke takes look,
// start, size, and the numbers convert into each other without an error.
static bool spawn_flames(Ptr<Vector> place, s32 look) {
    for (const s32 start : {0, -4, -8}) spawn_flame_sprite(place, null, start, 2.5f, look);
    return true;
}
bool spawn_fire_burst_dark_smoke(Ptr<Vector> place, Ptr<Vector>) {
    // Waits 8 frames, so the smoke appears together with the third flame.
    spawn_smoke_sprite(place, null, dark_smoke, -8, 3);
    return spawn_flames(place, plain_flame);
}
bool spawn_fire_burst_light_smoke(Ptr<Vector> place, Ptr<Vector>) {
    spawn_smoke_sprite(place, null, light_smoke, -8, 3);
    return spawn_flames(place, plain_flame);
}
bool spawn_fire_burst(Ptr<Vector> place, Ptr<Vector>) { return spawn_flames(place, plain_flame); }
bool spawn_fire_burst_alt(Ptr<Vector> place, Ptr<Vector>) { return spawn_flames(place, flash_flame); }
bool spawn_smoke_pair(Ptr<Vector> place, Ptr<Vector>) {
    for (const s32 start : {0, -5}) spawn_smoke_sprite(place, null, light_smoke, start, 2.5f);
    return true;
}

void flame_sprite_update(Ptr<ObjectSlot> slot) { burn(slot, frames_per_flame, 0); }
void smoke_sprite_update(Ptr<ObjectSlot> slot) {
    // Taller smoke rises faster, in step with its scale; a rising puff keeps one pace at any size.
    burn(slot, frames_per_smoke, flame_constants->smoke_rise * effect_of(slot).scale->y);
}
void rising_smoke_update(Ptr<ObjectSlot> slot) { burn(slot, frames_per_smoke, flame_constants->puff_rise); }

void flame_sprite_draw(Ptr<ObjectSlot> slot) { draw_flame(slot, flame_images, flame_constants->flame_turn); }
void flame_sprite_draw_alt(Ptr<ObjectSlot> slot) {
    draw_flame(slot, flash_flame_images, flame_constants->flash_flame_turn);
}
void smoke_sprite_draw_dark(Ptr<ObjectSlot> slot) {
    draw_smoke(slot, 0x00000000, 0x46282800, flame_constants->dark_smoke_turn, 0);
}
void smoke_sprite_draw_light(Ptr<ObjectSlot> slot) {
    draw_smoke(slot, 0xFAFAFA00, 0x46323200, flame_constants->light_smoke_turn, 255);
}

// --- the glow of an area ---------------------------------------------------------------------------------------------

bool spawn_area_glow(Ptr<Vector> place, float width, float height, u32, s16 area) {
    const Ptr<ObjectSlot> slot = effect_spawn({.place = {place->x, place->y + 100 * height, place->z},
                                               .scale = {width, height, width},
                                               .model = glow_model,
                                               .draw_key = 32},
                                              callback<area_glow_update>, callback<area_glow_draw>);
    if (slot) effect_of(slot).variant = area;
    return bool(slot);
}

/// It grows brighter for 6 seconds, stays, and fades for 6.
void area_glow_update(Ptr<ObjectSlot> slot) {
    const SpriteEffect& glow = effect_of(slot);
    auto& level = glow.counter;
    // From a timer and level of 0, the level climbs to 180, holds until the timer passes 1000, and
    // then takes 180 frames back to 0. The step up must come before the test for 0, or such a glow
    // would end in its first update.
    if (glow.timer < 180) ++level;
    if (glow.timer > 1000) --level;
    if (level == 0) {
        object_free(slot);
        return;
    }
    ++glow.timer;
    effect_place(slot);
}

void area_glow_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& glow = effect_of(slot);
    if (!player_records[0] || player_records[0]->area != glow.variant) return;
    // The picture is the stage's fire grid, so it flickers only while that grid is updated. The
    // level goes into the lowest byte of the second colour.
    effect_draw(effect_matrix(glow, {flame_constants->glow_turn}),
                {fire_image, glow_shape, 0xFF5A00FF, 0x28140000 | (u32(glow.counter) & 255)}, glow.model);
}

// --- a machine's smoke -----------------------------------------------------------------------------------------------

// Its sprites keep an image, a heading and their kind where others have their motion.
static bool lasts(const SpriteEffect& smoke) { return s32(smoke.motion->z) == lasting_smoke; }

bool spawn_drifting_smoke(Ptr<Body> machine, Ptr<Vector> offset, float pitch, float heading, s32 speed, s32 kind) {
    // Cut to a byte, the kind survives its stay in motion's z, as a float holds such small whole
    // numbers exactly.
    kind &= 255;
    const float size = float(kind == smoke_to_viewer ? chance_below(4) + 10 : 15);
    const Point from = *machine->position, by = *offset;
    const Ptr<ObjectSlot> slot =
        effect_spawn({.place = {from.x + by.x, from.y + by.y, from.z + by.z},
                      .angles = kind == smoke_to_viewer ? Point{} : Point{pitch, heading, 0},
                      .scale = kind == lasting_smoke ? Point{30, 20, 20} : Point{size, size, size},
                      .model = glow_model,
                      .draw_key = 32},
                     callback<drifting_smoke_update>, callback<drifting_smoke_draw>);
    if (!slot) return false;
    const SpriteEffect& smoke = effect_of(slot);
    // The heading passed in only turns the sprite. The machine's own heading steers the drift and
    // is taken once, so a later turn of the machine does not bend the path.
    smoke.counter = speed;
    *smoke.motion = {float(chance_below(4) + 3), machine->heading, float(kind)};
    return true;
}

void drifting_smoke_update(Ptr<ObjectSlot> slot) {
    const SpriteEffect& smoke = effect_of(slot);
    // Lasting smoke has its own time of 300 frames; the other kinds end after 90, or as soon as
    // bird_smokes is cleared.
    if ((!lasts(smoke) && !bird_smokes) || smoke.timer > (lasts(smoke) ? 300 : 90)) {
        object_free(slot);
        return;
    }
    const float speed = float(smoke.counter), heading = smoke.motion->y;
    // Moves against the heading: at a heading of 0 and a speed of 10, z falls by 10 a frame and x
    // stays.
    smoke.position->x -= speed * sin_f32(heading);
    smoke.position->z -= speed * cos_f32(heading);
    ++smoke.timer;
    effect_place(slot);
}

void drifting_smoke_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& smoke = effect_of(slot);
    // Tested here as well as in the update, because bird_smokes may be cleared before the next
    // update frees the slot.
    if (!lasts(smoke) && !bird_smokes) return;
    const bool turns = s32(smoke.motion->z) == smoke_to_viewer;
    effect_draw(turns ? effect_matrix(smoke, {flame_constants->drifting_smoke_turn}) : effect_matrix(smoke),
                {smoke_images[to_u32(smoke.motion->x.value()) % images_of_flames],
                 {.s = mirrored_once},
                 lasts(smoke) ? 0xC8BEBEFFu : 0xFFFFFFFFu,
                 lasts(smoke) ? 0x544040B4u : 0x404040B4u},
                smoke.model);
}

// --- the puff of a shot ----------------------------------------------------------------------------------------------

bool rising_puff_spawn(Ptr<Vector> place, s16 image) {
    if (game_mode_bits.has(event_is_updated)) return false;
    const Ptr<ObjectSlot> slot = effect_spawn({.place = *place, .model = puff_model, .draw_key = 32, .in_use = 8},
                                              callback<rising_puff_update>, callback<rising_puff_draw>);
    if (!slot) return false;
    const SpriteEffect& puff = effect_of(slot);
    puff.counter = 255; // its density
    puff.variant = image;
    return true;
}

void rising_puff_update(Ptr<ObjectSlot> slot) {
    const PuffConstants& constants = *puff_constants;
    const SpriteEffect& puff = effect_of(slot);
    // With a timer from 0, the density of 255 holds for three updates, then goes 215, 175, 135,
    // 95, 55, 15 and stays there; the test against 40 keeps it from falling below zero.
    if (puff.timer >= 3 && puff.counter > 40) puff.counter -= 40;
    if (puff.timer > 10) {
        object_free(slot);
        return;
    }
    // A negative entry cannot be an index, so area 0 stands in for it.
    const s16 area = std::max<s16>(current_areas[0].first, 0);
    const double drift = stage_areas[u32(area)].flags.has(Area::closed) ? double(constants.drift_indoors) : 2;
    // Both axes get the same amount, so the puff drifts along the diagonal whichever way the shot
    // went.
    puff.position->x += drift;
    puff.position->z += drift;
    puff.position->y += 1;
    puff.scale->x += constants.growth;
    puff.scale->y += constants.growth;
    ++puff.timer;
    effect_stand(puff);
}

void rising_puff_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& puff = effect_of(slot);
    if (!object_in_view_test(puff.position, 1)) return;
    // The remainder keeps the index within the table, whatever image was passed at the spawn.
    const u32 image = puffs_of_shots[u32(puff.variant) % puffs_of_shots.count];
    effect_draw_veil(effect_matrix(puff, {puff_constants->turn, true, true}),
                     {image, {}, 0xFFFFFF00 | (u32(puff.counter) & 255)}, puff.model);
}

extern const std::span<const RoutineEntry> flame_routines{
    routines<spawn_smoke_sprite, spawn_flame_sprite, spawn_rising_smoke_puff, spawn_fire_burst_dark_smoke,
             spawn_fire_burst_light_smoke, spawn_fire_burst, spawn_fire_burst_alt, spawn_smoke_pair, spawn_area_glow,
             spawn_drifting_smoke, rising_puff_spawn, flame_sprite_update, smoke_sprite_update, rising_smoke_update,
             flame_sprite_draw, flame_sprite_draw_alt, smoke_sprite_draw_dark, smoke_sprite_draw_light,
             area_glow_update, area_glow_draw, drifting_smoke_update, drifting_smoke_draw, rising_puff_update,
             rising_puff_draw>};

} // namespace game
