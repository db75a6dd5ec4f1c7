#include "Const/ConstMatch.h"

#include "Base/rtl/Random.h"
#include "Const/ConstSkill.h"
#include "Const/ConstTable.h"

namespace {

using Skills = std::vector<uint32_t>;

struct Pools {
    Skills common, elite;
    Skills pickA, pickB;  // more common skills: every deck gets one from each of these lists
};
ConstTable<Pools> s_skillPools(ConstFile::kDecks, kConstProfessions,
                               {{"common", &Pools::common, kConstSkills},
                                {"elite", &Pools::elite, kConstSkills},
                                {"pickA", &Pools::pickA, kConstSkills},
                                {"pickB", &Pools::pickB, kConstSkills}});

// The professions' shares of a deck, in the order in which they are drawn.
struct Share {
    uint32_t profession;
    uint32_t commonCount, eliteCount;                           // in a deck of the usual size
    std::array<uint32_t, 2> always = {kSkillNone, kSkillNone};  // common skills that aren't left to chance
};
constexpr Share kShares[] = {
    {7, 17, 3, {814, kSkillNone}},
    {5, 20, 5, {40, kSkillNone}},
    {4, 20, 5, {115, kSkillNone}},
    {6, 20, 5, {180, kSkillNone}},
    {3, 16, 4},
    {1, 17, 3, {1, kSkillNone}},
    {2, 19, 4, {446, 3068}},
    {10, 17, 3, {1506, kSkillNone}},
    {8, 16, 4},
    {9, 17, 3, {1584, kSkillNone}},
};
constexpr uint32_t kSkillsAtDeckEnd[] = {0, 2};  // 0 is a skill, too; none is kSkillNone

const Share& ShareOf(uint32_t profession) {
    const Share* share = std::ranges::find(kShares, profession, &Share::profession);
    EdCheck(share != std::end(kShares));
    return *share;
}

enum class Pool { kCommon, kElite };

// Returns the seed for drawing from one pool. The deck's generator first gives the seeds of all common pools, then
// those of the elite pools.
uint32_t PoolSeed(uint32_t seed, const Share& share, Pool pool) {
    RandomPm generator;
    RandomSeed(generator, seed);
    size_t earlierSeeds = size_t(&share - kShares);
    if (pool == Pool::kElite) earlierSeeds += std::size(kShares);
    for (size_t i = 0; i < earlierSeeds; ++i) RandomNext(generator);
    return RandomNext(generator);
}

void DrawCommon(Skills& deck, uint32_t seed, uint32_t size, const Share& share) {
    // Falls below 0 if a small deck has no room for the skills that it always has.
    int32_t count = int32_t(ConstSealedDeckCommonCount(size, share.profession));
    for (uint32_t skill : share.always)
        if (skill != kSkillNone) {
            deck.push_back(skill);
            --count;
        }
    const Pools& pools = s_skillPools[share.profession];
    ConstSealedDeckDraw(deck, pools.common, pools.pickA, pools.pickB, PoolSeed(seed, share, Pool::kCommon), count);
}

void DrawElite(Skills& deck, uint32_t seed, uint32_t size, const Share& share) {
    ConstSealedDeckDraw(deck, s_skillPools[share.profession].elite, {}, {}, PoolSeed(seed, share, Pool::kElite),
                        int32_t(ConstSealedDeckExclusiveCount(size, share.profession)));
}

}  // namespace

TextId ConstTournamentGet(uint32_t index) {
    constexpr TextId kFirstTwo[] = {59135, 75506}, kThird = 81892;
    EdCheck(index < kConstPrizeTexts);
    return index < 2 ? kFirstTwo[index] : kThird + index - 2;
}

CodedString ConstTournamentFormatRound(const ConstTournamentProgress& progress) {
    constexpr TextId kByFormat[] = {73504, 73499, 73500, 73501, 73497}, kOther = 73496;
    const TextId text = progress.format < std::size(kByFormat) ? kByFormat[progress.format] : kOther;
    return TextEncodeFormat(text, {{kNum1, progress.count}, {kNum2, progress.current}});
}

TextId ConstObserveGetText(uint32_t index) {
    return ConstCheckedAt<TextId[kConstObserveTexts]>({2663, 2664, 2665, 2666, 2667, 2668, 2669, 65454, 69103, 69104},
                                                      index);
}

