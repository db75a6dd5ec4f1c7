// CharEffects (CharReports.h): the queue of a character's effects, and how each kind is shown.
#include "Base/rtl/Random.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstEffect.h"
#include "Const/ConstFont.h"
#include "Engine/Map/Map.h"
#include "View/Char/AvChar.h"
#include "View/Char/AvMusic.h"

namespace {

template <class Kind>
bool Is(const CharEffect& effect) {
    const AvCharEffect* what = std::get_if<AvCharEffect>(&effect.what);
    return what && std::holds_alternative<Kind>(*what);
}

// A visitor that shows one effect.
class ShowEffect {
public:
    explicit ShowEffect(const CharEffect& effect)
        : m_effect(effect),
          m_view(*effect.view),
          m_actor(effect.action ? AvCharLookup(effect.action->agent) : nullptr) {}

    void operator()(const AvCharEffect& effect) { std::visit(*this, effect); }
    void operator()(const AvCharChange& change) { std::visit(*this, change); }

    void operator()(const AvEffect::Aura& it) {
        if (!it.isOn) return m_view.attachments.Remove(CharAttachment::kAura, it.aura);
        m_view.attachments.AttachIfMissing(CharAttachment::kAura, ConstAuraGet(it.aura).file, it.aura,
                                           kCharAttachmentFits);
    }
    void operator()(const AvEffect::Quake&) {
        constexpr ChCliShake kShake = {.strength = 16, .seconds = 0.25f};
        FrameBroadcast(kChCliShakeNearAgent, {kShake, m_view.Id()});
    }
    void operator()(const AvEffect::ComboState& it) { m_view.SetComboState(uint8_t(it.value)); }
    void operator()(const AvEffect::Allegiance& it) { m_view.SetAllegiance(ChCliAllegiance(it.allegiance)); }
    void operator()(const AvEffect::KnockDown& it) { m_view.motion.KnockDown(it.seconds); }

    void operator()(const AvEffect::Model& it) { m_view.effectModels.Play(MsCliGetEffectFile(it.effect), it.source); }
    void operator()(const AvEffect::InWorld& it) {
        constexpr float kGroundRadius = 5;
        constexpr uint32_t kLargestScale = 255;  // times the model's own size; the most that a byte can hold
        m_view.effectModels.Show(
            {.file = MsCliGetEffectFile(it.effect),
             .other = it.facedAgent,
             .place = Vec3{it.location.x, it.location.y, MapGetAltitude(it.location, kGroundRadius)},
             .scale = float(std::min(it.scale, kLargestScale)),
             .team = uint8_t(it.team)});
    }
    void operator()(const CharLevelUp& it) {
        constexpr uint32_t kLevelUpFile = 9190;
        m_view.vitals.Shown().level = it.level;
        m_view.effectModels.Show({.file = kLevelUpFile, .ghostFlags = kAvGhostAtMiddle | OwnFlag(m_view.Id())});
        FrameBroadcast(kAvLevelChanged, {m_view.Id(), it.level});
    }

    // Texts and numbers.
    void operator()(const AvEffect::Number& it) {
        m_view.PostOverheadNumber(int32_t(it.value), m_view.Id(), kAvFloatOther);
    }
    void operator()(const AvEffect::Experience& it) {
        constexpr TextId kExperience = 1149;
        ShowPoints(kExperience, it.points, 0xFF00FF00);
    }
    void operator()(const AvEffect::StandingGain& it) {
        constexpr TextId kStanding = 1150;
        constexpr uint32_t kColors[] = {0xFF0000FF, 0xFFFF0000, 0xFFFADC46, 0xFF7D6E96, 0xFFFFFFFF};
        ShowPoints(kStanding, it.points, kColors[std::min<size_t>(it.kind, std::size(kColors) - 1)]);
    }
    void operator()(const AvEffect::Avoided& it) {
        constexpr TextId kTexts[] = {471, 473, 475, 476, 478, 480};
        constexpr uint32_t kBlocked = 0;
        m_view.motion.Engage();
        if (m_actor) {
            m_actor->motion.Engage();
            AvPlayAvoidedSound(m_actor->heldItems.WeaponSoundClass(), m_view.combat.RandomHitMaterial(), it.how,
                               {m_view.Position(), m_view.IsControlled() || m_actor->IsControlled()});
        }
        if (it.how == kBlocked) m_view.combat.ShowImpact(it.attacker, CharImpact::kBlocked);
        if (AvIsControlled(it.attacker))  // m_actor is null if the attacker has no view
            m_view.PostOverheadMessage(TextEncodeId(kTexts[std::min<size_t>(it.how, std::size(kTexts) - 1)]),
                                       0xFFFFFF00, kStyleTitle, kAvFloatGain);  // the kind only matters for numbers
    }

