// CharActions (CharReports.h): the actions that a character has yet to play, and the moments for which they wait.
#include <deque>

#include "Base/rtl/Log.h"
#include "View/Char/AvChar.h"

namespace {

// All unfinished actions in the order of the reports, and the callbacks that wait until the actions before them are
// finished.
struct Order {
    struct Deferred {
        void (*callback)();
        uint64_t number;
        double time;
    };
    List<CharAction, &CharAction::inOrder> actions;
    std::deque<Deferred> deferred;
    uint64_t lastNumber = 0;

    CharAction* actionOfNextEffects = nullptr;
    bool nextHasTwoBlows = false;
};
Order& s_order = *new Order;  // never destroyed, because the actions of views use it until the end

void CallDeferred() {
    while (!s_order.deferred.empty() &&
           (s_order.actions.IsEmpty() || s_order.deferred.front().number < s_order.actions.First()->number)) {
        const auto callback = s_order.deferred.front().callback;
        s_order.deferred.pop_front();
        callback();
    }
}

template <class... Kinds>
bool Is(const CharAction& action) {
    return (std::holds_alternative<Kinds>(action.what) || ...);
}

// Returns the moment of the character's own blow or spell for which the action waits, if it does.
std::optional<CharMoment> MomentOf(const CharAction& action) {
    using namespace AvAction;
    if (Is<AttackHits, SkillHits>(action)) return CharMoment::kReaction;
    if (Is<Launch, CastEnds>(action)) return CharMoment::kHit;
    if (Is<AttackMisses, SkillMisses>(action)) return CharMoment::kSecondHit;
    return {};
}

void DetachNextEffects(const CharAction& action) {
    if (s_order.actionOfNextEffects == &action) s_order.actionOfNextEffects = nullptr;
}

}  // namespace

CharAction::~CharAction() {
    for (CharEffect* effect : effects) effect->action = nullptr;
    DetachNextEffects(*this);
}

void AvGiveNextReportedAttackTwoBlows() { s_order.nextHasTwoBlows = true; }
CharAction* AvCharGetActionOfNextEffects() { return s_order.actionOfNextEffects; }

void AvCharDefer(void (*callback)()) {
    if (s_order.actions.IsEmpty() && s_order.deferred.empty()) return callback();
    s_order.deferred.push_back({callback, ++s_order.lastNumber, AvTriggerGetClock()});
}

// Returns whether the oldest report has waited too long. The first seconds on a map don't count: files are being read
// then, and everything is slow.
bool AvCharIsLagging() {
    constexpr double kSettledSeconds = 30, kLongestSeconds = 5;
    const double now = AvTriggerGetClock();
    double oldest = s_order.deferred.empty() ? now : s_order.deferred.front().time;
    if (const CharAction* action = s_order.actions.First()) oldest = std::min(oldest, action->time);
    return now > kSettledSeconds && now - oldest > kLongestSeconds;
}

void AvCharReportsShutdown() {
    s_order.deferred.clear();
    s_order.nextHasTwoBlows = false;
}

// Queueing and playing actions.

void CharActions::Queue(const AvCharAction& what) {
    using namespace AvAction;
    CharAction& action = m_queue.emplace_back();
    action.what = what;
    action.agent = m_view.Id();
    action.number = ++s_order.lastNumber;
    action.time = AvTriggerGetClock();
    if (Is<Attack, UseSkill>(action)) action.hasTwoBlows = std::exchange(s_order.nextHasTwoBlows, false);
    s_order.actions.InsertLast(&action);

    // Effects that are reported next belong to this action if it waits for a moment. Otherwise they belong to none.
    // The four kinds below change nothing: they may come between an action and its effects.
    if (MomentOf(action) || Is<Impact>(action))
        s_order.actionOfNextEffects = &action;
    else if (!Is<AttackStops, SkillStops, CastInterrupted, NextCastDuration>(action))
        s_order.actionOfNextEffects = nullptr;
}

void CharActions::Step() {
    constexpr double kLongestWaitSeconds = 6, kFarBehindSeconds = 2, kCaughtUpSeconds = 0.05;
    auto age = [this] { return m_queue.empty() ? 0 : AvTriggerGetClock() - m_queue.front().time; };
    if (m_view.motion.Has(kCharWaits)) {
        if (age() <= kLongestWaitSeconds) return;
        LogPrintf(kLogProblem, "ActionChar queue congestion");
        m_view.motion.SetActionsHeld(false);
    }
    if (age() < kFarBehindSeconds) return PlayUntilWaiting();
    while (age() >= kCaughtUpSeconds) {
        m_view.timers.FireOrCancelAll([](const AvTimer&) { return true; });  // also the steps, unlike CharTimers::Flush
        PlayUntilWaiting();
    }
}

// Plays the queued actions, at least the first. While the character waits for a moment, such as that of a blow, only
// actions that wait for a moment themselves are begun.
void CharActions::PlayUntilWaiting() {
    while (!m_queue.empty()) {
        CharAction& action = m_queue.front();
        if (const std::optional<CharMoment> moment = MomentOf(action)) {
            LetFirstWaitFor(*moment);
            m_view.motion.Engage();
            m_view.motion.SetActionsHeld(true);
        } else if (const auto* impact = std::get_if<AvAction::Impact>(&action.what)) {
            action.inOrder.Unlink();  // callbacks of AvCharDefer don't wait until an arrow lands
            LetFirstWaitFor(CharMoment::kArrival, impact->key);
        } else {
            m_view.combat.Play(action);
            Finish(m_queue, m_queue.begin());
        }
        if (m_view.motion.Has(kCharWaits) && !m_queue.empty() && !MomentOf(m_queue.front())) return;
    }
}

