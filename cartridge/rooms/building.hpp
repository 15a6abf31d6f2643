/// What castles are built of. Sizes are centimetres, as on the maps' plans.
#pragma once

#include "cartridge/maps/map_plan.hpp"
#include "cartridge/rooms/room_model.hpp"

namespace cartridge {

/// What is seen of a plan by itself: floors, steps, walls, railings, ceilings, and the things that stand there. `area`
/// is the only one to be shown; -1 is all.
struct PlanStyle {
    Surface walls = Surface::masonry, floors = Surface::cobbles, ceilings = Surface::beams;
    float grain = 250; // how finely shadows are drawn
    int area = -1;
    struct Path { // along the plan, over floors of stone
        int left = 0, right = 0;
        Surface surface = Surface::paving;
    } path{};
    struct Upper { // walls are of another stone from this height on
        float start = 10000;
        Surface surface = Surface::masonry;
    } upper{};
};
/// From where the game will light an area of the plan.
RoomModel::Daylight light_of(const MapPlan& plan, int area);

void show_plan(RoomModel& model, const MapPlan& plan, const PlanStyle& style);

inline constexpr float undivided = 10000; // the grain of faces on which shadows don't matter

// --- parts of buildings ----------------------------------------------------------------------------------------------

/// Without a bottom.
void put_box(RoomModel& model, Surface sides, Surface top, Point low, Point high, float grain = undivided);
/// The same, but seen from below: with a bottom and without a top.
void put_beam(RoomModel& model, Surface surface, Point low, Point high, float grain = undivided);
/// Merlons on top of a wall that is as thick as this, to the left of the way from one end to the other. They are seen
/// from the right.
void put_battlements(RoomModel& model, Surface surface, Point from, Point to, float thickness);

struct Tower {
    Point foot;
    float radius, height, roof = 0; // without a roof it has battlements
    Surface surface = Surface::masonry;
    int sides = 8;
};
void put_tower(RoomModel& model, const Tower& tower);

/// A roof with two slopes over a rectangle, whose ridge runs along x or z. Its gables have the surface of the walls.
void put_gable_roof(RoomModel& model, Surface roof, Surface gables, Point low, Point high, bool ridge_along_x,
                    float eaves);

/// A window with a pointed arch and a frame, in a wall that faces this way. The place is the middle of its sill.
struct Window {
    Point place, facing;
    float width = 80, height = 170;
    bool lit = true;   // from within, or by the moon
    bool glow = false; // on the wall around it
};
void put_window(RoomModel& model, const Window& window);

/// A lantern on an arm at a wall that faces this way. Whoever follows her passes below these heights. The lower one is
/// for rooms with beams under a ceiling at 320.
inline constexpr float lantern_height = 270, low_lantern_height = 246;
void put_lantern(RoomModel& model, Point place, Point facing, float reach = 420);

/// A round pillar with a foot and a head, as wide as the box in which one bumps.
void put_column(RoomModel& model, Surface surface, Point foot, float radius, float height);
/// A wall under the ceiling with a pointed arch in it, from one pillar to the next. It is thick to both sides.
void put_arch(RoomModel& model, Surface surface, Point from, Point to, float spring, float top, float thickness);
/// A stone in the wall that carries the end of an arch.
void put_corbel(RoomModel& model, Surface surface, Point top, Point out);
/// A ring of candles that hangs from the ceiling.
void put_chandelier(RoomModel& model, Point middle, float radius, float ceiling, float reach);
void put_fireplace(RoomModel& model, Point foot, Point facing, float depth = 42);
/// Shelves with books, or with whatever stands there, at a wall.
void put_shelves(RoomModel& model, Point foot, Point facing, float width, float height);

/// The door of a way up: it stands open to the night, and the moon falls through it. At the foot of its wall.
void put_way_up(RoomModel& model, Point foot, Point way);

void put_barrel(RoomModel& model, Point foot, float radius = 32, float height = 90);
void put_pine(RoomModel& model, Point foot, float height);

/// The sky at night with its moon, and the dark land around the castle.
void put_night(RoomModel& model, Point middle, Point moon, float moon_radius);

} // namespace cartridge
