/*
 * Keeps a short history of places near a weapon's muzzle and draws it as fading lines, or bends
 * the same points into a wire between the hands. Each trail belongs to a character, which it
 * reaches through its slot's owner, and frees itself when that character leaves. Updates write the
 * points; drawing copies them into vertices and adds one line for each pair of neighbours. The
 * wire takes over the first five points, and while it is held the history does not advance.
 */
#include "game/weapons/trails.hpp"

#include "game/characters/motions.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/weapons/missiles.hpp"
#include "game/world/character_states.hpp"
#include "game/world/weapons.hpp"

#include <algorithm>

namespace game {
namespace {

const Character& holder_of(Ptr<ObjectSlot> trail) { return *trail->owner->record.as<Character>(); }

// Places are cut down to 16-bit whole numbers, the form in which the vertices take them later.
void set_point(const TrailPoint& point, Point place) {
    point.place[0] = to_s16(place.x);
    point.place[1] = to_s16(place.y);
    point.place[2] = to_s16(place.z);
}

struct Colour3 {
    s32 red, green, blue, alpha;
};
/// From the colour of the newest point, each next one loses so much.
bool spawn(Ptr<ObjectSlot> character, Trail::Look look, Colour3 first, Colour3 loss) {
    const Ptr<ObjectSlot> slot = object_alloc(17, 4, 128);
    if (!slot) return false;
    slot->role = keeper_role;
    slot->enable_bits |= event_is_updated;
    slot->owner = character;
    slot->update = callback<weapon_trail_update>;
    slot->draw = callback<weapon_trail_draw>;

    const Ptr<Trail> trail = slot->record.as<Trail>();
    // Clearing the record makes the trail start with a length of 0, so no line is drawn from
    // points that were never set.
    fill_memory(trail.address, 0, sizeof(Trail));
    trail->look = look;
    // The losses must not take a channel below 0, since u8 would wrap round. For the aiming trail,
    // the last point has red 255 - 11 * 8 = 167 and alpha 64 - 11 * 4 = 20; for the lamp's, alpha
    // is 127 - 11 * 10 = 17.
    for (s32 i = 0; i < 12; ++i) {
        const auto& colour = trail->vertices[i].colour;
        colour[0] = u8(first.red - i * loss.red);
        colour[1] = u8(first.green - i * loss.green);
        colour[2] = u8(first.blue - i * loss.blue);
        colour[3] = u8(first.alpha - i * loss.alpha);
    }
    return true;
}

bool holds_wire(const Trail& trail, const Character& character) {
    // Only the aiming trail turns into the wire. The lamp's trail is hidden in that state by
    // is_seen().
    return trail.look == Trail::aiming && character.state == PlayerState::leaves_by_tool;
}
/// Whether the animation has come to the wire.
bool wire_is_out(const Character& character, double from_frame) {
    return motions::leaves_by_tool.has(character.upper_animation) && character.upper_frame >= from_frame;
}

bool is_seen(const Trail& trail, const Character& character) {
    if (trail.look == Trail::lamp)
        return character.flags.has(Character::lamp_on) && character.state != PlayerState::leaves_by_tool;
    constexpr s16 aiming_states[]{PlayerState::raises_weapon, PlayerState::aims, PlayerState::leans_out,
                                  PlayerState::leans_back};
    // Other characters show their aiming trail at all times; a player does so in the aiming states
    // or while his step counter is not 0.
    return character.slot->role != player_role || character.step_counter != 0 ||
           std::ranges::find(aiming_states, character.state.value()) != std::end(aiming_states);
}

/// Thinner with the distance, and towards the old end.
u8 line_width(const Trail& trail, s32 segment, float distance) {
    constexpr u8 widths[2][2][4]{{{2, 1, 1, 1}, {1, 0, 0, 0}}, {{6, 4, 2, 1}, {4, 2, 1, 0}}};
    const TrailConstants& constants = *trail_constants;
    // Counts the limits that the distance has reached, which works only if they ascend. Past the
    // first limit alone, step is 1: the lamp's segment 5 is then 4 wide, and its segment 6 only 2.
    s32 step = 0;
    while (step < 3 && !(distance < constants.widths_end[step])) ++step;
    return widths[trail.look == Trail::lamp][segment > 5][step];
}

void begin_lines(const Trail& trail, u32 count) {
    using namespace gfx;
    // With zeros in the other inputs the result is the primitive colour alone, so whoever adds
    // lines afterwards has to set that colour first.
    constexpr Mix plain{zero, zero, zero, primitive};
    for (s32 i = 0; i < s32(count); ++i)
        for (s32 axis = 0; axis < 3; ++axis) trail.vertices[i].position[axis] = trail.points[i].place[axis];
    append(main_gfx_pointer, {load_matrix(fixed_identity_matrix), pipe_sync(), geometry(cull_back | lit | fogged, 0),
                              geometry(0, depth_buffered | shaded | smooth), combine(plain, plain),
                              render_mode(translucent_lines), load_vertices(trail.vertices, count)});
}

// Red goes in the highest byte and alpha in the lowest: 255, 40, 70, 64 becomes 0xFF284640.
u32 packed_colour(const Vertex& vertex) {
    return u32(vertex.colour[0]) << 24 | u32(vertex.colour[1]) << 16 | u32(vertex.colour[2]) << 8 | vertex.colour[3];
}

} // namespace

bool spawn_aiming_trail(Ptr<ObjectSlot> character) {
    return spawn(character, Trail::aiming, {255, 40, 70, 64}, {8, 0, 0, 4});
}
bool spawn_lamp_trail(Ptr<ObjectSlot> character) {
    return spawn(character, Trail::lamp, {240, 255, 255, 127}, {5, 5, 5, 10});
}

void weapon_trail_update(Ptr<ObjectSlot> slot) {
    const Trail& trail = *slot->record.as<Trail>();
    const Character& character = holder_of(slot);
    if (character.flags.has(Character::leaves)) {
        object_free(slot);
        return;
    }
    ++trail.frames;
    if (holds_wire(trail, character)) {
        if (wire_is_out(character, trail_constants->frame_wire_is_taken)) weapon_wire_shape(slot);
        return;
    }
    const Muzzle& muzzle = muzzle_of_weapon(character.weapon);
    const double offset = trail.look == Trail::lamp ? double(trail_constants->lamp_offset) : 0;
    // Runs from the old end so that each point is copied before it is overwritten; the other way
    // round, the newest would fill the whole trail.
    for (s32 i = Trail::longest; i > 0; --i) copy(trail.points[i], trail.points[i - 1]);
    set_point(trail.points[0], point_at_hand(character, muzzle.x + offset, muzzle.y));
    trail.length = std::min(trail.length + 1, Trail::longest);
    slot->drawable = 1;
}

void weapon_trail_draw(Ptr<ObjectSlot> slot) {
    const Trail& trail = *slot->record.as<Trail>();
    const Character& character = holder_of(slot);
    if (game_mode_bits.has(event_is_updated) || character.weapon == Weapon::launcher) return;
    if (holds_wire(trail, character)) {
        if (wire_is_out(character, trail_constants->frame_wire_is_seen)) weapon_wire_draw(slot);
        return;
    }
    if (!is_seen(trail, character)) return;
    begin_lines(trail, 12);
    // Segment i joins points i - 1 and i in the colour of the newer one. A length of 1 gives no
    // line, and the full length of 11 gives ten.
    for (s32 i = 1; i < trail.length; ++i)
        append(main_gfx_pointer, {gfx::primitive_colour(packed_colour(trail.vertices[i - 1]), 255),
                                  gfx::line(u32(i - 1), u32(i), line_width(trail, i, character.view_distances[0]))});
}

void weapon_wire_shape(Ptr<ObjectSlot> slot) {
    const Trail& trail = *slot->record.as<Trail>();
    const Character& character = holder_of(slot);
    const TrailConstants& constants = *trail_constants;
    // matrix_point works in the current matrix, so the left hand's has to be in place before the
    // wire's first end is computed.
    matrix_copy(current_matrix, pointer_to(character.bones[Bone::left_hand]));
    set_point(trail.points[0], matrix_point(float(constants.left_end_x), 0.0f, float(constants.left_end_z)));
    const float frame_fastened = character.weapon == Weapon::launcher ? 63 : 66; // from then on that end stays
    // After that frame point 4 is left alone and keeps its last place, while the left end goes on
    // following the hand.
    if (character.upper_frame <= frame_fastened)
        set_point(trail.points[4], point_at_hand(character, constants.right_end_x, constants.right_end_y));

    // It sags between its ends.
    const auto between_points = [&](s32 point, s32 a, s32 b, s32 y) {
        const auto &from = trail.points[a].place, &to = trail.points[b].place;
        const auto& middle = trail.points[point].place;
        middle[0] = s16((from[0] + to[0]) >> 1);
        middle[1] = s16(y);
        middle[2] = s16((from[2] + to[2]) >> 1);
    };
    // With ends at heights 100 and 80 the middle is 90, and the points between get 91, 83 and 79
    // instead of the straight line's 95, 90 and 85. Point 2 must come first, because points 1 and
    // 3 take their x and z from it; their heights use the middle before it sags.
    const s32 first = trail.points[0].place[1], last = trail.points[4].place[1], middle = (first + last) >> 1;
    between_points(2, 0, 4, middle - 7);
    between_points(1, 0, 2, ((first + middle) >> 1) - 4);
    between_points(3, 4, 2, ((last + middle) >> 1) - 6);
}

void weapon_wire_draw(Ptr<ObjectSlot> slot) {
    constexpr u32 steel = 0x3C465AE6;
    // Five points give four lines, all of the same colour and width, unlike the fading trail.
    begin_lines(*slot->record.as<Trail>(), 5);
    append(main_gfx_pointer, {gfx::primitive_colour(steel, 255), gfx::line(0, 1, 1), gfx::line(1, 2, 1),
                              gfx::line(2, 3, 1), gfx::line(3, 4, 1)});
}

extern const std::span<const RoutineEntry> trail_routines{
    routines<spawn_aiming_trail, spawn_lamp_trail, weapon_trail_update, weapon_trail_draw, weapon_wire_shape,
             weapon_wire_draw>};

} // namespace game
