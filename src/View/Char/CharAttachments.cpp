#include "View/Char/CharAttachments.h"

#include "Base/rtl/Assign.h"
#include "Const/ConstEffect.h"
#include "Engine/Archive/File.h"
#include "View/Char/AvChar.h"
#include "View/Composite/Cps.h"

namespace {

constexpr uint32_t kEffectStatsLayer = 2;  // only for statistics, which count triangles by layer

// Returns the link points at which an object is attached. 0 stands for the one that the object's file asks for.
std::vector<uint32_t> PointsOf(CharAttachment kind) {
    switch (kind) {
        case CharAttachment::kArrow:
        case CharAttachment::kRightHand: return {kCpsLinkRightHand};
        case CharAttachment::kLeftHand: return {kCpsLinkLeftHand};
        case CharAttachment::kProp:
        case CharAttachment::kBothHands: return {kCpsLinkLeftHand, kCpsLinkRightHand};
        case CharAttachment::kArenaSign: return {kCpsLinkHead};
        case CharAttachment::kMarker: return {kCpsLinkMiddle};
        case CharAttachment::kLeftArm: return {kCpsLinkShield};
        default: return {0};
    }
}

}  // namespace

void CharAttachments::AttachIfMissing(CharAttachment kind, uint32_t file, uint32_t key, uint32_t flags) {
    auto isSame = [=](const Object& it) { return it.kind == kind && it.key == key && !it.fadeId; };
    if (m_view.IsDead() || std::ranges::any_of(m_objects, isSame)) return;
    if (flags & kCharAttachmentIsBrief && !AvPreloadModelFile(file)) return;
    m_objects.push_back({kind, key, file, flags});
    AttachLoaded();
}

// Attaches the objects whose files have arrived, and drops those that can't be shown.
void CharAttachments::AttachLoaded() {
    std::erase_if(m_objects, [this](Object& it) {
        if (!it.pieces.empty()) return false;               // already attached
        if (it.file && !FileExists(it.file)) return false;  // still waits for its file
        const bool isAttached = AttachModels(it);
        return !isAttached;
    });
}

bool CharAttachments::AttachModels(Object& object) {
    constexpr float kUsualRadius = 14, kLargestScale = 1000;
    for (uint32_t point : PointsOf(object.kind)) {
        Owned model(AvCreateEffectModel(object.file, {}));
        if (!model) return false;
        const float own = ModelGetFileScale(model), fitting = m_view.Radius() / kUsualRadius;
        // A scale in the object's file takes precedence over the character's width.
        const float scale = own == 1 && object.flags & kCharAttachmentFits ? fitting : own;
        if (scale > 0) ModelSetScale(model, std::min(scale, kLargestScale));
        if (!point) point = ModelGetAttachKey(model);
        if (!m_view.look.AnimSet().HasLinkPoint(point)) point = kCpsLinkMiddle;
        ModelSetLayer(model, kEffectStatsLayer);
        ModelAttach(m_view.Model(), point, model, kModelLinkOwnAlpha);
        object.pieces.push_back({std::move(model), point});
    }
    return true;
}

void CharAttachments::DetachModels(Object& object) {
    for (const auto& [model, point] : std::exchange(object.pieces, {})) ModelDetach(m_view.Model(), point, model);
}

template <class Test>
void CharAttachments::DropIf(Test test) {
    std::erase_if(m_objects, [&](Object& it) {
        const bool isDropped = test(it);
        if (isDropped) DetachModels(it);
        return isDropped;
    });
}

template <class Test>
void CharAttachments::FadeIf(Test test) {
    for (Object& object : m_objects) {
        if (object.fadeId || !test(object)) continue;
        float seconds = 0;
        for (const Object::Piece& piece : object.pieces) seconds = std::max(seconds, ModelStopEmitters(piece.model));
        if (seconds <= 0) continue;
        object.fadeId = ++m_lastFadeId;
        m_view.timers.Add(CharMoment::kAttachmentGone, seconds,
                          [this, id = m_lastFadeId] { DropIf([=](const Object& it) { return it.fadeId == id; }); });
    }
    DropIf([&](const Object& it) { return !it.fadeId && test(it); });
}

void CharAttachments::Remove(CharAttachment kind, uint32_t key) {
    FadeIf([=](const Object& it) { return it.kind == kind && it.key == key; });
}

void CharAttachments::ClearExcept(std::optional<CharAttachment> kept) {
    DropIf([=](const Object& it) { return it.kind != kept; });
    SetHitFlash(false);  // also belongs to the model, which may be replaced now
}

void CharAttachments::DetachFromBody() {
    std::erase_if(m_objects, [this](Object& it) {
        DetachModels(it);
        return it.fadeId != 0;
    });
    SetHitFlash(false);  // as in ClearExcept
}

bool CharAttachments::Has(CharAttachment kind) const {
    return std::ranges::any_of(m_objects, [=](const Object& it) { return it.kind == kind && !it.pieces.empty(); });
}

void CharAttachments::ShowMarker(uint32_t row) {
    const uint32_t flags = m_view.Record().flags;
    FadeIf([=](const Object& it) { return it.kind == CharAttachment::kMarker && it.key != row; });
    const size_t model = flags & kCharSecondMarker ? 1 : flags & kCharThirdMarker ? 2 : 0;
    AttachIfMissing(CharAttachment::kMarker, ConstNpcMarkerGet(row).files[model], row);
    m_hasMarker = true;
    AvRefreshNameFlags(m_view);
}

