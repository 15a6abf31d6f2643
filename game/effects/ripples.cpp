/*
 * Runs two kinds of ripple on water: one tied to a character's foot, which shows when that foot
 * goes down through the surface, and one that plays once where a shot goes in. Both are made by
 * the local spawn at full density and drawn by the local draw, which picks an image by frame
 * number and takes the alpha from counter. A step ripple is a small state machine kept in variant,
 * and it starts over after each fade until its character leaves. A splash frees itself once it has
 * faded.
 */
#include "game/effects/ripples.hpp"

#include "game/characters/character_sounds.hpp"
#include "game/effects/rings.hpp"
#include "game/game_state.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/stages.hpp"
#include "game/weapons/hits.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"

#include <algorithm>

namespace game {
namespace {

enum StepState : s16 { foot_is_under_water, foot_is_above_water, ripple_is_seen };
constexpr s32 full_density = 255, loss = 50; // in a frame
constexpr u16 left_foot = 32, right_foot = 64;

const Character& owner_of(Ptr<ObjectSlot> ripple) { return *ripple->owner->record.as<Character>(); }

/// Whether the character wades where he is.
bool map_has_ripples(const Character& character) {
    // The listed maps are settled before the stage data is looked at, so map 29 says no outside
    // area 3 even with stage data 24.
    switch (current_map) {
    case 0:
    case 14:
    case 16:
    case 25:
    case 43: return true;
    case 29: return character.area == 3;
    default: return stage_data_index == 24;
    }
}

u32 image_of(s32 frame) {
    // Each table holds three images, so frames outside 0 to 2 take the nearest one.
    const u32 i = u32(std::clamp(frame, 0, 2));
    switch (stage_data_index) {
    case 0: return ripple_images_of_set_0[i];
    case 6: return ripple_images_of_set_6[i];
    case 7: return ripple_images_of_set_7[i];
    default: return ripple_images[i];
    }
}
void draw(const SpriteEffect& ripple, s32 frame) {
    // The low byte of the colour is the alpha: a counter of 155 gives 0xFFFFC89B.
    effect_draw_veil(effect_matrix(ripple, {ripple_constants->turn, false, true}),
                     {image_of(frame), {}, 0xFFFFC800 | (u32(ripple.counter) & 255)}, ripple.model);
}

Ptr<ObjectSlot> spawn(Point place, Point scale, u16 in_use, ObjectRoutine update, ObjectRoutine draw) {
    const Ptr<ObjectSlot> slot = effect_spawn(
        {.place = place, .scale = scale, .model = ripple_model, .draw_key = 32, .in_use = in_use}, update, draw);
    if (!slot) return slot;
    slot->enable_bits |= mode_event;
    effect_of(slot).counter = full_density;
    effect_stand(effect_of(slot));
    return slot;
}

void foot_comes_down(const SpriteEffect& ripple, const Character& character) {
    // Left and right foot have neighbouring sounds: 18 and 19 for a runner, 8 and 9 otherwise.
    u16 sound = character.runs != 0 ? 18 : 8;
    if (ripple.in_use != left_foot) ++sound;
    constexpr s32 volume = 100, middle = 64;
    const s32 reverb = sound_get_acoustics_reverb();
    if (character.slot->role == player_role) {
        sound_play(4, sound, volume, middle, reverb);
    } else {
        const Local<s16> heard, pan;
        character_sound_volume_pan(pointer_to(character), volume, heard, pan);
        sound_play(1, sound, *heard, *pan, reverb);
    }
    spawn_water_ring(pointer_to(character), ripple.position->x, ripple.position->y, ripple.position->z);
}

} // namespace

// --- steps -----------------------------------------------------------------------------------------------------------

void spawn_step_ripple(Ptr<ObjectSlot> character, s32 foot) {
    const s16 set = stage_data_index;
    const Point scale = set == 0 ? Point{1.2f, 0.5f, 1.2f} : set == 24 ? Point{1.5f, 0.75f, 1.5f} : Point{1, 0.5f, 1};
    // in_use also remembers which foot this is, and the update reads it back. The place is only
    // provisional, since nothing is drawn until a step moves the ripple under the foot.
    const Ptr<ObjectSlot> slot = spawn({0, water_height, 0}, scale, foot == 4 ? left_foot : right_foot,
                                       callback<step_ripple_update>, callback<step_ripple_draw>);
    if (slot) slot->owner = character;
}

void step_ripple_update(Ptr<ObjectSlot> slot) {
    const SpriteEffect& ripple = effect_of(slot);
    const Character& character = owner_of(slot);
    // Must stay ahead of the map test, or a ripple on a map without water would outlive its
    // character.
    if (character.flags.has(Character::leaves)) {
        object_free(slot);
        return;
    }
    if (!map_has_ripples(character)) return;
    const Point foot = character.joints[ripple.in_use == left_foot ? Bone::left_foot : Bone::right_foot];
    const RippleConstants& constants = *ripple_constants;
    switch (ripple.variant) {
    case foot_is_under_water:
        // A foot exactly at water height changes neither this state nor the next, so resting on
        // the surface sets off nothing.
        if (foot.y > water_height) ripple.variant = foot_is_above_water;
        break;
    case foot_is_above_water:
        if (foot.y >= water_height) break;
        *ripple.position = {foot.x, float(water_height + constants.first_height), foot.z};
        ripple.timer = 0;
        ripple.counter = full_density;
        ripple.variant = ripple_is_seen;
        // Comes after the position is written, because the water ring is spawned there.
        foot_comes_down(ripple, character);
        break;
    case ripple_is_seen:
        // Five frames under the moving foot, then the ripple stays put and fades through 205, 155,
        // 105 and 55. At 5 it is back in the first state, so the foot has to come out before it
        // can make another.
        if (ripple.timer < 5) {
            ++ripple.timer;
            *ripple.position = {foot.x, float(water_height + constants.height), foot.z};
        } else {
            ripple.counter -= loss;
            if (ripple.counter < loss) ripple.variant = foot_is_under_water;
        }
        break;
    }
    effect_stand(ripple);
}

void step_ripple_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& ripple = effect_of(slot);
    const Character& character = owner_of(slot);
    // Timer 3, 4 and 5 show images 0, 1 and 2, and the last one stays for the fade. A character
    // who walks still makes the sound and the ring, but no ripple is drawn.
    if (ripple.variant == ripple_is_seen && ripple.timer >= 3 && character.runs != 0 &&
        character.state != PlayerState::stands && map_has_ripples(character) &&
        object_in_view_test(ripple.position, 25))
        draw(ripple, ripple.timer - 3);
}

