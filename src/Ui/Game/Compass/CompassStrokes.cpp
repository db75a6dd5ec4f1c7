#include "Ui/Game/Compass/CompassStrokes.h"

namespace {

constexpr uint32_t kLifeMs = 5000;

// A piece of a Catmull-Rom curve, from the second point to the third.
struct Curve {
    Curve(Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
        const auto half = [&](float ofA, float ofB, float ofC, float ofD) {
            return Vec2{(ofA * a.x + ofB * b.x + ofC * c.x + ofD * d.x) / 2,
                        (ofA * a.y + ofB * b.y + ofC * c.y + ofD * d.y) / 2};
        };
        terms = {b, half(-1, 0, 1, 0), half(2, -5, 4, -1), half(-1, 3, -3, 1)};
    }
    Vec2 Sum(const std::array<float, 4>& weights) const {
        Vec2 sum = {};
        for (size_t i = 0; i < terms.size(); ++i) sum += terms[i] * weights[i];
        return sum;
    }
    Vec2 At(float t) const { return Sum({1, t, t * t, t * t * t}); }
    Vec2 Normal(float t) const {
        const Vec2 tangent = Sum({0, 1, 2 * t, 3 * t * t});
        return MathVec2Normalize({-tangent.y, tangent.x});
    }

    std::array<Vec2, 4> terms;
};

ChCliCompassPoint WorldToGrid(Vec2 world) {
    const auto round = [](float at) {
        return MathRoundInt(std::clamp<float>(at / kCompassGrid, INT16_MIN, INT16_MAX));
    };
    return {round(world.x), round(world.y)};
}

}  // namespace

Vec2 CompassGridToWorld(ChCliCompassPoint point) { return Vec2{float(point.x), float(point.y)} * kCompassGrid; }

void CompassStrokes::Begin(Vec2 place, uint32_t nowMs) {
    if (!m_outgoing.empty()) return;  // the last stroke hasn't been sent completely
    if (m_freeIds.empty()) m_freeIds.push_back(m_nextId++);
    m_ownStrokeId = m_freeIds.front();
    m_freeIds.pop_front();
    m_strokes[{kOwn, m_ownStrokeId}] = {{place}, {place}};  // the last point follows the mouse
    m_lastPointMs = nowMs;
    m_isDrawing = true;
}

void CompassStrokes::Extend(Vec2 place, uint32_t nowMs) {
    if (!m_isDrawing) return;
    std::deque<Point>& points = m_strokes[{kOwn, m_ownStrokeId}];
    if (nowMs - m_lastPointMs <= kPointMs) {
        points.back().place = place;
        return;
    }
    m_lastPointMs = nowMs;
    // The first point isn't sent alone, because it could still have become a click.
    const bool lacksBeginning = m_outgoing.empty() && points.size() <= 2;
    if (lacksBeginning) m_outgoing.push_back(WorldToGrid(points.front().place));
    points.push_back({place});
    m_outgoing.push_back(WorldToGrid(place));
}

bool CompassStrokes::Finish(Vec2 place) {
    if (!std::exchange(m_isDrawing, false)) return false;
    const auto stroke = m_strokes.find({kOwn, m_ownStrokeId});
    stroke->second.back().place = place;
    m_outgoing.push_back(WorldToGrid(place));
    const bool isClick = stroke->second.size() <= 2 && m_outgoing.size() == 1;
    if (isClick) Erase(stroke);
    return isClick;
}

bool CompassStrokes::IsRemoteClick(const ChCliCompassStroke& drawn) const {
    return drawn.player != kOwn && drawn.points.size() == 1 && !m_strokes.contains({drawn.player, drawn.stroke});
}

void CompassStrokes::AddRemote(const ChCliCompassStroke& drawn) {
    if (drawn.player == kOwn) return;
    uint32_t delay = 0;
    for (ChCliCompassPoint point : drawn.points) {
        delay += kPointMs;
        m_strokes[{drawn.player, drawn.stroke}].push_back({CompassGridToWorld(point), 0, delay});
    }
}