    // Effects on health, energy and status.
    void operator()(const AvEffect::Damage& it) {
        const bool isCritical = it.flags & AvEffect::Damage::kCritical;
        if (!(it.flags & AvEffect::Damage::kOnlyShown))
            m_view.vitals.ChangeHealth(it.source, it.delta, m_effect.actualDelta, it.skill,
                                       isCritical ? kAvFloatOther : kAvFloatOrdinary);
        m_view.attachments.SetHitFlash(true);
        m_view.motion.Engage();
        const float chanceToCry = -2 * it.delta;
        if (RandomGetFloat() < chanceToCry) AvPlayModelSound(m_view.Model(), PainOf(it.delta), m_view.SoundPlace());
        if (!m_actor) return;

        m_actor->motion.Engage();
        const bool isPartyFighting = m_actor->IsInParty() != m_view.IsInParty();
        if (isPartyFighting) AvMusicResetTimer();
        if (m_effect.isReactionShown) return;
        CharBlow blow = {.isCritical = isCritical, .withoutFlinch = m_effect.withoutFlinch};
        blow.isSilent = std::holds_alternative<AvAction::CastEnds>(m_effect.action->what);
        if (const auto* impact = std::get_if<AvAction::Impact>(&m_effect.action->what))
            blow.damageType = impact->damageType;
        m_actor->combat.ShowBlowLanding(m_view.Id(), blow);
    }
    void operator()(const AvEffect::MeterChange& it) {
        constexpr uint32_t kLossFile = 9182, kGainFile = 9185;
        const bool hurts = it.meter == kAvHealth && it.delta < 0;
        if (hurts) {
            m_view.motion.Engage();
            m_view.attachments.SetHitFlash(true);
        }
        if (!it.isOnlyShown && it.meter == kAvHealth)
            m_view.vitals.ChangeHealth(it.source, it.delta, m_effect.actualDelta, it.skill,
                                       it.delta > 0 ? kAvFloatGain : kAvFloatOrdinary);
        if (!it.isOnlyShown && it.meter == kAvEnergy) Meter(kAvEnergy).Add(m_effect.actualDelta);
        // Any change of energy plays the effect for a gain, even a loss or a change of 0.
        if (it.delta || it.meter == kAvEnergy)
            m_view.effectModels.Show(
                {.file = hurts ? kLossFile : kGainFile, .ghostFlags = OwnFlag(m_view.Id()) | OwnFlag(it.source)});
    }
    // Adds the whole change, and not m_effect.actualDelta.
    void operator()(const AvEffect::EnergyChange& it) { Meter(kAvEnergy).Add(it.delta); }
    void operator()(const AvEffect::MeterRate& it) { Meter(it.meter).shownRate = it.rate; }
    void operator()(const AvEffect::MeterMax& it) {
        Meter(it.meter).SetMaximum(it.maximum, m_view.vitals.Shown().IsDead());
    }
    void operator()(const AvEffect::MeterReport& it) {
        Meter(it.meter).reported = it.value;
        Meter(it.meter).reportedRate = it.rate;
    }
    void operator()(const AvEffect::StatusReport& it) { m_view.SetStatus(it.status); }
    void operator()(const AvEffect::StatusChange& it) { m_view.SetStatus(it.status); }

private:
    static uint32_t OwnFlag(AgentId agent) { return AvIsControlled(agent) ? uint32_t(kAvGhostIsOwn) : 0; }
    static AvModelSound PainOf(float delta) {
        return delta > -0.25f  ? AvModelSound::kSlightPain
               : delta > -0.5f ? AvModelSound::kPain
                               : AvModelSound::kGreatPain;
    }
    CharMeter& Meter(AvMeterKind kind) { return m_view.vitals.Shown().meters[kind]; }
    void ShowPoints(TextId text, uint32_t points, uint32_t color) {
        m_view.PostOverheadText(TextEncodeFormat(text, {{kNum1, points}}), color, kStyleLabel);
    }

