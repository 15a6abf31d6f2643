/*
 * Exercises the game's 4-by-3 float matrices and the 4-by-4 float and fixed-point matrices for the
 * microcode. The matrix calls work in place on current_matrix, or on second_matrix where their
 * name says so, which makes the order of calls decide the result. MatrixScope saves the current
 * matrix and puts it back at the end of its block. Each test starts with both matrices holding the
 * counting numbers, and sets them again where an earlier step has changed them. Values are
 * compared without a tolerance, so the rounding of each sum is tested too.
 */
#include "game/math/matrix.hpp"
#include "game/math/trigonometry.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <numbers>

using namespace game;

using Elements = std::array<float, 12>;

// Element i lands in row i / 3 and column i % 3, so element 7 goes to (2, 1). Rows 0 to 2 hold the
// axes and row 3 the translation.
static void set(Ptr<Matrix> matrix, const Elements& elements) {
    for (u32 i = 0; i < 12; ++i) (*matrix)(i / 3, i % 3) = elements[i];
}
// The elements are copied out in the order that set() uses, so a result kept for comparison
// doesn't change with the matrix.
static Elements get(Ptr<Matrix> matrix) {
    Elements elements;
    for (u32 i = 0; i < 12; ++i) elements[i] = (*matrix)(i / 3, i % 3);
    return elements;
}

