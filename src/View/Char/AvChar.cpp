#include "View/Char/AvChar.h"

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "View/Marks/AvItem.h"
#include "View/Marks/AvTrail.h"
#include "View/Stage/AvSelect.h"

namespace {

constexpr float kLyingHeight = 0.2f;  // the height of a lying character, as a fraction of its standing height

AvCharView* s_worldEffects;  // see AvCharGetForWorldEffects

// Returns the agent's data. If the server hasn't reported a level, fills in the one from the owner's record.
CharData& DataWithLevel(AgentId id, OwnerCode owner) {
    CharData& data = AvCharDataGet(id);
    if (data.level == CharData::kNoLevel) data.level = uint8_t(ChCliAgentGetOwnerRecord(owner).level);
    return data;
}

}  // namespace

void AvCharStartup() {
    CharHealthBar::Startup();
    AvCharForgetNextCastDuration();
    s_worldEffects = new AvCharView;
}

void AvCharShutdown() {
    delete std::exchange(s_worldEffects, nullptr);
    AvCharReportsShutdown();
    AvCharDataShutdown();
    AvCharAnimShutdown();
    CharHealthBar::Shutdown();
}

AvCharView& AvCharGetForWorldEffects() { return *s_worldEffects; }

void AvCharUpdateShared(float seconds) {
    AvCharDataTickAll(seconds);
    if (AvCharIsLagging()) {
        LogPrintf(kLogProblem, "Sequence queue congestion");
        s_worldEffects->Flush();
        AvForEachChar([](AvCharView& view) { view.Flush(); });
    }
    s_worldEffects->effectModels.RetryPending();
    s_worldEffects->effects.ApplyReady();
}

// Creation and destruction.

AvCharView::AvCharView() : AvAgentView(0, kKind), vitals(*this, AvCharDataGet(0)) {}

AvCharView::AvCharView(AgentId id, OwnerCode playerOrNpc, PlayerNumber player)
    : AvAgentView(id, kKind),
      vitals(*this, DataWithLevel(id, playerOrNpc)),
      m_whichPlayerOrNpc(playerOrNpc),
      m_player(player),
      m_isOwn(player && player == MsCliGetPlayerNumber()),
      m_isControlled(AvIsControlled(id)),
      m_allegiance(ChCliAgentGetAllegiance(id)) {
    SetIsDead(HasStatus(kStatusDead));
    look.Build();
    heldItems.Refresh();  // the status may already say that the character holds something
    if (HasStatus(kStatusLurks) && !m_isDead)
        motion.EmergeOnArrival();
    else
        motion.PlayIdle();
    motion.StartIdleTimer();
    UpdateAllyFlag();
}

AvCharView::~AvCharView() {
    if (!m_isInParty) AvCharDataReset(Id());  // the party window still shows the data of party members
    if (m_isFightingForParty) AvEndBusy();
    attachments.Clear();
    DropLoot();
}

// Updating and drawing.

void AvCharView::Update(float seconds) {
    AvAgentView::Update(seconds);
    if (m_isControlled) AvSetFocusPoint(Position());
    attachments.AttachLoaded();
    effectModels.RetryPending();
    effects.ApplyReady();
    if (std::exchange(m_mustCollapse, false))
        Collapse();
    else
        actions.Step();
    motion.Update();
    feet.UpdateWater();
    if (m_isOwn && motion.Has(kCharMoves) && !AvIsSpectating()) AvTrailAddPoint(Location().Place());
    voice.Update();
    gestures.Update();
    if (m_fade.opacity != m_fade.target) StepFade(seconds);
    if (!m_isDead) vitals.Shown().Tick(seconds);
}

void AvCharView::Draw(bool isCulled, float seconds, std::vector<HGrModel>& drawn) {
    FadeByDistance();
    motion.BeginChosenSequence();
    const float step = seconds * motion.PlaybackSpeed();
    if (!isCulled) look.ApplyColorsOnFirstSight();
    if (isCulled || !look.CanBeDrawn()) {
        feet.DropShadow();
        return ModelUpdate(Model(), nullptr, step);
    }
    bool hasAdvancedModelTime = false;
    feet.DrawShadow(seconds, hasAdvancedModelTime);
    ModelUpdate(Model(), &drawn, hasAdvancedModelTime ? 0 : step);
    vitals.DrawBar(drawn);
    SetStateFlag(kAvIsDrawn, true);
}

