/// Vectors and matrices, and what the renderer computes with them. Points are row vectors multiplied from the left
/// (v' = v * M): a translation stands in row 3, the projective terms in column 3, and a * b applies a first.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace Ulvo {

// All of these are plain memory, so that records made of them can be copied to the GPU as they are.

struct float2 {
    float x, y;

    bool operator==(const float2&) const = default;
};

struct float3 {
    float x, y, z;

    float& operator[](int i) { return reinterpret_cast<float*>(this)[i]; }
    float operator[](int i) const { return reinterpret_cast<const float*>(this)[i]; }
    bool operator==(const float3&) const = default;
};

struct alignas(16) float4 {
    float x, y, z, w;

    float& operator[](int i) { return reinterpret_cast<float*>(this)[i]; }
    float operator[](int i) const { return reinterpret_cast<const float*>(this)[i]; }
    bool operator==(const float4&) const = default;
};

struct int2 {
    int32_t x, y;

    bool operator==(const int2&) const = default;
};

struct uint2 {
    uint32_t x, y;

    bool operator==(const uint2&) const = default;
};

struct float3x3 {
    float4 rows[3]; // w is 0

    float4& operator[](int i) { return rows[i]; }
    const float4& operator[](int i) const { return rows[i]; }
    bool operator==(const float3x3&) const = default;
};

struct float4x4 {
    float4 rows[4];

    float4& operator[](int i) { return rows[i]; }
    const float4& operator[](int i) const { return rows[i]; }
    bool operator==(const float4x4&) const = default;
};

constexpr float2 operator+(float2 a, float2 b) { return {a.x + b.x, a.y + b.y}; }
constexpr float2 operator-(float2 a, float2 b) { return {a.x - b.x, a.y - b.y}; }
constexpr float2 operator*(float2 a, float2 b) { return {a.x * b.x, a.y * b.y}; }
constexpr float2 operator*(float2 a, float s) { return {a.x * s, a.y * s}; }
constexpr float2 operator/(float2 a, float s) { return {a.x / s, a.y / s}; }

