/*
 * Builds identity, orthographic, perspective and look-at matrices and converts between floats and
 * split 16.16 numbers. Apart from the identity, a fixed builder fills a local float matrix and
 * hands it to float_to_fixed_matrix. The perspective and look-at builders share one helper each
 * and differ in the constants they pass, while the fixed reflecting builder wraps the float one
 * and so uses the same constants.
 */
#include "game/math/fixed_matrix.hpp"

#include "game/math/trigonometry.hpp"

namespace game {
namespace {

struct Direction {
    float x, y, z;

    void scale(float factor) { x *= factor, y *= factor, z *= factor; }
    // A negative length also turns the direction round. A zero vector would be divided by zero, so
    // the eye and the target must differ and up must not lie along the line of sight.
    void set_length(double wanted) { scale(float(wanted / sqrt_f32(y * y + x * x + z * z))); }
};

Direction cross(Direction a, Direction b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
float dot(Direction a, Direction b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

struct ViewSides {
    Direction right, up;
};

// The matrix is const yet written, because its elements hand out writable references. The last
// column is scaled too, so the factor cancels when a point is divided by its w.
void scale_all(const FloatMatrix& matrix, float scale) {
    for (u32 i = 0; i < 16; ++i) matrix.elements[i] *= scale;
}

void build_perspective(Ptr<FloatMatrix> result, const PerspectiveConstants& constants, Ptr<u16> normalisation,
                       float field_of_view, float aspect, float near, float far, float scale) {
    // Half of the field lies on each side of the axis: 90 degrees give a half angle of 45 and a
    // cotangent of 1.
    const float half_angle = float(field_of_view * constants.radians_per_degree) * 0.5f;
    const float cosine = cos_f32(half_angle), cotangent = cosine / sin_f32(half_angle);

    build_identity_matrix_f(result);
    const FloatMatrix& matrix = *result;
    matrix(0, 0) = cotangent / aspect;
    matrix(1, 1) = cotangent;
    // Together with (3, 2) this takes z = -near to -1 and z = -far to 1 after the division by w.
    // With near 10 and far 100, z = -10 gives 12.22 - 22.22 = -10 over a w of 10.
    matrix(2, 2) = (near + far) / (near - far);
    matrix(2, 3) = -1.0f;
    matrix(3, 2) = near * 2.0f * far / (near - far);
    // The identity left a 1 here, which would be added to the w of -z.
    matrix(3, 3) = 0.0f;
    scale_all(matrix, scale);

    if (!normalisation) return;
    const double range = near + far;
    // The cast keeps 16 bits only, so ranges too short for the quotient to fit must be caught by
    // nearest_range below. A factor of 0 is raised to 1.
    const u16 factor = u16(to_u32(constants.normalisation / range));
    *normalisation = constants.nearest_range >= range ? 0xFFFF : factor == 0 ? 1 : factor;
}

ViewSides build_look_at(Ptr<FloatMatrix> result, const LookAtConstants& constants, Direction eye, Direction target,
                        Direction up) {
    Direction look{target.x - eye.x, target.y - eye.y, target.z - eye.z};
    look.set_length(constants.look_length);
    // The order of both cross products matters: swapping the operands would mirror the view.
    Direction right = cross(up, look);
    right.set_length(constants.side_length);
    // Up is reckoned anew, so the three axes are perpendicular even when the caller's up leans
    // towards the target.
    up = cross(look, right);
    up.set_length(constants.side_length);

    build_identity_matrix_f(result);
    const Direction columns[]{right, up, look};
    // The axes stand in the columns, so a row vector times the matrix yields its dot product with
    // each. The last row brings the eye to the origin: for an eye at (0, 0, 5) and an axis (0, 0,
    // 1) it holds -5.
    for (u32 column = 0; column < 3; ++column) {
        const Direction& axis = columns[column];
        (*result)(0, column) = axis.x;
        (*result)(1, column) = axis.y;
        (*result)(2, column) = axis.z;
        (*result)(3, column) = -dot(eye, axis);
    }
    return {right, up};
}

void set_light(const Light& light, u8 green, Direction direction) {
    const u8 colour[]{0, green, 0, 0};
    for (u32 i = 0; i < 4; ++i) {
        light.colour[i] = colour[i];
        light.colour_copy[i] = colour[i];
    }
    // A part of 1 would give 128, one more than an s8 holds, so it stops at 127; -1 gives -128,
    // which fits.
    const auto to_byte = [](float part) { return part * 128.0f >= 127.0f ? s8(127) : to_s8(part * 128.0f); };
    light.direction[0] = to_byte(direction.x);
    light.direction[1] = to_byte(direction.y);
    light.direction[2] = to_byte(direction.z);
}

} // namespace

void float_to_fixed_matrix(Ptr<FloatMatrix> from, Ptr<FixedMatrix> to) {
    for (u32 i = 0; i < 16; ++i) {
        // The shift rounds down and the fraction counts upwards from there: -0.5 becomes -32768,
        // stored as whole -1 and fraction 0x8000. Elements must lie from -32768 to just below
        // 32768 to fit.
        const s32 value = to_s32(from->elements[i] * 65536.0f);
        to->whole[i] = s16(value >> 16);
        to->fraction[i] = u16(value);
    }
}

void fixed_to_float_matrix(Ptr<FloatMatrix> to, Ptr<FixedMatrix> from) {
    // The halves are joined as one integer before the conversion, so the sign of the whole part
    // covers both. A float keeps 24 significant bits, so large numbers lose the end of their
    // fraction.
    for (u32 i = 0; i < 16; ++i) to->elements[i] = float(from->whole[i] << 16 | from->fraction[i]) * (1.0f / 65536.0f);
}

void build_identity_matrix_f(Ptr<FloatMatrix> result) {
    // Elements 0, 5, 10 and 15 are the diagonal.
    for (u32 i = 0; i < 16; ++i) result->elements[i] = i % 5 == 0 ? 1.0f : 0.0f;
}

void build_identity_matrix(Ptr<FixedMatrix> result) {
    for (u32 i = 0; i < 16; ++i) {
        result->whole[i] = i % 5 == 0;
        result->fraction[i] = 0;
    }
}

void build_ortho_matrix_f(Ptr<FloatMatrix> result, float left, float right, float bottom, float top, float near,
                          float far, float scale) {
    build_identity_matrix_f(result);
    const FloatMatrix& matrix = *result;
    // Each pair of bounds must differ, as their distance is the divisor. Left 0 and right 320 give
    // a factor of 1/160 and a shift of -1, so x = 320 lands on 1.
    matrix(0, 0) = 2.0f / (right - left);
    matrix(1, 1) = 2.0f / (top - bottom);
    matrix(2, 2) = -2.0f / (far - near);
    matrix(3, 0) = -(right + left) / (right - left);
    matrix(3, 1) = -(top + bottom) / (top - bottom);
    matrix(3, 2) = -(far + near) / (far - near);
    scale_all(matrix, scale);
}

void build_ortho_matrix(Ptr<FixedMatrix> result, float left, float right, float bottom, float top, float near,
                        float far, float scale) {
    const Local<FloatMatrix> matrix;
    build_ortho_matrix_f(matrix, left, right, bottom, top, near, far, scale);
    float_to_fixed_matrix(matrix, result);
}

void build_perspective_matrix_f(Ptr<FloatMatrix> result, Ptr<u16> normalisation, float field_of_view, float aspect,
                                float near, float far, float scale) {
    build_perspective(result, *perspective_float_constants, normalisation, field_of_view, aspect, near, far, scale);
}

void build_perspective_matrix(Ptr<FixedMatrix> result, Ptr<u16> normalisation, float field_of_view, float aspect,
                              float near, float far, float scale) {
    const Local<FloatMatrix> matrix;
    build_perspective(matrix, *perspective_fixed_constants, normalisation, field_of_view, aspect, near, far, scale);
    float_to_fixed_matrix(matrix, result);
}

void build_look_at_matrix_f(Ptr<FloatMatrix> result, float eye_x, float eye_y, float eye_z, float target_x,
                            float target_y, float target_z, float up_x, float up_y, float up_z) {
    build_look_at(result, *look_at_float_constants, {eye_x, eye_y, eye_z}, {target_x, target_y, target_z},
                  {up_x, up_y, up_z});
}

void build_look_at_matrix(Ptr<FixedMatrix> result, float eye_x, float eye_y, float eye_z, float target_x,
                          float target_y, float target_z, float up_x, float up_y, float up_z) {
    const Local<FloatMatrix> matrix;
    build_look_at(matrix, *look_at_fixed_constants, {eye_x, eye_y, eye_z}, {target_x, target_y, target_z},
                  {up_x, up_y, up_z});
    float_to_fixed_matrix(matrix, result);
}

void build_look_at_reflect_matrix_f(Ptr<FloatMatrix> result, Ptr<Light> lights, float eye_x, float eye_y, float eye_z,
                                    float target_x, float target_y, float target_z, float up_x, float up_y,
                                    float up_z) {
    const ViewSides sides = build_look_at(result, *look_at_reflect_constants, {eye_x, eye_y, eye_z},
                                          {target_x, target_y, target_z}, {up_x, up_y, up_z});
    // `lights` must have room for two entries. Only the first 11 bytes of each are written.
    set_light(lights[0], 0, sides.right);
    set_light(lights[1], 0x80, sides.up);
}

void build_look_at_reflect_matrix(Ptr<FixedMatrix> result, Ptr<Light> lights, float eye_x, float eye_y, float eye_z,
                                  float target_x, float target_y, float target_z, float up_x, float up_y, float up_z) {
    const Local<FloatMatrix> matrix;
    build_look_at_reflect_matrix_f(matrix, lights, eye_x, eye_y, eye_z, target_x, target_y, target_z, up_x, up_y, up_z);
    float_to_fixed_matrix(matrix, result);
}

// A const at namespace scope is private to its source file unless it is declared extern, which
// this table needs to be reached from elsewhere.
extern const std::span<const RoutineEntry> fixed_matrix_routines{
    routines<float_to_fixed_matrix, fixed_to_float_matrix, build_identity_matrix_f, build_identity_matrix,
             build_ortho_matrix_f, build_ortho_matrix, build_perspective_matrix_f, build_perspective_matrix,
             build_look_at_matrix_f, build_look_at_matrix, build_look_at_reflect_matrix_f,
             build_look_at_reflect_matrix>};

} // namespace game