float AvCharView::TopHeight(float leastGap) const {
    return (m_isDead ? kLyingHeight : 1) * Height() + std::max(leastGap, vitals.BarHeightAboveHead());
}

// Returns whether the ray hits the body. Leaves out the head and the feet: a player who points there may mean something
// behind the character.
bool AvCharView::IntersectRay(const AvRay& ray, float& distance) const {
    const float z = Position().z, low = m_isDead ? 0 : 0.2f, high = m_isDead ? kLyingHeight : 0.8f;
    return Alpha() && AvSegmentHitsCylinder(
                          ray, {Location().Place(), Radius(), z - high * Height(), z - low * Height()}, distance);
}

void AvCharView::FadeTo(float opacity, uint32_t ms) {
    m_fade.target = std::clamp(opacity, 0.f, 1.f);
    if (ms) {
        m_fade.rate = std::abs(m_fade.target - m_fade.opacity) * 1000 / float(ms);
    } else {
        m_fade.opacity = m_fade.target;
        m_fade.rate = 0;
    }
    StepFade(0);
}

void AvCharView::StepFade(float seconds) {
    const float step = m_fade.rate * seconds;
    // One step towards the target, but not beyond it.
    m_fade.opacity = std::clamp(m_fade.target, m_fade.opacity - step, m_fade.opacity + step);
    const auto limit = uint8_t(m_fade.opacity * 255);
    SetAlphaLimit(limit);
    SetKeepAlpha(limit < 255);
}

// Allegiance and party.

void AvCharView::OnControlledAgentChanged() {
    if (Assign(m_isControlled, AvIsControlled(Id()))) feet.DropShadow();  // the next shadow has the right priority
    if (m_isControlled) AvSetFocusPoint(Position());
}

void AvCharView::SetAllegiance(ChCliAllegiance allegiance) {
    m_allegiance = allegiance;
    RefreshNameAndMarks();
}

void AvCharView::RefreshNameAndMarks() {
    AvRefreshNameFlags(*this);
    RefreshName();
    AvSelectRefresh(Id());
}

void AvCharView::SetComboState(uint8_t value) {
    m_comboState = value;
    FrameBroadcast(kAvComboStateChanged, {Id(), value});
}

void AvCharView::UpdateAllyFlag() {
    const uint32_t flags = Record().flags, party = PyCliGetOwnPartyId();
    if (AvMapGetInstanceType() != kAvInField) {
        if (IsPlayer() || flags & kCharHenchman) m_isInParty = true;  // in a town, whatever their party
    } else if (IsPlayer()) {
        m_isInParty = PyCliPartyFindPlayer(party, m_player);
    } else if (flags & kCharHenchman) {
        m_isInParty = PyCliPartyFindHenchman(party, Id());
    } else if (flags & kCharHero) {
        m_isInParty = PyCliPartyFindHero(party, Id());
    } else {
        m_isInParty = ChCliIsMinion(Id());
    }
    RefreshIsFightingForParty();
}

void AvCharView::RefreshIsFightingForParty() {
    const bool isFighting = m_isInParty && motion.IsEngaged();
    if (!Assign(m_isFightingForParty, isFighting)) return;
    if (isFighting)
        AvBeginBusy();
    else
        AvEndBusy();
}

// The body.

void AvCharView::RebuildModel() {
    look.RebuildKeepingAttachments();
    heldItems.Refresh();
    motion.ResumeOnNewModel();
}

void AvCharView::ReloadAppearance() {
    look.Build();
    heldItems.Refresh();
    if (m_isDead)
        motion.PlayIdle();
    else
        motion.Play(CharState::kFidget);  // presents the new look
}

