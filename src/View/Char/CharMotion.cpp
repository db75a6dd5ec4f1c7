#include "View/Char/CharMotion.h"

#include "Base/rtl/NameKey.h"
#include "Base/rtl/Random.h"
#include "View/Char/AvChar.h"
#include "View/Cinematic/CiCli.h"

using enum CharState;

namespace {

bool ChanceInEight(uint32_t eighths) { return RandomGetU32() % 8 < eighths; }
bool IsEndless(CharState state) { return state == kGestureLoop || state == kScriptedLoop; }
// Whether `state` is one of those from `first` to `last`, in the order of CharState.
bool IsAmong(CharState state, CharState first, CharState last) { return state >= first && state <= last; }

}  // namespace

CharState CharMovementState(Vec2 velocity, Vec2 facing, const CharGaitFacts& gait) {
    constexpr float kRunSpeed = 150, kSprintSpeed = 315;
    // Of 22.5, 67.5, 112.5 and 157.5 degrees.
    constexpr float kCosines[] = {0.92388f, 0.382683f, -0.382683f, -0.92388f};
    // The states for running ahead, diagonally and sideways, each to the right and to the left.
    using Row = CharState[3][2];
    constexpr Row kLimping = {{kLimp, kLimp}, {kLimp, kLimp}, {kLimp, kLimp}};
    constexpr Row kSprinting = {{kSprint, kSprint}, {kSprint, kSprint}, {kRunRight, kRunLeft}};
    constexpr Row kCharging = {{kCharge, kCharge}, {kChargeRight, kChargeLeft}, {kRunRight, kRunLeft}};
    constexpr Row kRunning = {{kRun, kRun}, {kRunAheadRight, kRunAheadLeft}, {kRunRight, kRunLeft}};
    constexpr Row kWalking = {{kWalk, kWalk}, {kWalk, kWalk}, {kWalk, kWalk}};

    const float speed = Vec2Length(velocity), cosine = Vec2Dot(velocity, facing) / speed;
    // 0: ahead, 1: diagonally, 2: sideways, 3: diagonally backwards, 4: backwards
    const auto turn = size_t(std::ranges::count_if(kCosines, [=](float limit) { return cosine <= limit; }));
    const bool isLeft = Vec2Cross(facing, velocity) >= 0;
    const size_t side = isLeft ? 1 : 0;
    if (turn == 4) return kWalkBack;
    if (turn == 3) return isLeft ? kWalkBackLeft : kWalkBackRight;
    if (gait.limps) return kLimping[turn][side];
    if (gait.isPlayer && speed >= kSprintSpeed) return kSprinting[turn][side];
    const Row& states = speed < kRunSpeed ? kWalking : gait.isEngaged ? kCharging : kRunning;
    return states[turn][side];
}

// Choosing states and sequences.

std::optional<CharSequence> CharMotion::Find(CharState state) const {
    return m_view.look.AnimSet().Find(m_view.heldItems.Stance(), state);
}

CharSequence CharMotion::FindOrFirst(CharState state) const {
    return Find(state).value_or(m_view.look.AnimSet().Fallback());
}

std::optional<CharSequence> CharMotion::FindById(uint32_t id, uint32_t variant) const {
    const int32_t index = AvSeqPickIndex(m_view.Model(), id, variant);
    return index == kAvNoSequence ? std::nullopt : std::optional(CharSequence{id, index});
}

CharState CharMotion::MovementState() const {
    const Vec2 velocity = m_view.Velocity();
    if (Vec2Dot(velocity, velocity) == 0)
        return m_view.Has(kAvTurnsLeft) ? kTurnLeft : m_view.Has(kAvTurnsRight) ? kTurnRight : kNone;
    return CharMovementState(velocity, m_view.Facing(),
                             {m_view.HasStatus(kStatusLimps), m_view.IsPlayer(), m_isEngaged});
}

void CharMotion::PlayIdle() {
    if (m_view.IsDead()) return Play(kDead);
    if (m_view.HasStatus(kStatusCrouches)) return Play(kCrouchIdle);
    if (m_view.HasStatus(kStatusSits)) return Play(kSitIdle);
    if (m_isEngaged || (m_view.Record().flags & kCharIsWary && ChanceInEight(2)))
        return Play(ChanceInEight(5) ? kReadyFidget : kReady);
    Play(kIdle);
}

void CharMotion::PlayMovementOrIdle() {
    const CharState movement = MovementState();
    if (m_view.IsDead() || movement == kNone)
        PlayIdle();
    else
        Play(movement);
}

void CharMotion::Update() {
    const CharState movement = MovementState();
    if (movement != kNone) {
        if (movement != m_state && !Outranks(movement)) Play(movement);
    } else if (Has(kCharMoves)) {
        if (m_view.IsPlayer()) StartIdleTimer();  // NPCs may fidget as soon as they stop
        PlayIdle();
    }
}

