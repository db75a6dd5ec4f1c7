#include "View/Char/CharCombat.h"

#include "Base/rtl/Random.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstSkill.h"
#include "Engine/Map/Map.h"
#include "View/Char/AvChar.h"
#include "View/Marks/AvProj.h"
#include "View/Marks/AvStreak.h"

namespace {

constexpr float kTwoBlowsFactor = 1.25f;  // an attack with two blows takes longer
constexpr uint32_t kBladeStreak = 1, kArrowStreak = 2;

// The duration of the next cast, whoever makes it, if the server has set one. Otherwise the skill's own time applies.
std::optional<float> s_nextCastSeconds;

void PutTargetInFightStance(AgentId target) {
    if (AvCharView* view = AvCharLookup(target)) view->motion.Engage();
}

struct CastStates {
    CharState channel, cast;
};
CastStates ChooseCastStates(const SkillRecord& skill, float seconds, bool isAtOther) {
    using enum CharState;
    if (skill.flags & kSkillTwoStateCast)
        return skill.type == kSkillTypeGlobal ? CastStates{kChannelGlobal, kCastGlobal}
                                              : CastStates{kChannelTwoState, kCastTwoState};
    constexpr float kLongestQuick = 0.667f, kLongestUsual = 1.5f;
    const CharState channel = isAtOther ? kChannelAtTarget : kChannel;
    if (seconds <= kLongestQuick) return {channel, kCastQuick};
    if (seconds <= kLongestUsual) return {channel, isAtOther ? kCastAtTarget : kCast};
    return {channel, isAtOther ? kCastLongAtTarget : kCastLong};
}

}  // namespace

void AvCharForgetNextCastDuration() { s_nextCastSeconds.reset(); }

void CharCombat::Play(const CharAction& action) {
    std::visit(Overloaded{
                   [&](const AvAction::Attack& it) { Attack(it, action.hasTwoBlows); },
                   [&](const AvAction::UseSkill& it) { UseSkill(it, action.hasTwoBlows); },
                   [&](const AvAction::Cast& it) { Cast(it); },
                   [&](const AvAction::AttackStops&) { StopAttack(); },
                   [&](const AvAction::SkillStops&) { InterruptSkill(); },
                   [&](const AvAction::CastInterrupted&) { InterruptCast(); },
                   [&](const AvAction::NextCastDuration& it) { s_nextCastSeconds = it.seconds; },
                   [&](const AvAction::Equip& it) { m_view.heldItems.Equip(it.viewSlot, it.item); },
                   [&](const AvAction::Unequip& it) { m_view.heldItems.Equip(it.viewSlot, 0); },
                   [&](const AvAction::ReattachComposites&) { m_view.look.RecombineNpcBody(); },
                   [&](const auto& other) {  // gestures; all other kinds wait for a moment, and don't come here
                       if constexpr (requires { m_view.gestures.Play(other); }) m_view.gestures.Play(other);
                   },
               },
               action.what);
}

void CharCombat::Complete(const CharAction& action) {
    auto tellFinished = [&] { FrameBroadcast(kAvSkillFinished, {m_view.Id(), m_skill}); };
    std::visit(Overloaded{
                   [&](const AvAction::AttackHits&) { m_view.attachments.Remove(CharAttachment::kArrow); },
                   [&](const AvAction::Launch& it) { Launch(it); },
                   [&](const AvAction::SkillHits&) { tellFinished(); },
                   [&](const AvAction::CastEnds&) { tellFinished(); },
                   [](const auto&) {},
               },
               action.what);
}

// Attacks.

