#include "Engine/Model/MdlKeys.h"

#include <algorithm>
#include <cmath>

#include "Engine/Model/MdlAnim.h"

MdlSpan MdlFindSpan(std::span<const int32_t> times, int32_t time) {
    EdCheck(times.size() >= 2);
    if (time <= times.front()) return {0, 0};
    if (time >= times.back()) return {uint32_t(times.size()) - 2, 1};
    const auto next = std::ranges::upper_bound(times, time);
    const int32_t start = next[-1], end = next[0];
    return {uint32_t(next - times.begin()) - 1, float(time - start) / float(end - start)};
}

int32_t MdlCurrentTimeInLoop(std::span<const int32_t> times) {
    const uint32_t period = times.empty() ? 0 : uint32_t(times.back() - times.front());
    return period ? times.front() + int32_t(MdlClockTicks() % period) : 0;
}

Vec4 QuatNlerp(const Vec4& a, const Vec4& b, float weight) {
    const float dot = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
    const float to = dot >= 0 ? weight : -weight, from = 1 - weight;  // the sign chooses the shorter way round
    Vec4 q = {from * a.x + to * b.x, from * a.y + to * b.y, from * a.z + to * b.z, from * a.w + to * b.w};
    // If the square of the length is near 1, two Newton steps are precise enough for 1 / sqrt(e).
    const float e = q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w;
    const float factor =
        e >= 0.9f && e <= 1.1f ? (3 - e) * (12 - e * (3 - e) * (3 - e)) * 0.0625f : 1 / std::sqrt(std::max(e, 1e-12f));
    return {q.x * factor, q.y * factor, q.z * factor, q.w * factor};
}

void QuatToMatrix(GrMatrixRows& rows, const Vec4& q, const Vec3& t) {
    const auto [x, y, z, w] = q;
    const float matrix[3][4] = {{1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w), t.x},
                                {2 * (x * y - z * w), 1 - 2 * (x * x + z * z), 2 * (y * z + x * w), t.y},
                                {2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y), t.z}};
    std::copy_n(&matrix[0][0], 12, &rows[0][0]);
}
