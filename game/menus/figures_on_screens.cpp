/*
 * Keeps a few character objects whose kind, place, angles and animation come from arrays with one
 * entry for each slot. Callers change the arrays through cast_slot_set, and cast_character_update
 * compares them with the character: a new kind is loaded by cast_slot_apply, and the place is
 * copied over again in every normal update. Leaving takes several updates, counted in
 * cast_frames_left, before the object is freed and its slot emptied. A slot's character must be in
 * cast_characters before cast_slot_apply is called for it.
 */
#include "game/menus/figures_on_screens.hpp"

#include "game/characters/character_drawing.hpp"
#include "game/characters/figures_in_memory.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/skeleton.hpp"
#include "game/characters/strips.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/weapons/hand/hand_weapons.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/weapons.hpp"

namespace game {
namespace {

constexpr s16 first_animation = 1013;
constexpr u8 first_kind = CharacterKind::player, no_character = CharacterKind::none;
constexpr u32 hidden_while_blending = Character::hidden | Character::blends_from_pose;

void place(Character& character, u32 slot) {
    character.position->x = cast_xs[slot].value();
    character.position->y = cast_ys[slot].value();
    character.position->z = cast_zs[slot].value();
    character.angles->x = cast_pitches[slot].value();
    character.heading = cast_headings[slot].value();
}
void request(Character& character, s16 animation) {
    character.requested_upper_animation = character.requested_animation = animation;
}

/// What a kind of character carries on screens.
u8 weapon_of(u8 kind) {
    constexpr u8 none = 255;
    constexpr u8 first_opponent = CharacterKind::first_opponent;
    // The first opponent's own kind is left to the switch below. The next kind reads entry 1 of
    // the table.
    if (kind > first_opponent && kind < first_opponent + opponent_weapons.count)
        return opponent_weapons[kind - first_opponent];
    switch (kind) {
    case 24:
    case 34: return 0;
    case 8:
    case 29:
    case 41: return 2;
    case 3: return 4;
    case 1:
    case 25:
    case 56:
    case 57: return 5;
    case 43: return 12;
    case 26:
    case 27:
    case 38:
    case 39:
    case 40:
    case 42:
    case 54:
    case 55:
    case 58: return none;
    default: return 1;
    }
}

// Moves the aim with the breath. Between 0 and `most` the pitch follows the rate either way.
// Outside, it moves just for one sign of the rate, which with positive divisors leads back into
// the range: above `most` a positive rate lowers the pitch, below 0 a negative one raises it. In
// the remaining cases the yaw rests too.
void turn(Character& character) {
    const CastTurning& turning = *cast_turning;
    const double pitch = character.aim_pitch, rate = character.breath_rate;
    double divisor;
    if (pitch >= 0 && pitch <= turning.most) divisor = turning.divisor;
    else if (pitch > turning.most && rate > 0) divisor = turning.divisor_beyond;
    else if (pitch < 0 && rate < 0) divisor = turning.back_divisor;
    else return;
    character.aim_pitch = float(pitch - rate / divisor);
    character.aim_yaw = float(character.aim_yaw + rate / turning.yaw_divisor);
}

void leave(Character& character, u32 slot) {
    // The count starts at 2, so the first update brings it to 1 and the second frees the object.
    if (cast_frames_left[slot] == 1) {
        // An empty entry makes cast_slot_set and cast_slot_set_animation return early, and the
        // freed character can't be reached through the slot.
        cast_characters[slot] = null;
        tex3d_slot_release(pointer_to(character));
        object_free(character.slot);
    }
    if (cast_frames_left[slot] != 0) --cast_frames_left[slot];
}

} // namespace

// The count may be at most cast_slot_limit, the size of the arrays.
bool spawn_cast_characters(s32 count) {
    for (s32 slot = 0; slot < count; ++slot) {
        const Ptr<ObjectSlot> object = object_alloc(0, 4, 2);
        if (!object) return false;
        const Ptr<Character> character = object->record.as<Character>();
        object->role = enemy_role;
        object->enable_bits = 0x0606; // screens and the title
        character->role = s16(Character::enemy);
        character->slot = object;
        character->kind = first_kind;
        character->flags.clear(Character::blends_from_pose);
        request(*character, first_animation);
        // The same kind as in the character, so the first update sees no change and loads nothing
        // again.
        cast_kinds[u32(slot)] = first_kind;
        cast_animations[u32(slot)] = 0xFFFF;
        cast_characters[u32(slot)] = character;
        // This finds the character through cast_characters and reads its kind, so both are filled
        // in above.
        cast_slot_apply(slot);
        hand_weapon_spawn(object);
        if (player_count < 3) second_weapon_spawn(object);
        object->update = callback<cast_character_update>;
        object->draw = callback<cast_character_draw>;
        cast_frames_left[u32(slot)] = 0;
    }
    // Set after all slots are filled. cast_slot_find looks no further than this count.
    cast_slot_count = u8(count);
    return true;
}

void cast_slot_set(u8 slot, u8 kind, s32 upright, float x, float y, float z, float pitch, float heading,
                   u16 animation) {
    const Ptr<Character> character = cast_characters[slot];
    if (!character) return;
    // A held figure is hidden and its kind replaced, while its place and animation stay in the
    // arrays. Updates pass it over until another kind is set.
    if (kind == cast_is_held) {
        character->flags |= Character::hidden;
        cast_kinds[slot] = kind;
        drawing_enabled = true;
        return;
    }
    if (kind == cast_leaves) {
        // Dismissing a slot twice must not start the count of frames again.
        if (cast_kinds[slot] == kind) return;
        character->flags |= Character::hidden | Character::leaves;
        cast_kinds[slot] = kind;
        cast_frames_left[slot] = 2; // it may still be drawn
        drawing_enabled = true;
        return;
    }

    character->flags.clear(hidden_while_blending | Character::idle);
    // An idle figure turns with its breath in cast_character_update; an upright one doesn't.
    if (!(upright & 1)) character->flags |= Character::idle;
    cast_kinds[slot] = kind;
    cast_xs[slot] = x;
    cast_ys[slot] = y;
    cast_zs[slot] = z;
    cast_pitches[slot] = pitch;
    cast_headings[slot] = heading;
    // Works on the height just stored, so the correction isn't added up over calls: 100 becomes
    // 110 for layout 1 and 80 for layout 2, however often the slot is set.
    switch (model_sets[kind]->limb_layout & 0xFF) { // larger and smaller figures
    case 1: cast_ys[slot] += 10.0f; break;
    case 2: cast_ys[slot] -= 20.0f; break;
    }
    cast_animations[slot] = animation;
    // Just the animation is asked for here. If the kind is another one, cast_character_update
    // notices and loads it.
    request(*character, s16(animation));
}

void cast_slot_set_animation(u8 slot, u16 animation) {
    const Ptr<Character> character = cast_characters[slot];
    if (!character) return;
    request(*character, s16(animation));
    character->flags.clear(Character::idle);
}
// The zeros are not stored: for cast_leaves, cast_slot_set returns before it gets to them.
void cast_slot_dismiss(u8 slot) { cast_slot_set(slot, cast_leaves, 0, 0, 0, 0, 0, 0, 0); }
void cast_slots_dismiss_all() {
    for (u8 slot = 0; slot < cast_slot_count; ++slot) cast_slot_dismiss(slot);
}
bool cast_slots_all_idle() {
    // A count of 0 is both the state after spawning and the state after the figure was freed.
    for (u32 slot = 0; slot < cast_slot_count; ++slot)
        if (cast_frames_left[slot] != 0) return false;
    return true;
}

s32 cast_slot_find(Ptr<Character> character) {
    for (u32 slot = 0; slot < cast_slot_count; ++slot)
        if (cast_characters[slot] == character) return s32(slot);
    return -1;
}

void cast_slot_apply(s32 slot) {
    const Ptr<Character> character = cast_characters[u32(slot)];
    if (character->kind == no_character) return;
    load_screen_data(character, slot);

    // The flag is remembered across character_pose_init, so that a figure that wasn't idle before
    // isn't idle afterwards either.
    const bool was_idle = character->flags.has(Character::idle);
    character_pose_init(character);
    if (!was_idle) character->flags.clear(Character::idle);
    character->flags.clear(hidden_while_blending);
    place(*character, u32(slot));
    character->breath_slowness = 5;
    const u8 kind = character->kind;
    if (kind >= first_kind_with_strips) {
        tex3d_slot_load(character);
        tex3d_slot_draw(character);
    }
    // Weapons are chosen by kind on screens and the title alone. In other modes the character
    // keeps what it has.
    if (game_mode_bits.has(mode_screen | mode_title)) {
        constexpr u8 its_second_weapon = 6, none = 255;
        character->second_weapon = kind == CharacterKind::two_handed_opponent ? its_second_weapon : none;
        character->weapon = weapon_of(kind);
    }
}

void cast_character_update(Ptr<ObjectSlot> object) {
    const Ptr<Character> character = object->record.as<Character>();
    const s32 found = cast_slot_find(character);
    // A figure that isn't in the table is left as it is.
    if (found < 0) return;
    const u32 slot = u32(found);
    if (cast_kinds[slot] == cast_is_held) return;
    // Comes before the comparison of kinds: the slot's kind is now cast_leaves, which is no model
    // that could be loaded.
    if (character->flags.has(Character::leaves)) return leave(*character, slot);
    // The character's kind tells what is loaded, the slot's kind what is wanted. They differ for
    // one update after a change.
    if (cast_kinds[slot] != character->kind) {
        character->kind = cast_kinds[slot].value();
        tex3d_slot_release(character);
        cast_slot_apply(found);
    }
    // Copied even when nothing was loaded, so a slot that is set again with the same kind still
    // moves its figure.
    place(*character, slot);
    // These kinds lose the flag before the next line tests it, so they don't turn.
    if (character->kind >= 24 && character->kind <= 30) character->flags.clear(Character::idle);
    if (character->flags.has(Character::idle)) turn(*character);
    character_pose_update(character);
    skeleton_pose_prepare(character);
    tex3d_slot_draw(character);
}
void cast_character_draw(Ptr<ObjectSlot> object) { character_draw(object); }

extern const std::span<const RoutineEntry> figure_on_screen_routines{
    routines<spawn_cast_characters, cast_slot_set, cast_slot_set_animation, cast_slot_dismiss, cast_slots_dismiss_all,
             cast_slots_all_idle, cast_slot_find, cast_slot_apply, cast_character_update, cast_character_draw>};

} // namespace game