void CharCombat::Attack(const AvAction::Attack& attack, bool hasTwoBlows) {
    using enum CharState;
    const CharState state = hasTwoBlows                       ? kDoubleAttack
                            : attack.special                  ? kSpecialAttack
                            : m_view.motion.HasJustAttacked() ? kFollowUp
                                                              : kAttack;
    Swing swing = {.state = state,
                   .sequence = m_view.motion.FindOrFirst(state),
                   .seconds = m_attackSeconds,
                   .hasTwoBlows = hasTwoBlows,
                   .weaponStreak = kBladeStreak,
                   .projectileStreak = kArrowStreak};
    m_projectileStreakKind = 0;
    if (m_view.heldItems.HasChargedWeapon()) {
        constexpr uint32_t kScytheStreak = 9, kChargedStreak = 10, kHammerStreak = 11;
        const uint32_t type = m_view.heldItems.MainType();
        if (type == kItemTypeSpear) swing.weaponStreak = m_projectileStreakKind = kChargedStreak;  // is also thrown
        if (type == kItemTypeSword) swing.weaponStreak = kChargedStreak;
        if (type == kItemTypeScythe) swing.weaponStreak = kScytheStreak;
        if (type == kItemTypeHammer) swing.weaponStreak = kHammerStreak;
    }
    PlaySwing(swing);
    PutTargetInFightStance(attack.target);
}

CharCombat::Timing CharCombat::PlaySwing(const Swing& swing) {
    constexpr float kStepSeconds = 0.05f;  // from the swish to the victim's reaction, and from that to the damage
    constexpr float kSlack = 0.05f;        // a sequence that hits too early by up to this is slowed down, not delayed
    // When the blows land, as shares of the attack's length. The second one follows this long after the first.
    constexpr float kOnlyBlow = 0.5f, kFirstBlow = 0.4f, kSecondAfterFirst = 0.3f;
    constexpr uint32_t kArrowFile = 8502;
    auto keyTime = [&](AvSeqKey key) { return AvSeqKeyTime(m_view.Model(), swing.sequence.index, key); };
    const uint32_t weapon = m_view.heldItems.MainType();
    if (weapon == kItemTypeBow || weapon == kItemTypeThrown) m_projectileStreakKind = swing.projectileStreak;

    float length = swing.seconds * m_attackFactor * (swing.hasTwoBlows ? kTwoBlowsFactor : 1);
    const float hit = length * (swing.hasTwoBlows ? kFirstBlow : kOnlyBlow);
    // When the sequence hits at its own speed. Not 0, because `hit` is divided by it.
    constexpr float kSoonest = 0.001f;
    const float blow = keyTime(kAvKeyBlow);
    const float ownHit = blow == kAvNever ? kSoonest : std::max(blow, kSoonest);
    // These stay infinite if there is no such moment.
    float nock = weapon == kItemTypeBow ? keyTime(kAvKeyNock) : kAvNever;
    float secondHit = keyTime(kAvKeySecondBlow);
    // This time is also moved or stretched below, as if the sequence had such a key.
    if (secondHit == kAvNever && swing.hasTwoBlows) secondHit = hit + kSecondAfterFirst * length;

    if (ownHit + kSlack < hit) {  // the sequence would hit too early, so it begins later
        const float hold = hit - ownHit;
        nock += hold;
        secondHit += hold;
        m_view.motion.Play(CharState::kAttackHold);
        PlayLater(CharMoment::kAttackGoesOn, hold, swing.state, swing.sequence, swing.weaponStreak);
    } else {
        const float stretch = hit / ownHit;
        nock *= stretch;
        secondHit *= stretch;
        length = AvSeqDuration(m_view.Model(), swing.sequence.index) * stretch;
        m_view.motion.Set(swing.state, swing.sequence, length);
        DrawStreak(swing.weaponStreak, hit);
    }

    auto swish = [this] { AvPlayModelSound(WeaponOrBodyModel(), AvModelSound::kSwing, m_view.SoundPlace()); };
    m_view.timers.Add(CharMoment::kSwingSound, hit - 2 * kStepSeconds, swish);
    m_view.actions.Plan(CharMoment::kReaction, hit - kStepSeconds);
    m_view.actions.Plan(CharMoment::kHit, hit);
    if (std::isfinite(nock))
        m_view.timers.Add(CharMoment::kNock, nock, [this] {
            m_view.attachments.AttachIfMissing(CharAttachment::kArrow, kArrowFile, 0, kCharAttachmentIsBrief);
        });
    if (std::isfinite(secondHit)) {
        // Only one step ahead: there is no reaction between this swish and the hit.
        m_view.timers.Add(CharMoment::kSwingSound, secondHit - kStepSeconds, swish);
        m_view.actions.Plan(CharMoment::kSecondHit, secondHit);
    }
    return {hit, length};
}

