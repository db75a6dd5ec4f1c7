// Lightning (GrEffects.h).
#include <bit>
#include <numbers>
#include <vector>

#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrEffectParts.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

constexpr uint32_t kMostTargets = 32;
constexpr float kShortestInterval = 0.01f;  // in seconds
constexpr uint32_t kMostColors = 16;        // samples of the colour over a bolt's life

struct Bolt {
    Vec3 start, end;
    float age, life;
    float phase;  // where the texture begins, for kGrLightningOwnPhase
    uint32_t source, target;
    std::vector<Vec2> bends;  // how far each point is off the straight line, as a fraction of the bolt's length
};

struct Source : GrLightningSource {
    float timer;  // seconds since the last bolt
};

void Check(const GrLightningEnd& end) {
    EdCheck(end.shape <= GrLightningEndShape::kBall && end.radius.min <= end.radius.max);
}

// A mask with the lowest `count` bits set.
uint32_t LowBits(uint32_t count) { return count < 32 ? (1u << count) - 1 : ~0u; }

Vec3 DrawPointNear(const GrLightningEnd& end, const Vec3& facing) {
    const GrSpread radius = end.radius;
    if (end.shape == GrLightningEndShape::kDisc) {
        float angle = 2 * std::numbers::pi_v<float> * GrRandomUnit(), length = radius.Draw();
        return end.position + Vec3{length * std::cos(angle), length * std::sin(angle), 0};
    }
    Vec3 offset = radius.DrawVector();
    if (end.shape == GrLightningEndShape::kHemisphere && Vec3Dot(offset, facing) < 0) offset = -offset;
    return end.position + offset;
}

class CIGrLightning : public CIGrDynGeometry {
public:
    explicit CIGrLightning(const GrLightningDesc& desc)
        : m_desc(desc), m_life(desc.life), m_points(std::max(desc.points, 1u)) {
        m_untilReshape = desc.reshapeRate > 0 ? 1 / desc.reshapeRate : 0;
        SetOnlySlot(desc.transformSlot);
    }

    GrFvf GetFormat() const override { return kGrEffectFormat; }
    uint32_t GetVertexCount() const override { return 2 * (m_points + 1) * m_boltCount; }
    uint32_t GetIndexCount() const override { return 6 * m_points * m_boltCount; }
    bool OutputVertices(const GrDynOutput& out) override;

    uint32_t AddSource(const GrLightningSource& source);
    void AddTarget(const GrLightningTarget& target);
    void SetSource(uint32_t index, const GrLightningSource& source);
    void SetTarget(uint32_t index, const GrLightningTarget& target);
    void SetColors(std::span<const GrKey<GrArgb>> keys);
    bool Step(uint32_t sourceMask, float dt, uint32_t targetMask);

private:
    std::span<Bolt> Bolts() { return {m_bolts.data(), m_boltCount}; }
    void Strike(uint32_t source, uint32_t targetMask);
    void Reshape(Bolt& bolt) const;
    void Bend(std::vector<Vec2>& bends, uint32_t from, uint32_t to) const;
    void Write(GrEffectWriter& writer, const Bolt& bolt, const Vec3& eye) const;

    const GrLightningDesc m_desc;
    const GrSpread m_life;
    const uint32_t m_points;
    Array<Source> m_sources;
    Array<GrLightningTarget> m_targets;
    // Only the first `m_boltCount` bolts are alive. The others keep their memory for new bolts.
    std::vector<Bolt> m_bolts;
    uint32_t m_boltCount = 0;
    float m_untilReshape;  // in seconds
    float m_textureOffset = 0;
    GrSampling m_sampling;
    Array<GrArgb> m_colors = {0xFFFFFFFF};
};

uint32_t CIGrLightning::AddSource(const GrLightningSource& source) {
    Check(source);
    Source& added = m_sources.Add(Source{source, 0});
    added.interval = std::max(source.interval, kShortestInterval);
    added.timer = GrRandomUnit() * added.interval;
    return m_sources.Count() - 1;
}

void CIGrLightning::AddTarget(const GrLightningTarget& target) {
    Check(target);
    EdCheck(m_targets.Count() < kMostTargets);
    m_targets.Add(target);
}

