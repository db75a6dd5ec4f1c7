// Which state a character is in, which sequence shows it, and what follows when that ends. A sequence that is chosen
// begins with the next draw, so that of several in one frame only the last is seen.
#pragma once

#include "View/Char/CharAnimSet.h"
#include "View/Char/CharTriggers.h"

class CharMotion {
public:
    explicit CharMotion(AvCharView& view) : m_view(view) {}

    CharState State() const { return m_state; }
    uint32_t Priority() const { return CharStateGet(m_state).priority; }
    bool Outranks(CharState other) const { return Priority() > CharStateGet(other).priority; }
    bool Has(CharStateFlags flag) const { return m_flags & flag; }
    bool HasJustAttacked() const { return m_hasJustAttacked; }
    uint32_t SequenceId() const { return m_sequence.id; }
    float Speed() const { return m_speed; }
    float KeyDelay(AvSeqKey key) const;  // from its start; 0 if it has none
    void SetWaiting(bool waits) { m_flags = waits ? m_flags | kCharWaits : m_flags & ~kCharWaits; }

    // In the stance of the moment.
    std::optional<CharSequence> Find(CharState state) const;
    CharSequence FindOrFirst(CharState state) const;
    std::optional<CharSequence> FindById(uint32_t id, uint32_t variant = 0) const;

    // Whatever runs. `seconds` stretches the sequence.
    void Play(CharState state, float seconds = kAvNever) { Set(state, FindOrFirst(state), seconds); }
    void Set(CharState state, CharSequence sequence, float seconds = kAvNever);
    void Restart() { m_mustRestart = true; }                            // even if it is the loop that runs already
    bool PlayById(CharState state, uint32_t id, uint32_t variant = 0);  // false: the model has no such sequence
    void PlayIdle();
    void PlayDefault();  // it walks, if it does
    void ForgetModel();  // it has another one
    void TakeUp();       // that one's files had been missing: what it should have shown, if that goes on

    void Update();  // follows the view's movement
    void BeginChosenSequence();

    void StartIdleTimer();
    void BeginSpecialIdle();
    void EndSpecialIdle();
    void KnockDown(float seconds);
    void Flinch(bool isHeavy);

    // For four seconds after each blow it stands ready.
    bool IsEngaged() const { return m_isEngaged; }
    void Engage();
    void Disengage();

    void PlayScripted(uint32_t id, uint32_t variant, bool loops);
    void EndScripted();

private:
    CharState MovementState() const;
    void Start(CharSequence sequence, float seconds);
    void OnSequenceEnd();
    void Fidget();

    AvCharView& m_view;
    CharState m_state = CharState::kNone;
    uint32_t m_flags = 0;
    bool m_hasJustAttacked = false, m_isEngaged = false, m_hasSpecialIdle = false;

    CharSequence m_sequence;
    uint32_t m_variant = 0;
    float m_duration = 1, m_speed = 1;
    bool m_loops = false, m_isChosen = false, m_mustRestart = false;

    AvTriggers m_idleTimer;  // apart from what the character has planned, as it outlasts deaths and catching up
};

// By its velocity as seen from where it faces.
struct CharGait {
    bool limps, isPlayer, isEngaged;
};
CharState CharMovementState(Vec2 velocity, Vec2 facing, const CharGait& gait);
