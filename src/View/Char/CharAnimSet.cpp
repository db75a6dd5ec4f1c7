#include "View/Char/CharAnimSet.h"

#include <algorithm>
#include <map>

#include "Base/rtl/NameKey.h"
#include "Base/rtl/Random.h"
#include "Base/rtl/Time.h"

namespace {

constexpr auto kIdleVariants = NameKeys({"eyawn", "ebored", "eprimp", "estretc", "enodoff", "eponder"});

struct Cached {
    std::shared_ptr<CharAnimSet> set;
    std::optional<uint32_t> spareSince;
};
std::map<std::u16string, Cached> s_cache;  // by the name of the file
uint32_t s_lastCleanUp = 0;

void CleanUp() {
    constexpr uint32_t kCleanUpMs = 15'000, kSpareMs = 60'000;
    const uint32_t now = TimeGetMs();
    if (now - s_lastCleanUp < kCleanUpMs) return;
    s_lastCleanUp = now;
    for (auto& [name, cached] : s_cache) {
        const bool isUnused = cached.set.use_count() == 1;  // only the cache has it
        if (isUnused && !cached.spareSince) cached.spareSince = now;
    }
    std::erase_if(s_cache, [=](const auto& entry) { return now - entry.second.spareSince.value_or(now) > kSpareMs; });
}

}  // namespace

CharAnimSet::CharAnimSet(std::vector<uint32_t> sequenceIds, std::vector<uint32_t> linkKeys, bool hasIdleVariants)
    : m_ids(std::move(sequenceIds)), m_linkKeys(std::move(linkKeys)) {
    std::ranges::sort(m_linkKeys);
    for (uint32_t id : kIdleVariants)
        if (hasIdleVariants && VariantsOf(id).count) m_idleVariants.push_back(id);
}

ModelSequenceRange CharAnimSet::VariantsOf(uint32_t id) const {
    const auto [first, end] = std::equal_range(m_ids.begin(), m_ids.end(), id);
    return {uint32_t(first - m_ids.begin()), uint32_t(end - first)};
}

ModelSequenceRange CharAnimSet::Search(CharStance stance, CharState state) const {
    const CharStateRow& row = CharStateGet(state);
    // The stance's own letter and those of similar stances, and then the letters of all stances.
    std::string letters = CharStanceGetLettersBySimilarity(stance);
    for (size_t other = 0; other < size_t(CharStance::kCount); ++other)
        letters += *CharStanceGetLettersBySimilarity(CharStance(other));

    for (uint32_t wanted : row.families)
        for (uint32_t standIn = 0; standIn <= 2; ++standIn) {  // 0: the wanted family itself
            const uint32_t family = AvSeqAlias(wanted, standIn);
            if (family == kAvNoFamily) continue;
            const bool onlyOwnStance = standIn == 0 && row.traits & CharStateRow::kOwnStanceFirst;
            for (char letter : letters) {
                if (const ModelSequenceRange found = VariantsOf(NameKeyWithPrefix(letter, family)); found.count)
                    return found;
                if (onlyOwnStance) break;
            }
        }
    return {};
}

std::optional<CharSequence> CharAnimSet::Find(CharStance stance, CharState state) {
    EdCheck(state < CharState::kNone);
    std::optional<ModelSequenceRange>& answer = m_answers[size_t(state)][size_t(stance)];
    if (!answer) answer = Search(stance, state);
    if (!answer->count) return {};
    return CharSequence{m_ids[answer->first], int32_t(answer->first + RandomGetU32() % answer->count)};
}

// Has no id, because no state has asked for this sequence.
CharSequence CharAnimSet::Fallback() const { return {.index = m_ids.empty() ? kAvNoSequence : 0}; }

// Tries the stance itself, the two most similar ones, and then bare hands.
std::optional<CharSequence> CharAnimSet::FindSkillSequence(CharStance stance, uint32_t family) const {
    const char* letters = CharStanceGetLettersBySimilarity(stance);
    for (char letter : {letters[0], letters[1], letters[2], *CharStanceGetLettersBySimilarity(CharStance::kUnarmed)})
        if (const ModelSequenceRange found = VariantsOf(NameKeyWithPrefix(letter, family)); found.count)
            return CharSequence{family, int32_t(found.first)};
    return {};
}

std::optional<uint32_t> CharAnimSet::RandomIdleVariant() const {
    if (m_idleVariants.empty()) return {};
    return m_idleVariants[RandomGetU32() % m_idleVariants.size()];
}

bool CharAnimSet::HasLinkPoint(uint32_t key) const { return std::ranges::binary_search(m_linkKeys, key); }

std::shared_ptr<CharAnimSet> CharAnimSetAcquire(HModel model, bool hasIdleVariants) {
    CleanUp();
    Cached& cached = s_cache[ModelCopyFileName(model)];
    // Makes a new set if the file has arrived or been replaced since the last one.
    if (std::vector<uint32_t> ids = ModelGetSequenceIds(model); !cached.set || cached.set->SequenceIds() != ids)
        cached.set = std::make_shared<CharAnimSet>(std::move(ids), ModelGetLinkKeys(model), hasIdleVariants);
    cached.spareSince.reset();
    return cached.set;
}

void AvCharAnimShutdown() { s_cache.clear(); }
