// Numbers and small vectors: rounding, fast roots, plane geometry and the vector operations of everything spatial.
#pragma once

#include <bit>
#include <cmath>
#include <numbers>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Types.h"

struct Vec2 {
    float x, y;
    bool operator==(const Vec2&) const = default;
};
struct Vec3 {
    float x, y, z;
    bool operator==(const Vec3&) const = default;
};
struct Vec4 {  // also a plane (a, b, c, d with a*x + b*y + c*z + d = 0) and a rectangle from (x, y) to (z, w)
    float x, y, z, w;
    bool operator==(const Vec4&) const = default;
};
struct Circle {
    Vec2 center;
    float radius;
};

constexpr float kMathDegree = std::numbers::pi_v<float> / 180;

// Rounding, with halves to even. Numbers beyond these limits are fatal: the fast method can't round them.
constexpr float kMathMaxRoundInt = 2'097'151;
constexpr float kMathMaxRoundUInt = 4'194'303;

inline float MathRound(float x) {
    EdCheck(x >= -kMathMaxRoundInt && x <= kMathMaxRoundInt);
    constexpr float kWholeOnly = 0x1.Cp23f;  // floats of this size have no bits for a fraction
    return x + kWholeOnly - kWholeOnly;
}
inline float MathCeil(float x) {
    float rounded = MathRound(x);
    return x > rounded ? rounded + 1 : rounded;
}
inline float MathFloor(float x) {
    float rounded = MathRound(x);
    return x < rounded ? rounded - 1 : rounded;
}
inline int32_t MathRoundInt(float x) { return int32_t(MathRound(x)); }
inline int32_t MathCeilInt(float x) { return int32_t(MathCeil(x)); }
inline int32_t MathFloorInt(float x) { return int32_t(MathFloor(x)); }

inline uint32_t MathRoundUInt(float x) {
    EdCheck(x >= -0.5f && x <= kMathMaxRoundUInt);
    constexpr float kWholeOnly = 0x1.8p23f;  // see MathRound; this smaller value allows a larger `x`
    return uint32_t(x + kWholeOnly - kWholeOnly);
}
inline uint32_t MathCeilUInt(float x) {
    uint32_t rounded = MathRoundUInt(x);
    return x > float(rounded) ? rounded + 1 : rounded;
}
inline uint32_t MathFloorUInt(float x) {
    EdCheck(x >= 0);
    uint32_t rounded = MathRoundUInt(x);
    return x < float(rounded) ? rounded - 1 : rounded;
}

constexpr uint32_t MathLog2Floor(uint32_t x) { return uint32_t(std::bit_width(x | 1)) - 1; }  // returns 0 for 0
constexpr uint32_t MathLowestSetBit(uint32_t x) { return uint32_t(std::countr_zero(x)); }

// Approximations for positive numbers, within 0.4 %. Worlds and movement are computed with them, so the results must
// stay the same to the last bit.
float MathFastRecip(float x);
float MathFastRsqrt(float x);
float MathFastSqrt(float x);

constexpr Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
constexpr Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
constexpr Vec2 operator*(Vec2 a, Vec2 b) { return {a.x * b.x, a.y * b.y}; }
constexpr Vec2 operator*(Vec2 v, float s) { return {v.x * s, v.y * s}; }
constexpr Vec2 operator-(Vec2 v) { return {-v.x, -v.y}; }
constexpr Vec2& operator+=(Vec2& v, Vec2 other) { return v = v + other; }
constexpr Vec2& operator-=(Vec2& v, Vec2 other) { return v = v - other; }
constexpr Vec2& operator*=(Vec2& v, Vec2 other) { return v = v * other; }
constexpr Vec2& operator*=(Vec2& v, float s) { return v = v * s; }
constexpr float Vec2Dot(Vec2 a, Vec2 b) { return a.x * b.x + a.y * b.y; }
constexpr float Vec2Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }
inline float Vec2Length(Vec2 v) { return std::sqrt(Vec2Dot(v, v)); }