void AvCharView::BeginTransformation(OwnerCode into) {
    look.BeginTransformation(into);
    heldItems.Refresh();
    if (!m_isDead && motion.Find(CharState::kTransform))
        motion.Play(CharState::kTransform);
    else
        motion.PlayIdle();
}

void AvCharView::EndTransformation() {
    look.EndTransformation();
    heldItems.Refresh();
    motion.PlayIdle();
}

// Life and death.

void AvCharView::SetStatus(uint32_t status) {
    constexpr uint32_t kShownStatuses = AvStatusChange::kShownStatuses;
    const uint32_t changed = vitals.Shown().status ^ status;
    vitals.Shown().status = status;
    if (changed & kStatusDead) {
        if (status & kStatusDead)
            PrepareCollapse();
        else
            Revive();
    }
    if (!m_isDead) {
        if (changed & kStatusLurks) {
            if (status & kStatusLurks)
                motion.Play(CharState::kLurk);
            else
                motion.Emerge();
        }
        if (changed & kStatusSits) motion.Play(status & kStatusSits ? CharState::kSitDown : CharState::kSitEnd);
        if (changed & kStatusCrouches)
            motion.Play(status & kStatusCrouches ? CharState::kCrouch : CharState::kCrouchEnd);
    }
    if (changed & (kStatusHolds | kStatusWeaponSpell)) heldItems.Refresh();
    if (changed & (kStatusCorpseUsed | kStatusHasSign)) look.RefreshSigns();
    if (changed & kShownStatuses)
        FrameBroadcast(kAvStatusChanged, {Id(), status & kShownStatuses, changed & kShownStatuses});
}

void AvCharView::SetIsDead(bool isDead) {
    m_isDead = isDead;
    SetGroundAligned(isDead);
}

// The character doesn't fall before its own next update, because another character's action may be in progress now.
void AvCharView::PrepareCollapse() {
    vitals.Shown().EmptyMeters();
    if (m_allegiance != kAllegianceAlly) AvSelectForget(Id(), false);  // false: it isn't chosen again
    attachments.ClearExcept(CharAttachment::kAura);
    if (!IsPlayer())
        for (uint32_t hand : {kEquipMainHand, kEquipOffHand}) heldItems.Equip(hand, 0);
    heldItems.Refresh();
    DropLoot();
    motion.SetActionsHeld(false);
    m_mustCollapse = true;
}

void AvCharView::Collapse() {
    motion.SetActionsHeld(false);  // another action may have begun since PrepareCollapse
    motion.Disengage();
    m_isDead = true;  // SetIsDead, which also aligns the body with the ground, follows after Flush
    Flush();
    if (!HasStatus(kStatusDead)) return;  // the status changed back during Flush
    m_mustCollapse = false;               // if it changed back and forth, Flush has set this again
    SetIsDead(true);
    motion.Play(CharState::kDying);
    RefreshNameAndMarks();
}

void AvCharView::OnDyingEnded() {
    constexpr float kShadowSeconds = 5;
    motion.SetActionsHeld(false);
    actions.DropQueued();
    if (m_isControlled) FrameBroadcast(kAvControlledAgentDied);
    feet.FadeOutShadow(kShadowSeconds);
}

void AvCharView::Revive() {
    if (vitals.Shown().meters[kAvHealth].Value() != 0) Log("Health non-zero on resurrect");
    m_mustCollapse = false;
    SetIsDead(false);
    if (!IsPlayer())
        for (uint32_t hand : {kEquipMainHand, kEquipOffHand})
            heldItems.Equip(hand, ChCliAgentGetViewSlotItem(Id(), hand));
    heldItems.Refresh();
    look.RefreshSigns();
    feet.CancelShadowFadeOut();
    motion.Play(CharState::kRevive);
    if (m_isControlled) FrameBroadcast(kAvControlledAgentRevived);
    RefreshNameAndMarks();
}

void AvCharView::DropLoot() {
    for (AgentId item : std::exchange(m_loot, {})) AvItemReleaseDrop(item);
}