// The machine is a member, so it exists before the constructor's body writes to the matrices in
// its memory.
struct Matrices : testing::Test {
    GameMachine machine;
    static constexpr Elements counting{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    static constexpr Elements odd{0.5f, -2, 3, 0.25f, 7, -1, 2, 2, 9, 100, -50, 25};
    Matrices() {
        set(current_matrix, counting);
        set(second_matrix, counting);
    }
};

TEST_F(Matrices, RotationsMixTheRowsAcrossTheirAxis) {
    // With sine 2 and cosine 3 each sum shows which rows went into it.
    const struct {
        const char* axis;
        void (*rotate)(float, float);
        Elements result;
    } cases[]{
        {"x", matrix_rotate_x_sincos, {1, 2, 3, 26, 31, 36, 13, 14, 15, 10, 11, 12}},
        {"y", matrix_rotate_y_sincos, {-11, -10, -9, 4, 5, 6, 23, 28, 33, 10, 11, 12}},
        {"z", matrix_rotate_z_sincos, {11, 16, 21, 10, 11, 12, 7, 8, 9, 10, 11, 12}},
    };
    for (const auto& c : cases) {
        set(current_matrix, counting);
        // For x, row 1 becomes 3 * row 1 + 2 * row 2, so its first element is 3 * 4 + 2 * 7 = 26.
        // Row 2 becomes 3 * row 2 - 2 * row 1, which begins with 21 - 8 = 13. Both sums need the
        // old rows: with the new row 1 the second would give 21 - 52. Row 3 stays, since a
        // rotation turns the axes about the matrix's own origin.
        c.rotate(2, 3);
        EXPECT_EQ(get(current_matrix), c.result) << c.axis;
    }
}

TEST_F(Matrices, RotationsByAngle) {
    const struct {
        const char* name;
        void (*rotate)(float);
        // Each function must change one matrix and leave the other alone, so both are named and
        // both are checked.
        Ptr<Matrix> turned, kept;
        void (*same)(float, float);
    } cases[]{
        {"x", matrix_rotate_x, current_matrix, second_matrix, matrix_rotate_x_sincos},
        {"y", matrix_rotate_y, current_matrix, second_matrix, matrix_rotate_y_sincos},
        {"z", matrix_rotate_z, current_matrix, second_matrix, matrix_rotate_z_sincos},
        {"second x", second_matrix_rotate_x, second_matrix, current_matrix, matrix_rotate_x_sincos},
        {"second y", second_matrix_rotate_y, second_matrix, current_matrix, matrix_rotate_y_sincos},
    };
    for (const auto& c : cases) {
        set(current_matrix, odd);
        // The sincos form always works on the current matrix. Its result therefore also serves as
        // the expected value for the functions that turn the second one.
        c.same(sin_f32(0.7f), cos_f32(0.7f));
        const Elements result = get(current_matrix);
        set(current_matrix, odd);
        set(second_matrix, odd);
        c.rotate(0.7f);
        EXPECT_EQ(get(c.turned), result) << c.name;
        EXPECT_EQ(get(c.kept), odd) << c.name;
    }

    set(current_matrix, odd);
    // The conversion is done in doubles and rounded to float once. Rounding earlier could move the
    // last bit and break the exact comparison below.
    const auto radians = [](double degrees) { return float(degrees * std::numbers::pi / 180); };
    // Rotations don't commute. matrix_rotate_xyz takes whole degrees in the order x, y, z but
    // applies z first, then y, then x.
    matrix_rotate_z(radians(70));
    matrix_rotate_y(radians(-20));
    matrix_rotate_x(radians(110));
    const Elements result = get(current_matrix);
    set(current_matrix, odd);
    matrix_rotate_xyz(110, -20, 70);
    EXPECT_EQ(get(current_matrix), result);
}

TEST_F(Matrices, ProductsPlaceOneMatrixInsideAnother) {
    const auto inner = GameMachine::scratch<Matrix>();
    set(inner, {1, 0, 2, 0, 3, 0, 1, 1, 1, 5, 6, 7});
    // The argument's rows are weights for the rows of the current matrix. Row 0 is 1 * {1, 2, 3} +
    // 2 * {7, 8, 9} = {15, 18, 21}. Row 3 also gains the old translation: 5 * 1 + 6 * 4 + 7 * 7 +
    // 10 = 88.
    matrix_multiply_current(inner);
    EXPECT_EQ(get(current_matrix), (Elements{15, 18, 21, 12, 15, 18, 12, 15, 18, 88, 107, 126}));

    set(current_matrix, counting);
    // Here the source is also the target. The product must be finished before it is stored, or
    // later rows would be built from rows already replaced.
    matrix_multiply_current(current_matrix);
    EXPECT_EQ(get(current_matrix), (Elements{30, 36, 42, 66, 81, 96, 102, 126, 150, 148, 182, 216}));

    set(current_matrix, counting);
    matrix_scale(2, 0.5f, -1);
    second_matrix_scale(2, 0.5f, -1);
    // Each factor scales one axis row, and the translation in row 3 stays as it was.
    const Elements scaled{2, 4, 6, 2, 2.5f, 3, -7, -8, -9, 10, 11, 12};
    EXPECT_EQ(get(current_matrix), scaled);
    EXPECT_EQ(get(second_matrix), scaled);
}

TEST_F(Matrices, PartsStandInTheFrameOfTheWhole) {
    matrix_start();
    EXPECT_EQ(get(current_matrix), (Elements{1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0}));
    matrix_move(100, 0, 0);
    matrix_rotate_y_sincos(1, 0); // a quarter: z becomes x
    // After the quarter turn, local z points along the outer x and local x along the outer -z. The
    // move by {0, 5, 20} therefore takes the origin from {100, 0, 0} to {120, 5, 0}.
    matrix_move({0, 5, 20});
    const Elements whole = get(current_matrix);
    const auto expect_point = [](Point p, std::array<float, 3> expected) {
        EXPECT_EQ((std::array{p.x, p.y, p.z}), expected);
    };
    // The point adds 3 to x, 2 to y and -1 to z of that origin. matrix_local_point must undo
    // exactly this.
    expect_point(matrix_point(1, 2, 3), {123, 7, -1});
    expect_point(matrix_local_point({123, 7, -1}), {1, 2, 3});

    // The second arm must start from the whole again. If the first scope didn't restore the
    // matrix, the arms would add up to z = 0 and not to -1.
    for (const float arm : {-1.0f, 1.0f}) {
        const MatrixScope part;
        matrix_move(arm, 0, 0);
        const Elements placed = get(current_matrix);
        {
            const MatrixScope hand;
            EXPECT_EQ(matrix_stack_depth, 2);
            matrix_turn_xyz({1, 2, 3});
        }
        EXPECT_EQ(get(current_matrix), placed);
        EXPECT_EQ(current_matrix->translation->z, -arm);
    }
    EXPECT_EQ(get(current_matrix), whole);
    EXPECT_EQ(matrix_stack_depth, 0);

    // Between floats the game rounds after each step, with doubles only in the end.
    set(current_matrix, {1, 0, 0, 0, 1, 0, 0, 0, 1, -1, 0, 0});
    // A double keeps the 2^-30 until the translation of -1 is added, so it is what remains. A
    // float rounds 1 + 2^-30 to 1 before the call, and nothing is left.
    EXPECT_EQ(matrix_point(1 + 0x1p-30, 0.0, 0.0).x, 0x1p-30f);
    EXPECT_EQ(matrix_point(float(1 + 0x1p-30), 0.0f, 0.0f).x, 0);
}

TEST_F(Matrices, TakesPointsIntoTheLocalFrame) {
    matrix_copy(current_matrix, identity_matrix);
    current_matrix->translation->x = 10;
    current_matrix->translation->z = -5;
    matrix_rotate_y_sincos(1, 0);
    const auto local = GameMachine::scratch<float>();
    // The translation comes off first: {11, 2, 0} - {10, 0, -5} = {1, 2, 5}. The products with the
    // rows {0, 0, -1}, {0, 1, 0} and {1, 0, 0} then give {-5, 2, 1}.
    matrix_untransform_point(11, 2, 0, local, local + 1, local + 2);
    EXPECT_EQ((std::array{local[0].value(), local[1].value(), local[2].value()}), (std::array{-5.0f, 2.0f, 1.0f}));
}

TEST_F(Matrices, ToFixedPoint) {
    const auto fixed = GameMachine::scratch<FixedMatrix>();
    // This leaves the counting numbers in the buffer, so whole parts that the identity's
    // conversion failed to write would show.
    current_matrix_to_fixed(fixed);
    const auto words = fixed.as<u32>();
    matrix_to_fixed(identity_matrix, fixed);
    // All sixteen whole halves come first, then all sixteen fractions. Two halves share a word, so
    // the ones on the diagonal fall alternately into the upper and the lower half.
    const u32 identity[16]{0x00010000, 0, 0x00000001, 0, 0, 0x00010000, 0, 0x00000001};
    for (s32 i = 0; i < 16; ++i) EXPECT_EQ(words[i], identity[i]) << "word " << i;

    // The fraction counts upwards from the whole part, even below zero: -300.75 is -301 + 0.25, or
    // 0xFED3 and 0x4000. Whole parts beyond 16 bits wrap, as 70000 does to 4464. A tiny negative
    // value such as -1.0e-6 goes down to -2^-16, but -1.0e-20 ends as zero.
    const struct {
        float value;
        u16 whole, fraction;
    } cases[]{
        {-0.25f, 0xFFFF, 0xC000},   {-2.0f, 0xFFFE, 0},         {1.5f, 1, 0x8000}, {70000.0f, 70000 - 65536, 0},
        {-1.0e-6f, 0xFFFF, 0xFFFF}, {-300.75f, 0xFED3, 0x4000}, {0x1p-16f, 0, 1},  {-1.0e-20f, 0, 0},
    };
    for (const auto& c : cases) {
        (*current_matrix)(3, 1) = c.value;
        current_matrix_to_fixed(fixed);
        EXPECT_EQ(u16(fixed->whole[13]), c.whole) << c.value;
        EXPECT_EQ(fixed->fraction[13], c.fraction) << c.value;
    }
}

// --- the microcode's matrices ----------------------------------------------------------------------------------------

using Words = std::array<u32, 16>;
// Bits tell 0 from -0, which a comparison of floats takes for equal.
static Words bits_of(Ptr<FloatMatrix> matrix) {
    Words bits;
    for (u32 i = 0; i < 16; ++i) bits[i] = std::bit_cast<u32>(matrix->elements[i].value());
    return bits;
}

TEST_F(Matrices, FloatsToFixedPointAndBack) {
    const auto floats = GameMachine::scratch<FloatMatrix>();
    const auto fixed = GameMachine::scratch<FixedMatrix>(64);
    // Unlike current_matrix_to_fixed, this conversion cuts towards zero, so what is smaller than
    // 2^-16 vanishes on either side. The way back shows what survives.
    const struct {
        float value, back;
        u16 whole, fraction;
    } cases[]{
        {1.5f, 1.5f, 1, 0x8000},
        {-1.5f, -1.5f, 0xFFFE, 0x8000},
        {-0x1p-17f, 0, 0, 0}, // towards zero
        {-0x1p-16f, -0x1p-16f, 0xFFFF, 0xFFFF},
    };
    for (const auto& c : cases) {
        floats->elements[6] = c.value;
        float_to_fixed_matrix(floats, fixed);
        EXPECT_EQ(u16(fixed->whole[6]), c.whole) << c.value;
        EXPECT_EQ(fixed->fraction[6], c.fraction) << c.value;
        fixed_to_float_matrix(floats, fixed);
        EXPECT_EQ(floats->elements[6], c.back) << c.value;
    }

    build_identity_matrix(fixed);
    fixed_to_float_matrix(floats, fixed);
    const Words identity = bits_of(floats);
    build_identity_matrix_f(floats);
    EXPECT_EQ(bits_of(floats), identity);
    EXPECT_EQ(floats->elements[15], 1.0f);
}

TEST_F(Matrices, Projections) {
    const auto matrix = GameMachine::scratch<FloatMatrix>();
    build_ortho_matrix_f(matrix, 0, 320, 240, 0, -1, 3, 2);
    // The last argument scales all sixteen elements: 2 / 320 * 2 = 0.0125, and even the corner
    // becomes 2. With the bottom at 240 and the top at 0, y is turned over.
    const std::array<float, 16> ortho{0.0125f, 0, 0, 0, 0, -1.0f / 60, 0, 0, 0, 0, -1, 0, -2, 2, -1, 2};
    for (u32 i = 0; i < 16; ++i) EXPECT_EQ(matrix->elements[i], ortho[i]) << i;

    build_perspective_matrix_f(matrix, null, 60, 1.3333334f, 10, 3000, 1);
    EXPECT_EQ(bits_of(matrix),
              (Words{0x3FA646E1, 0, 0, 0, 0, 0x3FDDB3D7, 0, 0, 0, 0, 0xBF80DB2F, 0xBF800000, 0, 0, 0xC1A088FD, 0}));

    const auto normalisation = GameMachine::scratch<u16>(128);
    const struct {
        float near, far;
        // The result is 131072 / (near + far), cut to an integer: 131072 / 3010 gives 43. A sum of
        // 2 or less gives 0xFFFF, since 65536 wouldn't fit, and a quotient below 1 is raised to 1.
        u16 result;
    } cases[]{{10, 3000, 43}, {0.5f, 1.5f, 0xFFFF}, {1, 1.5f, 52428}, {10, 300000, 1}};
    for (const auto& c : cases) {
        build_perspective_matrix_f(matrix, normalisation, 60, 1, c.near, c.far, 1);
        EXPECT_EQ(*normalisation, c.result) << c.near << " to " << c.far;
    }
}

TEST_F(Matrices, Views) {
    const auto matrix = GameMachine::scratch<FloatMatrix>();
    const auto fixed = GameMachine::scratch<FixedMatrix>(64), expected = GameMachine::scratch<FixedMatrix>(128);
    const auto lights = GameMachine::scratch<Light>(192);
    const Words view{0xBF7A0C1B, 0x3C54EA5E, 0x3E5B22E2, 0, 0x3E06B130, 0x3F5315BC, 0x3F0CDF91, 0,
                     0xBE2D5DBA, 0x3F10CDBB, 0xBF4E9D3B, 0, 0x3FFEF704, 0xBD833200, 0xC21688AD, 0x3F800000};
    build_look_at_matrix_f(matrix, 10, 20.5f, -30, 1.25f, -2, 3, 0.1f, 1, 0.2f);
    EXPECT_EQ(bits_of(matrix), view);
    // The fixed-point builder must match the float one followed by a conversion, byte for byte.
    float_to_fixed_matrix(matrix, expected);
    build_look_at_matrix(fixed, 10, 20.5f, -30, 1.25f, -2, 3, 0.1f, 1, 0.2f);
    for (u32 i = 0; i < 64; ++i) ASSERT_EQ(fixed.as<u8>()[i], expected.as<u8>()[i]);

    // As a mod calls it: all floats behind pointers travel in integer registers and on the stack.
    guest::fill_memory(lights.address, 0x55, 32);
    const auto word = [](float value) { return std::bit_cast<u32>(value); };
    machine.call(address_of<build_look_at_reflect_matrix>,
                 {fixed.address, lights.address, word(10), word(20.5f), word(-30), word(1.25f), word(-2), word(3),
                  word(0.1f), word(1), word(0.2f)});
    for (u32 i = 0; i < 64; ++i) ASSERT_EQ(fixed.as<u8>()[i], expected.as<u8>()[i]);
    // In each light of 16 bytes only the first 11 are written. The filler 0x55 must survive in the
    // other five.
    const std::array<u8, 32> bytes{0, 0,    0, 0, 0, 0,    0, 0, u8(-125), 16,  u8(-21), 0x55, 0x55, 0x55, 0x55, 0x55,
                                   0, 0x80, 0, 0, 0, 0x80, 0, 0, 1,        105, 72,      0x55, 0x55, 0x55, 0x55, 0x55};
    for (u32 i = 0; i < 32; ++i) EXPECT_EQ(lights.as<u8>()[i], bytes[i]) << i;

    // Looking along -z, the view's right is +x. A length of 1 scales to 128, which a signed byte
    // can't hold, so it stops at 127. Looking the other way gives -128, which fits.
    build_look_at_reflect_matrix_f(matrix, lights, 0, 0, 0, 0, 0, -1, 0, 1, 0);
    EXPECT_EQ(lights[0].direction[0], 127);
    build_look_at_reflect_matrix_f(matrix, lights, 0, 0, 0, 0, 0, 1, 0, 1, 0);
    EXPECT_EQ(lights[0].direction[0], -128);
}
