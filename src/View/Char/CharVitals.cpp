#include "View/Char/CharVitals.h"

#include "Client/Mission/MsCli.h"
#include "View/Char/AvChar.h"

void CharVitals::CatchUp() {
    for (AvMeterKind meter : {kAvEnergy, kAvHealth}) m_shown.meters[meter].shown = m_told.meters[meter].Displayed();
}

void CharVitals::ChangeHealth(AgentId source, float delta, float applied, uint32_t skill, AvFloatKind kind) {
    ShowHealthChange(source, delta, skill, kind);
    if (!m_shown.IsDead()) m_shown.meters[kAvHealth].Add(applied);
}

// Only what the player gives or takes is shown.
void CharVitals::ShowHealthChange(AgentId source, float delta, uint32_t skill, AvFloatKind kind) const {
    constexpr uint32_t kPainColor = 0xFFFF8080;
    const AvCharView* giver = AvCharLookup(source);
    const bool isWatched = MsCliIsObserving() && m_view.IsControlled();
    if (!m_view.IsOwn() && !isWatched && !(giver && giver->IsOwn())) return;

    const int32_t points =
        MathRoundInt(std::clamp(float(m_shown.meters[kAvHealth].maximum) * delta, -kMathMaxInt, kMathMaxInt));
    const bool hurtsOwnSide = kind != kAvFloatGain && (isWatched || !m_view.IsHostile());
    if (hurtsOwnSide && points <= 0) FrameBroadcast(kAvDamageTaken, {-points, skill});
    if (m_view.Alpha() && skill)
        m_view.PostOverheadSkill(skill, points, source, kind);
    else if (m_view.Alpha())
        m_view.PostOverheadNumber(points, source, kind);
    else if (hurtsOwnSide && !isWatched)
        FrameBroadcast(kAvScreenFlash, {kPainColor, 1});
}

void CharVitals::DrawBar(std::vector<HGrModel>& drawn) {
    constexpr float kNearest = 100, kFarthest = 3000;
    m_barHeight = 0;
    const float health = m_shown.meters[kAvHealth].Displayed();
    const bool isSingledOut = m_view.Has(kAvIsSingledOut);
    if ((health >= 1 && !isSingledOut) || m_view.IsDead() || m_view.IsOwn() || AvMapGetInstanceType() == kAvInTown ||
        !AvAgentsShown())
        return;
    const Vec3& feet = m_view.Position();
    if (const float distance = AvCameraDistance(feet); distance < kNearest || distance > kFarthest) return;
    m_barHeight = m_bar.Draw({feet.x, feet.y, feet.z - m_view.Height()},
                             {health, m_view.GetColor(false), isSingledOut, m_view.Has(kAvIsTarget)}, drawn);
}