// Plays `sequence` after a delay or, if the character has another body by then, that body's sequence for `state`.
void CharCombat::PlayLater(CharMoment moment, float secondsFromNow, CharState state, CharSequence sequence,
                           uint32_t streakKind) {
    m_view.timers.Add(moment, secondsFromNow, [=, this, generation = m_view.look.Generation()] {
        if (generation == m_view.look.Generation())
            m_view.motion.Set(state, sequence);
        else
            m_view.motion.Play(state);
        if (const AvTimer* hit = m_view.timers.Find(CharMoment::kHit))
            DrawStreak(streakKind, float(hit->due - AvTriggerGetClock()));
    });
}

Owned<HModel> CharCombat::WeaponOrBodyModel() const {
    return m_view.heldItems.MainType() == kItemTypeNone ? Owned(HandleDuplicate(m_view.Model()))
                                                        : m_view.look.MainHandModel();
}

void CharCombat::DrawStreak(uint32_t kind, float seconds) {
    if (kind && kind < kConstStreaks && seconds > 0 && m_view.Alpha() && m_view.Has(kAvIsDrawn) && AvWorldIsDrawn())
        AvStreakCreate(kind, WeaponOrBodyModel(), seconds);
}

// Cancels only one moment of each kind: the swish of a second blow may remain.
void CharCombat::CancelSwingMoments() {
    using enum CharMoment;
    m_view.attachments.Remove(CharAttachment::kArrow);
    s_nextCastSeconds.reset();  // a time that no cast has used by now isn't meant for later ones
    for (CharMoment moment : {kAttackGoesOn, kNock, kSwingSound, kReaction, kHit, kSecondHit})
        m_view.actions.CancelMomentUnlessAwaited(moment);
}

void CharCombat::StopAttack() {
    CancelSwingMoments();
    const bool isAttacking = CharStateGet(m_view.motion.State()).traits & CharStateRow::kAttacks;
    if (isAttacking) m_view.motion.PlayMovementOrIdle();
    ForgetSkillAndProjectileStreak();
}

// Skills.

void CharCombat::SetSkillAndPlayEffects(uint32_t id, float activationSeconds) {
    constexpr uint32_t kShortChant = 1587, kLongChant = 1588, kAttackSkill = 620;
    constexpr float kLongChantSeconds = 1.5f;
    m_skill = id;
    const SkillRecord& skill = ConstSkillGet(id);
    auto play = [this](uint32_t effect) { m_view.effectModels.Play(MsCliGetEffectFile(effect)); };
    for (uint32_t effect : std::span(skill.effects).subspan(1))  // loads the effects that will follow
        if (effect < kConstEffects) AvPreloadModelFile(MsCliGetEffectFile(effect));

    if (skill.type == kSkillTypeChant && (m_view.IsPlayer() || m_view.Record().flags & (kCharHero | kCharHenchman)))
        play(activationSeconds >= kLongChantSeconds ? kLongChant : kShortChant);
    const uint32_t first = skill.effects[0];  // 0 also means none here
    if (first && first < kConstEffects) play(first);
    if (skill.type == kSkillTypeAttack) play(kAttackSkill);
}

std::optional<CharSequence> CharCombat::FindSkillSequence(const SkillRecord& skill) const {
    for (uint32_t family : skill.animations) {
        if (!family) continue;
        if (const auto found = m_view.look.AnimSet().FindSkillSequence(m_view.heldItems.Stance(), family)) return found;
    }
    return {};
}

