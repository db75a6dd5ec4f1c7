#include "View/Char/CharFeet.h"

#include "Base/rtl/NameKey.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Map/Map.h"
#include "View/Char/AvChar.h"
#include "View/Composite/Cps.h"
#include "View/Marks/AvFootprint.h"
#include "View/Stage/AvSound.h"

namespace {

// Codes of surfaces, as from MapGetSurfaceCode. AvPlayStepSound takes a quarter of them.
enum SurfaceCode : uint32_t {
    kEarth = 4,
    kFloor = 12,
    kSand = 24,
    kShallows = 32,
    kDeepWater = 36,
    kSnow = 44,
    kAsh = 48
};

// Returns the file of an effect, or 0.
uint32_t DustOf(uint32_t surface) {
    switch (surface) {
        case kEarth: return 9167;
        case kSand: return 74041;
        case kSnow: return 51367;
        case kAsh: return 153614;
        default: return 0;
    }
}

}  // namespace

// Plans steps only for characters that the player cares about: the party in the field, the player's own character in
// towns.
void CharFeet::PlanSteps(int32_t sequenceIndex) {
    m_view.timers.Cancel(CharMoment::kStep);
    const bool isOfInterest = AvMapGetInstanceType() == kAvInField ? m_view.IsInParty() : m_view.IsOwn();
    if (!isOfInterest) return;
    for (uint32_t foot : {0, 1}) {
        const AvSeqKey key = foot == 0 ? kAvKeyLeftStep : kAvKeyRightStep;
        const float time = AvSeqKeyTime(m_view.Model(), sequenceIndex, key);
        if (time != kAvNever) m_view.timers.Add(CharMoment::kStep, time, [this, foot] { Step(foot); });
    }
}

uint32_t CharFeet::Surface() const {
    constexpr uint32_t kMapWithSilentWater = 677;
    if (m_isInWater && MsCliGetMapId() != kMapWithSilentWater) return m_isDeep ? kDeepWater : kShallows;
    const uint32_t code = MapGetSurfaceCode(m_view.Location());
    return code ? code : m_view.Location().plane ? kFloor : kEarth;
}

void CharFeet::Step(uint32_t foot) {
    constexpr uint32_t kFeet[] = {kCpsLinkLeftFoot, kCpsLinkRightFoot};
    constexpr float kDustAheadSeconds = 0.06f;
    constexpr uint32_t kPrimary = 0;
    const uint32_t surface = Surface();
    const Vec3& position = m_view.Position();
    if (m_view.IsControlled()) {
        const Vec2 ahead = m_view.Velocity() * kDustAheadSeconds;
        m_view.effectModels.Show({.file = DustOf(surface), .place = position + Vec3{ahead.x, ahead.y, 0}});
    }
    AvPlayStepSound(m_view.Model(), foot, m_view.GetProfession(kPrimary), surface / 4, m_view.SoundPlace());
    AvPlayArmorSound(m_view.look.HitMaterial(kEquipLegs) | m_view.look.HitMaterial(kEquipChest), m_view.SoundPlace());

    const std::optional<Vec3> sole =
        m_view.Has(kAvIsDrawn) ? AvGetLinkPoint(m_view.Model(), kFeet[foot]) : std::nullopt;
    const bool isRight = foot == 1;
    AvFootprintAdd(m_view.Location(), sole.value_or(position),
                   {m_view.Facing(), ModelGetScale(m_view.Model()), isRight, m_view.IsFemale()});
}

void CharFeet::UpdateWater() {
    constexpr float kDeep = 24;
    // The models' files, by MapGetWaterKind.
    constexpr struct { uint32_t splash, wake; } kWaters[] = {{0, 0}, {43043, 42631}, {74047, 74046}, {0, 143790}};

    const float depth = m_view.Position().z - MapGetWaterLevel();
    m_isDeep = depth > kDeep;
    const bool wasInWater = std::exchange(m_isInWater, depth > 0);
    const bool wasMoving = std::exchange(m_isMoving, m_view.motion.Has(kCharMoves));
    const bool hasWake = m_isInWater && m_view.IsControlled() && !m_view.HasStatus(kStatusDead);
    const bool hadWake = std::exchange(m_hasWake, hasWake);
    const auto& water = kWaters[MapGetWaterKind() % std::size(kWaters)];
    if (hasWake && !wasInWater) m_view.effectModels.Play(water.splash);
    if (hasWake && !hadWake)
        m_view.effectModels.Show(
            {.file = water.wake, .ghostFlags = kAvGhostIsOwn | kAvGhostIsWake, .role = CharEffectModel::Role::kWake});
    if (hasWake && hadWake && wasMoving != m_isMoving) {
        const AvVfx wake = AvGhostFind(m_view.Id());
        AvGhostPlay(wake, WaterWakeSequence());
    }
    if (!hasWake && hadWake) m_view.effectModels.End(CharEffectModel::Role::kWake);
}

uint32_t CharFeet::WaterWakeSequence() const {
    constexpr uint32_t kMoving = NameKey("waterpe"), kStill = NameKey("watertr");
    return m_isMoving ? kMoving : kStill;
}

void CharFeet::DrawShadow(float seconds, bool& hasAdvancedModelTime) {
    const float distance = AvCameraDistance(m_view.Position());
    const bool wasDrawn = m_view.frame.modelCount > 0;  // in the previous frame
    if (ModelGetFileFlags(m_view.Model()) & kModelFileCastsNoShadow || !wasDrawn || distance >= kAvShadowDistance ||
        m_view.HasStatus(kStatusLurks)) {
        hasAdvancedModelTime = false;
        return DropShadow();
    }
    if (!m_shadow) m_shadow.Reset(AvShadowCreate(m_view.Model(), m_view.Position(), m_view.IsControlled()));
    hasAdvancedModelTime =
        AvShadowUpdate(m_shadow, m_view.Model(),
                       {m_view.Position(), m_view.Location().plane, seconds, m_view.motion.PlaybackSpeed(), distance});
}
