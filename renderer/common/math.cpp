/*
 * Implements the matrix work that is too long for the header: inversion, conversion from fixed
 * point, reading and splitting projections, and blending between two matrices. Blending has two
 * paths. The lerpMatrix functions mix elements directly, while decomposeMatrix takes a matrix
 * apart into scale, skew, rotation, translation and perspective, interpolateDecomposed mixes those
 * parts, and composeMatrix multiplies them together again in the reverse order. Nothing is kept
 * between calls; even the random state belongs to the caller.
 */
#include "renderer/common/math.hpp"

#include <utility>

namespace Ulvo {

float4x4 transpose(const float4x4& m) {
    float4x4 result;
    for (int i = 0; i < 4; ++i) result[i] = {m[0][i], m[1][i], m[2][i], m[3][i]};
    return result;
}

namespace {

/// Determinants of all 2x2 blocks in the upper and in the lower two rows, the columns in the order 01, 02, 03, 12,
/// 13, 23.
struct Minors {
    float upper[6], lower[6];

    explicit Minors(const float4x4& m) {
        constexpr std::pair<int, int> columns[] = {{0, 1}, {0, 2}, {0, 3}, {1, 2}, {1, 3}, {2, 3}};
        for (int i = 0; i < 6; ++i) {
            const auto [a, b] = columns[i];
            upper[i] = m[0][a] * m[1][b] - m[0][b] * m[1][a];
            lower[i] = m[2][a] * m[3][b] - m[2][b] * m[3][a];
        }
    }

    // Laplace expansion along the upper two rows: each upper block is multiplied by the lower
    // block of the two columns it leaves out. Columns 01 go with 23, so index 0 meets 5, 1 meets 4
    // and 2 meets 3.
    float determinant() const {
        return upper[0] * lower[5] - upper[1] * lower[4] + upper[2] * lower[3] + upper[3] * lower[2] -
               upper[4] * lower[1] + upper[5] * lower[0];
    }
};

} // namespace

float determinant(const float4x4& m) { return Minors(m).determinant(); }

// Divides the adjugate by the determinant. Its 3x3 cofactors are built from the same twelve
// minors: the first two columns of the result take the lower ones, the last two the upper ones.
float4x4 inverse(const float4x4& m) {
    const Minors minors(m);
    const float* u = minors.upper;
    const float* l = minors.lower;
    const float4x4 adjugate = {{
        {m[1][1] * l[5] - m[1][2] * l[4] + m[1][3] * l[3], -m[0][1] * l[5] + m[0][2] * l[4] - m[0][3] * l[3],
         m[3][1] * u[5] - m[3][2] * u[4] + m[3][3] * u[3], -m[2][1] * u[5] + m[2][2] * u[4] - m[2][3] * u[3]},
        {-m[1][0] * l[5] + m[1][2] * l[2] - m[1][3] * l[1], m[0][0] * l[5] - m[0][2] * l[2] + m[0][3] * l[1],
         -m[3][0] * u[5] + m[3][2] * u[2] - m[3][3] * u[1], m[2][0] * u[5] - m[2][2] * u[2] + m[2][3] * u[1]},
        {m[1][0] * l[4] - m[1][1] * l[2] + m[1][3] * l[0], -m[0][0] * l[4] + m[0][1] * l[2] - m[0][3] * l[0],
         m[3][0] * u[4] - m[3][1] * u[2] + m[3][3] * u[0], -m[2][0] * u[4] + m[2][1] * u[2] - m[2][3] * u[0]},
        {-m[1][0] * l[3] + m[1][1] * l[1] - m[1][2] * l[0], m[0][0] * l[3] - m[0][1] * l[1] + m[0][2] * l[0],
         -m[3][0] * u[3] + m[3][1] * u[1] - m[3][2] * u[0], m[2][0] * u[3] - m[2][1] * u[1] + m[2][2] * u[0]},
    }};
    const float scale = 1.0f / minors.determinant();
    return {{adjugate[0] * scale, adjugate[1] * scale, adjugate[2] * scale, adjugate[3] * scale}};
}

// Expects 32 halves. Element (0, 0) comes from words[1] and words[17] because of the swapped
// halves; 1 and 0x8000 there give 1.5.
float4x4 matrixFromFixedPoint(const uint16_t* words) {
    float4x4 result;
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 4; ++j) result[i][j] = readFixedMatrixElement(words, i, j);
    }
    return result;
}

// The old element goes back to 16.16 and keeps its low half. Fractions count upwards from the
// integer half even below zero: -1.25 is -2 + 0.75, so setting the integer to 3 gives 3.75.
float setMatrixElementInteger(float4x4& m, int i, int j, int16_t value) {
    return m[i][j] = fixedToFloat(value, uint16_t(truncateToInt(m[i][j] * 65536.0f)));
}

