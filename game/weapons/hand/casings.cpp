/*
 * Sends spent casings and empty magazines out of a character's hand and moves them until they
 * vanish. A spawn routine takes a slot through the shared `spawn` and fills in place, motion,
 * acceleration, spin and model. The update routine then moves the object with `fall`, changes its
 * motion where it meets the floor, and asks `goes_on` whether the slot still exists before it
 * builds the matrix. Spawning overwrites `current_matrix` with a hand's matrix, so a caller that
 * still needs it has to keep it.
 */
#include "game/weapons/hand/casings.hpp"

#include "game/characters/stances.hpp"
#include "game/game_state.hpp"
#include "game/math/arc_tangent.hpp"
#include "game/math/bearings.hpp"
#include "game/math/random.hpp"
#include "game/sound/requests.hpp"
#include "game/world/weapons.hpp"
#include "vesperin/os_routines.hpp"

namespace game {
namespace {

// Added to the motion frame by frame: something let go at rest sinks 0.98, then 1.96, then 2.94.
constexpr float gravity = -0.98f;

s32 random_below_4() { return s32(random_u32()) % 4; }

Ptr<ObjectSlot> spawn(const Character& character, u16 look, Callback<void(Ptr<ObjectSlot>)> update,
                      Callback<void(Ptr<ObjectSlot>)> draw) {
    const Ptr<ObjectSlot> slot = object_alloc(15, 4, 2);
    if (!slot) return null;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated;
    slot->owner = character.slot;
    slot->update = update;
    slot->draw = draw;
    const Casing& casing = *slot->record.as<Casing>();
    casing.effect->in_use = look;
    casing.touches = casing.frames = 0;
    casing.odd_frame = 0;
    return slot;
}

// The floor is taken to be at the owner's present height, not measured under the object, so it
// rises and sinks with him.
float floor_under(Ptr<ObjectSlot> slot) { return slot->owner->record.as<Character>()->position->y; }

void add(const Vector& to, const Vector& step) {
    to.x += step.x;
    to.y += step.y;
    to.z += step.z;
}

// The acceleration goes in before the step is made, so the motion set at spawning is already
// changed when it first moves the object.
void fall(const Casing& casing) {
    const Placement& placement = *casing.effect->placement;
    add(*casing.motion, *casing.acceleration);
    add(*placement.position, *casing.motion);
    add(*placement.angles, *casing.spin);
    ++casing.frames;
}

/// Counts it. Two numbers by chance, which share their bits, say where it goes on to.
struct Touch {
    s32 x, z;
};
Touch touch_floor(const Casing& casing, float floor) {
    ++casing.touches;
    casing.effect->placement->position->y = floor;
    const s32 x = random_below_4();
    return {x, s32((random_u32() ^ u32(x)) & 3)};
}

/// False: it has come to rest, and is gone.
bool goes_on(Ptr<ObjectSlot> slot, const Casing& casing) {
    // The count is already raised for this frame, so touches 1 and 2 bounce and the third frees
    // the slot. Callers must return at once on false, because their record belongs to that slot.
    if (casing.touches >= Casing::last_touch) {
        object_free(slot);
        return false;
    }
    if (casing.touches > 0) casing.odd_frame = s16(casing.frames & 1);
    return true;
}

/// Of a magazine: where it is in the hand, and the point that it moves towards.
struct WayOut {
    Point from, towards;
    double brake;
};
// The hand's matrix turns both points into world places, and their difference without its height
// is the motion per frame; the height is left to gravity. The brake is a fixed share of that first
// motion: with a share of -0.1, a motion of 2 loses 0.2 a frame and is used up after ten.
void leave_hand(const Casing& magazine, const Character& character, Bone::Number hand, const WayOut& way) {
    const Placement& placement = *magazine.effect->placement;
    matrix_copy(current_matrix, pointer_to(character.bones[hand]));
    const Matrix& matrix = *current_matrix;
    const Point from = matrix_point(way.from), towards = matrix_point(way.towards);
    *placement.position = from;
    *placement.angles = {atan2_f32(matrix(1, 2), matrix(2, 2)), asin_f32(-matrix(0, 2)),
                         atan2_f32(matrix(0, 1), matrix(0, 0))};
    *magazine.motion = {towards.x - from.x, 0, towards.z - from.z};
    *magazine.acceleration = {float(magazine.motion->x * way.brake), gravity, float(magazine.motion->z * way.brake)};
}

/// It rights itself, unless it is tilted too far.
float righting_spin(float angle, double most, double least) {
    // `least` comes without sign: with limits 0.5 and 0.3, angles from -0.3 to 0.5 are righted and
    // 0.6 is left alone. A share of 0.1 brings an angle of 0.5 to level in ten frames.
    const bool is_too_far = angle > most || angle < -least;
    return is_too_far ? 0 : float(-angle * magazine_constants->righting);
}

} // namespace

// --- casings ---------------------------------------------------------------------------------------------------------

bool shell_casing_spawn(Ptr<Character> character, float x, float y, float z, u8 held) {
    const CasingConstants& constants = *casing_constants;
    const bool is_thick = held == Weapon::scatter;
    const Ptr<ObjectSlot> slot = spawn(*character, is_thick ? Casing::thick : Casing::plain,
                                       callback<shell_casing_update>, callback<shell_casing_draw>);
    if (!slot) return false;
    const Casing& casing = *slot->record.as<Casing>();
    const Placement& placement = *casing.effect->placement;
    *placement.position = {x, y, z};
    *placement.angles = {0, 0, 1.0471976f};
    *placement.scale = character->weapon == Weapon::quiet_gun ? Point{0.818f, 0.75f, 0.75f} : Point{1, 1, 1};
    casing.effect->model = is_thick ? thick_casing_model : casing_model;

    // Classes without an entry take the one-handed weapon's way, which keeps the index below
    // three.
    const CasingWay& way = casing_ways[held < casing_ways.count ? held : u32(Weapon::one_hand)];
    const auto scattered = [&](s16 tenths) {
        // The low two bits of the processor's counter give -1, 0, 1 or 2. With 1 and 0.1 as the
        // constants, a way of 50 tenths becomes 4.5, 5, 5.5 or 6.
        const s32 chance = s32(u32(osGetCount_trelix()) & 3) - 1;
        return float(tenths * (constants.one + constants.tenth * chance) * constants.tenth);
    };
    matrix_copy(current_matrix, pointer_to(character->bones[Bone::right_hand]));
    const float along = scattered(way.x), up = scattered(way.y), aside = scattered(way.z);
    // The target is measured from the hand's joint while the casing starts at x, y, z, hence the
    // subtraction below.
    const Point next = matrix_point(along, up, aside);
    *casing.motion = {next.x - x, next.y - y, next.z - z};
    *casing.acceleration = {0, gravity, 0};
    const auto spin = [&] { return float(random_below_4() * constants.spin / constants.spin_divisor); };
    casing.spin->x = spin();
    casing.spin->y = spin();
    casing.spin->z = spin();
    return true;
}

void shell_casing_update(Ptr<ObjectSlot> slot) {
    const Casing& casing = *slot->record.as<Casing>();
    const CasingConstants& constants = *casing_constants;
    fall(casing);
    if (const float floor = floor_under(slot); casing.effect->placement->position->y <= floor) {
        constexpr u16 clink = 77, thick_clink = 82;
        // Whatever still sounds on channel 0 is left to finish, so several casings that land
        // together give one clink.
        if (!sound_channel_is_active(0))
            sound_play(0, casing.effect->in_use == Casing::thick ? thick_clink : clink, 64, 64,
                       sound_get_acoustics_reverb());
        const Touch touch = touch_floor(casing, floor);
        const Vector &motion = *casing.motion, &spin = *casing.spin;
        // A touch.x of 0 turns the slide round, 1 stops it, 2 keeps its direction and 3 doubles
        // it. If the floor leaves 0.5, a motion of 4 becomes -2, 0, 2 or 4.
        motion.x = float(motion.x * (constants.slide_on_floor * (touch.x - 1)));
        motion.y = float(motion.y * constants.bounce);
        motion.z = float(motion.z * ((touch.z - 1) * constants.slide_on_floor));
        spin.x = float(spin.x * constants.spin_left[0]);
        spin.y = float(spin.y * constants.spin_left[1]);
        spin.z = float(spin.z * constants.spin_left[2]);
    }
    if (!goes_on(slot, casing)) return;
    small_effect_matrix_build(casing.effect);
    slot->drawable = 1;
}

void shell_casing_draw(Ptr<ObjectSlot> slot) { small_effect_draw_model(slot->record.as<SmallEffectRecord>()); }

void empty_stub_8008B480() {}

// --- magazines -------------------------------------------------------------------------------------------------------

bool dropped_magazine_spawn(Ptr<Character> character) {
    const MagazineConstants& constants = *magazine_constants;
    const bool is_long = character->weapon == Weapon::repeater;
    if (character->weapon == Weapon::none) return false;
    if (!is_long && weapon_class_of(*character) != Weapon::one_hand) return false;
    const Ptr<ObjectSlot> slot =
        spawn(*character, Casing::plain, callback<dropped_magazine_update>, callback<dropped_magazine_draw>);
    if (!slot) return false;
    const Casing& magazine = *slot->record.as<Casing>();
    const Placement& placement = *magazine.effect->placement;
    *placement.scale = {1, 1, 1};
    if (is_long) {
        const float x = float(constants.long_x);
        leave_hand(magazine, *character, Bone::left_hand,
                   {{x, 1, 0}, {x, float(constants.long_towards_y), 0}, constants.long_brake});
        *magazine.spin = {0, 0, 0};
        magazine.effect->model = long_magazine_model;
        return true;
    }
    const float z = float(constants.z);
    // This has to run before the spin is set, since the righting reads the angles that it writes.
    leave_hand(magazine, *character, Bone::right_hand,
               {{float(constants.from_x), 1, z},
                {float(constants.towards_x), float(constants.towards_y), z},
                constants.brake});
    *magazine.spin = {righting_spin(placement.angles->x, constants.most_pitch, constants.least_pitch), 0,
                      righting_spin(placement.angles->z, constants.most_roll, constants.least_roll)};
    magazine.effect->model = magazine_model;
    return true;
}

void dropped_magazine_update(Ptr<ObjectSlot> slot) {
    const Casing& magazine = *slot->record.as<Casing>();
    const MagazineConstants& constants = *magazine_constants;
    const Placement& placement = *magazine.effect->placement;
    fall(magazine);
    if (const float floor = floor_under(slot); placement.position->y <= floor) {
        const Touch touch = touch_floor(magazine, floor);
        constexpr u16 clatter = 93;
        if (magazine.touches < Casing::last_touch) sound_play(0, clatter, 64, 64, sound_get_acoustics_reverb());
        const Vector &motion = *magazine.motion, &spin = *magazine.spin;
        // For touch.x from 0 to 3 the factor is -2, -1, 0 or 1, so a motion of 3 becomes -6, -3, 0
        // or 3.
        motion.x *= float(touch.x - 2);
        motion.y = float(motion.y * constants.bounce);
        motion.z *= float(touch.z - 2);
        magazine.acceleration->x = float(motion.x * constants.brake_on_floor);
        magazine.acceleration->z = float(motion.z * constants.brake_on_floor);
        const bool is_first = magazine.touches == 1;
        const auto turn = [&](float before) {
            // The first touch replaces whatever spin there was with one by chance, and the second
            // leaves a share of it. At the third the result no longer matters, as the slot is
            // freed.
            return float(is_first ? random_below_4() * constants.spin / constants.spin_divisor
                                  : before * constants.spin_left);
        };
        spin.x = turn(spin.x);
        spin.y = turn(spin.y);
        spin.z = turn(spin.z);
    }
    if (!goes_on(slot, magazine)) return;
    small_effect_matrix_build(magazine.effect);
    slot->drawable = 1;
}

void dropped_magazine_draw(Ptr<ObjectSlot> slot) { shell_casing_draw(slot); }

// Without `extern`, a const at namespace scope would be visible in this source file alone.
extern const std::span<const RoutineEntry> casing_routines{
    routines<shell_casing_spawn, shell_casing_update, shell_casing_draw, empty_stub_8008B480, dropped_magazine_spawn,
             dropped_magazine_update, dropped_magazine_draw>};

} // namespace game
