// A character's state, the sequence that shows it, and the state that follows. A chosen sequence begins with the next
// draw: if several are chosen in one frame, only the last one is seen.
#pragma once

#include "View/Char/CharAnimSet.h"
#include "View/Char/CharTimers.h"

class CharMotion {
public:
    explicit CharMotion(AvCharView& view) : m_view(view) {}

    CharState State() const { return m_state; }
    uint32_t Priority() const { return CharStateGet(m_state).priority; }
    bool Outranks(CharState other) const { return Priority() > CharStateGet(other).priority; }
    bool Has(CharStateFlags flag) const { return m_flags & flag; }
    bool HasJustAttacked() const { return m_hasJustAttacked; }
    uint32_t SequenceId() const { return m_sequence.id; }
    float PlaybackSpeed() const { return m_playbackSpeed; }
    float KeyDelay(AvSeqKey key) const;  // from the start of the sequence to this key, or 0 if the sequence lacks it
    void SetActionsHeld(bool areHeld) { m_flags = areHeld ? m_flags | kCharWaits : m_flags & ~kCharWaits; }

    // These functions look for a sequence of the current model. Find and FindOrFirst prefer one for the current stance.
    std::optional<CharSequence> Find(CharState state) const;
    CharSequence FindOrFirst(CharState state) const;
    std::optional<CharSequence> FindById(uint32_t id, uint32_t variant = 0) const;

    // These replace whatever is playing. The sequence is stretched or compressed to last `stretchedSeconds`. With
    // kAvNever, it keeps its own length.
    void Play(CharState state, float stretchedSeconds = kAvNever) { Set(state, FindOrFirst(state), stretchedSeconds); }
    void Set(CharState state, CharSequence sequence, float stretchedSeconds = kAvNever);
    // Starts the chosen sequence from its beginning, even if it is a loop that is already playing.
    void Restart() { m_mustRestart = true; }
    // Returns false if the model has no such sequence.
    bool PlayById(CharState state, uint32_t id, uint32_t variant = 0);
    void PlayIdle();
    void PlayMovementOrIdle();  // plays the state for the character's movement, or an idle one
    void ForgetModel();         // called when the character has another model
    // Called when the model's missing files have arrived. Continues a loop that should be playing. Without one,
    // does the same as PlayMovementOrIdle.
    void ResumeOnNewModel();

    void Update();  // changes the state when the character sets out, turns or stops
    void BeginChosenSequence();

    void StartIdleTimer();
    // A character that already lurks when its view is created comes out as soon as it is seen. Others come out when
    // they stop lurking. Emerge does nothing after EmergeOnArrival.
    void EmergeOnArrival();
    void Emerge();
    void KnockDown(float seconds);
    void Flinch(bool isHeavy);

    // A character is engaged for four seconds after each blow. Meanwhile it stands ready to fight.
    bool IsEngaged() const { return m_isEngaged; }
    void Engage();
    void Disengage();

    void PlayScripted(uint32_t id, uint32_t variant, bool loops);
    void EndScriptedLoop();

private:
    CharState MovementState() const;
    void Start(CharSequence sequence, float stretchedSeconds);
    void OnSequenceEnd();
    void Fidget();

    AvCharView& m_view;
    CharState m_state = CharState::kNone;
    uint32_t m_flags = 0;
    bool m_hasJustAttacked = false, m_isEngaged = false, m_hasEmergedOnArrival = false;

    CharSequence m_sequence;
    uint32_t m_variant = 0;  // from the last PlayById
    float m_duration = 1, m_playbackSpeed = 1;
    bool m_loops = false;        // the sequence that has begun is a loop
    bool m_mustBegin = false;    // `m_sequence` begins with the next draw
    bool m_mustRestart = false;  // the model plays `m_sequence` from its start, even if that loop is already playing

    // Not in AvCharView::timers: when a character dies, CharActions::Flush fires those until none is left.
    AvTimers m_idleTimer;
};

struct CharGaitFacts {
    bool limps, isPlayer, isEngaged;
};
// Returns the state for a movement, depending on its speed and on its direction relative to `facing`.
CharState CharMovementState(Vec2 velocity, Vec2 facing, const CharGaitFacts& gait);
