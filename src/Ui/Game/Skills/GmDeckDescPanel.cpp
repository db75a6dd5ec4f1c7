// GmDeckDescPanelProc (GmDeckPanel.h): the skills on a bar, with their descriptions.
#include "Client/Char/ChCliProgress.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Settings/Pref.h"
#include "Ui/Controls/Skill/GmCtlSkImage.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Game/Skills/GmDeckPanel.h"
#include "Ui/Kit/UiStack.h"

namespace {

CodedString Describe(uint32_t skill, AgentId agent) {
    constexpr TextId kTextNameAndDescription = 58889, kTextChooseOne = 58888, kTextEmptySlot = 78940;
    if (!skill) return TextEncodeId(MsCliMapGivesSkills() ? kTextEmptySlot : kTextChooseOne);
    return TextEncodeFormat(kTextNameAndDescription, {{kCoded1, GmSkColorText(u"<c=@Label>", GmSkGetName(skill))},
                                                      {kCoded2, GmSkGetDescriptionTextFor(skill, agent)}});
}

class DescriptionPanel : public UiStackWindow {
    static constexpr int32_t kRows = kSkillBarSlots, kFirstText = kRows;  // the images have the ids below kFirstText

    void OnCreate(UserWord) override {
        for (int32_t row = 0; row < kRows; ++row) {
            FrameCreate(Frame(), kUiStacked, row, GmCtlSkImageProc);
            CtlTextMlSetColor(FrameCreate(Frame(), kUiStacked, kFirstText + row, CtlTextMlProc), 0xFFB0B0B0);
        }
        Refresh();
        Listen(kChCliAttribChanged, [this](const ChCliAttribChanged& change) {
            if (change.agent == m_agent) Refresh();
        });
        Listen(kChCliSkillBarChanged, [this](AgentId agent) {
            if (agent == m_agent) Refresh();
        });
        Listen(kChCliTitleTrackChanged, [this] { Refresh(); });
        Listen(kPrefFlagChanged, [this](const PrefChange& change) {
            if (change.index == kPrefConciseText) Refresh();
        });
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == DeckSetAgent && Assign(m_agent, DeckSetAgent.Read(data))) Refresh();
        return false;
    }
    void Refresh() const {
        for (int32_t row = 0; row < kRows; ++row) {
            const uint32_t skill = m_agent ? ChCliGetSkillBarSkill(m_agent, uint32_t(row)).skill : 0;
            SkImageMsgSetOwner(Get(row), m_agent);
            SkImageMsgSetSkill(Get(row), skill);
            CtlTextMlSetText(Get(kFirstText + row), Describe(skill, m_agent));
        }
    }
    void OnChildNotify(const FrNotify& notify) override {
        constexpr UserWord kLinkToPool = 1;
        if (notify.childId >= kFirstText && notify.code == kCtlTextMlLinkActivated &&
            FrameValue(notify.data) == kLinkToPool)
            PrefSetFlag(kPrefDeckShowsPool, true);
    }
    void StackChildren(UiStack& stack) const override {
        const float line = LineHeight(), side = 3 * line + 4;
        for (int32_t row = 0; row < kRows; ++row) {
            if (row) stack.Gap(kMarginsTop, line);
            stack.PlaceBeside(Get(row), UiFixed(side, side), line / 4,
                              [&](UiStack& beside) { beside.Place(Get(kFirstText + row), kUiFullRow); });
        }
    }

    AgentId m_agent = 0;
};

}  // namespace

UserWord GmDeckDescPanelProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<DescriptionPanel>(msg, data, result);
}
