// What the server reports of characters, kept until it is time to show it.
//
// Each character plays its actions one after the other. An effect that is reported right after a blow, a shot or a
// spell belongs to that action, whoever it happens to, and waits until the action is seen to land. So the number, the
// flinch and the shorter bar come with the sword, although the server told of all at once. Who falls behind catches up.
#pragma once

#include <list>

#include "Base/rtl/List.h"
#include "Client/AgentViews.h"
#include "View/Char/CharTriggers.h"

struct CharAction;

struct CharLevelUp {
    uint8_t level;
};

struct CharEffect {
    template <class Kind>
    const Kind* As() const {
        const AvCharChange* change = std::get_if<AvCharChange>(&what);
        return change ? std::get_if<Kind>(change) : nullptr;
    }
    bool Fells() const;  // it kills or knocks down

    std::variant<AvCharEffect, AvCharChange, CharLevelUp> what;
    AvCharView* view = nullptr;
    float applied = 0;  // how much of a change the meter could take
    bool spareFlinch = false, hasReacted = false;
    CharAction* action = nullptr;  // that it waits for
    Link<CharEffect> ofAction;
};

struct CharAction {
    ~CharAction();  // its effects wait no longer

    AvCharAction what;
    AgentId agent = 0;
    bool isAlternate = false;  // an attack that follows another at once
    uint64_t number = 0;       // in the order of all reports
    double time = 0;
    uint64_t trigger = 0;  // the number of the one that it waits for
    List<CharEffect, &CharEffect::ofAction> effects;
    Link<CharAction> inOrder;
};

class CharEffects {
public:
    explicit CharEffects(AvCharView& view) : m_view(view) {}

    void Queue(const AvCharEffect& effect);
    void Queue(const AvCharChange& change);
    void QueueLevelUp(uint8_t level);

    void ApplyFree();  // as far as they wait for no action
    void ApplyAll();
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
    void Step();
    void Flush();
    void DropQueued();
    void FinishImpact(uint32_t key);  // one that is still queued

    // The moments of an action, at which those that wait for them go on.
    AvTrigger& Plan(CharTrigger moment, float delay, uint32_t key = 0);
    void CancelOne(CharTrigger type);  // the oldest that nothing waits for

private:
    using Actions = std::list<CharAction>;

    void Pump();
    void Retain(CharTrigger moment, std::optional<uint32_t> key = {});
    void Finish(Actions& from, Actions::iterator action);
    Actions::iterator FirstWaitingFor(const AvTrigger& trigger);
    bool Release(const AvTrigger& trigger);
    void OnMoment(const AvTrigger& trigger);
    void React(const AvTrigger& trigger);

    AvCharView& m_view;
    Actions m_queue;
    Actions m_retained;  // they have been played, and wait for their moment
};

// For all characters.
void AvCharAlternateNextAttack();  // the next attack is an alternate one
void AvCharDefer(void (*callback)());
bool AvCharIsLagging();
CharAction* AvCharGetOpenReport();  // that an effect would belong to now
void AvCharReportsShutdown();