void CharCombat::UseSkill(const AvAction::UseSkill& use, bool hasTwoBlows) {
    const SkillRecord& skill = ConstSkillGet(use.skill);
    const float seconds = skill.activationSeconds;
    SetSkillAndPlayEffects(use.skill, seconds);
    Timing timing = {seconds, seconds};
    if (skill.type == kSkillTypeAttack) {
        const CharSequence plain =
            m_view.motion.FindOrFirst(hasTwoBlows ? CharState::kDoubleAttack : CharState::kAttack);
        const uint32_t streak = skill.trail;  // also behind the weapon
        m_projectileStreakKind = 0;
        timing = PlaySwing({.state = CharState::kSkill,
                            .sequence = FindSkillSequence(skill).value_or(plain),
                            .seconds = seconds ? seconds : m_attackSeconds,
                            .hasTwoBlows = hasTwoBlows,
                            .weaponStreak = streak,
                            .projectileStreak = streak ? streak : kArrowStreak});
        PutTargetInFightStance(use.target);
    }
    FrameBroadcast(kAvSkillStarted, {m_view.Id(), use.skill, timing.hit, timing.length});
}

void CharCombat::Cast(const AvAction::Cast& cast) {
    constexpr float kShortestSeconds = 0.1f;  // neither shorter casts nor shorter channelling are shown
    const SkillRecord& skill = ConstSkillGet(cast.skill);
    const float seconds = std::exchange(s_nextCastSeconds, {}).value_or(skill.activationSeconds);
    SetSkillAndPlayEffects(cast.skill, seconds);
    if (seconds >= kShortestSeconds) {
        const CastStates states = ChooseCastStates(skill, seconds, cast.target && cast.target != m_view.Id());
        const CharSequence sequence = FindSkillSequence(skill).value_or(m_view.motion.FindOrFirst(states.cast));
        const float keyTime = AvSeqKeyTime(m_view.Model(), sequence.index, kAvKeyBlow);
        const float release = keyTime == kAvNever ? 0 : keyTime;  // when the sequence releases the spell
        if (seconds - release > kShortestSeconds) {
            m_view.motion.Play(states.channel);
            PlayLater(CharMoment::kCastBegins, seconds - release, states.cast, sequence);
        } else {
            const float length = release ? AvSeqDuration(m_view.Model(), sequence.index) * seconds / release : kAvNever;
            m_view.motion.Set(states.cast, sequence, length);
        }
    }
    m_view.actions.Plan(CharMoment::kHit, seconds);
    FrameBroadcast(kAvSkillStarted, {m_view.Id(), cast.skill, seconds, seconds});
}

// Also ends kAttackHold: an attack skill may have put the character into this state, and nothing else would end it.
void CharCombat::InterruptSkill() {
    CancelSwingMoments();
    const CharState state = m_view.motion.State();
    if (state == CharState::kSkill || state == CharState::kAttackHold) m_view.motion.PlayMovementOrIdle();
    ShowInterruption();
}

void CharCombat::InterruptCast() {
    s_nextCastSeconds.reset();
    m_view.actions.CancelMomentUnlessAwaited(CharMoment::kCastBegins);
    m_view.actions.CancelMomentUnlessAwaited(CharMoment::kHit);
    if (m_view.motion.Has(kCharCasts)) m_view.motion.PlayMovementOrIdle();
    AvPlayInterruptSound(m_view.SoundPlace());
    ShowInterruption();
}

void CharCombat::ShowInterruption() {
    constexpr uint32_t kBrokenOffFile = 22223;
    m_view.effectModels.Play(kBrokenOffFile);
    FrameBroadcast(kAvSkillInterrupted, {m_view.Id(), m_skill});
    ForgetSkillAndProjectileStreak();
}

// Projectiles and hits.