constexpr Vec3 operator+(const Vec3& a, const Vec3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Vec3 operator-(const Vec3& a, const Vec3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Vec3 operator*(const Vec3& a, const Vec3& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
constexpr Vec3 operator*(const Vec3& v, float s) { return {v.x * s, v.y * s, v.z * s}; }
constexpr Vec3 operator-(const Vec3& v) { return {-v.x, -v.y, -v.z}; }
constexpr Vec3& operator+=(Vec3& v, const Vec3& other) { return v = v + other; }
constexpr Vec3& operator-=(Vec3& v, const Vec3& other) { return v = v - other; }
constexpr Vec3& operator*=(Vec3& v, const Vec3& other) { return v = v * other; }
constexpr Vec3& operator*=(Vec3& v, float s) { return v = v * s; }
constexpr Vec3 Vec3Splat(float value) { return {value, value, value}; }
constexpr Vec3 Vec3DivScalar(const Vec3& v, float s) { return {v.x / s, v.y / s, v.z / s}; }
constexpr float Vec3Dot(const Vec3& a, const Vec3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr Vec3 Vec3Cross(const Vec3& a, const Vec3& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
constexpr float Vec3LengthSquared(const Vec3& v) { return Vec3Dot(v, v); }
inline float Vec3Length(const Vec3& v) { return std::sqrt(Vec3LengthSquared(v)); }

// The same operations as functions. The client itself uses the operators.
constexpr Vec2 Vec2Add(Vec2 a, Vec2 b) { return a + b; }
constexpr Vec2 Vec2Sub(Vec2 a, Vec2 b) { return a - b; }
constexpr Vec2 Vec2Scale(Vec2 v, float s) { return v * s; }
constexpr Vec2& Vec2AddAssign(Vec2& v, Vec2 other) { return v += other; }
constexpr Vec2& Vec2SubAssign(Vec2& v, Vec2 other) { return v -= other; }
constexpr Vec2& Vec2MulAssign(Vec2& v, Vec2 other) { return v *= other; }
constexpr Vec2& Vec2ScaleAssign(Vec2& v, float s) { return v *= s; }
constexpr Vec3 Vec3Add(const Vec3& a, const Vec3& b) { return a + b; }
constexpr Vec3 Vec3Sub(const Vec3& a, const Vec3& b) { return a - b; }
constexpr Vec3 Vec3Scale(const Vec3& v, float s) { return v * s; }
constexpr Vec3& Vec3AddAssign(Vec3& v, const Vec3& other) { return v += other; }
constexpr Vec3& Vec3SubAssign(Vec3& v, const Vec3& other) { return v -= other; }
constexpr Vec3& Vec3MulAssign(Vec3& v, const Vec3& other) { return v *= other; }
constexpr Vec3& Vec3ScaleAssign(Vec3& v, float s) { return v *= s; }

constexpr Vec4& Vec4AddAssign(Vec4& v, const Vec4& other) {
    return v = {v.x + other.x, v.y + other.y, v.z + other.z, v.w + other.w};
}

// Scale a vector to length 1. Vec2Normalize and Vec3Normalize are approximate, as they use MathFastRsqrt. The others
// are exact and leave a zero vector as it is; the InPlace functions return false for it.
Vec2 Vec2Normalize(Vec2 v);
Vec3 Vec3Normalize(const Vec3& v);
Vec2 MathVec2Normalize(Vec2 v);
Vec3 MathVec3Normalize(const Vec3& v);
bool MathVec2NormalizeInPlace(Vec2& v);
bool MathVec3NormalizeInPlace(Vec3& v);

// The normal of the plane points in the direction of (r - q) x (p - q).
Vec4 MathPlaneFromPoints(const Vec3& p, const Vec3& q, const Vec3& r);
Vec3 MathClosestPointOnSegment3d(const Vec3& p, const Vec3& a, const Vec3& b);

// Return the squared distance from p to the segment ab. `t` is set to the position of the closest point: 0 at a, 1 at
// b, and 1 if a and b are the same.
float MathDistSqPointSegment2d(Vec2 p, Vec2 a, Vec2 b);
float MathDistSqPointSegment2dT(Vec2 p, Vec2 a, Vec2 b, float& t);

// A line is given by a point and a direction. A segment ends where its direction vector does. Parallel lines never
// meet, and leave `t1` and `t2` as they were.
bool MathSegmentsIntersect2d(Vec2 p, Vec2 dp, Vec2 q, Vec2 dq);
bool MathIntersectLines2d(Vec2 p1, Vec2 d1, Vec2 p2, Vec2 d2, float& t1, float& t2);

// Find where a line crosses a circle, with t1 <= t2. MathIntersectLineCircle2d returns whether the segment touches the
// disc, MathIntersectLineCircle2dRoots whether the whole line does.
bool MathIntersectLineCircle2d(const Circle& circle, Vec2 p, Vec2 d, float& t1, float& t2);
bool MathIntersectLineCircle2dRoots(const Circle& circle, Vec2 p, Vec2 d, float& t1, float& t2);

// Moves `current` to `target` without overshooting, in about `smoothTime`.
struct MathSmoothDamp {
    float smoothTime, current, target, velocity;
};
void MathSmoothDampUpdate(MathSmoothDamp& state, float dt);