    const CharEffect& m_effect;
    AvCharView& m_view;
    AvCharView* const m_actor;  // the character whose action caused the effect, or null
};

}  // namespace

bool CharEffect::MakesCharacterFall() const {
    const auto* change = AsChange<AvEffect::StatusChange>();
    return Is<AvEffect::KnockDown>(*this) || (change && change->status & kStatusDead);
}

CharEffect& CharEffects::Add() {
    CharEffect& effect = m_queue.emplace_back();
    effect.view = &m_view;
    effect.action = AvCharGetActionOfNextEffects();
    if (effect.action) effect.action->effects.InsertLast(&effect);
    return effect;
}

// Only the last reported state of a combo counts. If the combo is over, its icon disappears at once.
void CharEffects::Queue(const AvCharEffect& effect) {
    if (const auto* comboState = std::get_if<AvEffect::ComboState>(&effect)) {
        m_queue.remove_if(Is<AvEffect::ComboState>);
        if (!comboState->value) return m_view.SetComboState(0);
    }
    Add().what = effect;
}

void CharEffects::Queue(const AvCharChange& change) {
    CharEffect& effect = Add();
    effect.what = change;
    effect.actualDelta = AvCharDataRecord(m_view.Id(), change);
    // A StatusReport may describe a character who died long ago. After a StatusChange, the death waits to be shown.
    if (const auto* report = effect.AsChange<AvEffect::StatusReport>()) m_view.SetIsDead(report->status & kStatusDead);
    if (const auto* limit = effect.AsChange<AvEffect::MeterMax>()) {
        uint32_t& shownMaximum = m_view.vitals.Shown().meters[limit->meter].maximum;
        if (!shownMaximum) shownMaximum = limit->maximum;  // the first one doesn't wait
    }
}

void CharEffects::QueueLevelUp(uint8_t level) {
    m_view.vitals.Reported().level = level;
    Add().what = CharLevelUp{level};
}

void CharEffects::ApplyFirst() {
    // Takes the effect off the queue first, because showing it may change the queue.
    std::list<CharEffect> taken;
    taken.splice(taken.end(), m_queue, m_queue.begin());
    taken.front().ofAction.Unlink();
    std::visit(ShowEffect(taken.front()), taken.front().what);
}

// Applies the queued effects up to `last`, even those that still wait for an action. A character that is about to fall
// doesn't flinch. A fall by `last` itself doesn't count.
void CharEffects::ApplyUpTo(const CharEffect& last) {
    const auto lastPlace = std::ranges::find_if(m_queue, [&](const CharEffect& effect) { return &effect == &last; });
    if (std::any_of(m_queue.begin(), lastPlace, std::mem_fn(&CharEffect::MakesCharacterFall)))
        std::for_each(m_queue.begin(), lastPlace, [](CharEffect& effect) { effect.withoutFlinch = true; });
    // Counts the effects, because showing them may also remove others, even `last`.
    for (auto count = std::distance(m_queue.begin(), lastPlace) + 1; count && !m_queue.empty(); --count) ApplyFirst();
}

void CharEffects::ApplyReady() {
    while (!m_queue.empty() && !m_queue.front().action) ApplyFirst();
    if (m_queue.empty()) m_view.vitals.SetMetersToReported();
}

void CharEffects::ApplyWholeQueue() {
    if (!m_queue.empty()) ApplyUpTo(m_queue.back());
}

void CharEffects::ApplyThoseOf(CharAction& action) {
    while (const CharEffect* effect = action.effects.First()) {
        CharEffects& effects = effect->view->effects;
        effects.ApplyUpTo(*effect);
        effects.ApplyReady();
    }
}
