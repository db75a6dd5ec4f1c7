#include "Engine/Graphics/GrTrans.h"

#include <cmath>

#include "Base/rtl/Pool.h"
#include "Engine/Graphics/GrDevice.h"

namespace {

constexpr uint32_t kLevels = 30, kEntries = 96;
constexpr float kNearDepth = 1.0f / 1024;

struct Stack {
    Stack() { GrMatrixIdentity(entries[0]); }

    GrMatrix& Top() { return entries[top]; }
    // Whether a pop will return to the top entry. If so, this entry must stay as it is, and a change needs a new one.
    bool IsTopSaved() const { return top == levelBase[level]; }
    GrMatrix& Append() {
        EdCheck(top + 1 < kEntries);
        return entries[++top];
    }
    // Returns the entry for the changed top matrix.
    GrMatrix& Overwrite() { return IsTopSaved() ? Append() : Top(); }
    void PopTo(uint32_t newLevel) {
        level = newLevel;
        top = levelBase[level + 1];
    }

    uint32_t levelBase[kLevels + 1] = {};  // `top` at the time of each push
    uint32_t level = 0;                    // how many pushes haven't been popped
    GrMatrix entries[kEntries];
    uint32_t top = 0;
};

Stack s_stacks[kGrStackBump + 1];
Stack s_inverseProjection;  // the inverse of the projection, always up to date

struct SnapshotMemory {
    alignas(GrViewSnapshot) std::byte bytes[sizeof(GrViewSnapshot)];
};
Pool<SnapshotMemory> s_pool;
GrRef<GrViewSnapshot> s_snapshot;  // lives in `s_pool`

Stack& StackOf(GrStack stack) {
    EdCheck(stack < std::size(s_stacks));
    return s_stacks[stack];
}

// The stacks that an operation changes: the given one and, for the projection, also that of its inverse.
struct Change {
    explicit Change(GrStack stack) : current(StackOf(stack)) {
        bool isCamera = stack == kGrStackProjection || stack == kGrStackView;
        if (isCamera) s_snapshot = {};  // the snapshot has the old camera
        if (stack == kGrStackProjection) inverse = &s_inverseProjection;
    }
    Stack& current;
    Stack* inverse = nullptr;
};

// Always appends an entry, as a product can't be written over its factors.
void Multiply(GrStack stack, const GrMatrixRows& rows, const GrMatrixRows& inverseRows, uint32_t flags) {
    Change change(stack);
    GrMatrix& old = change.current.Top();
    GrMatrixMultiplyRows(change.current.Append(), old, rows, flags);
    if (!change.inverse) return;
    GrMatrix& oldInverse = change.inverse->Top();
    GrMatrixRowsMultiply(change.inverse->Append(), inverseRows, flags, oldInverse);
}

// Scales by `s`, then moves by `t`.
void ScaleAndMove(GrStack stack, const Vec3& s, const Vec3& t, uint32_t flags) {
    EdCheck(stack != kGrStackView);
    EdCheck(stack != kGrStackProjection || (s.x != 0 && s.y != 0 && s.z != 0));
    Multiply(stack, {{s.x, 0, 0, t.x}, {0, s.y, 0, t.y}, {0, 0, s.z, t.z}},
             {{1 / s.x, 0, 0, -t.x / s.x}, {0, 1 / s.y, 0, -t.y / s.y}, {0, 0, 1 / s.z, -t.z / s.z}}, flags);
}

uint32_t FlagsOfScale(const Vec3& s) {
    float uneven = (s.y - s.z) * (s.y - s.z) + (s.x - s.y) * (s.x - s.y);
    return kGrMatrixScale | (uneven >= 0.0001f ? uint32_t(kGrMatrixNonUniform) : 0);
}

GrPlane PlaneThrough(const Vec3& a, const Vec3& b, const Vec3& c) {
    Vec3 normal = GrTransTriangleNormal(a, b, c);
    return {normal.x, normal.y, normal.z, -Vec3Dot(normal, a)};
}

// Converts a point to the world, from the projected space in which the window reaches from -1 to 1.
Vec3 Unproject(const GrViewSnapshot& snapshot, const Vec3& point) {
    return GrTransInversePoint(snapshot.view, GrTransForwardPoint(s_inverseProjection.Top(), point));
}

void BuildFrustum(GrViewSnapshot& snapshot) {
    static constexpr Vec3 kCorners[4] = {{-1, -1, 1}, {1, -1, 1}, {1, 1, 1}, {-1, 1, 1}};
    Vec3* p = snapshot.points;
    p[0] = Unproject(snapshot, {});
    for (int i = 0; i < 4; ++i) p[i + 1] = Unproject(snapshot, kCorners[i]);

    bool isOrtho = snapshot.projection.flags & kGrMatrixOrtho;
    for (int i = 0; i < 4; ++i) {
        // A side passes through two far corners and the eye. An orthographic view has no eye, so a near corner replaces
        // it.
        int before = (i + 3) % 4;
        Vec3 near = isOrtho ? Unproject(snapshot, {kCorners[before].x, kCorners[before].y, 0}) : p[0];
        snapshot.planes[i] = PlaneThrough(p[i + 1], p[before + 1], near);
    }
    // Both versions give the same plane, apart from rounding.
    snapshot.planes[4] = isOrtho ? PlaneThrough(p[3], p[4], p[1]) : PlaneThrough(p[1], p[2], p[3]);

    Vec3 nearCenter = Unproject(snapshot, {0, 0, kNearDepth});
    Vec3 farCenter = (p[1] + p[2] + (p[3] + p[4])) * 0.25f;
    snapshot.depth = Vec3Length(farCenter - nearCenter);
}

}  // namespace

