#include "Ui/Controls/Skill/GmClock.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrDynaset.h"
#include "Engine/Graphics/GrModel.h"
#include "Ui/Kit/UiPicture.h"

std::vector<Vec2> GmClockGetRemainingWedge(const FrRect& rect, float elapsedFraction) {
    static constexpr struct {
        float fraction;
        Vec2 direction;
    } kCorners[] = {{0.125f, {1, 1}}, {0.375f, {1, -1}}, {0.625f, {-1, -1}}, {0.875f, {-1, 1}}, {1, {0, 1}}};
    // Returns the point at which a line from the middle in this direction meets the border.
    auto onEdge = [&](Vec2 direction) {
        const Vec2 way = direction * (0.5f / std::max(std::abs(direction.x), std::abs(direction.y)));
        return Vec2{rect.x0 + rect.Width() * (0.5f + way.x), rect.y0 + rect.Height() * (0.5f + way.y)};
    };
    if (!(elapsedFraction < 1)) return {};  // also if it is NaN, because the duration is 0
    const float angle = elapsedFraction * 2 * std::numbers::pi_v<float>;
    std::vector<Vec2> outline = {onEdge({std::sin(angle), std::cos(angle)})};
    for (const auto& corner : kCorners)
        if (corner.fraction > elapsedFraction) outline.push_back(onEdge(corner.direction));
    return outline;
}

GmClock::GmClock(const FrRect& rect) : m_rect(rect), m_geometry(GrDynasetCreate(kGrFvfPosition | kGrFvfTexture0, 0)) {
    constexpr GrArgb kShade = 0xA0000000;
    const Owned material = UiMakeMaterial(Owned(GrTextureCreateSolid(kShade)), kFrStageFades);
    UpdateGeometry();
    m_model = UiMakeModel(m_geometry.Get(), material);
}

void GmClock::Start(float elapsed, float duration) {
    EdCheck(elapsed <= duration);
    m_elapsed = elapsed;
    m_duration = duration;
    UpdateGeometry();
}

void GmClock::Advance(float seconds) {
    m_elapsed = std::min(m_elapsed + seconds, m_duration);
    UpdateGeometry();
}

void GmClock::UpdateGeometry() const {
    struct Vertex {
        Vec3 position;
        Vec2 texture = {0.5f, 0.5f};
    };
    const std::vector<Vec2> outline = GmClockGetRemainingWedge(m_rect, m_elapsed / m_duration);
    if (outline.empty()) return;  // run out: the owner stops showing the clock
    std::vector<uint16_t> indices;
    auto* vertices = static_cast<Vertex*>(GrDynasetLockVertices(m_geometry, uint32_t(outline.size() + 1)));
    vertices[0] = {{std::midpoint(m_rect.x0, m_rect.x1), std::midpoint(m_rect.y0, m_rect.y1), 0}};
    for (uint16_t i = 1; i <= outline.size(); ++i) {
        vertices[i] = {{outline[i - 1].x, outline[i - 1].y, 0}};
        if (i > 1) indices.insert(indices.end(), {0, uint16_t(i - 1), i});
    }
    GrDynasetUnlockVertices(m_geometry, {m_rect.x0, m_rect.y0, 0}, {m_rect.x1, m_rect.y1, 0});
    GrDynasetSetIndices(m_geometry, uint32_t(indices.size()), indices.data());
}