void CharCombat::Launch(const AvAction::Launch& launch) {
    constexpr uint32_t kOwnSpear = 143;  // the effect that stands for the spear in the thrower's hand
    constexpr float kTargetHeight = 24, kGroundRadius = 5;
    constexpr uint32_t kMuzzle = 0xAFF10225;         // the link point from which some models shoot
    constexpr float kShortestAudibleFlight = 0.25f;  // in seconds
    const bool hasMuzzle = m_view.look.AnimSet().HasLinkPoint(kMuzzle);
    Vec3 start = m_view.GetAnchorPoint(hasMuzzle ? kMuzzle : kCpsLinkRightHand);
    const float ground = MapGetAltitude({start.x, start.y, m_view.Location().plane}, kGroundRadius);
    const bool isBelowGround = start.z > ground;
    if (isBelowGround) start.z = ground - 1;
    const Vec3 target = {launch.target.x, launch.target.y,
                         MapGetAltitude(launch.target, kGroundRadius) - kTargetHeight};
    m_view.attachments.Remove(CharAttachment::kArrow);

    const uint32_t spear =
        m_view.heldItems.MainType() == kItemTypeSpear ? CharItemIfKnown(m_view.heldItems.MainItem()) : 0;
    const uint32_t file =
        spear && launch.effect == kOwnSpear ? ItCliItemGetInfo(spear).file : MsCliGetEffectFile(launch.effect);
    AvProjLaunch(
        {file, start, target, launch.flightTime, m_projectileStreakKind < kConstStreaks ? m_projectileStreakKind : 0});
    if (m_view.heldItems.Stance() == CharStance::kBow && launch.flightTime > kShortestAudibleFlight)
        AvPlayFlightSound(start, target, launch.flightTime, m_view.IsControlled());
    m_view.actions.Plan(CharMoment::kArrival, launch.flightTime, launch.key);
}

uint32_t CharCombat::RandomHitMaterial() const {
    constexpr EquipSlot kHitAt[] = {kEquipChest, kEquipChest, kEquipChest, kEquipLegs,
                                    kEquipLegs,  kEquipHead,  kEquipFeet,  kEquipHands};
    return m_view.look.HitMaterial(kHitAt[RandomGetU32() % std::size(kHitAt)]);
}

void CharCombat::ShowBlowLanding(AgentId victimId, const CharBlow& blow) {
    constexpr float kHeardFromAfar = 2000;  // a distance scale with which players hear their own shots land far away
    AvCharView* victim = AvCharLookup(victimId);
    if (!victim) return;
    if (!blow.isSilent) {
        const CharStance stance = m_view.heldItems.Stance();
        const bool shoots = stance == CharStance::kBow || stance == CharStance::kWand || stance == CharStance::kStaff;
        const AvHit hit = {
            .weaponClass = blow.damageType ? AvSoundClassOfType(*blow.damageType) : m_view.heldItems.WeaponSoundClass(),
            .materials = victim->combat.RandomHitMaterial(),
            .distanceScale = shoots && m_view.IsControlled() ? kHeardFromAfar : 0,
            .isCritical = blow.isCritical,
            .isDeadly = victim->vitals.Reported().meters[kAvHealth].Value() <= 0};
        AvPlayHitSound(m_view.Model(), hit, {victim->Position(), m_view.IsControlled() || victim->IsControlled()});
    }
    victim->combat.ShowImpact(m_view.Id(), blow.isCritical ? CharImpact::kCritical : CharImpact::kHit);
    if (!blow.withoutFlinch) victim->motion.Flinch(blow.isCritical);
}

void CharCombat::ShowImpact(AgentId attackerId, CharImpact impact) {
    constexpr uint32_t kFiles[] = {9172, 284021, 80843};  // by CharImpact
    constexpr float kHeight = 0.45f;                      // as a share of the character's height
    const AvCharView* attacker = AvCharLookup(attackerId);
    if (!attacker) return;
    Vec2 towards = attacker->Location().Place() - m_view.Location().Place();
    if (!MathVec2NormalizeInPlace(towards)) towards = {1, 0};
    const Vec2 offset = towards * (m_view.Radius() / 2);
    m_view.effectModels.Show(
        {.file = kFiles[size_t(impact)],
         .ghostFlags = m_view.IsControlled() || attacker->IsControlled() ? uint32_t(kAvGhostIsOwn) : 0,
         .place = m_view.Position() + Vec3{offset.x, offset.y, -kHeight * m_view.Height()}});
}