void CIGrLightning::SetSource(uint32_t index, const GrLightningSource& to) {
    Check(to);
    Source& source = m_sources[index];
    const Vec3 shift = to.position - source.position;
    for (Bolt& bolt : Bolts())
        if (bolt.source == index) bolt.start += shift;
    static_cast<GrLightningSource&>(source) = to;
    source.interval = std::max(to.interval, kShortestInterval);
}

void CIGrLightning::SetTarget(uint32_t index, const GrLightningTarget& to) {
    Check(to);
    const Vec3 shift = to.position - m_targets[index].position;
    for (Bolt& bolt : Bolts())
        if (bolt.target == index) bolt.end += shift;
    m_targets[index] = to;
}

void CIGrLightning::SetColors(std::span<const GrKey<GrArgb>> keys) {
    m_sampling = keys.size() == 1 ? GrSampling() : GrSampling(m_life.Max(), kMostColors);
    m_colors = GrSampleKeys(keys, m_sampling);
}

bool CIGrLightning::Step(uint32_t sourceMask, float dt, uint32_t targetMask) {
    if (!(dt <= 1)) dt = 1;  // also if it is NaN
    for (uint32_t i = 0; i < m_boltCount;) {
        m_bolts[i].age += dt;
        if (m_bolts[i].age > m_bolts[i].life)
            std::swap(m_bolts[i], m_bolts[--m_boltCount]);
        else
            ++i;
    }

    m_untilReshape -= dt;
    if (m_untilReshape <= 0 && m_desc.reshapeRate > 0) {
        m_textureOffset = GrRandomSigned();
        m_untilReshape = 1 / m_desc.reshapeRate;
        for (Bolt& bolt : Bolts()) Reshape(bolt);
    }

    sourceMask &= LowBits(m_sources.Count());
    targetMask &= LowBits(m_targets.Count());
    for (uint32_t i = 32; i--;) {
        if (!(sourceMask >> i & 1)) continue;
        Source& source = m_sources[i];
        for (source.timer += dt; source.timer > source.interval; source.timer -= source.interval)
            Strike(i, targetMask & source.targetMask);
    }

    if (!m_boltCount) return false;
    GrBox box;
    for (const Bolt& bolt : Bolts()) {
        box.Add(bolt.start);
        box.Add(bolt.end);
    }
    SetBoundsFromBox(box.low, box.high);
    return true;
}

void CIGrLightning::Strike(uint32_t sourceIndex, uint32_t targetMask) {
    const uint64_t vertices = 2 * (uint64_t(m_points) + 1) * (m_boltCount + 1);
    if (!targetMask || vertices > kGrMostVertices) return;
    // Chooses one of the targets at random, by removing some of the lower bits.
    for (uint32_t skipped = RandomGetU15() % uint32_t(std::popcount(targetMask)); skipped; --skipped)
        targetMask &= targetMask - 1;
    const uint32_t targetIndex = MathLowestSetBit(targetMask);
    const Source& source = m_sources[sourceIndex];
    const GrLightningTarget& target = m_targets[targetIndex];

    if (m_boltCount == m_bolts.size()) m_bolts.emplace_back();
    Bolt& bolt = m_bolts[m_boltCount++];
    const Vec3 way = target.position - source.position;
    bolt.age = 0;
    bolt.source = sourceIndex;
    bolt.target = targetIndex;
    bolt.end = DrawPointNear(target, -way);
    bolt.life = m_life.Draw();
    bolt.start = DrawPointNear(source, way);
    Reshape(bolt);
}

void CIGrLightning::Reshape(Bolt& bolt) const {
    bolt.bends.assign(m_points + 2, {});
    Bend(bolt.bends, 0, m_points + 1);
    bolt.phase = GrRandomUnit();
}

// Midpoint displacement: moves the middle aside, then the middles of both halves, by less each time.
void CIGrLightning::Bend(std::vector<Vec2>& bends, uint32_t from, uint32_t to) const {
    if (to - from <= 1) return;
    const uint32_t middle = from + (to - from) / 2;
    // `m_points` counts bends, not the pieces between them. So the first reach is a little more than `jitter`.
    const float reach = m_desc.jitter * float(to - from) / float(m_points);
    const float y = GrRandomSigned(), x = GrRandomSigned();
    bends[middle] = (bends[from] + bends[to]) * 0.5f + Vec2{reach * x, reach * y};
    Bend(bends, from, middle);
    Bend(bends, middle, to);
}

