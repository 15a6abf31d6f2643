/// The aim line: each character who can aim has one. It runs from the muzzle of his weapon to the first thing in its
/// way, is seen as a red line with a mark at its end, and tells others what is there: shots fly to it (shots.hpp),
/// cameras and rockets look for whom it found.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/weapons/ray.hpp"

namespace game {

union AimLine {
    enum State : s16 { idle = 1, also_on = 2, on = 4 };
    enum Result : s16 { lost = 1, found = 2 };
    enum Met : s16 {
        nothing = 0,
        wall = 1,     // detail: its node
        area_box = 2, // its index; the face is told too
        thing = 3,
        character = 4, // index of his record
        level = 5,     // the area's floor or ceiling: which face
        slope = 6,
    };

    u8 bytes[576];
    Inner<0x000, Vector> end;     // a unit before what it met
    Inner<0x060, Vector> surface; // its angles
    Field<0x070, float> turn;     // of the line against the barrel
    Inner<0x078, Vector> muzzle;
    Field<0x092, s16> role;
    Field<0x132, s16> state;
    Field<0x134, float> mark_size;
    Inner<0x140, Vector> hit_place;
    Field<0x1C0, s16> result;
    Field<0x1C2, s16> old_state;
    Field<0x1C4, s32> within_weapon; // it ends inside the gun
    Field<0x1C8, s32> held;          // it stays as it was while the weapon kicks
    Field<0x1CE, s16> face;
    Field<0x1D0, s16> met;
    Field<0x1D2, s16> detail;
    Field<0x1D8, float> heading; // of the barrel
    Field<0x1DC, float> pitch;
    Array<0x1F0, Vertex, 2> line;
};
static_assert(fits(&AimLine::end, &AimLine::surface, &AimLine::turn, &AimLine::muzzle, &AimLine::role, &AimLine::state,
                   &AimLine::mark_size, &AimLine::hit_place, &AimLine::result, &AimLine::old_state,
                   &AimLine::within_weapon, &AimLine::held, &AimLine::face, &AimLine::met, &AimLine::detail,
                   &AimLine::heading, &AimLine::pitch, &AimLine::line));

/// The records of the lines, by the number of their characters; `aim_lines` has the players' slots.
inline constexpr GlobalArray<0x80159D20, Ptr<AimLine>, 4> aim_line_records;

/// Gives a character his aim line and its mark.
bool spawn_aim_line(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x80046D00, spawn_aim_line);
void aim_line_update(Ptr<ObjectSlot> line);
GUEST_ROUTINE(0x80046E84, aim_line_update);
void aim_line_draw(Ptr<ObjectSlot> line);
GUEST_ROUTINE(0x80047498, aim_line_draw);

/// Finds its end anew. Says what is there: 1 a wall, 2 an area box, 3 an object, 0 anything else.
s32 aim_line_cast(Ptr<ObjectSlot> line);
GUEST_ROUTINE(0x80047680, aim_line_cast);
void aim_line_check_muzzle(Ptr<ObjectSlot> line);
GUEST_ROUTINE(0x800485F4, aim_line_check_muzzle);

/// Whether a line, and its mark, is to be seen now.
bool aim_line_is_seen(const AimLine& line, const Character& character);

// --- the mark at its end ---------------------------------------------------------------------------------------------

bool aim_mark_spawn(Ptr<ObjectSlot> line);
GUEST_ROUTINE(0x80071DDC, aim_mark_spawn);
void aim_mark_update(Ptr<ObjectSlot> mark);
GUEST_ROUTINE(0x80071C90, aim_mark_update);
void aim_mark_draw(Ptr<ObjectSlot> mark);
GUEST_ROUTINE(0x80071D2C, aim_mark_draw);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr Ptr<DisplayCommand> aim_line_setup(0x01008468), aim_mark_model(0x01000188);

union AimLineConstants {
    u8 bytes[88];
    // Frames after which a shot hides the line, with the lamp on and without.
    Field<0x00, double> frame_hidden_with_lamp;
    Field<0x08, double> frame_held;
    Field<0x10, double> barrel;        // a second point along it gives the direction
    Field<0x18, double> mark_growth;   // distance at which the mark is larger by 1
    Field<0x20, double> mark_size;     // near the muzzle
    Field<0x30, double> search_length; // of one of four searches for walls
    Field<0x38, double> reach;
    Field<0x40, double> wall_turn; // from a wall's heading to where it faces
    Field<0x48, double> radians_per_degree;
};
static_assert(fits(&AimLineConstants::frame_hidden_with_lamp, &AimLineConstants::frame_held, &AimLineConstants::barrel,
                   &AimLineConstants::mark_growth, &AimLineConstants::mark_size, &AimLineConstants::search_length,
                   &AimLineConstants::reach, &AimLineConstants::wall_turn, &AimLineConstants::radians_per_degree));
inline constexpr Global<0x801168C0, AimLineConstants> aim_line_constants;

} // namespace game
