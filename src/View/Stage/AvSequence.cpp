#include "View/Stage/AvSequence.h"

#include <algorithm>
#include <utility>

#include "Base/rtl/Random.h"

namespace {

constexpr uint32_t kNone = kAvNoFamily;
constexpr uint32_t kInAction = 0x9F04883F;  // what hangs on a character plays this, if it lacks the same sequence

struct Family {
    uint32_t code;
    uint32_t standIns[2];
    bool isAction;
};
constexpr Family kFamilies[] = {
    {0x337C96C1, {0x3712868A, kNone}, true},       {0x34D2901F, {0x337C96C1, 0x3712868A}, true},
    {0x30213BC4, {0x3001EFF5, kNone}, true},       {0x3001DCFE, {0x337C96C1, 0x3712868A}, true},
    {0x33E47BF0, {kNone, kNone}, false},           {0x3001EFF5, {0x338019B5, kNone}, true},
    {0x37128598, {0x3712868A, 0x33E46F23}, false}, {0x33E46E31, {0x33E46F23, kNone}, false},
    {0x370D234D, {0x33E48D3C, kNone}, false},      {0x372F7BDC, {0x33E48DF5, kNone}, false},
    {0x30022D0D, {0x3001CE8E, kNone}, false},      {0x3001CE8E, {0x3001EFF5, kNone}, true},
    {0x3011E7B1, {0x337C96C1, kNone}, true},       {0x35B1C59C, {0x33E46F23, kNone}, false},
    {0x365BD0E4, {0x365BEA51, 0x365BE353}, true},  {0x37136D6F, {0x371386DC, 0x365BEA51}, true},
    {0x372D0C35, {0x372D25A2, 0x365BEA51}, true},  {0x35A3BF31, {0x365BE353, 0x365BEA51}, true},
    {0x365BEA51, {0x37316AC3, 0x365BE353}, true},  {0x371386DC, {0x365BEA51, 0x365BE353}, true},
    {0x372D25A2, {0x365BEA51, 0x365BE353}, true},  {0x304ED229, {0x365BEA51, 0x365BE353}, true},
    {0x304FEF53, {0x365BEA51, 0x365BE353}, true},  {0x37316AC3, {0x365BEA51, 0x365BE353}, true},
    {0x300025FB, {0x33E46F23, kNone}, false},      {0x33E48D3C, {0x33E46F23, kNone}, false},
    {0x305EA15B, {0x30321B82, 0x3158BD67}, true},  {0x34249693, {0x35731EB7, 0x305009BE}, true},
    {0x30398267, {0x305009BE, 0x337C96C1}, true},  {0x3160244C, {0x30398267, 0x305009BE}, true},
    {0x305009BE, {0x3176ABA3, 0x337C96C1}, true},  {0x3176ABA3, {0x305009BE, 0x337C96C1}, true},
    {0x3869A0D8, {0x3712868A, kNone}, false},      {0x37306E37, {0x305009BE, 0x337C96C1}, true},
    {0x30500FF1, {0x37306E37, 0x337C96C1}, true},  {0x35621277, {0x35731EB7, 0x305009BE}, true},
    {0x30321B82, {0x3158BD67, 0x3712868A}, true},  {0x3158BD67, {0x30321B82, 0x3712868A}, true},
    {0x36557AF2, {0x30321B82, 0x3158BD67}, true},  {0x3719E6E0, {0x30321B82, 0x33E46F23}, true},
    {0x300F0B66, {0x3712868A, kNone}, false},      {0x3712868A, {0x33E46F23, kNone}, false},
    {0x33D7112B, {0x300F0B66, 0x3712868A}, false}, {0x33E46F23, {0x3712868A, kNone}, false},
    {0x370D243F, {0x33D7112B, kNone}, false},      {0x372F7CCE, {0x370D243F, kNone}, false},
    {0x338019B5, {kNone, kNone}, false},           {0x36FF1A97, {0x304FEF10, 0x33E46F23}, true},
    {0x304FEF10, {0x36FF1A97, 0x33E46F23}, true},  {0x33E48DF5, {0x33E48D3C, 0x33E46F23}, false},
    {0x36738A6D, {0x338019B5, kNone}, false},      {0x31B7057B, {0x300025FB, 0x33E46F23}, false},
    {0x33BBD495, {0x300F0B66, 0x305009BE}, true},  {0x337428C9, {0x365BE353, kNone}, true},
    {0x3712C1C2, {0x365BE353, kNone}, true},       {0x372C6088, {0x365BE353, kNone}, true},
    {0x365BE353, {0x365BEA51, 0x337428C9}, true},
};

}  // namespace

uint32_t AvSeqAlias(uint32_t family, uint32_t n) {
    EdCheck(n <= 2);
    if (n == 0) return family;
    const Family* found = std::ranges::find(kFamilies, family, &Family::code);
    return found == std::end(kFamilies) ? kNone : found->standIns[n - 1];
}

std::vector<ModelSequenceAlias> AvSeqListAliases() {
    std::vector<ModelSequenceAlias> aliases;
    for (const Family& family : kFamilies)
        if (family.isAction)
            for (char letter : std::string_view("bhwsutpd"))
                aliases.push_back({AvSeqId(family.code, letter), kInAction});
    return aliases;
}

void AvSeqRegisterNames() {
    static bool s_isDone = false;
    if (!std::exchange(s_isDone, true)) ModelSetSequenceAliases(AvSeqListAliases());
}

float AvSeqKeyTime(HModel model, int32_t index, AvSeqKey key) {
    if (index == kAvNoSequence) return kAvNever;
    for (const ModelCue& cue : ModelGetSequenceCues(model, uint32_t(index)))
        if (cue.value == key) return cue.seconds;
    return kAvNever;
}

float AvSeqDuration(HModel model, int32_t index) {
    return index == kAvNoSequence ? 1 : ModelGetSequenceInfo(model, uint32_t(index)).seconds;
}

int32_t AvSeqPickIndex(HModel model, uint32_t id, uint32_t variant) {
    const auto [first, count] = ModelFindSequences(model, id);
    if (count == 0) return kAvNoSequence;
    return int32_t(first + (count == 1 ? 0 : (variant ? variant - 1 : RandomGetU32()) % count));
}
