// The server's reports about characters, kept until it is time to show them.
//
// Each character plays its actions one after another. An effect that is reported right after a blow, a shot or a spell
// belongs to that action, whomever it affects, and waits until the action is seen to land. So the damage, the flinch
// and the shorter health bar appear when the sword hits, although the server reported everything at once. A character
// that falls behind catches up.
#pragma once

#include <list>

#include "Base/rtl/List.h"
#include "Client/AgentViews.h"
#include "View/Char/CharTimers.h"

struct CharAction;

struct CharLevelUp {
    uint8_t level;
};

struct CharEffect {
    template <class Kind>
    const Kind* AsChange() const {
        const AvCharChange* change = std::get_if<AvCharChange>(&what);
        return change ? std::get_if<Kind>(change) : nullptr;
    }
    bool MakesCharacterFall() const;  // whether the effect kills the character or knocks it down

    std::variant<AvCharEffect, AvCharChange, CharLevelUp> what;
    AvCharView* view = nullptr;
    float actualDelta = 0;  // how much the meter has changed; less than reported at its limits
    bool withoutFlinch = false;
    bool isReactionShown = false;  // the blow's sound and the flinch have already been played
    CharAction* action = nullptr;  // the action that the effect waits for; null: none
    Link<CharEffect> ofAction;
};

struct CharAction {
    ~CharAction();  // lets the effects that still wait for this action happen without it

    AvCharAction what;
    AgentId agent = 0;
    bool hasTwoBlows = false;  // only for attacks
    uint64_t number = 0;       // the action's position among all reports
    double time = 0;           // when the action was reported
    uint64_t timerNumber = 0;  // the number of the AvTimer that the action waits for
    List<CharEffect, &CharEffect::ofAction> effects;
    Link<CharAction> inOrder;
};

class CharEffects {
public:
    explicit CharEffects(AvCharView& view) : m_view(view) {}

    void Queue(const AvCharEffect& effect);
    void Queue(const AvCharChange& change);
    void QueueLevelUp(uint8_t level);

    void ApplyReady();       // applies the first effects in the queue, up to one that waits for an action
    void ApplyWholeQueue();  // also applies those that still wait
    static void ApplyThoseOf(CharAction& action);

private:
    CharEffect& Add();
    void ApplyFirst();
    void ApplyUpTo(const CharEffect& last);

    AvCharView& m_view;
    std::list<CharEffect> m_queue;
};

class CharActions {
public:
    explicit CharActions(AvCharView& view) : m_view(view) {}

    void Queue(const AvCharAction& action);
    void Step();                      // plays the actions that are due; called in every frame
    void Flush();                     // shows everything that is pending at once
    void DropQueued();                // drops the actions that haven't begun, but not their effects
    void FinishImpact(uint32_t key);  // does nothing unless the impact is still queued

    // Plans a moment of an action, such as when a blow lands. The actions that wait for it are completed then.
    AvTimer& Plan(CharMoment moment, float secondsFromNow, uint32_t key = 0);
    void CancelMomentUnlessAwaited(CharMoment moment);  // cancels the oldest one of this kind for which no action waits

private:
    using Actions = std::list<CharAction>;

    void PlayUntilWaiting();  // plays queued actions until the character has to wait
    void LetFirstWaitFor(CharMoment moment, std::optional<uint32_t> key = {});
    void Finish(Actions& list, Actions::iterator action);
    Actions::iterator FirstWaitingFor(const AvTimer& timer);
    bool Release(const AvTimer& timer);  // completes the actions that wait for it; false: there are none
    void OnMoment(const AvTimer& timer);
    void ShowVictimReaction(const AvTimer& timer);

    AvCharView& m_view;
    Actions m_queue;
    Actions m_waiting;  // actions that have begun, but still wait for a moment such as the blow
};

// For all characters.
void AvGiveNextReportedAttackTwoBlows();  // the next attack to be reported, whoever makes it, has two blows
void AvCharDefer(void (*callback)());     // calls back when all actions reported so far are finished
bool AvCharIsLagging();
CharAction* AvCharGetActionOfNextEffects();  // returns the action to which the next reported effect belongs, or null
void AvCharReportsShutdown();