float setMatrixElementFraction(float4x4& m, int i, int j, uint16_t value) {
    return m[i][j] = fixedToFloat(int16_t(truncateToInt(m[i][j] * 65536.0f) >> 16), value);
}

// With row vectors, each row is where an axis ends up. A positive angle turns y towards -z here, x
// towards +z in rotationY and x towards -y in rotationZ.
float3x3 rotationX(float angle) {
    const float c = std::cos(angle), s = std::sin(angle);
    return {{{1, 0, 0, 0}, {0, c, -s, 0}, {0, s, c, 0}}};
}

float3x3 rotationY(float angle) {
    const float c = std::cos(angle), s = std::sin(angle);
    return {{{c, 0, s, 0}, {0, 1, 0, 0}, {-s, 0, c, 0}}};
}

float3x3 rotationZ(float angle) {
    const float c = std::cos(angle), s = std::sin(angle);
    return {{{c, -s, 0, 0}, {s, c, 0, 0}, {0, 0, 1, 0}}};
}

float3x3 upper3x3(const float4x4& m) { return {{extend(xyz(m[0]), 0), extend(xyz(m[1]), 0), extend(xyz(m[2]), 0)}}; }

// A row of length 0 becomes NaN.
float3x3 normalizeRows3x3(const float3x3& m) {
    return {{m[0] / length(xyz(m[0])), m[1] / length(xyz(m[1])), m[2] / length(xyz(m[2]))}};
}

bool matrixHasNaN(const float4x4& m) {
    for (const float4& row : m.rows) {
        // NaN is the one value that differs from itself. Infinities pass as equal.
        if (!(row == row)) return true;
    }
    return false;
}

float matrixAbsDifference(const float4x4& a, const float4x4& b) {
    float sum = 0;
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 4; ++j) sum += std::abs(a[i][j] - b[i][j]);
    }
    return sum;
}

// Solves for the distance along -z where clip z is -w for the near plane and +w for the far plane.
// With p[2][2] = -2, p[3][2] = -3, p[2][3] = -1 and p[3][3] = 0 they are 1 and 3. The lower bound
// is the first argument of std::max, so it is also the answer when the quotient is NaN.
float projectionNearPlane(const float4x4& p) { return std::max(1e-5f, (p[3][3] + p[3][2]) / (p[2][2] + p[2][3])); }
float projectionFarPlane(const float4x4& p) { return std::max(1e-4f, (p[3][2] - p[3][3]) / (p[2][2] - p[2][3])); }
float projectionFovY(const float4x4& p) { return std::max(0.01f, 2 * std::atan(-p[2][3] / p[1][1])); }

float4x4 lerpMatrix(const float4x4& a, const float4x4& b, float t) {
    return {{lerp(a[0], b[0], t), lerp(a[1], b[1], t), lerp(a[2], b[2], t), lerp(a[3], b[3], t)}};
}

float4x4 lerpMatrix3x3(const float4x4& a, const float4x4& b, float t) {
    const auto row = [&](int i) { return extend(lerp(xyz(a[i]), xyz(b[i]), t), b[i].w); };
    return {{row(0), row(1), row(2), b[3]}};
}

float4x4 lerpMatrixComponents(const float4x4& previous, const float4x4& current, bool position, bool rotation,
                              bool perspective, float t) {
    // The three parts don't overlap: rotation is the upper 3x3 block, position is the xyz of row
    // 3, and perspective is the whole of column 3.
    float4x4 result = rotation ? lerpMatrix3x3(previous, current, t) : current;
    if (position) result[3] = extend(lerp(xyz(previous[3]), xyz(current[3]), t), current[3].w);
    if (perspective) {
        for (int i = 0; i < 4; ++i) result[i].w = lerp(previous[i].w, current[i].w, t);
    }
    return result;
}

void splitMergedProjection(const float4x4& merged, float4x4& view, float4x4& projection) {
    const float4x4 m = merged; // either result may be the same matrix
    view = projection = identityMatrix;
    projection[2][3] = -1;
    projection[3][3] = 0;
    // Clip w is -z of the view, so column 3 of the product hands over the view's z column. The two
    // lines after it need that column to solve for the projection's depth terms.
    for (int i = 0; i < 4; ++i) view[i][2] = -m[i][3];
    projection[2][2] = m[0][2] / view[0][2];
    projection[3][2] = m[3][2] - projection[2][2] * view[3][2];
    for (int j = 0; j < 2; ++j) {
        // The view's columns have unit length in their upper three rows, so the length found here
        // is the projection's scale alone.
        projection[j][j] = length(float3{m[0][j], m[1][j], m[2][j]});
        for (int i = 0; i < 4; ++i) view[i][j] = m[i][j] / projection[j][j];
    }
    // 0 / 0 is NaN at once; any other number over 0 is infinite and becomes NaN when the product
    // multiplies it by that 0 again. Testing the product therefore catches both.
    if (matrixHasNaN(view * projection)) { // divided by 0
        view = identityMatrix;
        projection = m;
    }
}