void* GrViewSnapshot::operator new(size_t) { return s_pool.Alloc(); }
void GrViewSnapshot::operator delete(void* snapshot) { s_pool.Free(static_cast<SnapshotMemory*>(snapshot)); }

void GrTransPush(GrStack stack) {
    Change change(stack);
    for (Stack* s : {&change.current, change.inverse}) {
        if (!s) continue;
        EdCheck(s->level + 1 < kLevels);
        s->levelBase[++s->level] = s->top;
    }
}

void GrTransPop(GrStack stack, uint32_t levels) {
    Change change(stack);
    EdCheck(levels >= 1 && levels <= change.current.level);
    for (Stack* s : {&change.current, change.inverse})
        if (s) s->PopTo(s->level - levels);
}

void GrTransRestore(GrStack stack, uint32_t levels) {
    Change change(stack);
    EdCheck(levels <= change.current.level + 1);
    if (levels == 0) return GrTransPush(stack);
    for (Stack* s : {&change.current, change.inverse}) {
        if (!s) continue;
        s->level = s->level + 1 - levels;
        s->top = s->levelBase[s->level];
    }
}

void GrTransPopInverse(GrStack stack) {
    Change change(stack);
    Stack& s = change.current;
    EdCheck(s.level >= 1);
    GrMatrix matrix = s.Top(), inverse = matrix;
    if (change.inverse)
        inverse = change.inverse->Top();
    else if (matrix.flags & (kGrMatrixNonUniform | kGrMatrixShear))
        GrMatrixInvert(inverse);
    else
        GrMatrixInvertRigid(inverse);
    auto popAndApply = [](Stack& popped, const GrMatrix& first) {
        popped.PopTo(popped.level - 1);
        GrMatrix& restored = popped.Top();
        GrMatrixMultiply(popped.Append(), first, restored);
    };
    // Both stacks multiply in the same order, although the inverse of a product has the opposite one.
    if (change.inverse) popAndApply(*change.inverse, matrix);
    popAndApply(s, inverse);
}

void GrTransLoadIdentity(GrStack stack) {
    Change change(stack);
    for (Stack* s : {&change.current, change.inverse}) {
        if (!s) continue;
        s->top = s->levelBase[s->level];
        GrMatrixIdentity(s->Append());
    }
}

