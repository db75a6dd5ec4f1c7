// The costs and times of skills, each with its symbol.
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/Margins.h"
#include "Ui/Controls/Skill/GmCtlSkCard.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiTip.h"

namespace {

// By SkStatKind.
constexpr struct {
    uint32_t symbol;
    TextId tip;
} kKinds[] = {
    {8, kTextUnknown},   // none
    {4, 905},            // adrenaline
    {5, 906},            // health
    {1, 907},            // energy
    {7, 73188},          // sacrifice
    {2, 910},            // activation
    {3, 908},            // recharge
    {0, 909},            // upkeep
    {6, kTextUnknown},   // signet
    {10, kTextUnknown},  // overcast
};

CodedString GetValueText(const SkStat& stat) {
    constexpr TextId kTextNegative = 5, kTextPercent = 858;
    const SkillRecord& skill = ConstSkillGet(stat.skill);
    switch (stat.kind) {
        case kSkStatAdrenaline: return TextEncodeNumber(GmSkGetStrikes(skill.adrenaline));
        case kSkStatHealth: return TextEncodeFormat(kTextPercent, {{kCoded1, TextEncodeNumber(5)}});
        case kSkStatEnergy: return TextEncodeNumber(ConstSkillGetEnergyCost(skill.energyIndex));
        case kSkStatSacrifice: return TextEncodeFormat(kTextPercent, {{kCoded1, TextEncodeNumber(skill.sacrifice)}});
        case kSkStatActivation: return GmSkFormatSeconds(GmSkGetActivationTime(stat.skill));
        case kSkStatRecharge: return TextEncodeNumber(skill.rechargeSeconds);
        case kSkStatUpkeep: return TextEncodeFormat(kTextNegative, {{kNum1, 1}});
        case kSkStatOvercast: return TextEncodeNumber(skill.overcast);
        default: return TextEncodeId(kTextUnknown);
    }
}

UiImages s_symbols(9131, {16, 16}, {128, 32}, 11, kUiTintedLook);

class Stat : public UiWindow {
public:
    static void LoadShared() { s_symbols.Load(); }
    static void ReleaseShared() { s_symbols.Release(); }

private:
    enum Child { kSymbol, kValue };
    static constexpr float kGap = 5;  // to the control on its left

    void OnCreate(UserWord record) override {
        constexpr uint32_t kStyle = kFrArrangedByParent | kFrSizesParent;
        EdCheck(record);
        const SkStat& stat = *reinterpret_cast<const SkStat*>(record);
        const CtlImageListPicture symbol = {s_symbols.List(), kKinds[stat.kind].symbol};
        const CodedString value = GetValueText(stat);
        FrameCreate(Frame(), kStyle, kSymbol, CtlImageListProc, UserWord(&symbol));
        FrameSetFont(
            FrameCreate(Frame(), kStyle | kCtlTextIsOneLine | kCtlTextIsRight, kValue, CtlTextProc, UserWord(value)),
            kStyleButton);
        if (kKinds[stat.kind].tip != kTextUnknown)
            UiSetTip(Frame(), TextEncodeFormat(kKinds[stat.kind].tip, {{kCoded1, value}}));
    }
    void OnArrange(const FrArrange& arrange) override {
        FrRect rest = {0, 0, arrange.width, arrange.height};
        for (const Child child : {kSymbol, kValue})
            MarginsPlaceFrame(Get(child), kMarginsCenter | kMarginsRight | kMarginsSubtractWidth, rest);
    }
    void OnMeasure(const FrMeasure& measure) override {
        const Vec2 symbol = FrameMeasure(Get(kSymbol), {}), value = FrameMeasure(Get(kValue), {});
        *measure.wanted = {kGap + value.x + symbol.x, std::max(symbol.y, value.y)};
    }
};

}  // namespace

UserWord GmCtlSkStatProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Stat>(msg, data, result);
}

bool SkHasStat(uint32_t id, SkStatKind kind) {
    const SkillRecord& skill = ConstSkillGet(id);
    switch (kind) {
        case kSkStatAdrenaline: return skill.adrenaline;
        case kSkStatEnergy: return ConstSkillGetEnergyCost(skill.energyIndex);
        case kSkStatSacrifice: return skill.sacrifice;
        case kSkStatActivation: return skill.activationSeconds > 0;
        case kSkStatRecharge: return skill.rechargeSeconds && skill.rechargeSeconds != SkillRecord::kNoRecharge;
        case kSkStatUpkeep: return skill.scaleC.atRank0 == SkillRecord::kUpkeep;
        case kSkStatOvercast: return skill.overcast && skill.flags & kSkillOvercasts;
        default: return false;
    }
}

SkStatKind SkGetStatOfColumn(uint32_t skill, uint32_t column) {
    // Short rows are filled up with kSkStatNone, which no skill has.
    constexpr SkStatKind kColumns[kSkStatColumns][3] = {{kSkStatUpkeep, kSkStatSacrifice, kSkStatOvercast},
                                                        {kSkStatEnergy, kSkStatAdrenaline},
                                                        {kSkStatActivation},
                                                        {kSkStatRecharge}};
    for (const SkStatKind kind : kColumns[column])
        if (SkHasStat(skill, kind)) return kind;
    return kSkStatNone;
}
