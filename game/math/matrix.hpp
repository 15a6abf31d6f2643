/// The game places everything with 4x3 matrices: three axes and a translation. Callers put a stored matrix or the
/// identity into the current matrix, move, turn and scale it here, and convert it for the graphics microcode. Each step
/// acts in the matrix's own frame, before the placement that the matrix already holds.
#pragma once

#include "game/math/fixed_matrix.hpp"
#include "game/math/vector.hpp"

namespace game {

/// A point becomes x * axes[0] + y * axes[1] + z * axes[2] + translation.
union Matrix {
    u8 bytes[48];
    Array<0x00, Vector, 3> axes;
    Inner<0x24, Vector> translation;

    Reference<float> operator()(u32 row, u32 column) const {
        return Reference<float>(const_cast<u8*>(bytes) + 4 * (3 * row + column));
    }
};
static_assert(fits(&Matrix::axes, &Matrix::translation));

inline constexpr Global<0x80187FE8, Matrix> current_matrix;
inline constexpr Global<0x801792A0, Matrix> second_matrix;
inline constexpr Global<0x801044F4, Matrix> identity_matrix;
inline constexpr GlobalArray<0x8015D288, Matrix, 8> matrix_stack;
inline constexpr Global<0x801044F0, s32> matrix_stack_depth;

union MatrixConstants {
    u8 bytes[32];
    Field<0x00, double> half_turn_radians;
    Field<0x08, double> half_turn; // in degrees
    Field<0x10, double> fraction_scale;
    Field<0x18, double> one;
};
inline constexpr Global<0x80116A40, MatrixConstants> matrix_constants;

// --- placing things --------------------------------------------------------------------------------------------------

void matrix_start(); // at the origin of the world, not turned

/// Where a point of the current matrix's frame lies in the world. Reckons as wide as the coordinates are: the game has
/// doubles in some places.
Point matrix_point(const auto& x, const auto& y, const auto& z) {
    const Matrix& matrix = *current_matrix;
    const auto along = [&](u32 column) {
        const auto turned = y * matrix(1, column) + x * matrix(0, column) + z * matrix(2, column);
        return float(turned + matrix(3, column));
    };
    return {along(0), along(1), along(2)};
}
inline Point matrix_point(Point point) { return matrix_point(point.x, point.y, point.z); }
/// The way back: a point of the world in the current matrix's frame, which must not be scaled.
Point matrix_local_point(Point point);

/// Moves the current matrix within its own frame.
void matrix_move(const auto& x, const auto& y, const auto& z) { *current_matrix->translation = matrix_point(x, y, z); }
inline void matrix_move(Point by) { matrix_move(by.x, by.y, by.z); }

// Turns by radians about all axes, in this order.
void matrix_turn_zyx(Point angles);
void matrix_turn_xyz(Point angles);

/// Keeps the current matrix on the matrix stack, and brings it back in the end: parts are placed in the frame of the
/// whole, one after the other.
class MatrixScope {
public:
    MatrixScope();
    MatrixScope(const MatrixScope&) = delete;
    ~MatrixScope();
};

// --- the game's routines ---------------------------------------------------------------------------------------------

void matrix_copy(Ptr<Matrix> to, Ptr<Matrix> from);
GUEST_ROUTINE(0x8004A440, matrix_copy);

/// Places `inner` in the current matrix's frame: current = inner x current.
void matrix_multiply_current(Ptr<Matrix> inner);
GUEST_ROUTINE(0x8004A4A8, matrix_multiply_current);

/// Turns the current matrix about z, then y, then x. Its angles have the unit of `half_turn`, all others are in
/// radians.
void matrix_rotate_xyz(float x, float y, float z);
GUEST_ROUTINE(0x8004A72C, matrix_rotate_xyz);

void matrix_rotate_x(float angle);
GUEST_ROUTINE(0x8004AAD4, matrix_rotate_x);
void matrix_rotate_y(float angle);
GUEST_ROUTINE(0x8004ACD4, matrix_rotate_y);
void matrix_rotate_z(float angle);
GUEST_ROUTINE(0x8004AED4, matrix_rotate_z);
void second_matrix_rotate_x(float angle);
GUEST_ROUTINE(0x8004ABD4, second_matrix_rotate_x);
void second_matrix_rotate_y(float angle);
GUEST_ROUTINE(0x8004ADD4, second_matrix_rotate_y);

void matrix_rotate_x_sincos(float sine, float cosine);
GUEST_ROUTINE(0x8004AFD4, matrix_rotate_x_sincos);
void matrix_rotate_y_sincos(float sine, float cosine);
GUEST_ROUTINE(0x8004B0B8, matrix_rotate_y_sincos);
void matrix_rotate_z_sincos(float sine, float cosine);
GUEST_ROUTINE(0x8004B19C, matrix_rotate_z_sincos);

void matrix_scale(float x, float y, float z);
GUEST_ROUTINE(0x8004B280, matrix_scale);
/// Scales the second matrix.
void second_matrix_scale(float x, float y, float z);
GUEST_ROUTINE(0x8004B2DC, second_matrix_scale, second_matrix_compose);

void matrix_to_fixed(Ptr<Matrix> from, Ptr<FixedMatrix> to);
GUEST_ROUTINE(0x8004B6B8, matrix_to_fixed);
void current_matrix_to_fixed(Ptr<FixedMatrix> to);
GUEST_ROUTINE(0x8004B844, current_matrix_to_fixed);

/// Takes a point of the world into the current matrix's frame, which must not be scaled.
void matrix_untransform_point(float x, float y, float z, Ptr<float> local_x, Ptr<float> local_y, Ptr<float> local_z);
GUEST_ROUTINE(0x8004B868, matrix_untransform_point);

} // namespace game