TextId ConstObserveGetText2(uint32_t index) {
    constexpr TextId kFrom1[] = {2684, 2685,  2686,  2687,  2688,  2689,  2690,  2691,  2692,  2693,  2694,  2695,
                                 2696, 34457, 59961, 59960, 59959, 59958, 59957, 59966, 59965, 59964, 59963, 59962};
    constexpr TextId kFrom100[] = {2697, 2698, 31743};
    if (index >= 1 && index < 1 + std::size(kFrom1)) return kFrom1[index - 1];
    if (index >= 100 && index < 100 + std::size(kFrom100)) return kFrom100[index - 100];
    return kTextNone;
}

const ConstFeat& ConstFeatGet(uint32_t feat) {
    // Feats 9 and 10 differ only in their ids.
    static constexpr ConstFeat kFeats[kConstFeats] = {
        {0, 3, kTextNone, 10}, {1, 272, 32475, 50}, {2, 230, 32476, 50},   {3, 273, 32474, 50}, {4, 234, 32477, 50},
        {5, 274, 32473, 50},   {6, 545, 40966, 50}, {7, 554, 40968, 50},   {8, 555, 40970, 50}, {9, 467, 58567, 100},
        {10, 467, 58567, 100}, {11, 37, 62388, 50}, {12, 868, 97484, 100},
    };
    return ConstCheckedAt(kFeats, feat);
}

bool ConstSealedDeckIsMap(uint32_t map) { return map == 796 || (map >= 823 && map <= 836); }
bool ConstSealedDeckIsOpenMap(uint32_t map) { return map >= 721 && map <= 725; }

// Unless the deck has the usual size, a quarter of its skills are elite.
uint32_t ConstSealedDeckCommonCount(uint32_t size, uint32_t profession) {
    const Share& share = ShareOf(profession);
    return size == kSealedDeckUsualSize ? share.commonCount : size - size / 4;
}
uint32_t ConstSealedDeckExclusiveCount(uint32_t size, uint32_t profession) {
    const Share& share = ShareOf(profession);
    return size == kSealedDeckUsualSize ? share.eliteCount : size / 4;
}

void ConstSealedDeckDraw(Skills& deck, std::span<const uint32_t> pool, std::span<const uint32_t> listA,
                         std::span<const uint32_t> listB, uint32_t seed, int32_t count) {
    RandomPm generator;
    RandomSeed(generator, seed);
    Skills candidates;
    auto drawFromLast = [&](size_t range) {
        const size_t start = candidates.size() - range;
        auto drawn = candidates.begin() + ptrdiff_t(start + RandomNext(generator) % range);
        deck.push_back(*drawn);
        candidates.erase(drawn);
        --count;
    };
    for (std::span<const uint32_t> list : {listA, listB}) {
        candidates.insert(candidates.end(), list.begin(), list.end());
        if (!list.empty()) drawFromLast(list.size());
    }
    candidates.insert(candidates.end(), pool.begin(), pool.end());
    while (count > 0 && !candidates.empty()) drawFromLast(candidates.size());
}

Skills ConstSealedDeckBuild(uint32_t seed, uint32_t size, uint32_t profession, bool skipsElite) {
    EdCheck(profession <= kConstProfessions);
    Skills deck;
    if (!seed) return deck;
    const bool wantsAll = profession == kConstProfessions;
    for (const Share& share : kShares) {
        if (!wantsAll && profession != share.profession) continue;
        DrawCommon(deck, seed, size, share);
        if (!skipsElite) DrawElite(deck, seed, size, share);
    }
    if (wantsAll || profession == 0)
        for (uint32_t skill : kSkillsAtDeckEnd) deck.push_back(skill);
    return deck;
}

bool ConstSealedDeckContains(uint32_t skill, uint32_t seed, uint32_t profession, bool isElite) {
    if (!seed) return true;
    if (!profession) return std::ranges::count(kSkillsAtDeckEnd, skill) > 0;
    Skills deck;
    if (isElite)
        DrawElite(deck, seed, kSealedDeckUsualSize, ShareOf(profession));
    else
        DrawCommon(deck, seed, kSealedDeckUsualSize, ShareOf(profession));
    return std::ranges::count(deck, skill) > 0;
}