// Playing sequences.

void CharMotion::Set(CharState state, CharSequence sequence, float stretchedSeconds) {
    const CharStateRow& row = CharStateGet(state);
    m_flags = (m_flags & ~CharStateGet(m_state).flags) | row.flags;
    if (!(row.traits & CharStateRow::kKeepsAttack)) m_hasJustAttacked = row.traits & CharStateRow::kAttacks;
    m_state = state;
    Start(sequence, stretchedSeconds);
}

void CharMotion::Start(CharSequence sequence, float stretchedSeconds) {
    constexpr float kMostSpeed = 50;
    m_view.timers.Cancel(CharMoment::kSequenceEnd);
    m_mustBegin = true;
    const bool goesOn = m_loops && sequence.index == m_sequence.index;
    if (!goesOn) m_mustRestart = true;
    m_sequence = sequence;
    m_duration = AvSeqDuration(m_view.Model(), sequence.index);
    m_playbackSpeed =
        sequence.index == kAvNoSequence || stretchedSeconds == kAvNever ? 1 : m_duration / stretchedSeconds;
    if (m_playbackSpeed > 0 && m_playbackSpeed <= kMostSpeed) return;
    m_view.Log("Animation scale limit exceeded");
    m_playbackSpeed = 1;
}

void CharMotion::ForgetModel() {
    m_view.timers.Cancel(CharMoment::kSequenceEnd);
    m_sequence.index = kAvNoSequence;
    // A character that was just dying doesn't fall again with its new model: it already lies still.
    if (m_state == kDying && Has(kCharWaits)) m_view.OnDyingEnded();
}

// While files are missing, the body is a pillar without sequences. A loop can be chosen even then: ResumeOnNewModel
// plays it later.
bool CharMotion::PlayById(CharState state, uint32_t id, uint32_t variant) {
    const bool isAwaited = IsEndless(state) && !ModelIsBuilt(m_view.Model());
    const std::optional<CharSequence> sequence = FindById(id, variant);
    if (!sequence && !isAwaited) return false;
    m_variant = variant;
    Set(state, sequence.value_or(CharSequence{id}));
    return true;
}

void CharMotion::ResumeOnNewModel() {
    if (!IsEndless(m_state) || !PlayById(m_state, m_sequence.id, m_variant)) PlayMovementOrIdle();
}

float CharMotion::KeyDelay(AvSeqKey key) const {
    const float time = AvSeqKeyTime(m_view.Model(), m_sequence.index, key);
    return time == kAvNever ? 0 : time / m_playbackSpeed;
}

void CharMotion::BeginChosenSequence() {
    const uint32_t playFlags = CharStateGet(m_state).playFlags;
    if (std::exchange(m_mustRestart, false) && m_sequence.index != kAvNoSequence)
        ModelPlaySequenceIndex(m_view.Model(), uint32_t(m_sequence.index),
                               playFlags | (m_view.Has(kAvIsDrawn) ? 0 : uint32_t(kModelPlayAtOnce)));
    if (!std::exchange(m_mustBegin, false)) return;
    m_loops = !(playFlags & kModelPlayOnce);
    m_view.feet.PlanSteps(m_sequence.index);
    m_view.timers.Add(CharMoment::kSequenceEnd, m_duration / m_playbackSpeed, [this] { OnSequenceEnd(); });
}

void CharMotion::OnSequenceEnd() {
    switch (m_state) {
        case kCrouchIdle:
        case kCrouchFidget: return Play(kCrouchIdle);
        case kSitIdle:
        case kSitFidget: return Play(kSitIdle);
        case kIdle:
        case kFidget: return Play(kIdle);
        case kReady:
            if (!m_isEngaged) return PlayIdle();
            return Play(ChanceInEight(5) ? kReadyFidget : kReady);
        case kReadyFidget: return Play(kReady);
        case kGesture:
        case kScripted:
        case kGetUp: return PlayIdle();
        case kGestureLoop:
        case kScriptedLoop: return Start(m_sequence, kAvNever);
        case kPickUp:
        case kRevive:
        case kStagger: return PlayMovementOrIdle();
        case kLieDown: return Play(kLieDown);
        case kDying: return m_view.OnDyingEnded();
        default: break;
    }
    if (IsAmong(m_state, kCrouch, kEmerge)) return PlayMovementOrIdle();
    if (IsAmong(m_state, kWalk, kWalkBackRight) || IsAmong(m_state, kRun, kSprint)) return Start(m_sequence, kAvNever);
    if (IsAmong(m_state, kAttackHold, kCastEnd)) return Play(m_state);
    if (IsAmong(m_state, kAttack, kCastQuick)) {
        Engage();
        PlayMovementOrIdle();
    }
    // All other states last until something else ends them.
}

