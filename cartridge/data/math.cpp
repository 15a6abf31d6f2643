/*
 * Fills the constants that the game's trigonometry, arc tangents, bearings, matrices and random
 * numbers work with. The fill overloads are chosen by the type of the constants, so that sine and
 * cosine, and the variants of look-at and perspective, get the same values from one place.
 */
#include "cartridge/image.hpp"

#include "game/math/arc_tangent.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"
#include "game/math/random.hpp"
#include "game/math/trigonometry.hpp"

#include <limits>
#include <numbers>

namespace cartridge {

using namespace game;
using std::numbers::pi;

// The coefficients belong to the powers 3, 5, 7 and 9 of a sine polynomial, and lie close to -1/6,
// 1/120 and so on. Half a turn is split in two: the short high part is taken off exactly, and the
// low part then makes up for what it lacks of pi.
static void fill(const TrigonometryConstants& constants) {
    // The smallest relative error over a quarter of a turn to either side: 6e-9.
    constexpr double coefficients[]{-0x1.55554bc8375a1p-3, 0x1.110ed38075244p-7, -0x1.9f6ffef18fd27p-13,
                                    0x1.5dbdf143807f0p-19};
    for (u32 i = 0; i < 4; ++i) constants.coefficients[i] = coefficients[i];
    constants.half_turns_per_radian = 1 / pi;
    constants.half_turn_high = 0x1.921fb5p+1; // so short that its product with any number of half-turns is exact
    constants.half_turn_low = 0x1.110b4611a6263p-25;
    constants.beyond_range = 0.0f;
    constants.halves[0] = 0.5;
    constants.halves[1] = 0.5;
}

static void fill(const LookAtConstants& constants) {
    constants.look_length = -1;
    constants.side_length = 1;
}

static void fill(const PerspectiveConstants& constants) {
    constants.radians_per_degree = pi / 180;
    constants.nearest_range = 2;
    constants.normalisation = 2 * 65536;
}

void math_data() {
    fill(*cosine_constants);
    fill(*sine_constants);
    not_a_number = std::numeric_limits<float>::quiet_NaN();
    random_seed = 0x2F6E2B1;

    // Beyond 1 the arc tangent is found from the inverse: for 2 it is pi / 2 - atan(0.5), or 1.571
    // - 0.464 = 1.107.
    arc_tangent_constants->above_one = pi / 2;
    arc_tangent_constants->below_minus_one = -pi / 2;
    arc_tangent_constants->left_below = pi;
    arc_tangent_constants->left_above = pi;

    bearing_constants->one = 1;
    bearing_constants->minus_one = -1;
    bearing_constants->first_divisor = 1;
    bearing_constants->divisor_above_one = 1;
    bearing_constants->above_one = pi / 2;
    bearing_constants->divisor = 1;
    bearing_constants->divisor_below_minus_one = 1;
    bearing_constants->below_minus_one = -pi / 2;
    bearing_constants->behind_left = pi;
    bearing_constants->behind_right = pi;

    fill(*look_at_float_constants);
    fill(*look_at_fixed_constants);
    fill(*look_at_reflect_constants);
    fill(*perspective_float_constants);
    fill(*perspective_fixed_constants);

    // Three columns are written for each of the four rows. The last row matches no column, so it
    // becomes zeros: no shift.
    for (u32 row = 0; row < 4; ++row)
        for (u32 column = 0; column < 3; ++column) (*identity_matrix)(row, column) = row == column ? 1.0f : 0.0f;
    matrix_constants->half_turn_radians = pi;
    matrix_constants->half_turn = 180;
    matrix_constants->fraction_scale = 65536;
    matrix_constants->one = 1;
}

} // namespace cartridge