// --- shots -----------------------------------------------------------------------------------------------------------

bool spawn_splash_ripple(Ptr<Vector> place) {
    // Only x and z of the place count, as the ripple lies on the surface. The foot value merely
    // fills in_use, which the splash routines don't read.
    const Ptr<ObjectSlot> slot = spawn({place->x, water_height, place->z}, {0.5f, 0.5f, 0.5f}, left_foot,
                                       callback<splash_ripple_update>, callback<splash_ripple_draw>);
    if (slot) effect_of(slot).timer = -1; // it is updated before it is first drawn
    return bool(slot);
}

/// Nobody has to see it, or it would never end.
void splash_ripple_update(Ptr<ObjectSlot> slot) {
    const SpriteEffect& ripple = effect_of(slot);
    // From -1 the timer takes three updates to reach 2, and five more bring the counter from 255
    // to 5, so the eighth update frees the slot.
    if (ripple.timer < 2) ++ripple.timer;
    else ripple.counter -= loss;
    if (ripple.counter < loss) object_free(slot);
}
void splash_ripple_draw(Ptr<ObjectSlot> slot) {
    const SpriteEffect& ripple = effect_of(slot);
    if (object_in_view_test(ripple.position, 12.5f)) draw(ripple, ripple.timer);
}

extern const std::span<const RoutineEntry> ripple_routines{
    routines<spawn_step_ripple, step_ripple_update, step_ripple_draw, spawn_splash_ripple, splash_ripple_update,
             splash_ripple_draw>};

} // namespace game
