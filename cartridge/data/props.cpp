/// Doors, things that break, sheets, beams, guns and machines.
#include "cartridge/models/props.hpp"

#include "game/props/beams.hpp"
#include "game/props/breakables.hpp"
#include "game/props/cradle.hpp"
#include "game/props/doors.hpp"
#include "game/props/flying_machine.hpp"
#include "game/props/great_bird.hpp"
#include "game/props/lifts.hpp"
#include "game/props/loose_sheets.hpp"
#include "game/props/panes.hpp"
#include "game/props/pickups.hpp"
#include "game/props/turrets.hpp"

#include <numbers>

namespace cartridge {

using namespace game;
using std::numbers::pi;

namespace {

constexpr double gravity = 1.0889; // a centimetre in a frame, each frame

void put_doors() {
    using Leaves = Ptr<Ptr<DisplayCommand>>;
    // A door side is a placed pair of pointers to two models with consecutive numbers, so the two
    // leaves of a side have to stay neighbours in PropPart.
    const auto leaves = [](int first) { return place({prop_model_place(first), prop_model_place(first + 1)}); };
    const Leaves first = leaves(PropPart::door_first_side), second = leaves(PropPart::door_second_side);
    // All kinds of doors point to the same two pairs. A kind with a look of its own needs its own
    // pair, not a change in the shared one.
    for (u32 kind = 0; kind < first_door_models.count; ++kind) {
        first_door_models[kind] = first;
        second_door_models[kind] = second;
    }
    constexpr double width = 110;
    slide_when_opened_at_once = slide_bounds->highest = slide_bounds->at_lowest = width;
    slide_bounds->lowest = -width;
    const HeldSwing& held = *held_swing;
    held.share = 0.5, held.turn_of_two = held.turn = pi, held.divisor = 2;
    const SwingBounds& swing = *swing_bounds;
    // A quarter turn in 30 frames comes to 3 degrees a frame.
    swing.widest = pi / 2, swing.frames = 30, swing.share = 0.5, swing.turn = pi;
}

void put_models() {
    // There is one table of models, placed once, and every kind of prop points to it. A model
    // number therefore means the same model for all kinds.
    const auto models = place<Ptr<DisplayCommand>>(PropModel::count);
    for (int i = 0; i < PropModel::count; ++i) models[i] = prop_model_place(i);
    for (u32 kind = 0; kind < prop_models.count; ++kind) prop_models[kind] = models;
}

/// A list of pieces with its end.
template <u32 Address, u32 Room> void put_pieces(GlobalArray<Address, Ptr<DisplayCommand>, Room> list, int model) {
    // The last entry is kept for the end mark: a list with room for five gets four pieces. The
    // room is deduced from the list's type, so the number of pieces follows its declaration.
    for (u32 i = 0; i + 1 < Room; ++i) list[i] = prop_model_place(model);
    list[Room - 1] = no_more_pieces;
}

void put_breakables() {
    put_pieces(crate_pieces, PropPart::plank);
    put_pieces(machine_pieces, PropPart::plate);
    put_pieces(large_machine_pieces, PropPart::plate);
    put_pieces(jar_pieces, PropPart::sherd);
    for (const Ptr<BurstConstants> burst :
         {Ptr<BurstConstants>(burst_constants), Ptr<BurstConstants>(large_burst_constants)}) {
        burst->blast_height = 40;
        burst->flat_bounce = burst->spin_bounce = 0.6;
        // The negative sign turns the movement round: a piece that falls at -10 leaves the floor
        // at 4. The flat and spinning parts keep their direction and only lose four tenths.
        burst->upward_bounce = -0.4;
        burst->gravity = gravity;
    }
    touch_reach = 60;
    carried_fall->gravity = gravity;
    carried_fall->bounce = -0.3;
    const JarConstants& jars = *jar_constants;
    jars.flat_bounce = jars.spin_bounce = 0.6, jars.upward_bounce = -0.4, jars.gravity = gravity;
    // Each colour is stored twice, and both copies have to agree. Full red, green and blue make
    // the ambient light and the first lamp white.
    for (s32 i = 0; i < 3; ++i) {
        hit_lights->ambient->colour[i] = hit_lights->ambient->colour_copy[i] = 255;
        hit_lights->lights[0].colour[i] = hit_lights->lights[0].colour_copy[i] = 255;
    }
}

void put_panes() {
    put_pieces(pane_pieces, PropPart::glass_piece);
    for (u32 i = 1; i < pane_turns.count; ++i) { // the first one is the frame
        // The pieces form a grid four wide, counted from 1 because of the frame. Piece 6 gives
        // column 1 and row 1, so it lies at -42 + 28 = -14 and 16 + 25 = 41. The four columns,
        // from -42 to 42, are centred on the middle of the pane.
        const u32 column = (i - 1) % 4, row = (i - 1) / 4;
        pane_places[2 * i] = s16(-42 + 28 * s32(column));
        pane_places[2 * i + 1] = s16(16 + 25 * row);
        pane_turns[i] = float(i % 4) * float(pi / 2);
        // The remainders scatter the pieces without chance, so a pane breaks the same way each
        // time: -3 to 3 sideways, 2 to 8 upwards and -3 to 5 in depth. The casts to s32 come
        // before the subtraction, since an unsigned 0 - 3 would wrap to a huge number.
        pane_speeds[i] = Point{float(s32(i * 5 % 7) - 3), float(2 + i * 3 % 7), float(s32(i * 4 % 9) - 3)};
        pane_spins[i] = Point{0.05f * float(i % 5), 0.05f * float(i % 3), 0.05f * float(i % 4)};
    }
    const PaneConstants& panes = *pane_constants;
    panes.flat_bounce = panes.spin_x_bounce = panes.spin_z_bounce = 0.6;
    panes.gravity = gravity;
    panes.upward_bounce = -0.4;

    // The speeds match the corners set in the loop: shards 0 and 3 lie at x = 5 and fly to
    // positive x, 1 and 2 the other way, and the upper two rise faster. There are four speeds, so
    // the shard tables may not grow beyond four without more of them.
    constexpr Point speeds[]{{2, 4, 1}, {-2, 4, 1}, {-2, 3, -1}, {2, 3, -1}};
    for (u32 i = 0; i < shard_models.count; ++i) {
        shard_models[i] = prop_model_place(PropPart::glass_shard);
        shard_places[2 * i] = s16(i == 0 || i == 3 ? 5 : -5);
        shard_places[2 * i + 1] = s16(i < 2 ? 5 : -5);
        shard_turns[i] = float(i) * float(pi / 2);
        shard_speeds[i] = speeds[i];
        shard_spins[i] = Point{0.1f * float(i), 0.1f, 0.3f - 0.1f * float(i)};
    }
    const ShardConstants& shards = *shard_constants;
    shards.gravity = gravity;
    shards.flat_bounce = shards.spin_bounce = 0.6;
    shards.upward_bounce = -0.4;
}

void put_sheets() {
    for (u32 i = 0; i < sheet_model.count; ++i) {
        sheet_model[i].colour[1] = 127; // they face upwards
        sheet_model[i].colour[3] = 255;
    }
    const SheetConstants& sheets = *sheet_constants;
    sheets.far = 100, sheets.reach = 90, sheets.slowest_runner = 5;
    sheets.lift_by_speed = sheets.nearest_lift = sheets.nearest_drift = 1;
    sheets.highest_lift = 20, sheets.drift = 2, sheets.turn = 0.1;
    sheets.lowest = 0.5, sheets.chance = 0.25, sheets.weight = 1;
    sheets.drag_upwards = sheets.drag_downwards = 0.1;
    sheets.mean = 0.25, sheets.lies_below = 0.9, sheets.drag = 0.05;
}

void put_plain_props() {
    // The pair converts angles from the map: 90 there becomes 90 * pi / 180, a quarter turn.
    prop_turn->in_map_units = 180, prop_turn->in_radians = pi;
    *splinter_size = {30, 30, 30};
    explosion_height = 20;
    lying_weapon_turn = 0.05;
    const SparkBoxConstants& sparks = *spark_box_constants;
    sparks.spread = 2, sparks.height_step = 5;
    sparks.heard_within = 700; // no softer there than near by

    // The position is the number of the speed: number 0 gives 2 and number 7 gives 20. Entries
    // behind these eight are filled with 10, so that a higher number still moves the lift.
    u32 speed = 0;
    for (const float value : {2, 4, 6, 8, 10, 12, 15, 20}) lift_speeds[speed++] = value;
    while (speed < lift_speeds.count) lift_speeds[speed++] = 10.0f;

    constexpr double distance = 115, beside = 1.9; // one needn't look straight at it
    prop_reach->distance = distance, prop_reach->left = prop_reach->right = beside;
    const PickupReach& reach = *dropped_item_reach;
    reach.distance = distance, reach.height = 120, reach.left = reach.right = beside;
    for (u32 i = 0; i < pickup_sizes.count; ++i) {
        s32 axis = 0;
        for (const s16 half : {12, 8, 12}) pickup_sizes[i].half[axis++] = half;
    }
    for (u32 i = 0; i < pickup_models.count; ++i) pickup_models[i] = dropped_item_model;
    for (u32 i = 0; i < scatter_gun_model_numbers.count; ++i) scatter_gun_model_numbers[i] = PropModel::bundle;
}

void put_beams_and_turrets() {
    // One entry for each beam look, in the order of the table. The loop below runs to the table's
    // count, so there must be at least as many entries here.
    struct Look {
        std::array<u8, 4> colour;
        u16 width;
    };
    constexpr Look looks[]{{{255, 90, 60, 255}, 3}, {{110, 205, 255, 255}, 2}};
    for (u32 i = 0; i < beam_looks.count; ++i) {
        for (s32 part = 0; part < 4; ++part) beam_looks[i].colour[part] = looks[i].colour[u32(part)];
        beam_looks[i].width = looks[i].width;
    }
    const BeamConstants& beams = *beam_constants;
    beams.half_turn = 180, beams.turn = beams.turn_again = pi, beams.level_tilt = 90;
    beams.reach = beams.reach_again = 2000, beams.start = beams.start_again = 10;
    beams.heard_within = 600, beams.seen_within = 3000, beams.wide_within = 1500;
    // The factor is read back from the record, so it has to be set before this division.
    beams.level_slide_factor = 2, beams.slide_way = beam_slide / beams.level_slide_factor;

    const TurretConstants& turrets = *turret_constants;
    turrets.reach = 2000, turrets.height = 300, turrets.half_angle = pi / 4;
    turrets.farthest_left = pi / 4, turrets.farthest_right = -pi / 4;
    turrets.small_turn = 0.03, turrets.turn_share = 0.3, turrets.barrel_turn = pi;
}

// --- machines --------------------------------------------------------------------------------------------------------

void put_pan(const PanCurve& curve) {
    curve.behind_on_left = pi / 2, curve.behind_on_right = -pi / 2;
    // The list holds addresses so that the curve's own pieces are written, not copies of them.
    for (const PanCurve::Piece* piece : {&*curve.left, &*curve.right, &*curve.ahead}) {
        piece->factor = 64;
        piece->divisor = pi / 2;
    }
    // The slope is 64 for a quarter turn. On the left this gives 64 - 64 = 0 at the side and 128 -
    // 64 = 64 straight behind; on the right -64 + 191 = 127 at the side and -128 + 191 = 63
    // behind. So the two pieces meet near the middle, which is also the 64 of a sound straight
    // ahead.
    curve.left->addend = -64, curve.right->addend = 191, curve.ahead->addend = 64;
}

void put_machines() {
    // The end marks stand behind ten, three and one models. Adding a model to one of these lists
    // means moving its mark.
    cradle_models[10] = bird_models[3] = platform_models[1] = no_more_pieces;
    // Arm 2 starts at the same angle as arms_shut below, about 40 degrees, so the two values
    // belong together. Arms 3 and 4 start half a turn round.
    for (const u32 arm : {2, 3, 4}) cradle_angles[arm].x = arm == 2 ? 0.698132f : float(pi);
    const CradleConstants& cradle = *cradle_constants;
    cradle.pulse_z = 200, cradle.pulse_depth = 100;
    cradle.arms_shut = 0.698132, cradle.first_arm_turn = 0.0275, cradle.arms_turn = 0.1;
    cradle.lid_rise = 0.75, cradle.front_sinks = 2.5, cradle.back_sinks = 2;
    s32 part = 0;
    for (const double spin : {0.05, 0.04, 0.06, 0.03, 0.05}) cradle.wreck_spins[part++] = spin;
    cradle.turn = 0.0105;

    // Both birds share these places, and the parts of the flying machine repeat them as heights
    // and ways at the end of this function. The three have to change together to keep the same
    // shape.
    for (u32 i = 0; i < bird_places.count; ++i) {
        constexpr Point places[]{{0, 0, 0}, {0, 30, 0}, {0, 0, -140}};
        bird_places[i] = places[i];
        leaving_bird_places[i] = places[i];
    }
    const BirdConstants& bird = *bird_constants;
    // The farthest tilts are 30 degrees in roll and 20 in pitch. At 0.02 a step, a full roll from
    // level takes 27 steps.
    constexpr double roll = pi / 6, pitch = pi / 9, step = 0.02;
    bird.left->farthest = roll, bird.right->farthest = -roll;
    bird.down->farthest = pitch, bird.up->farthest = -pitch;
    for (const BirdConstants::Tilt* tilt : {&*bird.left, &*bird.right, &*bird.down, &*bird.up}) tilt->step = step;
    bird.roll_step = bird.pitch_step = step / 2;
    // The name near stands for the record bird_sound here, and near.near is a distance inside it.
    const EngineSound &near = *bird_sound, &far = *leaving_bird_sound;
    near.loss = 1.0 / 20'000, near.at_listener = 50;
    far.loss = 1.0 / 10'000, far.at_listener = 127;
    near.near = far.near = 3000;
    put_pan(*near.pan);
    put_pan(*far.pan);

    const FlightConstants& flight = *flight_constants;
    flight.sound_starts = flight.time_step = 1;
    flight.loss = 1.0 / 3000, flight.at_listener = flight.loudest = 127;
    flight.muffled_on_left = flight.muffled_on_right = pi / 2, flight.muffled_share = 0.75;
    flight.end = 600;
    put_pan(*flight.pan);
    for (u32 i = 0; i < flying_part_models.count; ++i) {
        // The parts are taken as consecutive model numbers from PropModel::bird on, so their order
        // there has to match the heights and ways below.
        flying_part_models[i] = prop_model_place(PropModel::bird + int(i));
        constexpr s16 heights[]{0, 30, 0}, ways[]{0, 0, -140};
        flying_part_places[3 * i + 1] = heights[i];
        flying_part_places[3 * i + 2] = ways[i];
    }
}

} // namespace

// The steps are independent of each other and may run in any order. The tables for door leaves and
// models are placed anew on each run, so this is meant to run once.
void props_data() {
    put_doors();
    put_models();
    put_breakables();
    put_panes();
    put_sheets();
    put_plain_props();
    put_beams_and_turrets();
    put_machines();
}

} // namespace cartridge
