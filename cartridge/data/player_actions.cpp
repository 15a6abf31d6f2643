/// How players aim, fire, reload, strike and fall, and what they do at walls, doors and things.
#include "cartridge/figures/motions.hpp"
#include "cartridge/image.hpp"
#include "cartridge/people.hpp"

#include "game/characters/aim_turns.hpp"
#include "game/characters/damage.hpp"
#include "game/characters/hit_reactions.hpp"
#include "game/player/action_button.hpp"
#include "game/player/aiming.hpp"
#include "game/player/approaches.hpp"
#include "game/player/blows.hpp"
#include "game/player/reloading.hpp"
#include "game/player/targets.hpp"
#include "game/player/walls.hpp"
#include "game/world/character_kinds.hpp"

#include <functional>
#include <numbers>

namespace cartridge {

using namespace game;

namespace {

constexpr double pi = std::numbers::pi;
// Aiming, reloading, being hit and striking all take their aim_return from here, so that the aim
// goes back in the same number of steps whatever interrupts it.
constexpr double steps_of_return = 6; // of an aim

using enum Motion::Number;

// The overloads of put are told apart by their arguments: a table with an animation, angle bounds
// alone, or turn limits with an angle. This one overwrites the whole table, so exceptions have to
// follow it.
void put(const auto& values, s16 animation) {
    for (u32 i = 0; i < values.count; ++i) values[i] = animation;
}
// The bounds lie exactly one whole turn apart, so a single shift brings back an angle that has
// left them by less than a turn: 4 becomes 4 - 2 * pi = -2.28, and -4 becomes 2.28.
void put(const AngleBounds& bounds) {
    bounds.highest = pi;
    bounds.lowest = -pi;
    bounds.taken_off = bounds.added = 2 * pi;
}
// Expects a positive angle and mirrors it, as right is the negative side: pi / 3 allows 60 degrees
// each way.
void put(const TurnLimits& limits, double farthest) {
    limits.farthest_left = farthest;
    limits.farthest_right = -farthest;
    limits.whole_turn = 2 * pi;
}
// The angle counts to each side, so the whole cone is 120 degrees wide.
void put_cone(const ViewCone& cone) { cone.left = cone.right = pi / 3; }

// --- aiming ----------------------------------------------------------------------------------------------------------

void aiming_animations() {
    const auto put_row = [](const StanceAnimations& row, Motion::Number motion) {
        put(row.by_weapon, motion);
        put(row.by_kind, motion);
    };
    put_row(*raising, raise_weapon);
    put_row(*raising_crouched, raise_weapon_crouched);
    put_row(*lowering, lower_weapon);
    put_row(*lowering_crouched, lower_weapon_crouched);
    put_row(*going_down_aiming, aim_briefly_crouched);
    put_row(*rising_aiming, aim_briefly);
    // The sides change in pairs: rows 0, 1, 4 and 5 lean to the right, rows 2, 3, 6 and 7 to the
    // left. Only the tables by weapon are filled.
    for (u32 i = 0; i < leaning_out.count; ++i)
        put(leaning_out[i].by_weapon, i % 4 < 2 ? lean_out_right : lean_out_left);
    // Unlike the rows for leaning out, these change sides with every row: 0 and 2 are right, 1 and
    // 3 left.
    for (u32 i = 0; i < 4; ++i) put(leaning_back[i].by_weapon, i % 2 == 0 ? lean_back_right : lean_back_left);
    // The last two rows get no motion of leaning back, just a short one of aiming.
    for (u32 i = 4; i < 6; ++i) put(leaning_back[i].by_weapon, aim_briefly);
    for (u32 i = 0; i < steps_aiming.count; ++i)
        put(steps_aiming[i].by_weapon, i < 2 ? aim_briefly : aim_briefly_crouched);

    // A shot lasts as long as the weapon's parts move: the next one waits for its end.
    const auto put_shots = [](const ShotAnimations& row, s16 hand_gun, s16 repeater, s16 scatter_gun) {
        // The position in the list is the shot class: 0 is the hand gun, 1 the repeater, 2 and 3
        // scatter guns, and 4 and 5 use the hand gun's motion again. Each row therefore needs room
        // for six classes.
        s32 shot_class = 0;
        for (const s16 shot : {hand_gun, repeater, scatter_gun, scatter_gun, hand_gun, hand_gun})
            row.by_shot_class[shot_class++] = shot;
        put(row.by_kind, fire);
    };
    put_shots(*firing, hand_gun_shot, repeater_shot, scatter_gun_shot);
    put_shots(*firing_crouched, hand_gun_shot_crouched, repeater_shot_crouched, scatter_gun_shot_crouched);

    // The tables by kind begin with the first opponent, so his number has to be taken off to get
    // the index. These entries must be written after the rows above, since put_row and put_shots
    // fill the whole table and would wipe them out.
    constexpr s32 burning = CharacterKind::burning_opponent - CharacterKind::first_opponent;
    raising->by_kind[burning] = s16(raise_beside_body);
    raising_crouched->by_kind[burning] = s16(raise_beside_body_crouched);
    rising_aiming->by_kind[burning] = firing->by_kind[burning] = s16(fire_beside_body);
    going_down_aiming->by_kind[burning] = firing_crouched->by_kind[burning] = s16(fire_beside_body_crouched);
}

/// What follows each animation; -1 ends the list.
void follow(const auto& list, std::initializer_list<std::pair<s16, s16>> pairs) {
    // The list needs room for one entry more than there are pairs, because the end mark follows
    // the last one. With no pairs the mark lands in entry 0 and the list is empty.
    u32 i = 0;
    for (const auto& [ended, next] : pairs) {
        list[i].ended = ended;
        list[i++].next = next;
    }
    list[i].ended = -1;
}

void aiming() {
    aiming_animations();
    follow(firing_leaning, {}); // no other shots than elsewhere
    follow(firing_leaning_crouched, {});

    constexpr double least_turn = 0.01;
    const AimingConstants& aiming = *aiming_constants;
    aiming.uncounted_frames = 6;
    aiming.favours_left = aiming.favours_right = 0; // or the near end would be out of reach for who looks for the other
    for (const bool left : {true, false}) {
        const WallEndReach& end = left ? *aiming.left_end : *aiming.right_end;
        // The sign mirrors the room beside the wall: 70 to 130 at the left end, -70 to -130 at the
        // right one. The reaches farthest and near are distances and stay positive at both ends.
        const double side = left ? 1 : -1;
        end.farthest = end.near = left ? 80 : 65; // the right hand needs more room past the right one
        end.room_near = 70 * side;
        end.room_far = 130 * side;
    }
    aiming.raising_return = aiming.aiming_return = steps_of_return;
    aiming.walks_on = 10;
    aiming.steps_right = -least_turn;
    aiming.steps_left = least_turn;
    aiming.quickest_breath = 0.2;
    aiming.breath_step = 0.05;
    aiming.crouched_turn_right = aiming.turn_left = aiming.turn_right = least_turn;
    aiming.pellet_frame = 3;
}

/// The weapon hand is 36 over the hip; shots go to the chest.
void aim_turning() {
    constexpr double hand = 36, chest = 30;
    const AimTurnConstants& turn = *aim_turn_constants;
    for (s32 layout = 0; layout < 3; ++layout) turn.heights[layout] = hand;
    turn.target_height = chest;
    put(*turn.limits, pi / 3);
    put(*aim_turn_bounds);

    const LockedAimConstants& locked = *locked_aim_constants;
    locked.height = hand;
    locked.target_height = chest;
    locked.least_barrel = 30;
    put(*locked.bounds);
    locked.near = 200;
    put(*locked.limits, pi / 3);
    locked.yaw_push = pi;
    // The push is equally strong both ways, but the speeds are not: upwards is the negative
    // direction, and its limit of 0.22 is less than half of the 0.46 allowed downwards.
    locked.push_up = locked.push_down = 80;
    locked.frames = 8;
    locked.fastest_up = -0.22;
    locked.fastest_down = 0.46;

    const LeaningAimConstants& leaning = *leaning_aim_constants;
    leaning.height = hand;
    leaning.half_turn = pi;
    put(*leaning.bounds);
    leaning.target_height = chest;
    // Leaning out leaves less freedom than the other aims: 45 degrees to each side instead of 60.
    put(*leaning.limits, pi / 4);
}

void locking_on() {
    // Each player gets a bit of his own, the first one's moved up by his number, so player 3 has
    // eight times the value of player 0. This needs the three bits above seen_by_first_view to be
    // free for the other players.
    for (u32 player = 0; player < 4; ++player) seen_by_player[player] = Character::seen_by_first_view << player;
    const LockOnConstants& lock = *lock_on_constants;
    lock.reach = 1200;
    lock.reach_of_opponents = 4000; // the whole roof: his shots come from there, too
    // In degrees this is 126 to each side, which leaves a gap of 108 behind the player.
    lock.half_angle = 2.2; // whoever is in the picture, also while she runs across it
    lock.all_round = 300;
    strike_reach->height = 100;
    strike_reach->half_angle = pi / 4;
    strike_reach->distance = 130;
}

void reloading_weapons() {
    // All weapons reload with the same motion, standing or crouched. That is why one frame for
    // taking the magazine out and one for putting it in serve the repeaters too, and the shells
    // share the latter.
    put(reloading, reload);
    put(reloading_crouched, reload);
    const ReloadingConstants& frames = *reloading_constants;
    aim_return_to_reload = frames.aim_return = frames.aim_return_when_released = steps_of_return;
    frames.magazine_out = frames.repeaters_magazine_out = magazine_out_frame;
    frames.magazine_in = frames.repeaters_magazine_in = frames.shells_in = magazine_in_frame;
}

// --- blows -----------------------------------------------------------------------------------------------------------

void being_hit() {
    // Who staggers finds his stance again by a short motion: until it is over he can do nothing else.
    constexpr s16 stagger = 1074, stagger_crouched = 1243, stagger_with_gun = 2080, stagger_with_gun_crouched = 2189;
    // Whatever part is hit, the same animation plays. Its number therefore has to be found in the
    // recovery lists below.
    for (u32 i = 0; i < staggering.count; ++i) put(staggering[i].by_part, stagger);
    follow(recoveries, {{1070, get_up}, {stagger, lower_weapon}});
    // The plain stagger stands in this list and the following ones as well, because staggering
    // holds no other number. Without that entry a search for it would run to the end mark and find
    // no recovery.
    follow(recoveries_crouched, {{1239, get_up}, {stagger_crouched, lower_weapon}, {stagger, lower_weapon}});
    follow(recoveries_both_hands, {{2077, get_up}, {stagger_with_gun, lower_weapon}, {stagger, lower_weapon}});
    follow(recoveries_both_hands_crouched,
           {{2185, get_up}, {stagger_with_gun_crouched, lower_weapon}, {stagger, lower_weapon}});
    // The launcher's lists differ from those for both hands only in the animation that leads to
    // get_up: 1676 and 1763 instead of 2077 and 2185.
    follow(recoveries_launcher, {{1676, get_up}, {stagger_with_gun, lower_weapon}, {stagger, lower_weapon}});
    follow(recoveries_launcher_crouched,
           {{1763, get_up}, {stagger_with_gun_crouched, lower_weapon}, {stagger, lower_weapon}});
    u32 after = 0;
    // Twelve blows and the end mark take up thirteen entries. The order of the numbers has no
    // effect here, as all of them lead to lower_weapon.
    for (const s16 blow : {1074, 1076, 1243, 1245, 1680, 1682, 1767, 1769, 2080, 2082, 2189, 2191}) {
        stances_after_blow[after].ended = blow;
        stances_after_blow[after++].next = s16(lower_weapon);
    }
    stances_after_blow[after].ended = -1;
    // The fill has to come before the burning opponent's own entry, which it would overwrite
    // otherwise.
    put(opponents_after_blow, stand_briefly);
    // Or nobody would get out of his flames.
    opponents_after_blow[CharacterKind::burning_opponent - CharacterKind::first_opponent] = s16(stand);

    const ShotReactionConstants& shot = *shot_reaction_constants;
    shot.aim_return = steps_of_return;
    // About 30 degrees, a much narrower sector than the 90 degrees that count as behind for a blow
    // further down.
    shot.behind_left = shot.behind_right = 0.52;
    shot.left = shot.right = pi;
    shot.share = 0.2;
    shot.safe_frame = 8;

    const BlowConstants& blow = *blow_constants;
    blow.behind_left = blow.behind_right = blow.ahead_left = blow.ahead_right = pi / 2;
    put(*blow.bounds);
    blow.left = blow.right = pi;
    // The share belongs to the frames below: 5 * 0.2 = 1, so five equal parts make up the whole.
    // If one changes, the other has to follow.
    blow.left_share = blow.right_share = 0.2;
    blow.frames = 5;
    half_turn_on_floor = pi;
}

void striking() {
    strike_constants->reach_of_enemies = 60;
    strike_constants->reach = 30;
    strike_constants->aim_return = steps_of_return;

    // From here on strike means striking_constants, not the strike_constants filled above. The two
    // are separate records, and each has a reach and an aim_return of its own.
    const StrikingConstants& strike = *striking_constants;
    reaction_shares->alone = 0.25; // who has taken something only stands
    reaction_shares->in_match = 0.9;
    // Between 5 and 9 lie the three frames 6, 7 and 8, and the share below is a third. Moving
    // either bound changes how many thirds fit in.
    strike.after = 5;
    strike.before = 9;
    strike.reach = 30;
    strike.aim_return = steps_of_return;
    strike.side_left = strike.side_right = pi / 2;
    strike.left = strike.right = pi;
    strike.share = strike.share_ahead = 1.0 / 3;
    strike_start_constants->frames = 6;

    const HoldConstants& hold = *hold_constants;
    // The four frames rise in the order of events: the hold begins at 4, is heard at 6, strikes at
    // 8 and ends at 14.
    hold.begins = 4;
    hold.sound = 6;
    hold.strikes = 8;
    hold.ends = 14;
}

// --- walls and ledges ------------------------------------------------------------------------------------------------

void walls() {
    // The upright counterparts of these two tables are filled by stances() in player.cpp, with the
    // same motion.
    put(turns_from_right_wall_crouched, back_to_wall);
    put(turns_from_left_wall_crouched, back_to_wall);

    constexpr double frames = 15;
    const WallSearchConstants& search = *wall_search_constants;
    search.fastest_left = search.fastest_right = pi / 4;
    search.crowd = 150;
    search.crowd_height = search.least_height = search.least_depth = 100;
    // A wall counts as beside her from 45 to 135 degrees, a quarter turn centred on the exact
    // side.
    search.beside_left_from = search.beside_right_from = pi / 4;
    search.beside_left_until = search.beside_right_until = 3 * pi / 4;
    search.least_length = 50;
    search.right = search.left = search.against_wall = pi;
    search.right_frames = search.left_frames = frames;
    search.whole_turn = 2 * pi;
    search.ledge_height = 10;
    search.ledge_left = search.ledge_right = pi / 4;
    search.ledge_turn = 0.25;

    const WallTurnConstants& turn = *wall_turn_constants;
    float box = 45;
    // The box shrinks in fifteen steps from 45 to about 28. Subtracting step by step in float
    // keeps the rounding of each step, which a single subtraction of 17 would lose. The number of
    // steps is the same frames that the wall search uses for its turns.
    for (int i = 0; i < frames; ++i) box -= 1.1333333f;
    turn.half_box = box;
    turn.way_share = 0.8;
    turn.left = turn.right = turn.left_crouched = turn.right_crouched = pi / 2;
    turn.whole_turn = 2 * pi;

    const WallReturnConstants& back = *wall_return_constants;
    back.half_turn = back.added = pi;
    // The sector runs from 149 to 212 degrees and so encloses pi. An angle that jumps to -pi at
    // the half turn would meet only its lower part.
    back.behind_from = 2.6;
    back.behind_until = 3.7;
    back.distance = 27; // less than half her width: who doesn't touch the wall leaves it when she aims again

    const DropConstants& drop = *drop_constants;
    drop.frames_back = drop.speed_share = 1;
    drop.way_share = 0.5;
    drop.hip_height = 94;
    // The same value as gravity in props.cpp, but a constant of its own: both have to change
    // together if people and things are to fall alike.
    drop.gravity = 1.0889;
}

// --- walks into place: the way is made in ten frames -----------------------------------------------------------------

void approaches() {
    // Ten shares of 0.1 make the whole way and the whole turn, so the arrivals at 11 and 12 lie
    // behind the last step. A smaller share would need later arrivals.
    constexpr double frame_share = 0.1, at_door = 11, at_thing = 12;
    const ApproachWalk& door = *door_walk;
    door.way_share = door.turn_share = frame_share;
    put(*door.bounds);
    passage_constants->arrival = at_door;
    for (s32 way = 0; way < 6; ++way) {
        passage_constants->ways[way].door_hears = 4;
        // One frame before the arrival at the door, which is set to 11 above.
        passage_constants->ways[way].picture_darkens = 10;
    }
    entry_frames->pulled = entry_frames->pushed = entry_frames->otherwise = 8;

    thing_way_share = thing_turn_share = taking_constants->way_share = taking_constants->turn_share = frame_share;
    arrival_at_switch = arrival_at_way_out = arrival_at_item = arrival_at_hole = at_thing;
    tool_frame = script_hears_of_hole = 4;
    way_out_of_hole = 0; // the motion leads straight on
    put(*thing_turn_bounds);
    put(*hole_turn->bounds);

    // The references are needed because a plain list would hold copies of the two cones, and
    // put_cone would fill those instead of the originals.
    for (const ViewCone& cone : {std::cref(*shown_things), std::cref(*things_in_view)}) put_cone(cone);
    // In degrees 109 to each side, so more than a right angle and wider than the cones for things.
    doors_in_view->left = doors_in_view->right = 1.9; // also from beside the leaf, and looking past it
    rising_door_middle = -55;
    door_middle = -85;
    // The signs put her on opposite sides: switches and ways out have her at -60, holes and guns
    // at 60.
    stand_points->at_switch = stand_points->at_way_out = -60;
    stand_points->at_hole = stand_points->at_gun = 60;
    taking_constants->high = 50;
    taking_constants->distance = 55;
    rolling_push = 30;
    rolling = rolling_with_launcher = s16(Motion::roll);
}

} // namespace

// The steps do not build on each other's results, so their order is free. Inside a step it is not:
// where a table is filled as a whole and then gets exceptions, the filling has to come first.
void player_actions_data() {
    aiming();
    aim_turning();
    locking_on();
    reloading_weapons();
    being_hit();
    striking();
    walls();
    approaches();
}

} // namespace cartridge
