/// What lies on a straight way: the way of a shot in this frame, or of whoever aims.
///
///     Ray ray(from, to);
///     ray.meet_walls();
///     ray.meet_boxes();
///     ray.meet_bodies(shot, swept_foes | swept_things);
///     if (ray.met == Ray::body) hit(ray.slot, ray.place);
///
/// Each search looks only for what is nearer than all found before. So of two things at one distance the first counts.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/weapons/missiles.hpp"
#include "game/world/box_crossing.hpp"
#include "game/world/nodes.hpp"
#include "guest/calls.hpp"

namespace game {

class Ray {
public:
    enum Met : u8 { nothing, wall, area_box, body, slope };

    Ray(Point start, Point end);

    /// Long ways are searched piece by piece.
    void meet_walls(s32 pieces = 1);
    void meet_boxes();
    /// See SweptBodies.
    void meet_bodies(Ptr<ObjectSlot> mover, u32 bodies);
    /// See SweptCharacters.
    void meet_characters(Ptr<ObjectSlot> mover, s32 whom);
    void meet_character(Ptr<Character> character);
    void meet_slopes();
    /// As if a search had found it.
    void meet(Met what, Point where, s16 index = 0, u8 through = no_face);

    Met met = nothing;
    Point place{};
    float distance; // of that place
    u8 face = no_face;
    s16 index = 0;          // of the wall or box
    Ptr<ObjectSlot> slot{}; // of the body

private:
    void take(Met what, u8 through);

    float pitch;
    Local<Vector> from, to, crossing;
    Local<float> found_distance;
    Local<s16> found_index;
    Local<u16> floor;
    Local<Ptr<ObjectSlot>> found_slot;
};

// --- how a surface lies ----------------------------------------------------------------------------------------------

/// Its angles, for what is put on it: about x and y. For no single face nothing is written.
void face_bit_to_angles(Ptr<Vector> angles, u8 face);
GUEST_ROUTINE(0x80048548, face_bit_to_angles);

/// The heading of a wall, from its first point to its second.
float wall_heading(s16 node);

// --- floors and ceilings of areas ------------------------------------------------------------------------------------

/// Whether a height lies below the ceiling of an area; -1 and open ones have none.
bool area_level_test(float height, s16 area);
GUEST_ROUTINE(0x80048950, area_level_test);

/// Whose ceiling counts for somebody in an area: his own one's or, where an opening leads to a higher one, that one's.
/// -1: there is none.
s16 area_of_ceiling(const Character& character);

/// Where a way comes through a height.
Point place_at_height(Point from, Point to, float height);

} // namespace game
