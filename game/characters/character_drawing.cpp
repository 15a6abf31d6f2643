/*
 * Turns a character into display commands: its lights, then a matrix and a model for each bone,
 * then its strips if the detail calls for them. In play its set of three lights is filled from the
 * area, from the zone's lamp, and from a shot's flash or a carried lamp. Screens and events choose
 * their lights differently. Lights are worked out and appended before the test for visibility, so
 * a hidden character still has its set and its flash flag brought up to date. The hip and hand
 * joints and the bone matrices must be ready by then, as they are only read here.
 */
#include "game/characters/character_drawing.hpp"

#include "game/characters/animations.hpp"
#include "game/characters/model_data.hpp"
#include "game/characters/stances.hpp"
#include "game/characters/strips.hpp"
#include "game/front_end/title_codes.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/lights.hpp"
#include "game/math/bearings.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/map_tables.hpp"
#include "vesperin/os_routines.hpp"

namespace game {

// --- light -----------------------------------------------------------------------------------------------------------

namespace {

// These are places in the set of three. The carried light has to be the last, because it is left
// out by appending only two.
enum LightNumber : s32 { area_light, zone_light, carried_light };

/// From the hip to the hand with the weapon.
Point way_to_hand(const Character& character, double length) {
    const Point hip = character.joints[Bone::hip], hand = character.joints[Bone::right_hand];
    // Scaling by length over distance gives the way the wanted length whatever the pose. Hip and
    // hand must not coincide, as their distance divides.
    const float scale = float(length / distance_between(hip, hand));
    return {(hand.x - hip.x) * scale, (hand.y - hip.y) * scale, (hand.z - hip.z) * scale};
}

/// False when the zone has no lamp, or somebody has broken it.
bool find_zone_lamp(const Zone& zone, Ptr<Marker> lamp) {
    // The marker is looked up only in the last step, so the caller may read it only after true.
    if (!zone.flags.has(Zone::lit)) return false;
    const bool is_thing = zone.flags.has(Zone::holds_object) && zone.object;
    if (is_thing && zone.object->record.as<Prop>()->state != Prop::whole) return false;
    return find_lamp_marker(zone.lamp, lamp);
}

u8 lamp_channel(u8 colour, float strength, double brightest) {
    const float value = float(colour) * strength;
    // A value over the channel's limit jumps to full 255 and doesn't stop at the limit: colour 200
    // at strength 1.2 is 240, which gives 255 if the limit is 230. Strength turns negative far
    // from the lamp, and the channel is then 0.
    return value > brightest ? 255 : value < 0 ? 0 : to_u8(value);
}

} // namespace

void character_lights_update(Ptr<Character> character) {
    const LightSet<3>& lights = *character->lights;
    area_light_at(*character->hip, stage_areas[u32(character->area)], *lights.ambient, lights.lights[area_light],
                  *lamps_on_characters);
}

// True means that the light has got a direction as well as a colour. The callers here don't use
// the answer, since the zone's light is appended either way.
bool character_marker_light_update(Ptr<Character> character) {
    const Light& light = character->lights->lights[zone_light];
    const Zone& zone = stage_zones[u32(character->zone)];
    const Local<Marker> lamp;
    if (!find_zone_lamp(zone, lamp) || zone.lamp_colour >= lamp_colours.count) {
        // Black stands in for a missing lamp or a colour number outside the table, or the last
        // lamp's colour would stay in the set.
        light_colour_set(light, {0, 0, 0});
        return false;
    }

    const ZoneLampStrength& lamps = *zone_lamp_strength;
    const Point from = *lamp->position, to = *character->hip;
    // Strength falls in a straight line with distance. If it were 2 at the lamp and lost 0.01 per
    // unit, it would be 0.5 at a distance of 150.
    const float distance = distance_between(from, to), strength = float(lamps.at_lamp - lamps.loss * distance);
    const LampColour& row = lamp_colours[zone.lamp_colour];
    const auto channel = [&](s32 i) { return lamp_channel(row.colour[i], strength, lamps.brightest[i]); };
    light_colour_set(light, {channel(0), channel(1), channel(2)});

    if (row.mode == LampColour::one_way) {
        constexpr float length = 127;
        matrix_start();
        matrix_move(from);
        matrix_rotate_y(float(lamp->angles->y + lamps.added_heading));
        matrix_rotate_x(lamp->angles->x);
        const Point ahead = matrix_point(0.0f, 0.0f, length);
        // The direction points back against the beam, towards where the light comes from. A lamp
        // that shines along positive z gives (0, 0, -127), wherever the character stands.
        light_direction_set(light, {from.x - ahead.x, from.y - ahead.y, from.z - ahead.z});
        return true;
    }
    if (row.mode == LampColour::all_round) {
        // Here the direction leads from the hip to the lamp, so it changes as the character walks
        // around it.
        const float scale = float(lamps.direction_length / distance);
        light_direction_set(light, {(from.x - to.x) * scale, (from.y - to.y) * scale, (from.z - to.z) * scale});
        return true;
    }
    // In another mode the colour is already set, but the direction stays as it was.
    return false;
}

bool character_carried_light_update(Ptr<Character> at) {
    const Character& character = *at;
    const Light& light = character.lights->lights[carried_light];
    const Point foot = *character.position;
    // For an enemy the player's lamp comes first. When it reaches him, his own lamp isn't looked
    // at, as both would need the same light.
    if (character.slot->role == enemy_role && player_lamp_at(foot, {foot.x, character.hip->y, foot.z}, {170, 190, 200},
                                                             light, *lamp_cone_on_characters, *lamp_beam_on_characters))
        return true;
    const bool has_lamp = character.flags.has(Character::lamp_on);
    if (has_lamp) light_direction_set(light, way_to_hand(character, own_lamp_direction_length));
    // With the lamp off the light is made black and its direction is left alone. False then lets
    // the caller leave it out.
    light_colour_set(light, has_lamp ? LightColour{170, 245, 255} : LightColour{0, 0, 0});
    return has_lamp;
}

// --- drawing ---------------------------------------------------------------------------------------------------------

namespace {

/// Whether a shot that the character fires lights it up now.
bool is_in_flash(const Character& character) {
    if (!character.flags.has(Character::fires) || character.intents.has(Character::has_quiet_gun)) return false;
    // A scatter weapon's flash ends at frame 4. For the others the end depends on the animation:
    // with a last frame of 20 and 5 dark frames, it lasts through frame 15. Both ends count as
    // lit.
    const double last = weapon_class_of(character) == Weapon::scatter
                            ? 4.0
                            : animation_last_frame(character.upper_animation) - shot_flash->dark_frames;
    return shot_flash->first_frame <= character.upper_frame && character.upper_frame <= last;
}

void append_play_lights(const Character& character) {
    const Ptr<Character> at = pointer_to(character);
    const LightSet<3>& lights = *character.lights;
    const bool flashes = is_in_flash(character);
    if (flashes) {
        character.flags |= Character::flashes;
        light_colour_set(lights.lights[carried_light], {252, 255, 154});
        light_direction_set(lights.lights[carried_light], way_to_hand(character, shot_flash->direction_length));
    } else {
        character.flags.clear(Character::flashes);
    }
    character_lights_update(at);
    character_marker_light_update(at);
    // During a flash the carried lamp isn't updated at all, because the test stops at the first
    // true. Otherwise it would overwrite the colour and direction just set.
    lights_append(lights, flashes || character_carried_light_update(at) ? 3 : 2);
}

void append_lights(const Character& character) {
    if (!game_mode_bits.has(mode_screen | mode_title | mode_event)) return append_play_lights(character);
    // Screen or title and event may be set together. The screen's lights are then appended first
    // and the character's own after them.
    if (game_mode_bits.has(mode_screen | mode_title)) lights_append(*screen_lights);
    if (!game_mode_bits.has(mode_event)) return;
    character_lights_update(pointer_to(character));
    character_marker_light_update(pointer_to(character));
    // An event never refreshes the carried light here, neither for a flash nor for a lamp.
    lights_append(*character.lights);
}

void append_scaled(const Character& character, s32 bone, float x, float y, float z) {
    const Ptr<FixedMatrix> fixed = pointer_to(character.fixed_bones[bone]);
    // Scaling works on a copy, so the bone's own matrix stays unscaled and scales don't pile up
    // from frame to frame. The result replaces the fixed matrix that draw_bone has just written
    // for this bone.
    matrix_copy(second_matrix, pointer_to(character.bones[bone]));
    second_matrix_scale(x, y, z);
    matrix_to_fixed(second_matrix, fixed);
    append(main_gfx_pointer, {gfx::load_matrix(fixed)});
}

void draw_bone(const Character& character, s32 bone) {
    const Ptr<FixedMatrix> fixed = pointer_to(character.fixed_bones[bone]);
    matrix_to_fixed(pointer_to(character.bones[bone]), fixed);
    append(main_gfx_pointer, {gfx::load_matrix(fixed)});
    // Models are counted from bone 1, so bone 1 has entry 0 and bone 0 has none. A bone without a
    // model still has its matrix converted and loaded before the return.
    const Ptr<DisplayCommand> model = character.models[bone - 1].value();
    if (model == no_bone_model) return;

    if (bone == Bone::head && last_code_entered != 0) append_scaled(character, bone, 2.5f, 2.0f, 2.5f);
    // The first axis keeps its length. The chest takes both scales and the upper arms only their
    // own, so the arms grow along with the chest.
    if (character.flags.has(Character::idle)) { // and breathes
        const float chest = character.chest_scale, arms = character.arm_scale;
        if (bone == Bone::chest) append_scaled(character, bone, 1, chest, arms);
        else if (bone == Bone::left_upper_arm || bone == Bone::right_upper_arm)
            append_scaled(character, bone, 1, arms, arms);
    }
    append(main_gfx_pointer, {gfx::call(model)});
}

bool has_strips(const Character& character) {
    // The player keeps strips at detail 2 and below, kinds above the player only at exactly 1, and
    // kinds below it have none.
    return character.kind == CharacterKind::player ? character.detail <= 2
                                                   : character.kind > CharacterKind::player && character.detail == 1;
}

} // namespace

bool is_seen(const Character& character) {
    constexpr u8 plays_in_scene = 2;
    // The scene flag matters only during an event, when characters without it aren't drawn.
    return !character.flags.has(Character::hidden | Character::out_of_view) &&
           (character.scene_flags.has(plays_in_scene) || !game_mode_bits.has(mode_event));
}

void character_draw(Ptr<ObjectSlot> slot) {
    const Character& character = *slot->record.as<Character>();
    view_fog_set(character.area);
    append_lights(character);
    if (!character.models || !is_seen(character)) return;

    // The graphics processor reads memory by physical address, so segment bases can't be given as
    // the CPU's virtual ones. They have to be set before a model that refers to them is called.
    const auto physical = [](u32 address) { return osVirtualToPhysical_trelix(address); };
    append(main_gfx_pointer,
           {gfx::segment(7, physical(character.segment_7)), gfx::segment(9, physical(character.segment_9)),
            gfx::segment(8, physical(character.segment_8))});
    for (s32 bone = 1; bone <= s32(bone_model_count); ++bone) draw_bone(character, bone);
    if (!has_strips(character)) return;
    // Strips follow the loop, when each bone drawn has its fixed matrix of this frame.
    tex3d_build_display_list(pointer_to(character));
    tex3d_build_display_list_full(pointer_to(character));
}

extern const std::span<const RoutineEntry> character_drawing_routines{
    routines<character_draw, character_lights_update, character_marker_light_update, character_carried_light_update>};

} // namespace game
