// Finds the sequence with which a model shows a state, such as running, in a stance. Few models have a sequence for
// every state and stance, so the closest match is taken. Characters with the same model file share the results.
#pragma once

#include <memory>

#include "View/Char/CharState.h"
#include "View/Stage/AvSequence.h"

struct CharSequence {
    uint32_t id = kAvNoFamily;  // from FindSkillSequence: only the family
    int32_t index = kAvNoSequence;
};

class CharAnimSet {
public:
    CharAnimSet(std::vector<uint32_t> sequenceIds, std::vector<uint32_t> linkKeys, bool hasIdleVariants);

    std::optional<CharSequence> Find(CharStance stance, CharState state);  // returns a random variant
    CharSequence Fallback() const;                                         // the first sequence, for states without one
    std::optional<CharSequence> FindSkillSequence(CharStance stance, uint32_t family) const;
    std::optional<uint32_t> RandomIdleVariant() const;
    bool HasLinkPoint(uint32_t key) const;
    const std::vector<uint32_t>& SequenceIds() const { return m_ids; }

private:
    ModelSequenceRange VariantsOf(uint32_t id) const;
    ModelSequenceRange Search(CharStance stance, CharState state) const;  // Find keeps the results in m_answers

    const std::vector<uint32_t> m_ids;  // the id of each sequence, in ascending order
    std::vector<uint32_t> m_linkKeys, m_idleVariants;
    std::optional<ModelSequenceRange> m_answers[size_t(CharState::kNone)][size_t(CharStance::kCount)];
};

// Unused sets are kept for a minute, in case another character with the same model appears.
std::shared_ptr<CharAnimSet> CharAnimSetAcquire(HModel model, bool hasIdleVariants);
void AvCharAnimShutdown();