void CharAttachments::HideMarkers() {
    FadeIf([](const Object& it) { return it.kind == CharAttachment::kMarker; });
    m_hasMarker = false;
    AvRefreshNameFlags(m_view);
}

void CharAttachments::SetHitFlash(bool isOn) {
    constexpr float kSeconds = 0.15f;
    if (isOn && !AvAgentsShown()) return;
    if (!Assign(m_isFlashing, isOn)) return;
    if (!isOn) return ModelRemoveEffect(m_view.Model(), kAvHitFlashLook);
    ModelAddEffect(m_view.Model(), kAvHitFlashLook);
    m_view.timers.Add(CharMoment::kFlashOver, kSeconds, [this] { SetHitFlash(false); });
}

// Effects.

CharEffectModels::~CharEffectModels() {
    End(CharEffectModel::Role::kWake);
    End(CharEffectModel::Role::kDancePartner);
}

void CharEffectModels::Play(uint32_t file, AgentId other) {
    Show({.file = file, .ghostFlags = m_view.IsControlled() ? uint32_t(kAvGhostIsOwn) : 0, .other = other});
}

// An effect waits in m_pending while its file is being read. If the file has to be downloaded first, only lasting
// effects wait: others would come too late, and Create leaves them out.
void CharEffectModels::Show(const CharEffectModel& effect) {
    const bool lasts = effect.role != CharEffectModel::Role::kPassing;
    const bool mustWait = lasts && effect.file && !FileExists(effect.file);
    if (!mustWait && AvPreloadModelFile(effect.file)) return Create(effect);
    m_pending.push_back(effect);
}

void CharEffectModels::RetryPending() {
    for (const CharEffectModel& effect : std::exchange(m_pending, {})) Show(effect);
}

void CharEffectModels::End(CharEffectModel::Role role) {
    std::erase_if(m_pending, [=](const CharEffectModel& effect) { return effect.role == role; });
    if (role == CharEffectModel::Role::kWake) AvGhostExpire(AvGhostFind(m_view.Id()), 0);
    if (role == CharEffectModel::Role::kDancePartner) AvGhostRelease(std::exchange(m_dancePartner, {}));
}

void CharEffectModels::Create(const CharEffectModel& effect) {
    const uint32_t flags =
        kModelNoImpostor | (effect.ghostFlags & kAvGhostIsOwn ? uint32_t(kModelHasImportantSounds) : 0);
    const Owned model(AvCreateEffectModel(effect.file, effect.place.value_or(m_view.Position()), flags));
    if (!model) return;
    ModelSetLayer(model, kEffectStatsLayer);
    const bool isPassing = effect.role == CharEffectModel::Role::kPassing,
               isBeam = ModelGetFileFlags(model) & kModelFileIsBeam;
    const bool isAttached = isPassing && !effect.place && !isBeam && AttachToBody(model, effect, flags);
    if (isAttached) return;

    const float seconds = isPassing ? kAvUntilSequenceEnds : kAvNever;
    const uint32_t sequence =
        effect.role == CharEffectModel::Role::kWake ? m_view.feet.WaterWakeSequence() : effect.sequence;
    const AvVfx ghost = effect.place ? AvGhostCreate(model, sequence, seconds, *effect.place, effect.ghostFlags)
                                     : AvGhostCreateOnAgent(model, sequence, seconds, m_view.Id(), effect.ghostFlags);
    if (!effect.place && (!isPassing || isBeam || ModelGetInfoFlags(model) & kModelInfoFollows))
        AvGhostBind(ghost, m_view.Id());
    if (AgAgentExists(effect.other)) {
        if (isBeam)
            AvGhostSetBeamTarget(ghost, effect.other);
        else if (ModelGetInfoFlags(model) & kModelInfoFacesOther)
            AvGhostFaceAgent(ghost, effect.other);
    }
    AvGhostSetScale(ghost, effect.scale);
    if (effect.team) AvGhostTint(ghost, effect.team);
    if (effect.role == CharEffectModel::Role::kDancePartner) AvGhostRelease(std::exchange(m_dancePartner, ghost));
}

// Attaches the effect to the character, or leaves it out if nothing is drawn. Returns false if the effect's file asks
// for no link point.
bool CharEffectModels::AttachToBody(HModel model, const CharEffectModel& effect, uint32_t flags) {
    constexpr uint32_t kBothHandsPoint = 0x1D0CF4FE, kLinkFlags = kModelLinkUntilDone | kModelLinkOwnAlpha;
    const uint32_t point = ModelGetAttachKey(model);
    if (!point) return false;
    if (!AvWorldIsDrawn()) return true;
    ModelAttach(m_view.Model(), point == kBothHandsPoint ? kCpsLinkLeftHand : point, model, kLinkFlags);
    if (point == kBothHandsPoint) {
        const Owned second(AvCreateEffectModel(effect.file, m_view.Position(), flags));
        ModelSetLayer(second, kEffectStatsLayer);
        ModelAttach(m_view.Model(), kCpsLinkRightHand, second, kLinkFlags);
    }
    return true;
}
