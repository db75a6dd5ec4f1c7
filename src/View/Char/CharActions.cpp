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

    CharAction* openReport = nullptr;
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
std::optional<CharTrigger> MomentOf(const CharAction& action) {
    using namespace AvAction;
    if (Is<AttackHits, SkillHits>(action)) return CharTrigger::kReaction;
    if (Is<Launch, CastEnds>(action)) return CharTrigger::kHit;
    if (Is<AttackMisses, SkillMisses>(action)) return CharTrigger::kSecondHit;
    return {};
}

void Close(const CharAction& action) {
    if (s_order.openReport == &action) s_order.openReport = nullptr;
}

}  // namespace

CharAction::~CharAction() {
    for (CharEffect* effect : effects) effect->action = nullptr;
    Close(*this);
}

void AvCharAlternateNextAttack() { s_order.nextHasTwoBlows = true; }
CharAction* AvCharGetOpenReport() { return s_order.openReport; }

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
        s_order.openReport = &action;
    else if (!Is<AttackStops, SkillStops, CastInterrupted, NextCastTime>(action))
        s_order.openReport = nullptr;
}

void CharActions::Step() {
    constexpr double kLongestWaitSeconds = 6, kFarBehindSeconds = 2, kCaughtUpSeconds = 0.05;
    auto age = [this] { return m_queue.empty() ? 0 : AvTriggerGetClock() - m_queue.front().time; };
    if (m_view.motion.Has(kCharWaits)) {
        if (age() <= kLongestWaitSeconds) return;
        LogPrintf(kLogProblem, "ActionChar queue congestion");
        m_view.motion.HoldActions(false);
    }
    if (age() < kFarBehindSeconds) return Pump();
    while (age() >= kCaughtUpSeconds) {
        m_view.triggers.Settle([](const AvTimer&) { return true; });  // also the steps, unlike CharTriggers::Flush
        Pump();
    }
}

// Plays the queued actions, at least the first. While the character waits for a moment, such as that of a blow, only
// actions that wait for a moment themselves are begun.
void CharActions::Pump() {
    while (!m_queue.empty()) {
        CharAction& action = m_queue.front();
        if (const std::optional<CharTrigger> moment = MomentOf(action)) {
            Retain(*moment);
            m_view.motion.Engage();
            m_view.motion.HoldActions(true);
        } else if (const auto* impact = std::get_if<AvAction::Impact>(&action.what)) {
            action.inOrder.Unlink();  // callbacks of AvCharDefer don't wait until an arrow lands
            Retain(CharTrigger::kArrival, impact->key);
        } else {
            m_view.deeds.Play(action);
            Finish(m_queue, m_queue.begin());
        }
        if (m_view.motion.Has(kCharWaits) && !m_queue.empty() && !MomentOf(m_queue.front())) return;
    }
}

void CharActions::Flush() {
    m_view.effects.ApplyAll();
    if (!m_view.motion.Has(kCharWaits)) Pump();  // otherwise, the awaited moment has to come first
    while (!m_queue.empty() || !m_view.triggers.IsEmpty()) {
        m_view.triggers.Flush();
        Pump();
    }
    while (!m_retained.empty()) Finish(m_retained, m_retained.begin());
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

void CharActions::Finish(Actions& from, Actions::iterator action) {
    from.erase(action);
    CallDeferred();
}

// The moments for which actions wait.

AvTimer& CharActions::Plan(CharTrigger moment, float delay, uint32_t key) {
    AvTimer& trigger = m_view.triggers.Add(moment, delay, {}, key);
    trigger.action = [this, &trigger] { OnMoment(trigger); };
    return trigger;
}

// Lets the first action wait for `moment`. If no such moment is planned, plans one for now.
void CharActions::Retain(CharTrigger moment, std::optional<uint32_t> key) {
    const AvTimer* awaited = m_view.triggers.FindIf(
        [=](const AvTimer& trigger) { return CharTrigger(trigger.type) == moment && (!key || trigger.key == *key); });
    if (!awaited) awaited = &Plan(moment, 0, key.value_or(0));
    CharAction& action = m_queue.front();
    action.trigger = awaited->number;
    Close(action);
    m_retained.splice(m_retained.end(), m_queue, m_queue.begin());
}

CharActions::Actions::iterator CharActions::FirstWaitingFor(const AvTimer& trigger) {
    return std::ranges::find(m_retained, trigger.number, &CharAction::trigger);
}

void CharActions::CancelOne(CharTrigger type) {
    AvTimer* unused = m_view.triggers.FindIf([&](const AvTimer& trigger) {
        return CharTrigger(trigger.type) == type && FirstWaitingFor(trigger) == m_retained.end();
    });
    if (unused) AvTriggerCancel(*unused);
}

void CharActions::OnMoment(const AvTimer& trigger) {
    switch (CharTrigger(trigger.type)) {
        case CharTrigger::kReaction: return React(trigger);
        case CharTrigger::kHit: {
            m_view.motion.HoldActions(false);
            const bool isAnyReleased = Release(trigger);
            if (isAnyReleased && !m_view.triggers.Find(CharTrigger::kSecondHit)) m_view.deeds.ForgetSkillAndStreak();
            return;
        }
        case CharTrigger::kSecondHit:
            m_view.deeds.Strike(trigger.key, {.withoutFlinch = true});
            m_view.motion.HoldActions(false);
            if (Release(trigger)) m_view.deeds.ForgetSkill();
            return;
        default: Release(trigger);
    }
}

// Completes the actions that have waited for this moment, and returns whether there were any.
bool CharActions::Release(const AvTimer& trigger) {
    bool isAny = false;
    for (Actions::iterator action; (action = FirstWaitingFor(trigger)) != m_retained.end();) {
        isAny = true;
        m_view.deeds.Land(*action);
        CharEffects::ApplyThoseOf(*action);
        Finish(m_retained, action);
    }
    return isAny;
}

// When a blow hits, plays its sound and shows the victim's reaction, just before the damage appears.
void CharActions::React(const AvTimer& trigger) {
    if (FirstWaitingFor(trigger) == m_retained.end()) return;
    const AvTimer* hit = m_view.triggers.Find(CharTrigger::kHit);
    if (!hit) hit = &Plan(CharTrigger::kHit, 0);

    CharEffect* damage = nullptr;
    bool fells = false;
    for (Actions::iterator action; (action = FirstWaitingFor(trigger)) != m_retained.end();) {
        for (CharEffect* effect : action->effects) {
            if (effect->AsChange<AvEffect::Damage>()) damage = effect;
            if (effect->Fells()) fells = true;
        }
        action->trigger = hit->number;  // the action now waits for the hit, after those that already do
        m_retained.splice(m_retained.end(), m_retained, action);
    }
    if (!damage || !m_view.Has(kAvIsDrawn)) return;

    if (fells) damage->withoutFlinch = true;
    damage->hasReacted = true;
    const bool isCritical = damage->AsChange<AvEffect::Damage>()->flags & AvEffect::Damage::kCritical;
    m_view.deeds.Strike(damage->view->Id(), {.isCritical = isCritical, .withoutFlinch = damage->withoutFlinch});
    // The second blow strikes the same victim.
    if (AvTimer* second = m_view.triggers.Find(CharTrigger::kSecondHit)) second->key = damage->view->Id();
}