void GrTransLoadMatrix(GrStack stack, const GrMatrix& matrix) {
    EdCheck(stack >= kGrStackWorld);
    Stack& s = Change(stack).current;
    s.top = s.levelBase[s.level];
    s.Append() = matrix;
}

const GrMatrix& GrTransGetCurrent(GrStack stack) { return StackOf(stack).Top(); }

void GrTransMultiplyMatrix(GrStack stack, const GrMatrixRows& r) {
    auto moveBack = [&](int c) { return -(r[0][3] * r[0][c] + r[1][3] * r[1][c] + r[2][3] * r[2][c]); };
    Multiply(stack, r,
             {{r[0][0], r[1][0], r[2][0], moveBack(0)},
              {r[0][1], r[1][1], r[2][1], moveBack(1)},
              {r[0][2], r[1][2], r[2][2], moveBack(2)}},
             kGrMatrixRotate);
}

void GrTransTranslate(GrStack stack, const Vec3& v) {
    Change change(stack);
    const GrMatrix old = change.current.Top();
    GrMatrixTranslateLocal(change.current.Overwrite(), old, v);
    if (!change.inverse) return;
    const GrMatrix oldInverse = change.inverse->Top();
    GrMatrixTranslateWorld(change.inverse->Overwrite(), oldInverse, -v);
}

void GrTransRotate(GrStack stack, const Vec3& a, float angle) {
    EdCheck(std::abs(Vec3LengthSquared(a) - 1) < 0.02f);
    float c = std::cos(angle), s = std::sin(angle), u = 1 - c;
    const GrMatrixRows rows = {{c + a.x * a.x * u, a.x * a.y * u + a.z * s, a.x * a.z * u - a.y * s, 0},
                               {a.x * a.y * u - a.z * s, c + a.y * a.y * u, a.y * a.z * u + a.x * s, 0},
                               {a.x * a.z * u + a.y * s, a.y * a.z * u - a.x * s, c + a.z * a.z * u, 0}};
    GrTransMultiplyMatrix(stack, rows);
}

void GrTransScaleUniform(GrStack stack, float factor) {
    EdCheck(stack == kGrStackTexture || (factor > 0 && factor < 10000));
    ScaleAndMove(stack, Vec3Splat(factor), {}, kGrMatrixScale);
}

void GrTransScale(GrStack stack, const Vec3& s) {
    // Unlike the other functions, this one may also mirror bump maps, or flatten them with 0.
    EdCheck(stack >= kGrStackTexture || (s.x > 0 && s.y > 0 && s.z > 0));
    ScaleAndMove(stack, s, {}, FlagsOfScale(s));
}

void GrTransScaleOffset(GrStack stack, const Vec3& s, const Vec3& offset) {
    EdCheck(stack == kGrStackTexture || (s.x > 0 && s.y > 0 && s.z > 0));
    ScaleAndMove(stack, s, offset, FlagsOfScale(s));
}

void GrTransMapRect(GrStack stack, const GrRect& from, const GrRect& to, Vec2 offset, Vec2 scale, bool isPerspective) {
    EdCheck(stack != kGrStackView);
    float mx = (to.right - to.left) / (from.right - from.left) * scale.x;
    float my = (to.bottom - to.top) / (from.bottom - from.top) * scale.y;
    float kx = ((to.left + to.right) - (from.left + from.right)) * 0.5f + offset.x;
    float ky = ((to.top + to.bottom) - (from.top + from.bottom)) * 0.5f + offset.y;
    uint32_t flags = mx == 1 && my == 1 ? 0 : kGrMatrixScale | (mx != my ? uint32_t(kGrMatrixNonUniform) : 0);
    if (!isPerspective) return ScaleAndMove(stack, {mx, my, 1}, {kx, ky, 0}, flags);
    if (kx || ky) flags |= kGrMatrixShear;
    Multiply(stack, {{mx, 0, kx, 0}, {0, my, ky, 0}, {0, 0, 1, 0}},
             {{1 / mx, 0, -kx / mx, 0}, {0, 1 / my, -ky / my, 0}, {0, 0, 1, 0}}, flags);
}

