#include "Base/rtl/RtlMath.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

using Table = std::array<uint32_t, 256>;

// Newton's method, as std::sqrt can't be used in constants. Eight steps are enough for numbers near 1.
constexpr double Sqrt(double x) {
    double root = x;
    for (int i = 0; i < 8; ++i) root = (root + x / root) / 2;
    return root;
}

// The mantissas of reciprocals. The index is the upper 8 bits of a number's mantissa.
constexpr Table kRecip = [] {
    Table table{};
    for (int i = 0; i < 256; ++i) {
        double middle = 1 + (i + 0.5) / 256;  // of the numbers from 1 to 2 that have this index
        double mantissa = 2 / middle;         // twice the reciprocal, as mantissas are from 1 to 2
        table[i] = uint32_t((mantissa - 1) * 0x1p23 + 0.5);
    }
    return table;
}();

// Square roots of the numbers from 0.5 to 2, or their reciprocals. The index consists of the lowest bit of a number's
// exponent and the upper 7 bits of its mantissa. An entry is the result for the largest number with its index, stored
// as the bits of the float less those of 0.5.
constexpr uint32_t kHalf = 0x3F000000;
constexpr uint32_t kExponentStep = 0x800000;  // added to the bits of a float, this doubles it

template <bool kReciprocal>
constexpr Table kRoot = [] {
    Table table{};
    for (uint32_t i = 0; i < 256; ++i) {
        double root = Sqrt(std::bit_cast<float>(kHalf + i * 0x10000 + 0xFFFF));
        table[i] = std::bit_cast<uint32_t>(float(kReciprocal ? 1 / root : root)) - kHalf;
    }
    return table;
}();

// MathFastSqrt and MathFastRsqrt see x as y * 4^n, with y from 0.5 to 2. The table has the root of y, and the root of x
// is 2^n times as large. This returns n, which wraps around if it is below 0.
uint32_t ExponentOfFour(uint32_t bits) { return (bits >> 24) - 63; }

}  // namespace

float MathFastRecip(float x) {
    uint32_t bits = std::bit_cast<uint32_t>(x);
    // Subtracting the exponent negates it, and the constant corrects its offset. The 1 at the end of the constant
    // raises the result by its lowest bit. It has to stay, because worlds depend on the exact results.
    return std::bit_cast<float>(kRecip[(bits & 0x7FFFFF) >> 15] - (bits & 0xFF800000) + 0x7E800001);
}
float MathFastRsqrt(float x) {
    uint32_t bits = std::bit_cast<uint32_t>(x);
    return std::bit_cast<float>(kRoot<true>[bits >> 16 & 0xFF] + kHalf - ExponentOfFour(bits) * kExponentStep);
}
float MathFastSqrt(float x) {
    uint32_t bits = std::bit_cast<uint32_t>(x);
    return std::bit_cast<float>(kRoot<false>[bits >> 16 & 0xFF] + kHalf + ExponentOfFour(bits) * kExponentStep);
}

Vec2 Vec2Normalize(Vec2 v) { return v * MathFastRsqrt(Vec2Dot(v, v)); }
Vec3 Vec3Normalize(const Vec3& v) { return v * MathFastRsqrt(Vec3Dot(v, v)); }

bool MathVec2NormalizeInPlace(Vec2& v) {
    float length = Vec2Length(v);
    if (length == 0) return false;
    v = {v.x / length, v.y / length};
    return true;
}
bool MathVec3NormalizeInPlace(Vec3& v) {
    float length = Vec3Length(v);
    if (length == 0) return false;
    v = Vec3DivScalar(v, length);
    return true;
}
Vec2 MathVec2Normalize(Vec2 v) { return MathVec2NormalizeInPlace(v) ? v : Vec2{}; }
Vec3 MathVec3Normalize(const Vec3& v) {
    Vec3 unit = v;
    return MathVec3NormalizeInPlace(unit) ? unit : Vec3{};
}

Vec4 MathPlaneFromPoints(const Vec3& p, const Vec3& q, const Vec3& r) {
    Vec3 normal = MathVec3Normalize(Vec3Cross(r - q, p - q));
    return {normal.x, normal.y, normal.z, -Vec3Dot(normal, p)};
}

Vec3 MathClosestPointOnSegment3d(const Vec3& p, const Vec3& a, const Vec3& b) {
    Vec3 ab = b - a;
    float t = Vec3Dot(p - a, ab);
    float lengthSquared = Vec3LengthSquared(ab);
    if (t <= 0) return a;
    return t >= lengthSquared ? b : a + ab * (t / lengthSquared);
}

float MathDistSqPointSegment2d(Vec2 p, Vec2 a, Vec2 b) {
    float t;
    return MathDistSqPointSegment2dT(p, a, b, t);
}

float MathDistSqPointSegment2dT(Vec2 p, Vec2 a, Vec2 b, float& t) {
    Vec2 ab = b - a;
    float lengthSquared = Vec2Dot(ab, ab);
    t = lengthSquared > 0 ? std::clamp(Vec2Dot(p - a, ab) / lengthSquared, 0.0f, 1.0f) : 1;
    Vec2 away = p - (a + ab * t);
    return Vec2Dot(away, away);
}

bool MathSegmentsIntersect2d(Vec2 p, Vec2 dp, Vec2 q, Vec2 dq) {
    // The lines meet at the fractions t1 / cross and t2 / cross of the two segments.
    float cross = Vec2Cross(dp, dq);
    float t1 = Vec2Cross(dq, p - q);
    float t2 = Vec2Cross(dp, p - q);
    auto isBetween0AndCross = [cross](float t) { return cross > 0 ? t >= 0 && t <= cross : t <= 0 && t >= cross; };
    return cross != 0 && isBetween0AndCross(t1) && isBetween0AndCross(t2);
}

bool MathIntersectLines2d(Vec2 p1, Vec2 d1, Vec2 p2, Vec2 d2, float& t1, float& t2) {
    float cross = Vec2Cross(d1, d2);
    if (cross == 0) return false;
    Vec2 between = p1 - p2;
    t1 = Vec2Cross(d2, between) / cross;
    t2 = Vec2Cross(d1, between) / cross;
    return true;
}

bool MathIntersectLineCircle2dRoots(const Circle& circle, Vec2 p, Vec2 d, float& t1, float& t2) {
    Vec2 from = p - circle.center;
    float a = Vec2Dot(d, d);
    float b = Vec2Dot(d, from);
    float discriminant = b * b - a * (Vec2Dot(from, from) - circle.radius * circle.radius);
    if (a == 0 || discriminant < 0) return false;
    float root = std::sqrt(discriminant);
    t1 = (-b - root) / a;
    t2 = (-b + root) / a;
    return true;
}

bool MathIntersectLineCircle2d(const Circle& circle, Vec2 p, Vec2 d, float& t1, float& t2) {
    return MathIntersectLineCircle2dRoots(circle, p, d, t1, t2) && t1 <= 1 && t2 >= 0;
}

void MathSmoothDampUpdate(MathSmoothDamp& state, float dt) {
    float omega = 2 / state.smoothTime;
    float x = omega * dt;
    float decay = 1 / (1 + x + x * x / 2 + x * x * x * 0.16666667f);  // close to e^-x
    float change = state.current - state.target;
    float step = (state.velocity + omega * change) * dt;
    state.current = state.target + (change + step) * decay;
    state.velocity = (state.velocity - omega * step) * decay;
}
