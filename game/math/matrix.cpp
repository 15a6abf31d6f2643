/*
 * Turns, scales and multiplies 4x3 matrices in place, mostly the one current matrix that the whole
 * game shares, and converts them to fixed point. Turns mix two axis rows directly, while scaling
 * goes through multiply. MatrixScope saves the current matrix on a shared stack, so scopes must
 * end in the reverse order of their start.
 */
#include "game/math/matrix.hpp"

#include "game/math/trigonometry.hpp"

namespace game {
namespace {

struct Axis {
    u32 from, to; // the rows that a turn about it takes from one to the other
};
// The y axis runs from 2 to 0 to keep the cycle x, y, z; the other way round its turns would go
// backwards.
constexpr Axis x_axis{1, 2}, y_axis{2, 0}, z_axis{0, 1};

void rotate(const Matrix& matrix, Axis axis, float sine, float cosine) {
    for (u32 column = 0; column < 3; ++column) {
        // Both old values are read before either is written, since each result needs both. Row 3
        // is left out, so the translation stays and the turn is about the matrix's own origin.
        // With sine 1 and cosine 0, `from` takes the old `to`, and `to` takes the old `from`
        // negated.
        const float from = matrix(axis.from, column), to = matrix(axis.to, column);
        matrix(axis.from, column) = sine * to + cosine * from;
        matrix(axis.to, column) = cosine * to - sine * from;
    }
}

void rotate(const Matrix& matrix, Axis axis, float angle) {
    const float cosine = cos_f32(angle);
    rotate(matrix, axis, sin_f32(angle), cosine);
}

/// outer = inner x outer. They may be the same matrix.
void multiply(const Matrix& inner, Ptr<Matrix> outer) {
    // The product is gathered apart because every row of it reads the old outer matrix, which is
    // overwritten only at the end.
    const Local<Matrix> product;
    for (u32 row = 0; row < 4; ++row) {
        for (u32 column = 0; column < 3; ++column) {
            // The missing fourth column counts as 0, 0, 0, 1: axes are only turned and scaled,
            // while the translation row is a point and takes on the outer translation as well.
            const float sum = inner(row, 0) * (*outer)(0, column) + inner(row, 1) * (*outer)(1, column) +
                              inner(row, 2) * (*outer)(2, column);
            (*product)(row, column) = row == 3 ? sum + (*outer)(3, column) : sum;
        }
    }
    matrix_copy(outer, product);
}

void make_scale(Ptr<Matrix> result, float x, float y, float z) {
    matrix_copy(result, identity_matrix);
    result->axes[0].x = x;
    result->axes[1].y = y;
    result->axes[2].z = z;
}

} // namespace

// --- placing things --------------------------------------------------------------------------------------------------

void matrix_start() { matrix_copy(current_matrix, identity_matrix); }

Point matrix_local_point(Point point) {
    const Local<float, 3> local;
    const Ptr<float> x = local;
    matrix_untransform_point(point.x, point.y, point.z, x, x + 1, x + 2);
    return {local[0], local[1], local[2]};
}

// As each turn acts before those already held, a point meets them in reverse: x first, then y,
// then z.
void matrix_turn_zyx(Point angles) {
    if (angles.z != 0) matrix_rotate_z(angles.z);
    matrix_rotate_y(angles.y);
    if (angles.x != 0) matrix_rotate_x(angles.x);
}
void matrix_turn_xyz(Point angles) {
    matrix_rotate_x(angles.x);
    matrix_rotate_y(angles.y);
    matrix_rotate_z(angles.z);
}

// The stack has 8 places, so the depth must be below 8 here. It names the next free place, which
// is why it is raised after the copy and lowered before the one that restores.
MatrixScope::MatrixScope() {
    matrix_copy(matrix_stack + matrix_stack_depth, current_matrix);
    ++matrix_stack_depth;
}
MatrixScope::~MatrixScope() {
    --matrix_stack_depth;
    matrix_copy(current_matrix, matrix_stack + matrix_stack_depth);
}

// --- the game's routines ---------------------------------------------------------------------------------------------

void matrix_copy(Ptr<Matrix> to, Ptr<Matrix> from) { copy(to, from); }

void matrix_multiply_current(Ptr<Matrix> inner) { multiply(*inner, current_matrix); }

void matrix_rotate_xyz(float x, float y, float z) {
    const auto radians = [](float angle) {
        return float(angle * matrix_constants->half_turn_radians / matrix_constants->half_turn);
    };
    rotate(*current_matrix, z_axis, radians(z));
    rotate(*current_matrix, y_axis, radians(y));
    rotate(*current_matrix, x_axis, radians(x));
}

void matrix_rotate_x(float angle) { rotate(*current_matrix, x_axis, angle); }
void matrix_rotate_y(float angle) { rotate(*current_matrix, y_axis, angle); }
void matrix_rotate_z(float angle) { rotate(*current_matrix, z_axis, angle); }
void second_matrix_rotate_x(float angle) { rotate(*second_matrix, x_axis, angle); }
void second_matrix_rotate_y(float angle) { rotate(*second_matrix, y_axis, angle); }

void matrix_rotate_x_sincos(float sine, float cosine) { rotate(*current_matrix, x_axis, sine, cosine); }
void matrix_rotate_y_sincos(float sine, float cosine) { rotate(*current_matrix, y_axis, sine, cosine); }
void matrix_rotate_z_sincos(float sine, float cosine) { rotate(*current_matrix, z_axis, sine, cosine); }

// Each axis is multiplied by its own factor; the translation stays as it is.
void matrix_scale(float x, float y, float z) {
    const Local<Matrix> scale;
    make_scale(scale, x, y, z);
    matrix_multiply_current(scale);
}

void second_matrix_scale(float x, float y, float z) {
    const Local<Matrix> scale;
    make_scale(scale, x, y, z);
    multiply(*scale, second_matrix);
}

void matrix_to_fixed(Ptr<Matrix> from, Ptr<FixedMatrix> to) {
    for (u32 row = 0; row < 4; ++row) {
        for (u32 column = 0; column < 3; ++column) {
            const float value = (*from)(row, column);
            // The conversion cuts towards zero, but the fixed form needs a fraction that is not
            // negative: -0.25 gives 0 and -0.25, which become -1 and 0.75.
            s32 whole = to_s32(value);
            double fraction = value - float(whole);
            if (fraction < 0) { // only a negative value leaves one
                fraction += matrix_constants->one;
                --whole;
            }
            // Just below 0 the fraction rounds up to a whole one.
            const s32 parts = to_s32(fraction * matrix_constants->fraction_scale);
            // The carry goes into the whole part: for -1e-20 the fraction becomes exactly 1, parts
            // is 65536, and -1 + 1 leaves 0 with a fraction of 0.
            to->whole[4 * row + column] = s16(whole + (parts >> 16));
            to->fraction[4 * row + column] = u16(parts);
        }
        // The 4x3 matrix has no fourth column, so the constant 0, 0, 0, 1 is filled in.
        to->whole[4 * row + 3] = row == 3;
        to->fraction[4 * row + 3] = 0;
    }
}

void current_matrix_to_fixed(Ptr<FixedMatrix> to) { matrix_to_fixed(current_matrix, to); }

void matrix_untransform_point(float x, float y, float z, Ptr<float> local_x, Ptr<float> local_y, Ptr<float> local_z) {
    const Matrix& matrix = *current_matrix;
    x -= matrix.translation->x;
    y -= matrix.translation->y;
    z -= matrix.translation->z;
    // Dot products with the axes undo a turn only if the axes are perpendicular and of length 1.
    // With an axis of length 2, a local 1 lies at 2 in the world and would come back as 4.
    const auto along = [&](u32 axis) { return matrix(axis, 0) * x + matrix(axis, 1) * y + matrix(axis, 2) * z; };
    // All three are ready before the first is stored, so an output inside the current matrix
    // cannot spoil the others.
    const float result[]{along(0), along(1), along(2)};
    *local_x = result[0];
    *local_y = result[1];
    *local_z = result[2];
}

extern const std::span<const RoutineEntry> matrix_routines{
    routines<matrix_copy, matrix_multiply_current, matrix_rotate_xyz, matrix_rotate_x, matrix_rotate_y, matrix_rotate_z,
             second_matrix_rotate_x, second_matrix_rotate_y, matrix_rotate_x_sincos, matrix_rotate_y_sincos,
             matrix_rotate_z_sincos, matrix_scale, second_matrix_scale, matrix_to_fixed, current_matrix_to_fixed,
             matrix_untransform_point>};

} // namespace game