DecomposedTransform::DecomposedTransform(const float4x4& m) { valid = decomposeMatrix(m, *this); }

// The tolerance is absolute. In decomposeMatrix a uniform scale of 0.004 has the determinant
// 6.4e-8, below the limit of about 1.2e-7, and is refused as singular.
static bool nearlyEqual(float a, float b) { return std::abs(a - b) < 0x1p-23f; }

/// Of three unit vectors at right angles to each other.
static float4 rotationOf(const float3 (&row)[3]) {
    // For a unit quaternion the trace plus 1 is 4 * w * w, so root is 2 * w and the differences
    // across the diagonal give the other components. A positive trace keeps the divisor above 1.
    const float trace = row[0].x + row[1].y + row[2].z;
    if (trace > 0) {
        const float root = std::sqrt(trace + 1);
        const float f = 0.5f / root;
        return {f * (row[1].z - row[2].y), f * (row[2].x - row[0].z), f * (row[0].y - row[1].x), 0.5f * root};
    }
    // Here w may be 0, so the largest diagonal element picks the component to divide by. A half
    // turn about x has the diagonal 1, -1, -1: root is 2 and the result is (1, 0, 0, 0).
    int i = 0;
    if (row[1].y > row[0].x) i = 1;
    if (row[2].z > row[i][i]) i = 2;
    const int j = (i + 1) % 3, k = (j + 1) % 3;
    const float root = std::sqrt(row[i][i] - row[j][j] - row[k][k] + 1);
    const float f = 0.5f / root;
    float4 q;
    q[i] = 0.5f * root;
    q[j] = f * (row[i][j] + row[j][i]);
    q[k] = f * (row[i][k] + row[k][i]);
    q.w = f * (row[j][k] - row[k][j]);
    return q;
}

bool decomposeMatrix(const float4x4& matrix, DecomposedTransform& parts) {
    if (nearlyEqual(matrix[3][3], 0)) return false;
    float4x4 m = matrix;
    // Points are the same after division by w, so this common factor is dropped; composeMatrix
    // returns the matrix divided by it.
    for (float4& row : m.rows) row = row / matrix[3][3];

    float4x4 affine = m;
    for (int i = 0; i < 3; ++i) affine[i].w = 0;
    affine[3].w = 1;
    if (nearlyEqual(determinant(affine), 0)) return false;

    parts.perspective = {0, 0, 0, 1};
    if (!nearlyEqual(m[0].w, 0) || !nearlyEqual(m[1].w, 0) || !nearlyEqual(m[2].w, 0)) {
        // composeMatrix makes each w as the dot product of an affine row and the perspective part.
        // Finding that part means multiplying the old w column by the inverse of the affine
        // matrix.
        const float4 column = {m[0].w, m[1].w, m[2].w, m[3].w};
        const float4x4 back = inverse(affine);
        parts.perspective = {dot(back[0], column), dot(back[1], column), dot(back[2], column), dot(back[3], column)};
    }
    parts.translation = extend(xyz(m[3]), 1);

    // Make the rows a right-angled base one after the other, and keep what had to be taken away.
    float3 row[3] = {xyz(m[0]), xyz(m[1]), xyz(m[2])};
    parts.scale = parts.skew = {};
    parts.scale.x = length(row[0]);
    row[0] = row[0] / parts.scale.x;
    parts.skew.z = dot(row[0], row[1]);
    row[1] = row[1] - row[0] * parts.skew.z;
    parts.scale.y = length(row[1]);
    row[1] = row[1] / parts.scale.y;
    // Skew is stored relative to the row's own scale, since composeMatrix skews before it scales.
    // Rows (2, 0, 0) and (3, 4, 0) give scales 2 and 4 and a skew of 3 / 4.
    parts.skew.z /= parts.scale.y;
    parts.skew.y = dot(row[0], row[2]);
    row[2] = row[2] - row[0] * parts.skew.y;
    parts.skew.x = dot(row[1], row[2]);
    row[2] = row[2] - row[1] * parts.skew.x;
    parts.scale.z = length(row[2]);
    row[2] = row[2] / parts.scale.z;
    parts.skew.y /= parts.scale.z;
    parts.skew.x /= parts.scale.z;

    // A mirroring base is no rotation. Negating all three rows makes it one, and the negated
    // scales cancel that again, so the skews stay valid. A mirrored x becomes scale (-1, -1, -1)
    // with a half turn about x.
    if (dot(row[0], cross(row[1], row[2])) < 0) {
        parts.scale = -parts.scale;
        for (float3& r : row) r = -r;
    }
    parts.rotation = rotationOf(row);
    return true;
}

