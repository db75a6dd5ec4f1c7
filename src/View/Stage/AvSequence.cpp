#include "View/Stage/AvSequence.h"

#include <algorithm>
#include <utility>

#include "Base/rtl/Random.h"

namespace {

constexpr uint32_t kNone = kAvNoFamily;
// Models that are attached to a character play this sequence if they lack the one for the character's current action.
constexpr uint32_t kInAction = NameKey("imotion");

struct Family {
    uint32_t code;
    uint32_t standIns[2];
    bool isAction;  // kInAction can replace it
};
constexpr Family kFamilies[] = {
    {NameKey("attack"), {NameKey("stdalt"), kNone}, true},
    {NameKey("attcon"), {NameKey("attack"), NameKey("stdalt")}, true},
    {NameKey("death"), {NameKey("fall"), kNone}, true},
    {NameKey("dual"), {NameKey("attack"), NameKey("stdalt")}, true},
    {NameKey("falidl"), {kNone, kNone}, false},
    {NameKey("fall"), {NameKey("struck"), kNone}, true},
    {NameKey("fidalt"), {NameKey("stdalt"), NameKey("stdidl")}, false},
    {NameKey("fididl"), {NameKey("stdidl"), kNone}, false},
    {NameKey("fidsit"), {NameKey("sitidl"), kNone}, false},
    {NameKey("fidtrt"), {NameKey("trtidl"), kNone}, false},
    {NameKey("form"), {NameKey("lurk"), kNone}, false},
    {NameKey("lurk"), {NameKey("fall"), kNone}, true},
    {NameKey("melee"), {NameKey("attack"), kNone}, true},
    {NameKey("pickup"), {NameKey("stdidl"), kNone}, false},
    {NameKey("rnafor"), {NameKey("runfor"), NameKey("wlkfor")}, true},
    {NameKey("rnaflt"), {NameKey("runflt"), NameKey("runfor")}, true},
    {NameKey("rnafrt"), {NameKey("runfrt"), NameKey("runfor")}, true},
    {NameKey("runcrp"), {NameKey("wlkfor"), NameKey("runfor")}, true},
    {NameKey("runfor"), {NameKey("runfst"), NameKey("wlkfor")}, true},
    {NameKey("runflt"), {NameKey("runfor"), NameKey("wlkfor")}, true},
    {NameKey("runfrt"), {NameKey("runfor"), NameKey("wlkfor")}, true},
    {NameKey("runlt"), {NameKey("runfor"), NameKey("wlkfor")}, true},
    {NameKey("runrt"), {NameKey("runfor"), NameKey("wlkfor")}, true},
    {NameKey("runfst"), {NameKey("runfor"), NameKey("wlkfor")}, true},
    {NameKey("sit"), {NameKey("stdidl"), kNone}, false},
    {NameKey("sitidl"), {NameKey("stdidl"), kNone}, false},
    {NameKey("skrdy"), {NameKey("spwrm"), NameKey("spwrmd")}, true},
    {NameKey("spritl"), {NameKey("spprep"), NameKey("spcst")}, true},
    {NameKey("spslo"), {NameKey("spcst"), NameKey("attack")}, true},
    {NameKey("spslod"), {NameKey("spslo"), NameKey("spcst")}, true},
    {NameKey("spcst"), {NameKey("spcstd"), NameKey("attack")}, true},
    {NameKey("spcstd"), {NameKey("spcst"), NameKey("attack")}, true},
    {NameKey("spfixx"), {NameKey("stdalt"), kNone}, false},
    {NameKey("spfast"), {NameKey("spcst"), NameKey("attack")}, true},
    {NameKey("spfst"), {NameKey("spfast"), NameKey("attack")}, true},
    {NameKey("sptrap"), {NameKey("spprep"), NameKey("spcst")}, true},
    {NameKey("spwrm"), {NameKey("spwrmd"), NameKey("stdalt")}, true},
    {NameKey("spwrmd"), {NameKey("spwrm"), NameKey("stdalt")}, true},
    {NameKey("spwrmr"), {NameKey("spwrm"), NameKey("spwrmd")}, true},
    {NameKey("spwrmt"), {NameKey("spwrm"), NameKey("stdidl")}, true},
    {NameKey("stand"), {NameKey("stdalt"), kNone}, false},
    {NameKey("stdalt"), {NameKey("stdidl"), kNone}, false},
    {NameKey("stdfal"), {NameKey("stand"), NameKey("stdalt")}, false},
    {NameKey("stdidl"), {NameKey("stdalt"), kNone}, false},
    {NameKey("stdsit"), {NameKey("stdfal"), kNone}, false},
    {NameKey("stdtrt"), {NameKey("stdsit"), kNone}, false},
    {NameKey("struck"), {kNone, kNone}, false},
    {NameKey("trnlft"), {NameKey("trnrt"), NameKey("stdidl")}, true},
    {NameKey("trnrt"), {NameKey("trnlft"), NameKey("stdidl")}, true},
    {NameKey("trtidl"), {NameKey("sitidl"), NameKey("stdidl")}, false},
    {NameKey("trtstr"), {NameKey("struck"), kNone}, false},
    {NameKey("turtle"), {NameKey("sit"), NameKey("stdidl")}, false},
    {NameKey("unlurk"), {NameKey("stand"), NameKey("spcst")}, true},
    {NameKey("wlkbak"), {NameKey("wlkfor"), kNone}, true},
    {NameKey("wlkblt"), {NameKey("wlkfor"), kNone}, true},
    {NameKey("wlkbrt"), {NameKey("wlkfor"), kNone}, true},
    {NameKey("wlkfor"), {NameKey("runfor"), NameKey("wlkbak")}, true},
};

}  // namespace

uint32_t AvSeqAlias(uint32_t family, uint32_t n) {
    EdCheck(n <= 2);
    if (n == 0) return family;
    const Family* found = std::ranges::find(kFamilies, family, &Family::code);
    return found == std::end(kFamilies) ? kNone : found->standIns[n - 1];
}

std::vector<ModelSequenceAlias> AvSeqListFallbacks() {
    constexpr std::string_view kLetters = "bhwsutpd";  // only these ways to hold a weapon have aliases
    std::vector<ModelSequenceAlias> aliases;
    for (const Family& family : kFamilies)
        if (family.isAction)
            for (char letter : kLetters) aliases.push_back({NameKeyWithPrefix(letter, family.code), kInAction});
    return aliases;
}

void AvSeqRegisterNames() {
    static bool s_isDone = false;
    if (!std::exchange(s_isDone, true)) ModelSetSequenceAliases(AvSeqListFallbacks());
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
    if (count == 1) return int32_t(first);
    const uint32_t chosen = variant ? variant - 1 : RandomGetU32();
    return int32_t(first + chosen % count);
}