// Standing about.

void CharMotion::StartIdleTimer() {
    m_idleTimer.CancelAll();
    const float delay = m_view.IsPlayer()                        ? RandomRange(5, 20)
                        : m_view.Record().flags & kCharBystander ? RandomRange(60, 400)
                                                                 : RandomRange(5, 15);
    m_idleTimer.Add(delay, [this] {
        if (!CiCliIsRunning()) Fidget();
        StartIdleTimer();
    });
}

void CharMotion::Fidget() {
    if (m_state == kSitIdle) return Play(kSitFidget);
    if (m_state == kCrouchIdle) return Play(kCrouchFidget);
    if (m_state != kIdle) return;
    if (m_view.Record().flags & kCharBystander)
        if (const std::optional<uint32_t> id = m_view.look.AnimSet().RandomIdleVariant())
            return Set(kGesture, *FindById(*id));  // the set only has variants that the model has, too
    Play(kFidget);
}

void CharMotion::EmergeOnArrival() {
    // The ids of the sequences, by CharData::specialIdle, from 1. The last one has no name.
    constexpr uint32_t kSequences[] = {NameKey("uundrop"), NameKey("uunbust"), NameKey("uundive"),
                                       NameKey("uunhop"),  NameKey("uunrun"),  0x3D020821};
    m_hasEmergedOnArrival = true;
    const size_t number = m_view.vitals.Shown().specialIdle;
    std::optional<CharSequence> special;
    if (number >= 1 && number <= std::size(kSequences)) special = FindById(kSequences[number - 1]);
    if (special)
        Set(kEmerge, *special);
    else
        Play(kEmerge);
}

void CharMotion::Emerge() {
    if (!m_hasEmergedOnArrival) Play(kEmerge);
}

// Fighting.

void CharMotion::Engage() {
    constexpr float kSeconds = 4;
    if (!std::exchange(m_isEngaged, true) && (m_state == kIdle || m_state == kFidget)) Play(kReady);
    m_view.RefreshIsFightingForParty();
    m_view.timers.Cancel(CharMoment::kFightOver);
    m_view.timers.Add(CharMoment::kFightOver, kSeconds, [this] { Disengage(); });
}

void CharMotion::Disengage() {
    if (!std::exchange(m_isEngaged, false)) return;
    m_view.RefreshIsFightingForParty();
    m_view.timers.Cancel(CharMoment::kFightOver);
    if (m_state == kReady || m_state == kReadyFidget) Play(kIdle);
}

void CharMotion::Flinch(bool isHeavy) {
    constexpr ModelBlend kHeavy = {.start = 0, .duration = 0.4f, .fadeIn = 0.1f, .fadeOut = 0.3f, .strength = 0.8f},
                         kLight = {.start = 0, .duration = 0.25f, .fadeIn = 0.05f, .fadeOut = 0.2f, .strength = 0.5f};
    if (Has(kCharIsDown) || m_view.IsDead()) return;
    if (const std::optional<CharSequence> flinch = Find(m_view.HasStatus(kStatusCrouches) ? kCrouchFlinch : kFlinch))
        ModelBlendSequence(m_view.Model(), uint32_t(flinch->index), isHeavy ? kHeavy : kLight);
}

// The character has to stand again after `seconds`, so falling and getting up are sped up if necessary.
void CharMotion::KnockDown(float seconds) {
    if (Outranks(kFall)) return;
    const std::optional<CharSequence> falling = Find(kFall), rising = Find(kGetUp);
    if (!falling || !rising) return Play(kGetUp, seconds);  // if the model lacks kGetUp, plays its first sequence

    float fall = AvSeqDuration(m_view.Model(), falling->index), rise = AvSeqDuration(m_view.Model(), rising->index);
    if (const float both = fall + rise; both > seconds) {
        fall *= seconds / both;
        rise *= seconds / both;
    }
    if (m_state != kFall && m_state != kLieDown) Set(kFall, *falling, fall);
    m_view.timers.Cancel(CharMoment::kGetUp);
    m_view.timers.Add(CharMoment::kGetUp, seconds - rise, [this, rise] {
        if (Has(kCharIsDown) && !Outranks(kGetUp))
            Play(kGetUp, rise);
        else
            PlayIdle();
    });
}

// Cinematics.

void CharMotion::PlayScripted(uint32_t id, uint32_t variant, bool loops) {
    if (Outranks(kScripted)) return;
    PlayById(loops ? kScriptedLoop : kScripted, id, variant);
}

void CharMotion::EndScriptedLoop() {
    if (m_state == kScriptedLoop) PlayMovementOrIdle();
}