constexpr float3 operator+(float3 a, float3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr float3 operator-(float3 a, float3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr float3 operator*(float3 a, float3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
constexpr float3 operator*(float3 a, float s) { return {a.x * s, a.y * s, a.z * s}; }
constexpr float3 operator/(float3 a, float s) { return {a.x / s, a.y / s, a.z / s}; }
constexpr float3 operator-(float3 a) { return {-a.x, -a.y, -a.z}; }

constexpr float4 operator+(float4 a, float4 b) { return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w}; }
constexpr float4 operator-(float4 a, float4 b) { return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w}; }
constexpr float4 operator*(float4 a, float4 b) { return {a.x * b.x, a.y * b.y, a.z * b.z, a.w * b.w}; }
constexpr float4 operator*(float4 a, float s) { return {a.x * s, a.y * s, a.z * s, a.w * s}; }
constexpr float4 operator/(float4 a, float s) { return {a.x / s, a.y / s, a.z / s, a.w / s}; }
constexpr float4 operator-(float4 a) { return {-a.x, -a.y, -a.z, -a.w}; }

constexpr float3 xyz(float4 v) { return {v.x, v.y, v.z}; }
constexpr float4 extend(float3 v, float w) { return {v.x, v.y, v.z, w}; }

constexpr float dot(float3 a, float3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr float dot(float4 a, float4 b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }
constexpr float3 cross(float3 a, float3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float length(float3 v) { return std::sqrt(dot(v, v)); }
inline float length(float4 v) { return std::sqrt(dot(v, v)); }

template <typename T> constexpr T lerp(T a, T b, float t) { return a + (b - a) * t; }

/// Drops the fraction. Numbers without an int32_t of their own get the nearest one, NaN gets 0.
constexpr int32_t truncateToInt(float v) {
    if (v >= 2147483648.0f) return INT32_MAX;
    if (v >= -2147483648.0f) return int32_t(v);
    return v != v ? 0 : INT32_MIN;
}

inline constexpr float4x4 identityMatrix = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

constexpr float4 operator*(float4 v, const float4x4& m) {
    return m.rows[0] * v.x + m.rows[1] * v.y + m.rows[2] * v.z + m.rows[3] * v.w;
}

constexpr float4x4 operator*(const float4x4& a, const float4x4& b) {
    return {{a.rows[0] * b, a.rows[1] * b, a.rows[2] * b, a.rows[3] * b}};
}

float4x4 transpose(const float4x4& m);
float determinant(const float4x4& m);
float4x4 inverse(const float4x4& m); // not finite when the determinant is 0

// The console's matrices hold signed 16.16 numbers: sixteen integer halves, then sixteen fractions. Its memory is kept
// as 32-bit words in the host's order, which swaps the two halves of each word.

constexpr float fixedToFloat(int16_t integer, uint16_t fraction) {
    return float(int32_t(uint32_t(uint16_t(integer)) << 16 | fraction)) * 0x1p-16f;
}
constexpr float readFixedMatrixElement(const uint16_t* words, int i, int j) {
    const int element = i * 4 + (j ^ 1);
    return fixedToFloat(int16_t(words[element]), words[16 + element]);
}
float4x4 matrixFromFixedPoint(const uint16_t* words);

/// Replace one half of an element as if the matrix were still in fixed point. They return the new element.
float setMatrixElementInteger(float4x4& m, int i, int j, int16_t value);
float setMatrixElementFraction(float4x4& m, int i, int j, uint16_t value);

constexpr float4x4 scaleMatrix(float3 v) { return {{{v.x, 0, 0, 0}, {0, v.y, 0, 0}, {0, 0, v.z, 0}, {0, 0, 0, 1}}}; }
constexpr float4x4 uniformScaleMatrix(float s) { return scaleMatrix({s, s, s}); }
constexpr float4x4 translationMatrix(float3 v) {
    return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {v.x, v.y, v.z, 1}}};
}

float3x3 rotationX(float angle);
float3x3 rotationY(float angle);
float3x3 rotationZ(float angle);
float3x3 upper3x3(const float4x4& m);
float3x3 normalizeRows3x3(const float3x3& m);
constexpr float trace3x3(const float3x3& m) { return m.rows[0].x + m.rows[1].y + m.rows[2].z; }

bool matrixHasNaN(const float4x4& m);
inline bool isIdentityMatrix(const float4x4& m) { return m == identityMatrix; }
constexpr bool isAffineMatrix(const float4x4& m) {
    return m.rows[0].w == 0 && m.rows[1].w == 0 && m.rows[2].w == 0 && m.rows[3].w == 1;
}
inline bool hasProjectiveScale(const float4x4& m) {
    return std::abs(m.rows[3].w) >= 1e-6f && std::abs(1 - m.rows[3].w) >= 1e-6f;
}
float matrixAbsDifference(const float4x4& a, const float4x4& b);

float projectionNearPlane(const float4x4& projection);
float projectionFarPlane(const float4x4& projection);
float projectionFovY(const float4x4& projection); // radians

float4x4 lerpMatrix(const float4x4& a, const float4x4& b, float t);

/// Blends the upper 3x3 part; everything else is b's.
float4x4 lerpMatrix3x3(const float4x4& a, const float4x4& b, float t);

/// Blends the chosen parts element by element; everything else is the current matrix's.
float4x4 lerpMatrixComponents(const float4x4& previous, const float4x4& current, bool position, bool rotation,
                              bool perspective, float t);

/// Takes a product of a rigid view and a symmetric perspective projection apart. What isn't one comes back whole as the
/// projection.
void splitMergedProjection(const float4x4& merged, float4x4& view, float4x4& projection);

/// A matrix in parts that can be blended each for itself.
struct DecomposedTransform {
    float4 rotation{};    // unit quaternion, w the scalar
    float4 scale{};       // negative when the matrix mirrors
    float4 skew{};        // YZ, XZ, XY
    float4 translation{}; // w is 1
    float4 perspective{}; // (0, 0, 0, 1) for an affine matrix
    bool valid = false;

    DecomposedTransform() = default;
    explicit DecomposedTransform(const float4x4& m);
};

/// False when the matrix can't be taken apart; the parts are then undefined. Doesn't touch `valid`.
bool decomposeMatrix(const float4x4& m, DecomposedTransform& parts);
float4x4 composeMatrix(const DecomposedTransform& parts);

struct InterpolatedParts {
    bool position, rotation, scale, skew, perspective;
};

/// Blends the chosen parts; the others are the current transform's. `spherical` turns at a steady speed.
DecomposedTransform interpolateDecomposed(const DecomposedTransform& previous, const DecomposedTransform& current,
                                          float t, InterpolatedParts parts, bool spherical);

/// The weights (u, v) with p = a + u * (b - a) + v * (c - a).
float2 barycentric2D(float2 p, float2 a, float2 b, float2 c);

/// A number in [0, 1); the state is the caller's.
float nextRandom(uint32_t& state);

} // namespace Ulvo
