#include "View/Char/CharVitals.h"

#include "Client/Mission/MsCli.h"
#include "View/Char/AvChar.h"

void CharVitals::SetMetersToReported() {
    for (AvMeterKind meter : {kAvEnergy, kAvHealth}) m_shown.meters[meter].shown = m_reported.meters[meter].Value();
}

void CharVitals::ChangeHealth(AgentId source, float shownDelta, float actualDelta, uint32_t skill, AvFloatKind kind) {
    ShowHealthChange(source, shownDelta, skill, kind);
    if (!m_shown.IsDead()) m_shown.meters[kAvHealth].Add(actualDelta);
}

// Players only see changes that their own character causes or suffers. Observers also see all changes to the character
// that they follow.
void CharVitals::ShowHealthChange(AgentId source, float shownDelta, uint32_t skill, AvFloatKind kind) const {
    constexpr uint32_t kPainColor = 0xFFFF8080;
    const AvCharView* giver = AvCharLookup(source);
    const bool isWatched = MsCliIsObserving() && m_view.IsControlled();
    const bool isByOwn = giver && giver->IsOwn();
    if (!m_view.IsOwn() && !isWatched && !isByOwn) return;

    const int32_t points = MathRoundInt(
        std::clamp(float(m_shown.meters[kAvHealth].maximum) * shownDelta, -kMathMaxRoundInt, kMathMaxRoundInt));
    const bool hurtsOwnSide = kind != kAvFloatGain && (isWatched || !m_view.IsHostile());
    if (hurtsOwnSide && points <= 0) FrameBroadcast(kAvDamageToOwnSide, {-points, skill});
    if (m_view.Alpha() && skill)
        m_view.PostOverheadSkill(skill, points, source, kind);
    else if (m_view.Alpha())
        m_view.PostOverheadNumber(points, source, kind);
    else if (hurtsOwnSide && !isWatched)  // invisible, as in first person
        FrameBroadcast(kAvScreenFlash, {kPainColor, 1});
}

bool CharVitals::ShowsBar() const {
    constexpr float kNearest = 100, kFarthest = 3000;
    if (m_shown.meters[kAvHealth].Value() >= 1 && !m_view.Has(kAvIsSingledOut)) return false;
    if (m_view.IsDead() || m_view.IsOwn() || AvMapGetInstanceType() == kAvInTown || !AvAgentsShown()) return false;
    const float distance = AvCameraDistance(m_view.Position());
    return distance >= kNearest && distance <= kFarthest;
}

// Doesn't depend on DrawBar, because names are placed before the bars are drawn.
float CharVitals::BarHeightAboveHead() const {
    return ShowsBar() ? CharHealthBar::HeightAboveHead(m_view.Has(kAvIsTarget)) : 0;
}

void CharVitals::DrawBar(std::vector<HGrModel>& drawn) {
    if (!ShowsBar()) return;
    const Vec3& feet = m_view.Position();
    m_bar.Draw(
        {feet.x, feet.y, feet.z - m_view.Height()},
        {m_shown.meters[kAvHealth].Value(), m_view.GetColor(), m_view.Has(kAvIsSingledOut), m_view.Has(kAvIsTarget)},
        drawn);
}
