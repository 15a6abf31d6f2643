/// Where the cameras want to be. With these numbers the eye is mostly 250 to 400 away from whom it follows.
#include "cartridge/image.hpp"

#include "game/camera/aim_view.hpp"
#include "game/camera/area_cameras.hpp"
#include "game/camera/chase.hpp"
#include "game/camera/following.hpp"
#include "game/camera/gun_seat.hpp"
#include "game/camera/heights.hpp"
#include "game/camera/leaning.hpp"
#include "game/camera/lock_on.hpp"
#include "game/camera/obstacles.hpp"
#include "game/camera/player_look.hpp"
#include "game/camera/swings.hpp"
#include "game/world/character.hpp"

#include <numbers>

namespace cartridge {

using namespace game;
using std::numbers::pi;
// Angles in these tables are radians. One that is easier to think of in degrees is multiplied by
// this: 6 * degree is about 0.105.
constexpr double degree = pi / 180;

// Stores both factors of an angle given as a share of the view, so that a caller passes the share
// alone and cannot mix up degrees and radians.
static void put(const ShareOfView& angle, double share) {
    angle.radians_per_degree = degree;
    angle.share = share;
}

// Fills the table by position, so a mode's place in this list is its index: camera_mode_follow is
// 0 and camera_mode_gun_seat is 9. Whoever moves an entry changes what its index selects.
static void put_modes() {
    constexpr Callback<void(Ptr<ObjectSlot>)> modes[]{
        callback<camera_mode_follow>,      callback<camera_mode_run_curve>,     callback<camera_mode_along_wall>,
        callback<camera_mode_side_offset>, callback<camera_mode_swing_to_door>, callback<camera_mode_swing_to_thing>,
        callback<camera_mode_area_glide>,  callback<camera_mode_area_fixed>,    callback<camera_mode_area_rail>,
        callback<camera_mode_gun_seat>,
    };
    // The loop runs by the table's count, so a shorter list would be read past its end. This stops
    // the build instead, but it cannot tell whether the order is right.
    static_assert(std::size(modes) == camera_modes.count);
    for (u32 i = 0; i < camera_modes.count; ++i) camera_modes[i] = modes[i];
}

static void put_following() {
    const CameraStart& start = *camera_start;
    start.eye_height = start.eye_height_in_matches = 130;
    start.look_ahead = 100;
    start.look_down = 0;

    const FollowConstants& follow = *follow_constants;
    follow.nearby = 150;
    follow.aside_share = 0.9;
    follow.aside_end = 0.01;
    follow.longest_lead = 60;
    follow.lead_step = 2;
    follow.target_height = 130;

    const TurnDecays& decays = *turn_decays;
    // The seven decays first get the same pair of numbers. The two lines after the loop replace
    // one number each, so they have to stay behind it.
    for (const Decay* decay : {&*decays.aim_turn, &*decays.lock_turn, &*decays.aside_turn, &*decays.behind_turn,
                               &*decays.elevation, &*decays.lock_elevation, &*decays.height_to_lose}) {
        decay->end = 0.001;
        decay->share = 0.9;
    }
    // A hundred times the end of the others, which keep 0.001. Its share stays at the 0.9 from the
    // loop.
    decays.height_to_lose->end = 0.1;
    decays.aim_turn->share = 0.5; // a fast one: it would carry the view far past the aim, and back

    const OrbitConstants& orbit = *orbit_constants;
    orbit.wall_tolerance = 5;
    orbit.wall_share = orbit.nearest_share = orbit.farthest_share = 0.1;
    orbit.nearest = 340;
    orbit.farthest = 420;
    orbit.ducking_share = 1;
    orbit.far_from_behind = 0.2;
    orbit.far_share = 0.08;
    orbit.near_behind = 0.03;
    orbit.near_share = 0.2;
    orbit.straight_chase = 0.5;

    const BehindConstants& behind = *behind_constants;
    behind.angle = 0.3;
    behind.fastest = 0.05;
    // The sign gives the direction: steps to the left are positive and those to the right
    // negative. A positive step_right would turn the same way as step_left.
    behind.step_left = 0.01;
    behind.step_right = -0.01;
    behind.slowest = 0.008;
}

static void put_heights() {
    near_height->reach = 200;
    near_height->share = 0.6;
    near_height->highest = 120;

    platform_height->least = 40;
    platform_height->step = 2;
    platform_height->step_down = -2;

    ducking_of_target = 1;
    ducking->rise = 4;
    ducking->low_share = 0.8;
    // The step is the same for each way of ducking, so only the depth tells them apart. In steps
    // of 4, -36 is nine steps from 0 and -56 is fourteen.
    const auto put_way = [](const DuckingStep& way, double last) {
        way.last = last;
        way.step = 4;
    };
    put_way(*ducking->crouching, -36);
    put_way(*ducking->lying, -56);
    put_way(*ducking->stooping, -36);
}

static void put_chase() {
    chase_speed = 6;
    const ChaseConstants& chase = *chase_constants;
    chase.halves = 2;
    // The four steps share one value. The early and the later step below are larger, about 3.3 and
    // 2.7 times as much.
    chase.first_step = chase.next_first_step = chase.step = chase.step_on_stairs = 0.0045;
    chase.lowest_speed = 4;
    chase.end = 1;
    chase.early = 0.3;
    chase.early_step = 0.015;
    chase.later = 0.6;
    chase.later_step = 0.012;

    // A figure that runs towards the viewer would go round in circles if this were much more.
    passing_constants->nearby = 170;
    passing_constants->frames = 10;
}

static void put_look() {
    const LookConstants& look = *look_constants;
    look.far_from_behind = 1.2;
    look.most_frames = 30;
    // At six degrees a frame, the 30 of most_frames come to 180 degrees, which is half a turn.
    // Whoever lowers one of the two should look at the other.
    look.fastest_right = look.fastest_left = 6 * degree;
    look.slowest = look.slowdown_left = look.slowdown_right = degree / 2;
    look.near_behind = 0.1;
    look.slowest_past_wall = 0.01;
    look.training_frames = 60;
}

static void put_lock_on() {
    // Each view has one bit of its own, so marks of several views can stand in one word without
    // touching each other. The loop goes by the table's count, so this list needs an entry for
    // each view.
    constexpr u32 marks[]{0x02000000, 0x04000000, 0x08000000, 0x10000000};
    for (u32 view = 0; view < sight_marks.count; ++view) sight_marks[view] = marks[view];
    const LockConstants& lock = *lock_constants;
    constexpr double all_round = 3.6; // shares of the view: who shoots from behind is found, too
    // With a view angle of 50 degrees, such as the gun seat has, 3.6 shares are 180 degrees, half
    // a turn to either side.
    put(*lock.sight, all_round);
    put(*lock.place, 0.35);
    lock.enemy_range = 1500;
    lock.opponent_range = 4000; // the whole roof
    lock.farthest_left = all_round;
    lock.farthest_right = -all_round;
    lock.radians_per_degree = degree;
}

static void put_aim_view() {
    const AimViewConstants& aim = *aim_view_constants;
    aim.far_from_behind = 0.5;
    aim.share_behind = 0.05;
    aim.raised_frame = 5;
    put(*aim.width, 0.2);
    aim.hidden_left = aim.hidden_right = 0.1;
    // One loop serves both sides, so the view gives way by the same angle and share whichever side
    // it turns to.
    for (const AsideTurn* turn : {&*aim.to_the_left, &*aim.to_the_right}) {
        turn->angle = 0.1;
        turn->share = 0.5;
    }
    aim.kick_frame = 2;
    aim.ducking_share = 1;
    put(*aim.height, 0.35);
    aim.fast_up = 2 * degree;
    aim.fast_down = -2 * degree;
    aim.highest = 0.3;
    aim.lowest = -0.3;
    aim.least_pitch = 0.05;
    aim.pitch_share = 0.1;
}

static void put_walls() {
    const ObstacleConstants& obstacles = *obstacle_constants;
    obstacles.behind = 1.5;
    obstacles.tolerated_share = 0.5;
    obstacles.still_tolerated_share = 0.3;
    room_beside_eye = 10;

    along_wall_constants->from_left = along_wall_constants->from_right = pi / 2;
    along_wall_constants->share = 0.1;
    const PastWallConstants& past = *past_wall_constants;
    past.turned_round = pi;
    past.near_end = 200;
    past.seen_from_left = past.seen_from_right = 0.3;
    past.share = 0.1;
    past.target_height = 130;
}

static void put_swings() {
    const SwingConstants& swings = *swing_constants;
    swings.less_at_exit = swings.more_on_first_side = swings.more_on_second_side = swings.less_to_thing = 1;
    for (const SwingGoal* goal : {&*swings.to_door, &*swings.to_thing}) {
        goal->turn_share = 1;
        goal->behind = pi;
        goal->distance = 250;
    }
    // The same numbers apply after leaning, after a door and after a thing. Spread evenly, 30 over
    // 16 frames is a little less than 2 a frame.
    for (const LookAheadAgain* way : {&*after_leaning, &*after_door, &*after_thing}) {
        way->distance = 30;
        way->frames = 16;
    }
}

static void put_places() {
    fixed_camera_constants->look_ahead = 100;
    fixed_camera_constants->yaw = 0; // markers face where one looks
    rail_constants->distance_share = rail_constants->share = 0.1;
    rail_constants->target_height = 130;

    const GunSeatConstants& gun = *gun_seat_constants;
    gun.eye_height = 120; // above the barrel
    gun.yaw = gun.yaw_left = gun.yaw_right = pi;
    gun.slow_turn = 0.0002;
    gun.turn = 0.0005;
    gun.least_way_left = -pi / 4;
    gun.farthest_left = gun.farthest_right = pi / 4;
    // In degrees, unlike the other angles of the gun seat, which are radians.
    gun.view_angle = 50;
    gun.look_ahead = 100;
}

// None of these functions reads what another has written, so their order is free. Within each of
// them, later lines may replace earlier ones.
void camera_data() {
    put_modes();
    put_following();
    put_heights();
    put_chase();
    put_look();
    put_lock_on();
    put_aim_view();
    put_walls();
    put_swings();
    put_places();
}

} // namespace cartridge
