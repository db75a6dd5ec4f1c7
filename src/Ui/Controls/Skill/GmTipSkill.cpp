#include "Ui/Controls/Skill/GmTipSkill.h"

#include "Const/ConstKey.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Frame/Margins.h"
#include "Ui/Controls/Skill/GmCtlSkCard.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

namespace {

class SkillTip : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = UiCtlTipProc; }

private:
    enum Child { kDescription = 11, kName };  // costs and times have their SkStatKind as id
    static constexpr SkStatKind kFromRight[] = {kSkStatRecharge, kSkStatActivation, kSkStatAdrenaline, kSkStatEnergy,
                                                kSkStatOvercast, kSkStatSacrifice,  kSkStatUpkeep};
    static constexpr float kGap = 5, kLeastWidth = 200;
    static constexpr float kStatOverhang = 4;  // how far the symbols reach into the gap below the header

    void OnCreate(UserWord record) override {
        EdCheck(record);
        m_tip = *reinterpret_cast<const GmTipSkill*>(record);
        EdCheck(m_tip.skill);
        for (const SkStatKind kind : kFromRight) {
            const SkStat stat = {m_tip.skill, kind};
            if (SkHasStat(m_tip.skill, kind)) Add(kind, GmCtlSkStatProc, UserWord(&stat));
        }
        CtlTextMlSetColor(Add(kName, CtlTextMlProc, UserWord(GmSkGetName(m_tip.skill))), kUiLabelText);
        CtlTextMlSetColor(Add(kDescription, CtlTextMlProc, 0), kUiPlainText);
        Describe();
        GmSkFollowDescription(
            FrameGetListener(Frame()),
            [this] {
                return GmSkOfAgent{m_tip.skill, m_tip.agent};
            },
            [this] { Describe(); });
    }
    HFrame Add(int32_t id, FrameProc proc, UserWord createParam) const {
        const HFrame child = FrameCreate(Frame(), kFrArrangedByParent | kFrSizesParent, id, proc, createParam);
        FrameIgnoreMouse(child);
        return child;
    }

    CodedString GetDescription() const {
        switch (m_tip.mode) {
            case GmTipSkill::kAtRank: return GmSkGetDescriptionTextAtRank(m_tip.skill, m_tip.rank);
            case GmTipSkill::kAtAgentsRank: return GmSkGetDescriptionTextFor(m_tip.skill, m_tip.agent);
            default: return GmSkGetDescriptionText(m_tip.skill);
        }
    }
    void Describe() const {
        constexpr TextId kTextParagraph = 7, kTextHowToDisable = 54515, kTextHowToEnable = 56680;
        CodedString text = GetDescription();
        if (m_tip.hero != GmTipSkill::kNoHero) {
            uint32_t cursor = 0;
            OsKeyCode key;
            const bool isBound = FrameKeyFindBinding(kCmdSelectOnly, cursor, key);
            // Without a key, the text names the command.
            const uint32_t keyOrCommand = isBound ? uint32_t(key) : uint32_t(kCmdSelectOnly);
            text = TextAppendFormat(TextAppendId(text, kTextParagraph),
                                    m_tip.hero == GmTipSkill::kHeroUsesIt ? kTextHowToDisable : kTextHowToEnable,
                                    {{kCoded1, ConstKeyGetName(keyOrCommand)}});
        }
        CtlTextMlSetText(Get(kDescription), text);
    }

    Vec2 MeasureHeader() const {
        constexpr float kNameMargin = 2;
        Vec2 size = FrameMeasure(Get(kName), {}) + Vec2{kNameMargin, 0};
        for (const SkStatKind kind : kFromRight)
            if (const HFrame stat = Get(kind)) {
                const Vec2 wanted = FrameMeasure(stat, {});
                size = {size.x + std::max(kSkStatWidth, wanted.x), std::max(size.y, wanted.y - kStatOverhang)};
            }
        return size;
    }
    void OnMeasure(const FrMeasure& measure) override {
        const Vec2 header = MeasureHeader();
        const Vec2 text = FrameMeasure(Get(kDescription), {std::max(header.x, kLeastWidth), 0});
        *measure.wanted = {std::max(header.x, text.x), header.y + kGap + text.y};
    }
    void OnArrange(const FrArrange& arrange) override {
        FrRect header = {0, 0, arrange.width, arrange.height}, rest = header;
        MarginsPlaceFrame(Get(kName), kMarginsTop | kMarginsLeft, header);
        for (const SkStatKind kind : kFromRight)
            if (const HFrame stat = Get(kind))
                MarginsPlaceFrame(stat, kMarginsTop | kMarginsRight | kMarginsSubtractWidth, header,
                                  {kMarginsMinWidth, kSkStatWidth});
        MarginsInsetRect(kMarginsTop, rest, MeasureHeader().y + kGap);
        MarginsPlaceFrame(Get(kDescription), kMarginsFill, rest);
    }

    GmTipSkill m_tip{};
};

}  // namespace

UserWord GmTipSkillProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<SkillTip>(msg, data, result);
}

void GmTipSkillSet(HFrame owner, const GmTipSkill& tip) {
    if (tip.skill)
        FrameSetTooltip(owner, 0, GmTipSkillProc, &tip, sizeof tip);
    else
        FrameClearTooltip(owner);
}

void GmTipSkillSet(HFrame owner, uint32_t skill, AgentId agent) {
    GmTipSkillSet(owner,
                  {skill, GmTipSkill::kNoHero, agent ? GmTipSkill::kAtAgentsRank : GmTipSkill::kAtAllRanks, agent});
}
