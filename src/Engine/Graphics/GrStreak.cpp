// Streaks (GrEffects.h).
#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrEffectParts.h"

namespace {

constexpr uint32_t kMostSections = kGrMostVertices / 2;  // for all ribbons together

// An earlier position of the edge. The trail is the strip through all sections.
struct Section {
    GrStreakPoint a, b;
    float fade;   // 1 when the section is new, 0 at the end of its life
    float total;  // the ribbon's age or length when the section was made

    void Drift(float dt) {
        a.position += a.velocity * dt;
        b.position += b.velocity * dt;
    }
};

// The sections of a ribbon, oldest first, in memory that never grows.
class Ring {
public:
    explicit Ring(uint32_t capacity) { m_sections.SetCount(capacity); }
    uint32_t Count() const { return m_count; }
    uint32_t Capacity() const { return m_sections.Count(); }
    Section& operator[](uint32_t index) { return m_sections[(m_first + index) % Capacity()]; }
    void DropOldest() {
        m_first = (m_first + 1) % Capacity();
        --m_count;
    }
    void DropNewest() { --m_count; }
    void Add(const Section& section) {
        if (!Capacity()) return;
        if (m_count == Capacity()) DropOldest();
        (*this)[m_count++] = section;
    }

private:
    Array<Section> m_sections;
    uint32_t m_first = 0;
    uint32_t m_count = 0;
};

struct Ribbon : GrRibbonDesc {
    Ribbon(const GrRibbonDesc& desc, uint32_t capacity) : GrRibbonDesc(desc), ring(capacity) {}

    void Update(float seconds, const GrStreakPoint& a, const GrStreakPoint& b);
    void Write(GrEffectWriter& writer);

    Ring ring;
    GrArgb color = 0xFFFFFFFF;
    float time = 0;   // since the last section
    float total = 0;  // the ribbon's age or length at the last section
    bool isNew = true;
    Vec3 lastA[2], lastB[2];  // the edge's ends, one and two updates ago
    GrBox box;
};

// Interpolates between a point's previous position, last[0], and its new one. The curve is a cubic: it leaves last[0]
// in the direction from last[1] to `now`, and has no curvature at its end.
Vec3 Follow(const Vec3& now, const Vec3 (&last)[2], float t) {
    const float bend = 0.75f * t * t - 0.25f * t * t * t;
    return now * (0.5f * t + bend) + (last[0] * (1 - 2 * bend) + last[1] * (bend - 0.5f * t));
}

void Ribbon::Update(float seconds, const GrStreakPoint& a, const GrStreakPoint& b) {
    if (std::exchange(isNew, false)) {
        lastA[0] = lastA[1] = a.position;
        lastB[0] = lastB[1] = b.position;
    }
    if (ring.Count() > 1) ring.DropNewest();  // the newest section only marked where the edge was in the last update
    // With kGrStreakByDistance, everything here that looks like a time is a distance.
    const float dt = flags & kGrStreakByDistance ? Vec3Length(a.position - lastA[0]) : seconds;

    box = {};
    auto grow = [&](const Section& section) {
        box.Add(section.a.position);
        box.Add(section.b.position);
    };
    const float aging = dt / life;
    // The trail ends between a faded section and one that is still visible, so one faded section stays.
    while (ring.Count() > 1 && ring[1].fade <= aging) ring.DropOldest();
    for (uint32_t i = 0; i < ring.Count(); ++i) {
        ring[i].fade = std::max(ring[i].fade - aging, 0.0f);
        ring[i].Drift(dt);
        grow(ring[i]);
    }

    time += dt;  // GrClampAndCountIntervals may shorten it
    for (uint32_t due = GrClampAndCountIntervals(time, interval, life, ring.Capacity()); due; --due) {
        total += interval;
        time = std::fmax(time - interval, 0);
        const float t = (dt - time) / dt;
        Section section = {{Follow(a.position, lastA, t), a.velocity},
                           {Follow(b.position, lastB, t), b.velocity},
                           1 - time / life,
                           total};
        section.Drift(time);
        ring.Add(section);  // only the next update adds it to `box`
    }

    lastA[1] = lastA[0];
    lastA[0] = a.position;
    lastB[1] = lastB[0];
    lastB[0] = b.position;
    const Section edge = {a, b, 1, total + time};
    ring.Add(edge);
    grow(edge);
}

void Ribbon::Write(GrEffectWriter& writer) {
    const uint32_t first = writer.VertexCount();
    for (uint32_t i = 0; i < ring.Count(); ++i) {
        const Section& section = ring[i];
        const uint32_t alpha = flags & kGrStreakKeepsAlpha ? 255 : uint32_t(float(color >> 24) * section.fade);
        // With a fixed texture, u is 0 where the ribbon began. Otherwise it is 1 at the edge.
        const float u = flags & kGrStreakFixedTexture ? textureRepeats * section.total / life
                                                      : textureRepeats * (section.total - (total + time)) / life + 1;
        writer.SetColor(alpha << 24 | (color & 0xFFFFFF));
        writer.AddVertex(section.a.position, {u, 0});
        writer.AddVertex(section.b.position, {u, 1});
    }
    for (uint32_t at = first; at + 2 < writer.VertexCount(); at += 2) {
        writer.AddTriangle(at, at + 2, at + 3);
        writer.AddTriangle(at, at + 3, at + 1);
    }
}

class CIGrStreak : public CIGrDynGeometry {
public:
    explicit CIGrStreak(uint32_t transformSlot) { SetOnlySlot(transformSlot); }