void CompassStrokes::SetRoute(std::span<const ChCliCompassPoint> points) {
    std::deque<Point>& route = m_strokes[{kGame, kGame}];  // any id would do: the game draws only one stroke
    route = {};
    for (ChCliCompassPoint point : points) route.push_back({CompassGridToWorld(point)});
}

CompassStrokes::Strokes::iterator CompassStrokes::Erase(Strokes::iterator stroke) {
    if (stroke->first.owner == kOwn) m_freeIds.push_back(stroke->first.id);
    return m_strokes.erase(stroke);
}

void CompassStrokes::SendOutgoing() {
    constexpr size_t kMostPoints = 16;  // per message
    for (size_t first = 0; first < m_outgoing.size(); first += kMostPoints)
        m_send(m_ownStrokeId, std::span(m_outgoing).subspan(first, std::min(kMostPoints, m_outgoing.size() - first)));
    m_outgoing.clear();
}

void CompassStrokes::Update(uint32_t elapsedMs) {
    if (m_untilSendMs > elapsedMs) {
        m_untilSendMs -= elapsedMs;
    } else {
        m_untilSendMs = kSendMs;
        SendOutgoing();
    }
    for (auto stroke = m_strokes.begin(); stroke != m_strokes.end();) {
        std::deque<Point>& points = stroke->second;
        for (Point& point : points) point.ageMs += elapsedMs;
        // Keeps the newest point from fading while the player is still drawing.
        if (m_isDrawing && stroke->first == Key{kOwn, m_ownStrokeId}) points.back().ageMs = 0;
        while (!points.empty() && points.front().ageMs > kLifeMs) points.pop_front();
        stroke = points.empty() ? Erase(stroke) : std::next(stroke);
    }
}

void CompassStrokes::Draw(const CompassView& view, CompassMesh& mesh) const {
    constexpr GrArgb kYellow = 0xFFFFFF20;
    constexpr float kHalfWidth = 1.92f;
    constexpr size_t kSteps = 4;  // how many straight pieces make up the curve between two points
    for (const auto& stroke : m_strokes) {
        const std::deque<Point>& points = stroke.second;
        if (points.size() < 2) continue;
        const size_t last = points.size() - 1;
        const auto at = [&](size_t i) {
            return CompassView::Hold(view.WorldToDisc(points[std::min(i, last)].place), kCompassDrawingRadius);
        };
        Vec2 normal = {};
        for (size_t i = 0; i <= last && mesh.HasRoom(2); ++i) {
            const Point& point = points[i];
            const float age = float(point.ageMs) / kLifeMs;
            // Other players' points fade in just before they are due. Until then, this is below 0.
            const float opacity =
                point.ageMs < point.delayMs ? 1 - float(point.delayMs - point.ageMs) / kPointMs : 1 - age * age;
            const GrArgb color = CompassFade(stroke.first.owner == kGame ? kYellow : kCompassWhite, opacity);
            const Curve curve(at(i ? i - 1 : 0), at(i), at(i + 1), at(i + 2));
            const size_t steps = i < last ? kSteps : 1;
            for (size_t step = 0; step < steps; ++step) {
                const float t = float(step) / kSteps;
                const bool isFirst = !i && !step;
                const Vec2 middle = view.DiscToFrame(CompassView::Hold(curve.At(t), kCompassDrawingRadius));
                // Keeps the normal on the same side of the line, because the ribbon would be twisted otherwise.
                const Vec2 next = curve.Normal(t);
                const bool hasChangedSides = Vec2Dot(next, normal) < 0;
                normal = next * (hasChangedSides ? -kHalfWidth : kHalfWidth);
                const float v = isFirst ? 0 : i == last ? 0.5f : 0.25f;  // the texture's beginning, end or middle
                mesh.AddRibbonEdge({{middle.x - normal.x, middle.y - normal.y, 0}, color, {0, v}},
                                   {{middle.x + normal.x, middle.y + normal.y, 0}, color, {0.5f, v}}, isFirst);
            }
        }
    }
}
