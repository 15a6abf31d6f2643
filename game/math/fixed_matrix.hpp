/// The 4x4 matrices that the graphics microcode takes, and the builders of projections and views. Points are row
/// vectors, so translations stand in the last row.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

union FloatMatrix {
    u8 bytes[64];
    Array<0, float, 16> elements;

    Reference<float> operator()(u32 row, u32 column) const { return elements[4 * row + column]; }
};

/// Signed 16.16 numbers, torn into their halves.
union FixedMatrix {
    u8 bytes[64];
    Array<0x00, s16, 16> whole;
    Array<0x20, u16, 16> fraction;
};
static_assert(fits(&FixedMatrix::whole, &FixedMatrix::fraction));

/// A light as the microcode takes it; reflections are mapped along the directions of two in a row.
union Light {
    u8 bytes[16];
    Array<0, u8, 4> colour;
    Array<4, u8, 4> colour_copy;
    Array<8, s8, 3> direction;
};
static_assert(fits(&Light::colour, &Light::colour_copy, &Light::direction));

template <u32 Count> union LightSet {
    u8 bytes[8 + 16 * Count];
    Inner<0, Light> ambient; // has no direction
    Array<8, Light, Count> lights;
};

union LookAtConstants {
    u8 bytes[16];
    Field<0, double> look_length; // negative: the view looks against its z axis
    Field<8, double> side_length;
};
union PerspectiveConstants {
    u8 bytes[24];
    Field<0x00, double> radians_per_degree;
    Field<0x08, double> nearest_range; // of near + far; from there down the normalisation is at its largest
    Field<0x10, double> normalisation;
};
// Each builder has its own.
inline constexpr Global<0x8011D060, LookAtConstants> look_at_float_constants;
inline constexpr Global<0x8011D070, LookAtConstants> look_at_fixed_constants;
inline constexpr Global<0x8011D080, LookAtConstants> look_at_reflect_constants;
inline constexpr Global<0x8011D090, PerspectiveConstants> perspective_float_constants;
inline constexpr Global<0x8011D0B0, PerspectiveConstants> perspective_fixed_constants;

void float_to_fixed_matrix(Ptr<FloatMatrix> from, Ptr<FixedMatrix> to);
GUEST_ROUTINE(0x800F49E0, float_to_fixed_matrix);
void fixed_to_float_matrix(Ptr<FloatMatrix> to, Ptr<FixedMatrix> from);
GUEST_ROUTINE(0x800F4A78, fixed_to_float_matrix);

void build_identity_matrix_f(Ptr<FloatMatrix> result);
GUEST_ROUTINE(0x800F4B20, build_identity_matrix_f);
void build_identity_matrix(Ptr<FixedMatrix> result);
GUEST_ROUTINE(0x800F4B70, build_identity_matrix);

void build_ortho_matrix_f(Ptr<FloatMatrix> result, float left, float right, float bottom, float top, float near,
                          float far, float scale);
GUEST_ROUTINE(0x800F4C60, build_ortho_matrix_f);
void build_ortho_matrix(Ptr<FixedMatrix> result, float left, float right, float bottom, float top, float near,
                        float far, float scale);
GUEST_ROUTINE(0x800F4D90, build_ortho_matrix);

/// The field of view is given in degrees. Unless it is null, `normalisation` receives the factor that the microcode
/// needs to keep its precision between near and far.
void build_perspective_matrix_f(Ptr<FloatMatrix> result, Ptr<u16> normalisation, float field_of_view, float aspect,
                                float near, float far, float scale);
GUEST_ROUTINE(0x800F4EE0, build_perspective_matrix_f);
void build_perspective_matrix(Ptr<FixedMatrix> result, Ptr<u16> normalisation, float field_of_view, float aspect,
                              float near, float far, float scale);
GUEST_ROUTINE(0x800F5090, build_perspective_matrix);

void build_look_at_matrix_f(Ptr<FloatMatrix> result, float eye_x, float eye_y, float eye_z, float target_x,
                            float target_y, float target_z, float up_x, float up_y, float up_z);
GUEST_ROUTINE(0x800F3CE0, build_look_at_matrix_f);
void build_look_at_matrix(Ptr<FixedMatrix> result, float eye_x, float eye_y, float eye_z, float target_x,
                          float target_y, float target_z, float up_x, float up_y, float up_z);
GUEST_ROUTINE(0x800F4060, build_look_at_matrix);

/// The same, and sets the two lights for reflections to the view's right and up.
void build_look_at_reflect_matrix_f(Ptr<FloatMatrix> result, Ptr<Light> lights, float eye_x, float eye_y, float eye_z,
                                    float target_x, float target_y, float target_z, float up_x, float up_y, float up_z);
GUEST_ROUTINE(0x800F43F0, build_look_at_reflect_matrix_f);
void build_look_at_reflect_matrix(Ptr<FixedMatrix> result, Ptr<Light> lights, float eye_x, float eye_y, float eye_z,
                                  float target_x, float target_y, float target_z, float up_x, float up_y, float up_z);
GUEST_ROUTINE(0x800F4968, build_look_at_reflect_matrix);

} // namespace game