void GrTransMultiplyInverseView(GrStack stack) {
    GrMatrix view = GrTransGetCurrent(kGrStackView), inverse = view;
    GrMatrixInvertRigid(inverse);
    Multiply(stack, inverse.m, view.m, view.flags);
}

void GrTransStrip(GrStack stack, uint32_t parts) {
    Change change(stack);
    for (Stack* s : {&change.current, change.inverse}) {
        if (!s) continue;
        if (s->IsTopSaved()) {
            GrMatrix& old = s->Top();
            s->Append() = old;
        }
        GrMatrixStrip(s->Top(), parts);
    }
}

void GrTransLookAt(GrStack stack, const Vec3& eye, const Vec3& target, const Vec3& unitUp) {
    EdCheck(std::abs(Vec3Length(unitUp) - 1) < 0.01f);
    Vec3 forward = MathVec3Normalize(target - eye);  // exact, unlike Vec3Normalize
    Vec3 side = MathVec3Normalize(Vec3Cross(unitUp, forward));
    Vec3 up = MathVec3Normalize(Vec3Cross(forward, side));
    Multiply(stack,
             {{side.x, side.y, side.z, -Vec3Dot(side, eye)},
              {up.x, up.y, up.z, -Vec3Dot(up, eye)},
              {forward.x, forward.y, forward.z, -Vec3Dot(forward, eye)}},
             {{side.x, up.x, forward.x, eye.x}, {side.y, up.y, forward.y, eye.y}, {side.z, up.z, forward.z, eye.z}},
             kGrMatrixRotate);
}

void GrTransFrustum(GrStack stack, const GrRect& r, float far) {
    EdCheck(stack != kGrStackView);
    float sx = 2 / (r.right - r.left), sy = 2 / (r.bottom - r.top);
    float ox = -(r.right + r.left) / ((r.right - r.left) * far), oy = -(r.bottom + r.top) / ((r.bottom - r.top) * far);
    Multiply(stack, {{sx, 0, ox, 0}, {0, sy, oy, 0}, {0, 0, 1 / far, 0}},
             {{1 / sx, 0, -far * ox / sx, 0}, {0, 1 / sy, -far * oy / sy, 0}, {0, 0, far, 0}},
             kGrMatrixScale | kGrMatrixNonUniform | (ox || oy ? uint32_t(kGrMatrixShear) : 0));
}

void GrTransPerspectiveFov(GrStack stack, float diagonalAngle, float far) {
    float width = float(GrDeviceGetSetting(nullptr, GrDevSetting::kWidth));
    float height = float(GrDeviceGetSetting(nullptr, GrDevSetting::kHeight));
    float aspect = width && height ? width / height : 1;
    float slope = std::tan(diagonalAngle / 2);
    EdCheck(slope != 0);
    float halfHeight = slope * far / std::sqrt(aspect * aspect + 1);
    GrTransFrustum(stack, {-aspect * halfHeight, -halfHeight, aspect * halfHeight, halfHeight}, far);
}

void GrTransOrtho(GrStack stack, const GrRect& r, float far) {
    ScaleAndMove(stack, {2 / (r.right - r.left), 2 / (r.bottom - r.top), 1 / far},
                 {-(r.right + r.left) / (r.right - r.left), -(r.bottom + r.top) / (r.bottom - r.top), 0},
                 kGrMatrixScale | kGrMatrixNonUniform | kGrMatrixOrtho);
}

void GrTransTransformPoints(GrStack stack, std::span<Vec3> points, bool byInverse) {
    const GrMatrix& matrix = GrTransGetCurrent(stack);
    for (Vec3& point : points)
        point = !byInverse                    ? GrTransForwardPoint(matrix, point)
                : stack == kGrStackProjection ? GrTransForwardPoint(s_inverseProjection.Top(), point)
                                              : GrTransInversePoint(matrix, point);
}

