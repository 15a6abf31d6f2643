/// What all that flies or is thrown has in common: shots, rockets, bombs and charges. They lie in the table of things,
/// so whatever meets things meets rockets and bombs as well, and can shoot them down.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/matrix.hpp"
#include "game/world/character.hpp"

namespace game {

union Missile {
    /// In the place of a thing's role. What it hits asks for it.
    enum Kind : s16 { shot = 1, charge = 2, aim_line = 4, flame = 8, bomb = 64, rocket = 128, seeking_shot = 256 };
    static constexpr s16 bursts_on_hit = bomb | rocket | seeking_shot;
    enum State : s16 { flying = 0, done = 1 };

    u8 bytes[576];
    Inner<0x000, Body> body;
    BODY_MEMBERS;
    Field<0x060, float> pitch; // of its flight, positive upwards
    Field<0x08A, s16> zone;
    Field<0x130, s16> weapon; // a shot's and a rocket's
    Field<0x132, s16> state;
    Inner<0x134, Vector> scale;
    Inner<0x14C, Matrix> matrix;
    Field<0x1CC, s16> frames;
    Field<0x1E0, float> speed;
    Field<0x1E4, Ptr<DisplayCommand>> model;
    Field<0x238, s16> hit_points;
    Field<0x23A, s16> shooter_number; // that whatever it hits remembers
};
static_assert(fits(&Missile::body, &Missile::weapon, &Missile::state, &Missile::scale, &Missile::matrix,
                   &Missile::frames, &Missile::speed, &Missile::model, &Missile::hit_points, &Missile::shooter_number));

// --- ways ------------------------------------------------------------------------------------------------------------

/// A direction in space. Pitches are positive upwards.
struct Bearing {
    float pitch, heading;
};
Bearing bearing_between(Point from, Point to);
/// A way of this length.
Point way_along(Bearing bearing, float length);

inline Point moved(Point place, Point way) { return {place.x + way.x, place.y + way.y, place.z + way.z}; }

/// Where a point of the hand's frame is: x lies along the barrel of what it holds. The hand stays the current matrix.
Point point_at_hand(const Character& character, double x, double y, Bone::Number hand = Bone::right_hand);

// --- whose it is -----------------------------------------------------------------------------------------------------

/// A character's record, or null for guns that nobody holds.
Ptr<Character> character_of(Ptr<ObjectSlot> owner);
inline bool is_player(const ObjectSlot& slot) { return slot.role & player_role; }
/// In matches blasts know who set them off; alone, only what kind of thing it was.
u8 blast_owner(const Character& thrower, u8 alone);

// --- what they do ----------------------------------------------------------------------------------------------------

/// Those that others can hit are tracked; shots, which are too fast for that, aren't.
enum class Tracked : s16 { no = 1, yes = 19 }; // kinds of the object pool
/// Takes a slot with an empty record for something of this owner's; null when there is no room.
Ptr<ObjectSlot> missile_alloc(Ptr<ObjectSlot> owner, Missile::Kind kind, ObjectRole role, s16 draw_key,
                              Tracked tracked = Tracked::no);
/// Gives it its size and puts its footprint where it is, turned as its angles say.
void missile_shape(Ptr<Missile> missile, Point half_size);
/// Has it fly in a direction from now on.
void missile_fly(const Missile& missile, Bearing bearing, float speed);
void missile_move(const Missile& missile);
/// Places its model, with the nose ahead.
void missile_place_model(Ptr<Missile> missile);

void missile_draw(Ptr<ObjectSlot> slot);

/// The render mode of lines in the air.
inline constexpr u32 translucent_lines = 0x00507858;
/// Puts an end of a line where a place is, cut to whole units.
void line_end_set(const Vertex& end, Point place);

/// Sounds of a place, which come from its side.
void play_at(Point place, u16 channel, u16 sound, s32 volume);
void play_explosion(Point place);

} // namespace game