    GrFvf GetFormat() const override { return kGrEffectFormat; }
    // Without indices, no vertices are written either: the back-end would draw them as separate triangles.
    uint32_t GetVertexCount() const override {
        if (!GetIndexCount()) return 0;
        uint32_t sections = 0;
        for (const Ribbon& ribbon : ribbons) sections += ribbon.ring.Count();
        return 2 * sections;
    }
    uint32_t GetIndexCount() const override {
        uint32_t gaps = 0;
        for (const Ribbon& ribbon : ribbons) gaps += ribbon.ring.Count() ? ribbon.ring.Count() - 1 : 0;
        return 6 * gaps;
    }
    bool OutputVertices(const GrDynOutput& out) override {
        GrEffectWriter writer(*this, out);
        for (Ribbon& ribbon : ribbons) ribbon.Write(writer);
        return false;  // not transformed by the palette yet
    }

    Array<Ribbon> ribbons;
};

CIGrStreak& Get(HGrStreak streak) { return GrObject<CIGrStreak>(GrIdType::kDynGeometry, streak); }

}  // namespace

HGrStreak GrStreakCreate(uint32_t transformSlot) {
    EdCheck(PropIsInteractive());
    return HandleCreate<HGrStreak>(new CIGrStreak(transformSlot), "HGrStreak", HandleKey("grgm"));
}

uint32_t GrStreakAddRibbon(HGrStreak streak, const GrRibbonDesc& desc) {
    EdCheck(desc.life > 0 && desc.interval > 0);
    Array<Ribbon>& ribbons = Get(streak).ribbons;
    uint32_t left = kMostSections;
    for (const Ribbon& ribbon : ribbons) left -= ribbon.ring.Capacity();
    // Three more than are alive: one that has just faded, the edge itself, and a spare one.
    const float wanted = std::ceil(desc.life / desc.interval) + 3;
    ribbons.Add(Ribbon(desc, uint32_t(std::fmin(wanted, float(left)))));
    return ribbons.Count() - 1;
}

void GrStreakUpdate(HGrStreak streak, uint32_t ribbon, float seconds, const GrStreakPoint& a, const GrStreakPoint& b) {
    Get(streak).ribbons[ribbon].Update(seconds, a, b);
}

void GrStreakSetColor(HGrStreak streak, uint32_t ribbon, GrArgb color) { Get(streak).ribbons[ribbon].color = color; }

void GrStreakEndFrame(HGrStreak handle) {
    CIGrStreak& streak = Get(handle);
    GrBox box;
    for (const Ribbon& ribbon : streak.ribbons) box.Add(ribbon.box);
    streak.SetBoundsFromBox(box.low, box.high);
}