void GrTransTransformVectors(GrStack stack, std::span<Vec3> vectors, bool byInverse) {
    const GrMatrix& matrix = GrTransGetCurrent(stack);
    for (Vec3& vector : vectors)
        vector = !byInverse                    ? GrMatrixTransformVector(matrix, vector)
                 : stack == kGrStackProjection ? GrMatrixTransformVector(s_inverseProjection.Top(), vector)
                                               : GrMatrixInverseVector(matrix, vector);
}

void GrTransTransformPlanes(std::span<GrPlane> planes) {
    const GrMatrix4x4 d = GrMatrixToProjection4x4(GrTransGetCurrent(kGrStackProjection));
    for (GrPlane& p : planes) {
        auto column = [&](int c) { return p.a * d.m[0][c] + p.b * d.m[1][c] + p.c * d.m[2][c] + p.d * d.m[3][c]; };
        p = {column(0), column(1), column(2), column(3)};
    }
}

Vec3 GrTransUnprojectPoint(GrDepth depth, float x, float y) {
    float z = depth == GrDepth::kFar ? 1 : kNearDepth;
    Vec3 inCamera = GrTransForwardPoint(s_inverseProjection.Top(), {z * x, z * y, z});
    return GrTransInversePoint(GrTransGetCurrent(kGrStackView), inCamera);
}

Vec3 GrTransUnprojectDirection(float x, float y) {
    Vec3 inCamera = GrMatrixTransformVector(s_inverseProjection.Top(), {x, y, 1});
    return Vec3Normalize(GrMatrixInverseVector(GrTransGetCurrent(kGrStackView), inCamera));
}

Vec2 GrTransGetProjectionSlopes() {
    const auto& m = GrTransGetCurrent(kGrStackProjection).m;
    return {m[2][2] / m[0][0], m[2][2] / m[1][1]};
}

Vec3 GrTransTriangleNormal(const Vec3& a, const Vec3& b, const Vec3& c) {
    return Vec3Normalize(Vec3Cross(c - b, a - b));
}

GrRef<GrViewSnapshot> GrTransGetViewSnapshot() {
    if (s_snapshot) return s_snapshot;
    EdCheck(GrDeviceExists());
    s_snapshot = GrRef(new GrViewSnapshot);
    s_snapshot->view = GrTransGetCurrent(kGrStackView);
    s_snapshot->projection = GrTransGetCurrent(kGrStackProjection);
    BuildFrustum(*s_snapshot);
    return s_snapshot;
}

void GrTransSetOccluders(std::span<const GrQuad> quads) {
    GrRef<GrViewSnapshot> snapshot = GrTransGetViewSnapshot();
    Vec3 eye = snapshot->Eye();
    snapshot->occluders.Clear();
    for (const GrQuad& quad : quads) {
        const auto& q = quad.corners;
        GrOccluder occluder;
        occluder.planes[0] = PlaneThrough(q[0], q[1], q[2]);
        const GrPlane& front = occluder.planes[0];
        // The eye must be outside the quad's own plane. If it isn't, the corners were given in the opposite order.
        bool isOutside = Vec3Dot({front.a, front.b, front.c}, eye - q[0]) >= 0;
        for (int i = 0; i < 4; ++i) {
            Vec3 normal = Vec3Normalize(Vec3Cross(q[(i + 1) % 4] - q[i], eye - q[i]));
            occluder.planes[i + 1] = {normal.x, normal.y, normal.z, -Vec3Dot(normal, eye)};
        }
        if (!isOutside)
            for (GrPlane& plane : occluder.planes) plane = {-plane.a, -plane.b, -plane.c, -plane.d};
        snapshot->occluders.Add(occluder);
    }
}

void GrTransShutdown() { s_snapshot = {}; }