bool CIGrLightning::OutputVertices(const GrDynOutput& out) {
    GrEffectWriter writer(*this, out);
    GrMatrix toEffect = out.palette[0];
    GrMatrixInvert(toEffect);
    const Vec3 eye = GrTransForwardPoint(toEffect, out.view->Eye());
    for (const Bolt& bolt : Bolts()) Write(writer, bolt, eye);
    return false;  // not transformed by the palette yet
}

// Writes a band through all the points. It tapers at both ends and faces the eye.
void CIGrLightning::Write(GrEffectWriter& writer, const Bolt& bolt, const Vec3& eye) const {
    const Vec3 way = bolt.end - bolt.start;
    const float length = Vec3Length(way);
    const Vec3 direction = length > 0 ? Vec3DivScalar(way, length) : Vec3{};
    const Vec3 side = Vec3Normalize(Vec3Cross(eye - bolt.start, direction)) * m_desc.halfWidth;
    // Where the bends' y and x lead. For a vertical bolt, both are 0, so it is straight.
    const Vec3 bendY = {direction.y, -direction.x, 0};
    const Vec3 bendX = Vec3Cross(direction, bendY);

    float u = m_textureOffset;
    // Adds -age * scrollRate, but without whole textures, so that u stays small.
    if (m_desc.scrollRate != 0) u += std::fmod(-bolt.age, 1 / m_desc.scrollRate) * m_desc.scrollRate;
    if (m_desc.flags & kGrLightningOwnPhase) u += bolt.phase;
    const float textures = m_desc.textureLength != 0 ? length / m_desc.textureLength : 0;

    const uint32_t first = writer.VertexCount();
    writer.SetColor(m_colors[m_sampling.IndexAt(bolt.age)]);
    writer.AddVertex(bolt.start, {u, 0.5f});
    for (uint32_t i = 1; i <= m_points; ++i) {
        const float part = float(i) / float(m_points + 1);
        const Vec2 bend = bolt.bends[i] * length;
        const Vec3 point = bolt.start + way * part + (bendY * bend.y + bendX * bend.x);
        writer.AddVertex(point + side, {u + part * textures, 0});
        writer.AddVertex(point - side, {u + part * textures, 1});
    }
    writer.AddVertex(bolt.end, {u + textures, 0.5f});

    // A triangle at each end, and two between any two bends.
    writer.AddTriangle(first, first + 2, first + 1);
    uint32_t at = first + 1;
    for (uint32_t i = 1; i < m_points; ++i, at += 2) {
        writer.AddTriangle(at, at + 1, at + 2);
        writer.AddTriangle(at + 1, at + 3, at + 2);
    }
    writer.AddTriangle(at, at + 1, at + 2);
}

CIGrLightning& Get(HGrLightning lightning) { return GrObject<CIGrLightning>(GrIdType::kDynGeometry, lightning); }

}  // namespace

HGrLightning GrLightningCreate(const GrLightningDesc& desc) {
    EdCheck(PropIsInteractive());
    return HandleCreate<HGrLightning>(new CIGrLightning(desc), "HGrLightning", HandleKey("grgm"));
}

uint32_t GrLightningAddSource(HGrLightning lightning, const GrLightningSource& source) {
    return Get(lightning).AddSource(source);
}
void GrLightningAddTarget(HGrLightning lightning, const GrLightningTarget& target) { Get(lightning).AddTarget(target); }
void GrLightningSetSource(HGrLightning lightning, uint32_t index, const GrLightningSource& source) {
    Get(lightning).SetSource(index, source);
}
void GrLightningSetTarget(HGrLightning lightning, uint32_t index, const GrLightningTarget& target) {
    Get(lightning).SetTarget(index, target);
}
void GrLightningSetColorKeys(HGrLightning lightning, std::span<const GrKey<GrArgb>> keys) {
    Get(lightning).SetColors(keys);
}
bool GrLightningStep(HGrLightning lightning, uint32_t sourceMask, float seconds, uint32_t targetMask) {
    return Get(lightning).Step(sourceMask, seconds, targetMask);
}