static float4x4 matrixOfRotation(float4 q) {
    const auto [x, y, z, w] = q;
    return {{{1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y), 0},
             {2 * (x * y - w * z), 1 - 2 * (x * x + z * z), 2 * (y * z + w * x), 0},
             {2 * (x * z + w * y), 2 * (y * z - w * x), 1 - 2 * (x * x + y * y), 0},
             {0, 0, 0, 1}}};
}

float4x4 composeMatrix(const DecomposedTransform& parts) {
    float4x4 m = matrixOfRotation(parts.rotation);
    const auto skew = [&m](int row, int column, float amount) {
        if (amount < 0 || amount > 0) m[row] = m[row] + m[column] * amount;
    };
    // Row 2 must take its share of row 1 before row 1 is skewed itself, because the skews were
    // measured against right-angled rows.
    skew(2, 1, parts.skew.x);
    skew(2, 0, parts.skew.y);
    skew(1, 0, parts.skew.z);
    for (int i = 0; i < 3; ++i) m[i] = m[i] * parts.scale[i];
    m[3] = extend(xyz(parts.translation), 1);
    // Until here w is 0 in the first three rows and 1 in the last, and the dot product relies on
    // that.
    for (float4& row : m.rows) row.w = dot(row, parts.perspective);
    return m;
}

// Cheap and good enough for an angle between two frames.

static float fastArcCosine(float x) {
    const float a = std::abs(x);
    const float series =
        1.5707964f +
        a * (-0.21453293f + a * (0.08797309f + a * (-0.045130268f + a * (0.019467467f - a * 0.0043601324f))));
    const float angle = std::sqrt(1 - a) * series;
    return x >= 0 ? angle : 3.1415927f - angle;
}

static float fastSine(float x) { // from 0 to pi
    if (x > 1.5707964f) x = 3.1415927f - x;
    const float s = x * x;
    return x * (1 + s * (-0.16665578f + s * (0.008310938f - s * 0.00018447748f)));
}

static float4 blendRotations(float4 a, float4 b, float t, bool spherical) {
    if (dot(a, b) <= 0) b = -b; // the same rotation, reached the short way round
    if (spherical) {
        // Rounding can carry the dot product of two unit quaternions past 1, where fastArcCosine
        // would take the root of a negative number.
        const float angle = fastArcCosine(std::clamp(dot(a, b), -1.0f, 1.0f));
        const float sine = fastSine(angle);
        if (sine != 0) t = fastSine(t * angle) / sine;
    }
    const float4 q = lerp(a, b, t);
    // A straight blend of unit quaternions is shorter than 1 between its ends. After the sign
    // change above the two are at most a right angle apart, so for t from 0 to 1 the length can't
    // be 0.
    return q / length(q);
}

// Doesn't look at the valid flags of its inputs; both must have been decomposed successfully
// before.
DecomposedTransform interpolateDecomposed(const DecomposedTransform& previous, const DecomposedTransform& current,
                                          float t, InterpolatedParts parts, bool spherical) {
    DecomposedTransform result = current;
    const auto blend = [&](float4 DecomposedTransform::*part) {
        result.*part = extend(lerp(xyz(previous.*part), xyz(current.*part), t), (previous.*part).w);
    };
    if (parts.position) blend(&DecomposedTransform::translation);
    if (parts.rotation) result.rotation = blendRotations(previous.rotation, current.rotation, t, spherical);
    if (parts.scale) blend(&DecomposedTransform::scale);
    if (parts.skew) blend(&DecomposedTransform::skew);
    if (parts.perspective) result.perspective = lerp(previous.perspective, current.perspective, t);
    result.valid = true;
    return result;
}

// Ratios of signed doubled areas, so the winding of the triangle cancels out. For (0, 0), (4, 0),
// (0, 2) and p = (1, 1) they are 2 / 8 and 4 / 8. A triangle without area gives no finite weights.
float2 barycentric2D(float2 p, float2 a, float2 b, float2 c) {
    const auto area = [](float2 x, float2 y, float2 z) {
        return (y.x - x.x) * (z.y - x.y) - (z.x - x.x) * (y.y - x.y);
    };
    const float whole = area(a, b, c);
    return {area(a, p, c) / whole, area(a, b, p) / whole};
}

// A linear congruential step that wraps at 32 bits. Only 24 bits are used because a float holds
// them exactly; more could round up to 1.
float nextRandom(uint32_t& state) {
    state = state * 1664525 + 1013904223;
    return float(state & 0xFFFFFF) * 0x1p-24f;
}

} // namespace Ulvo