void CharActions::Flush() {
    m_view.effects.ApplyWholeQueue();
    if (!m_view.motion.Has(kCharWaits)) PlayUntilWaiting();  // otherwise, the awaited moment has to come first
    while (!m_queue.empty() || !m_view.timers.IsEmpty()) {
        m_view.timers.Flush();
        PlayUntilWaiting();
    }
    while (!m_waiting.empty()) Finish(m_waiting, m_waiting.begin());
}

void CharActions::DropQueued() {
    while (!m_queue.empty()) Finish(m_queue, m_queue.begin());
}

void CharActions::FinishImpact(uint32_t key) {
    const auto found = std::ranges::find_if(m_queue, [=](const CharAction& action) {
        const auto* impact = std::get_if<AvAction::Impact>(&action.what);
        return impact && impact->key == key;
    });
    if (found == m_queue.end()) return;
    CharEffects::ApplyThoseOf(*found);
    Finish(m_queue, found);
}

void CharActions::Finish(Actions& list, Actions::iterator action) {
    list.erase(action);
    CallDeferred();
}

// The moments for which actions wait.

AvTimer& CharActions::Plan(CharMoment moment, float secondsFromNow, uint32_t key) {
    AvTimer& timer = m_view.timers.Add(moment, secondsFromNow, {}, key);
    timer.action = [this, &timer] { OnMoment(timer); };
    return timer;
}

// Lets the first action wait for `moment`. If no such moment is planned, plans one for now.
void CharActions::LetFirstWaitFor(CharMoment moment, std::optional<uint32_t> key) {
    const AvTimer* awaited = m_view.timers.FindIf(
        [=](const AvTimer& timer) { return CharMoment(timer.type) == moment && (!key || timer.key == *key); });
    if (!awaited) awaited = &Plan(moment, 0, key.value_or(0));
    CharAction& action = m_queue.front();
    action.timerNumber = awaited->number;
    DetachNextEffects(action);
    m_waiting.splice(m_waiting.end(), m_queue, m_queue.begin());
}

CharActions::Actions::iterator CharActions::FirstWaitingFor(const AvTimer& timer) {
    return std::ranges::find(m_waiting, timer.number, &CharAction::timerNumber);
}

void CharActions::CancelMomentUnlessAwaited(CharMoment moment) {
    AvTimer* unused = m_view.timers.FindIf([&](const AvTimer& timer) {
        return CharMoment(timer.type) == moment && FirstWaitingFor(timer) == m_waiting.end();
    });
    if (unused) AvTriggerCancel(*unused);
}

void CharActions::OnMoment(const AvTimer& timer) {
    switch (CharMoment(timer.type)) {
        case CharMoment::kReaction: return ShowVictimReaction(timer);
        case CharMoment::kHit: {
            m_view.motion.SetActionsHeld(false);
            const bool isAnyReleased = Release(timer);
            if (isAnyReleased && !m_view.timers.Find(CharMoment::kSecondHit))
                m_view.combat.ForgetSkillAndProjectileStreak();
            return;
        }
        case CharMoment::kSecondHit:
            m_view.combat.ShowBlowLanding(timer.key, {.withoutFlinch = true});
            m_view.motion.SetActionsHeld(false);
            if (Release(timer)) m_view.combat.ForgetSkill();
            return;
        default: Release(timer);
    }
}

// Completes the actions that have waited for this moment, and returns whether there were any.
bool CharActions::Release(const AvTimer& timer) {
    bool isAny = false;
    for (Actions::iterator action; (action = FirstWaitingFor(timer)) != m_waiting.end();) {
        isAny = true;
        m_view.combat.Complete(*action);
        CharEffects::ApplyThoseOf(*action);
        Finish(m_waiting, action);
    }
    return isAny;
}

// When a blow hits, plays its sound and shows the victim's reaction, just before the damage appears.
void CharActions::ShowVictimReaction(const AvTimer& timer) {
    if (FirstWaitingFor(timer) == m_waiting.end()) return;
    const AvTimer* hit = m_view.timers.Find(CharMoment::kHit);
    if (!hit) hit = &Plan(CharMoment::kHit, 0);

    CharEffect* damage = nullptr;
    bool falls = false;
    for (Actions::iterator action; (action = FirstWaitingFor(timer)) != m_waiting.end();) {
        for (CharEffect* effect : action->effects) {
            if (effect->AsChange<AvEffect::Damage>()) damage = effect;
            if (effect->MakesCharacterFall()) falls = true;
        }
        action->timerNumber = hit->number;  // the action now waits for the hit, after those that already do
        m_waiting.splice(m_waiting.end(), m_waiting, action);
    }
    if (!damage || !m_view.Has(kAvIsDrawn)) return;

    if (falls) damage->withoutFlinch = true;
    damage->isReactionShown = true;
    const bool isCritical = damage->AsChange<AvEffect::Damage>()->flags & AvEffect::Damage::kCritical;
    m_view.combat.ShowBlowLanding(damage->view->Id(),
                                  {.isCritical = isCritical, .withoutFlinch = damage->withoutFlinch});
    // The second blow strikes the same victim.
    if (AvTimer* second = m_view.timers.Find(CharMoment::kSecondHit)) second->key = damage->view->Id();
}
