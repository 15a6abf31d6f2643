/*
 * Works out the colours and directions of the lights that fall on things, and changes the ambient
 * light of areas. For a thing the area's light is written first, then a glow over its ambient
 * part, then the player's lamp as a second light if the beam reaches it. Flash and tint write to
 * the area's own ambient light, which is copied to things lit afterwards. Both start from the
 * colour passed in and not from the last result, so repeated calls don't pile up.
 */
#include "game/world/lights.hpp"

#include "game/game_state.hpp"
#include "game/graphics/lights.hpp"
#include "game/math/bearings.hpp"
#include "game/props/prop_kinds.hpp"
#include "game/world/character.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/markers.hpp"
#include "game/world/placements.hpp"
#include "game/world/weapons.hpp"

#include <algorithm>
#include <cmath>

namespace game {

// The light holds its colour twice and both are written together; light_colour reads back only the
// first.
void light_colour_set(const Light& light, LightColour colour) {
    s32 i = 0;
    for (const u8 value : {colour.red, colour.green, colour.blue}) {
        light.colour[i] = value;
        light.colour_copy[i++] = value;
    }
}

LightColour light_colour(const Light& light) { return {light.colour[0], light.colour[1], light.colour[2]}; }

void light_direction_set(const Light& light, Point way) {
    light.direction[0] = to_s8(way.x);
    light.direction[1] = to_s8(way.y);
    light.direction[2] = to_s8(way.z);
}

// --- an area's light -------------------------------------------------------------------------------------------------

static u8 weakened(u8 colour, float strength, const LampStrength::Channel& channel) {
    // The upper limit is tested before the conversion to a byte. Far from the lamp the strength
    // may fall below zero, and the least share then holds: colour 100 with a share of 0.25 stays
    // at 25.
    const float value = float(colour) * strength;
    if (value > channel.brightest) return 255;
    return to_u8(std::max(value, float(colour * channel.least_share)));
}

void area_light_at(Point place, const Area& area, const Light& ambient, const Light& first, const LampStrength& lamps) {
    light_colour_set(ambient, light_colour(*area.lights->ambient));
    const Light& whole = area.lights->lights[0];
    const Local<Marker> lamp;
    if (area.light_mode != Area::from_lamp || !find_lamp_marker(area.lamp, lamp)) return copy(first, whole);

    const Point to = *lamp->position;
    const float distance = distance_between(place, to);
    // With at_lamp 1.5 and a reach of 1000, a distance of 500 gives strength 1, and one of 1500
    // gives 0.
    const float strength = float(lamps.at_lamp - distance / lamps.reach);
    const LightColour colour = light_colour(whole);
    light_colour_set(first, {weakened(colour.red, strength, lamps.channels[0]),
                             weakened(colour.green, strength, lamps.channels[1]),
                             weakened(colour.blue, strength, lamps.channels[2])});
    const float scale = float(lamps.direction_length / distance);
    light_direction_set(first, {(to.x - place.x) * scale, (to.y - place.y) * scale, (to.z - place.z) * scale});
}

// --- the lamp in the player's hand -----------------------------------------------------------------------------------

namespace {

struct Beam {
    Point lamp, ahead;
    Point back() const { return {lamp.x - ahead.x, lamp.y - ahead.y, lamp.z - ahead.z}; }
};

/// The lamp sits at the muzzle.
Beam beam_of(const Character& holder) {
    matrix_copy(current_matrix, pointer_to(holder.bones[Bone::right_hand]));
    const Muzzle& muzzle = muzzle_of_weapon(holder.weapon);
    const float x = muzzle.x, y = muzzle.y;
    // The second point lies 127 further along the hand's x axis, so back() is 127 long as long as
    // the matrix doesn't scale.
    return {matrix_point(x, y, 0.0f), matrix_point(x + 127, y, 0.0f)};
}

} // namespace

Point way_into_lamp(const Character& holder) { return beam_of(holder).back(); }

Ptr<Character> player_with_lamp() {
    const Ptr<Character> player = player_records[0];
    return player && player->flags.has(Character::lamp_on) ? player : null;
}

bool player_lamp_at(Point foot, Point middle, LightColour colour, const Light& light, const LampCone& cone,
                    const LampBeam& beam) {
    const Ptr<Character> player = player_with_lamp();
    if (!player) return false;

    matrix_start();
    matrix_move(*player->position);
    matrix_rotate_y(player->heading + player->aim_yaw);
    const Point seen = matrix_local_point(foot);
    // In the player's frame 0 is straight ahead and positive is left: x 100, z 100 gives 0.785, to
    // be held against cone.left. The foot decides the angle, the middle only the distance.
    const float angle = atan2_f32(seen.x, seen.z);
    const bool on_left = angle >= 0;
    if (std::abs(angle) > (on_left ? cone.left : cone.right)) return false;

    // beam_of replaces current_matrix with that of the hand, so it has to come after the foot was
    // turned into the player's frame.
    const Beam shines = beam_of(*player);
    light_direction_set(light, shines.back());
    const float by_distance = float(beam.at_lamp - beam.loss * distance_between(shines.lamp, middle));
    const float by_angle = float(beam.in_middle - std::abs(angle) * (on_left ? beam.loss_to_left : beam.loss_to_right));
    const auto weaker = [&](u8 value, s32 channel) -> u8 {
        const float result = float(value) * by_distance * by_angle;
        return result > beam.brightest[channel] ? 255 : result < 0 ? 0 : to_u8(result);
    };
    light_colour_set(light, {weaker(colour.red, 0), weaker(colour.green, 1), weaker(colour.blue, 2)});
    return true;
}

// --- things ----------------------------------------------------------------------------------------------------------

/// Things to find glow, some of them only in the lamp's light.
static bool glows(const Prop& thing) {
    // The option bits ask only that the player's lamp is on, not that its beam falls on the thing.
    const bool may = thing.behaviour.has(PropPlacement::is_trigger) ||
                     (thing.behaviour.has(PropPlacement::drives_zones) && thing.told_state == 1);
    constexpr u16 only_with_lamp = 0x0F00;
    return may && (!(thing.options & only_with_lamp) || player_with_lamp());
}

static LightColour glow(const Prop& thing, LightColour base) {
    constexpr s32 laid_charge = 3;
    const LightColour full = thing.kind == PropKind::charges && thing.pickup == laid_charge ? LightColour{180, 40, 40}
                             : player_with_lamp()                                           ? LightColour{240, 250, 255}
                                                  : LightColour{180, 170, 170};
    // Climbs from 0 to 7 and back over 16 frames, so the full colour is never quite reached: from
    // 100 towards 180, frame 12 gives 3 eighths and 130, and the peak is 170.
    const s32 frame = frame_counter & 15;
    const s32 eighths = frame < 8 ? frame : 15 - frame;
    const auto between = [eighths](u8 from, u8 to) { return u8(from + (eighths * (to - from) >> 3)); };
    return {between(base.red, full.red), between(base.green, full.green), between(base.blue, full.blue)};
}

void object_lights_set(Ptr<Prop> thing) {
    const Area& area = stage_areas[u32(thing->area)];
    const LightSet<2>& lights = *thing->lights;
    area_light_at(*thing->position, area, *lights.ambient, lights.lights[0], *lamps_on_things);
    // The glow takes the ambient colour just written as its base, so it has to follow
    // area_light_at.
    if (glows(*thing)) light_colour_set(*lights.ambient, glow(*thing, light_colour(*lights.ambient)));

    Point middle = *thing->position;
    middle.y = float(middle.y + thing->size->y * lit_height_of_things);
    const bool in_beam = player_lamp_at(*thing->position, middle, {90, 105, 115}, lights.lights[1],
                                        *lamp_cone_on_things, *lamp_beam_on_things);
    // Outside the beam the second light may still hold old values, so only one is counted.
    lights_append(lights, in_beam ? 2 : 1);
}

// --- what changes an area's light ------------------------------------------------------------------------------------

void area_light_flash(Ptr<Area> area, s16 index, u8 red, u8 green, u8 blue) {
    if (!area_light_changes || flashing_area == -1) return;
    // While a single area is in play, only calls for the flashing one go on. With a second, calls
    // for either pass, and each adds one to the shared flash_frame.
    if (flashing_area != index && current_areas[0].second == -1) return;
    if (flash_frame >= 30) {
        flashing_area = -1;
        flash_frame = 0;
        return;
    }
    ++flash_frame;
    const double frame = flash_frame;
    // Rises and falls with the same slope: with a rise of 15 and 30 frames, frame 5 gives a third,
    // 15 gives 1 and 25 a third again.
    const double share = (frame < flash_rise ? frame : flash_frames - frame) / flash_rise;
    const auto flashed = [share](u8 base, u32 channel) {
        return u8(std::clamp(to_s32(base + (flash_colour[channel] - base) * share), 0, 255));
    };
    light_colour_set(*area->lights->ambient, {flashed(red, 0), flashed(green, 1), flashed(blue, 2)});
}

void area_light_tint(Ptr<Area> area, s16 index, u8 red, u8 green, u8 blue) {
    if (!area_light_changes) return;
    float nearest = 0;
    bool any = false;
    for (u32 i = 1; i < characters.count; ++i) {
        const Character& other = characters[i];
        if (other.role == Character::free || other.area != index || !other.flags.has(Character::lamp_on) ||
            !other.notices.has(Character::has_free_line))
            continue;
        const float distance = other.view_distances[0];
        // The first lamp found replaces the starting 0, which would otherwise win each comparison.
        nearest = any ? std::min(nearest, distance) : distance;
        any = true;
    }
    area_is_tinted = u8(any);
    if (!any) return;

    const LampTint& tint = *lamp_tint;
    // Only ever brightens: with strength 1000, loss 1 and divisor 10, a lamp at 400 adds 60, while
    // one at 1200 gives -20, which counts as 0.
    const auto tinted = [&](u8 base, double strength, double loss) {
        const s32 added = to_s32(float((strength - loss * nearest) / tint.divisor));
        return u8(std::min(base + std::max(added, 0), 255));
    };
    light_colour_set(*area->lights->ambient, {tinted(red, tint.red_strength, tint.red_loss),
                                              tinted(green, tint.green_strength, tint.green_loss),
                                              tinted(blue, tint.blue_strength, tint.blue_loss)});
}

Ptr<Character> find_light_holder() {
    if (const Ptr<Character> player = player_with_lamp()) return player;
    // Takes the lowest index, not the nearest, and asks neither for area nor for a free line as
    // the tint does.
    for (u32 i = 1; i < characters.count; ++i) {
        const Character& other = characters[i];
        if (other.role != Character::free && other.flags.has(Character::lamp_on)) return characters + s32(i);
    }
    return null;
}

extern const std::span<const RoutineEntry> light_routines{
    routines<object_lights_set, area_light_flash, area_light_tint, find_light_holder>};

} // namespace game
