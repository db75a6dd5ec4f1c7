// The dialogs for learning a skill from a tome or from defeated foes, and for choosing the place of a new skill on the
// bar.
#include "Client/Account/AcctCli.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Item/ItCli.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Ui/Controls/Skill/GmCtlSkImage.h"
#include "Ui/Controls/Skill/GmTipSkill.h"
#include "Ui/Game/Skills/GmDeckPanel.h"
#include "Ui/Game/Skills/GmSkills.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"

namespace {

// A list of skills above two buttons. The first button is enabled only if the selected skill is new to the character.
class Choice : public UiStackWindow {
protected:
    enum Child { kLearn, kCancel, kList, kText, kTitle, kFoes };

    virtual void Learn(uint32_t skill) const = 0;

    void Build(SkListKind kind, TextId learn, TextId cancel, CodedString caption) const {
        FrameCreate(Frame(), kFrArrangedByParent | kUiBtnHasFace | kFrDisabled, kLearn, UiCtlBtnProc,
                    UserWord(TextEncodeId(learn)));
        FrameCreate(Frame(), kFrArrangedByParent | kUiBtnHasFace, kCancel, UiCtlBtnProc,
                    UserWord(TextEncodeId(cancel)));
        const HFrame list = FrameCreate(Frame(), kFrArrangedByParent, kList, GmCtlSkListProc);
        SkListMsgSetAgent(list, ChCliGetOwnAgentId());
        SkListMsgSetListKind(list, kind);
        SkListMsgSetCaption(list, caption);
    }
    void Fill(std::span<const uint32_t> skills) const {
        const HFrame list = Get(kList);
        const uint32_t selected = SkListMsgGetSelection(list).skill;
        SkListMsgClear(list);
        for (const uint32_t skill : skills)
            SkListMsgAddSkill(list, {skill, ChCliSkillOwnedCount(skill) ? kSkIsDimmed | kSkIsKnown : 0u});
        SkListMsgSelectSkill(list, selected);
    }
    void StackListAndButtons(UiStack& stack, float leastButtonWidth) const {
        UiStack row = stack;
        float height = 0;  // the same for both buttons
        for (const Child button : {kCancel, kLearn})
            height = row.Place(Get(button), kMarginsBottom | kMarginsRight | kMarginsSubtractWidth,
                               {kMarginsMinWidth, leastButtonWidth})
                         .Height();
        stack.Gap(kMarginsBottom, height + LineHeight() / 2);
        stack.Gap(kMarginsTop, LineHeight() / 2);
        stack.Place(Get(kList), kMarginsFill);
    }

private:
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kList && notify.code == kSkListSelected) {
            const auto& selected = FrameData<SkListSkill>(notify.data);
            FrameEnable(Get(kLearn), selected.skill && !selected.flags);
        } else if (notify.childId == kLearn && notify.code == kCtlBtnActivated) {
            Learn(SkListMsgGetSelection(Get(kList)).skill);
            FrameDestroy(Frame());  // FrameClose would call OnCloseRequest, which refuses the skill
        } else if (notify.childId == kCancel && notify.code == kCtlBtnActivated) {
            FrameClose(Frame());
        }
    }
};

class Tome : public Choice {
    void OnCreate(UserWord record) override {
        constexpr TextId kTextLearn = 58763, kTextHowItWorks = 58764, kTextElite = 58898, kTextUsual = 58899;
        const auto& opened = *reinterpret_cast<const ItTomeOpened*>(record);
        m_item = opened.tome;
        m_profession = opened.profession;
        m_isElite = opened.isElite;
        Build(kSkListTome, kTextLearn, kTextCancel,
              TextEncodeFormat(m_isElite ? kTextElite : kTextUsual,
                               {{kCoded1, TextEncodeId(ConstCharGetProfessionName(m_profession))}}));
        FrameCreate(Frame(), kFrArrangedByParent, kText, CtlTextMlProc, UserWord(TextEncodeId(kTextHowItWorks)));
        Refill();

        auto refill = [this] { Refill(); };
        Listen(kChCliSkillGained, refill);
        Listen(kChCliSkillLost, refill);
        Listen(kChCliSkillsOwnedSet, refill);
        Listen(kAccountSkillUnlocked, refill);
        Listen(kAccountSkillsTold, refill);
        Listen(kChCliProfessionsChanged, [this](const ChCliProfessions& now) {
            if (now.agent == ChCliGetOwnAgentId() && now.primary != m_profession && now.secondary != m_profession)
                FrameClose(Frame());
        });
        Listen(kItemRemoved, [this](const ItSlot& removed) {
            if (removed.item == m_item) FrameClose(Frame());
        });
    }
    void Refill() const {
        std::vector<uint32_t> skills;
        for (uint32_t id = 1; id < kConstSkills; ++id) {
            const SkillRecord& skill = ConstSkillGet(id);
            const bool isInTome = skill.profession == m_profession && bool(skill.flags & kSkillElite) == m_isElite;
            if (isInTome && AcctCliSkillUnlockBits().Get(id)) skills.push_back(id);
        }
        Fill(skills);
    }
    void Learn(uint32_t skill) const override {
        if (ItCliItemExists(m_item)) ItCliUseTome(m_item, skill);
    }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kText), kUiFullRow);
        StackListAndButtons(stack, 100);
    }

    uint32_t m_item = 0, m_profession = 0;
    bool m_isElite = false;
};

class Capture : public Choice {
    static CodedString GetCaption() {
        constexpr TextId kTextBoth = 868, kTextOne = 869;
        auto name = [](uint32_t profession) { return TextEncodeId(ConstCharGetProfessionName(profession)); };
        // The remainder turns kConstProfessions, which stands for an unknown profession, into 0.
        const uint32_t first = ChCliGetPrimaryProfession(ChCliGetOwnAgentId()) % kConstProfessions;
        const uint32_t second = ChCliGetSecondaryProfession(ChCliGetOwnAgentId()) % kConstProfessions;
        return TextEncodeFormat(second ? kTextBoth : kTextOne, {{kCoded1, name(first)}, {kCoded2, name(second)}});
    }

    void OnCreate(UserWord record) override {
        constexpr TextId kTextTitle = 861, kTextCapture = 863, kTextNotNow = 864, kTextChoose = 865,
                         kTextAllKnown = 866, kTextNothing = 867;
        const auto& lists = *reinterpret_cast<const ChCliLists*>(record);  // the skills, and the foes that have them
        m_skills.assign(lists.first.begin(), lists.first.end());
        Build(kSkListCapture, kTextCapture, kTextNotNow, GetCaption());
        Fill(m_skills);

        const TextId info = m_skills.empty()                                      ? kTextNothing
                            : std::ranges::all_of(m_skills, ChCliSkillOwnedCount) ? kTextAllKnown
                                                                                  : kTextChoose;
        FrameSetFont(FrameCreate(Frame(), kFrArrangedByParent, kTitle, CtlTextProc, UserWord(TextEncodeId(kTextTitle))),
                     kStyleLabel);
        FrameCreate(Frame(), kFrArrangedByParent, kText, CtlTextProc, UserWord(TextEncodeId(info)));
        const HFrame foes = FrameCreate(Frame(), kFrArrangedByParent, kFoes, CtlFrameListProc);
        for (int32_t row = 0; const AgentId foe : lists.second)
            CtlFrameListAddItem(foes, {kCtlTextIsOneLine, row++, CtlTextProc, UserWord(GmDeckGetNameOrUnknown(foe))});

        Listen(kChCliSkillGained, [this] { Fill(m_skills); });
        Listen(kChCliSkillCaptureDone, [this] { FrameDestroy(Frame()); });
    }
    void Learn(uint32_t skill) const override { ChCliCaptureSkill(skill); }
    void OnCloseRequest(uint32_t&) override { ChCliCaptureNoSkill(); }
    void StackChildren(UiStack& stack) const override {
        constexpr float kIndent = 20;
        stack.Place(Get(kTitle), kUiFullRow);
        stack.Place(Get(kText), kUiFullRow);
        stack.Gap(kMarginsLeft, kIndent);
        stack.Place(Get(kFoes), kUiFullRow);
        stack.rect.x0 = 0;  // ends the indent
        StackListAndButtons(stack, 120);
    }

    std::vector<uint32_t> m_skills;
};

// A skill on the player's own bar. The picture grows while the pointer is over it.
UserWord GmSkIconProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, GmCtlSkImageProc); break;
        case kFrMouseOver:
            FrameSetSortKey(msg.frame, data ? 1 : 0);  // in front of its neighbours while it is larger
            FrameContentClear(msg.frame);
            break;
        case kFrPaint: {
            const auto& paint = FrameData<FrPaint>(data);
            if (!FrameIsMouseOver(msg.frame) || !paint.Wants(kFrLayerImage)) break;
            const Owned picture = SkImageMsgGetModel(msg.frame);
            const float width = paint.width, height = paint.height;
            // 1.2 times as large, around the same middle.
            UiTransformModel(
                picture, {{1.2f * width, 0, 0, -0.1f * width}, {0, 1.2f * height, 0, -0.1f * height}, {0, 0, 1, 0}});
            FrameContentAddModels(msg.frame, std::array{picture.Get()}, kFrLayerImage);
            return 0;
        }
        case SkImageMsgSetSkill:
            GmTipSkillSet(msg.frame, SkImageMsgSetSkill.Read(data), ChCliGetOwnAgentId());
            FrameSetTooltipPlacement(msg.frame, kFrTipTop | kFrTipRight, kFrTipBottom | kFrTipLeft, {-4, -4});
            break;
    }
    return FrameDefaultProc(msg, data, result);
}

class Placement : public UiWindow {
    enum Child { kTitle, kLearned, kCard, kNoRoom, kLater, kEquip, kCancel, kBorder, kNewSkill, kFirstIcon };
    static constexpr uint32_t kNoSlot = 0xFFFFFFFF;
    struct Wording {
        TextId learned, noRoom, equip, cancel;
        const char16_t* form;
    };
    static constexpr Wording kOwned = {871, 872, 874, 875, u"GmSkillPlace"};
    static constexpr Wording kBorrowed = {56176, 56177, 56175, kTextCancel, u"GmSkillPlace-NotOwned"};

    HFrame Add(Child id, const char16_t* name, FrameProc proc, TextId text, uint32_t style = 0) const {
        return FrameCreate(Frame(), style, id, proc, UserWord(TextEncodeId(text)), name);
    }
    HFrame Icon(uint32_t slot) const { return Get(kFirstIcon + int32_t(slot)); }

    void OnCreate(UserWord record) override {
        constexpr TextId kTextTitle = 870, kTextLater = 873;
        const auto& offer = *reinterpret_cast<const ChCliSkillToPlace*>(record);
        const Wording& wording = offer.isOwned ? kOwned : kBorrowed;
        FrameSetFont(Add(kTitle, u"TxtTitle", CtlTextProc, kTextTitle), kStyleLabel);
        Add(kLearned, u"TxtLearned", CtlTextProc, wording.learned);
        Add(kNoRoom, u"TxtNoRoom", CtlTextProc, wording.noRoom);
        if (offer.isOwned) Add(kLater, u"TxtLater", CtlTextProc, kTextLater);
        Add(kEquip, u"BtnEquip", UiCtlBtnProc, wording.equip, kUiBtnHasFace | kCtlBtnTakesKeys | kFrDisabled);
        Add(kCancel, u"BtnCancel", UiCtlBtnProc, wording.cancel, kUiBtnHasFace);
        const HFrame card = FrameCreate(Frame(), 0, kCard, GmCtlSkCardProc, 0, u"SkillInfo");
        SkCardMsgSetAgent(card, ChCliGetOwnAgentId());
        SkCardMsgSetSkill(card, offer.skill);
        const HFrame border = FrameCreate(Frame(), 0, kBorder, UiCtlImageBorderProc, 0, u"IconBorder");
        FrameIgnoreMouse(border);
        FrameSetSortKey(border, -1);
        SkImageMsgSetSkill(FrameCreate(Frame(), kFrHidden, kNewSkill, GmCtlSkImageProc), offer.skill);
        for (uint32_t slot = 0; slot < kSkillBarSlots; ++slot)
            FrameCreate(Frame(), 0, kFirstIcon + int32_t(slot), GmSkIconProc, 0,
                        CtlFormatShort(u"SkillIcon%u", slot + 1).c_str());
        ShowBar();
        FrameSetForm(Frame(), wording.form);
        Listen(kChCliSkillBarChanged, [this] { ShowBar(); });
    }
    void ShowBar() const {
        for (uint32_t slot = 0; slot < kSkillBarSlots; ++slot)
            SkImageMsgSetSkill(Icon(slot), ChCliGetSkillBarSkill(ChCliGetOwnAgentId(), slot).skill);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId >= kFirstIcon && notify.code == kFrNotifyMouse)
            Choose(uint32_t(notify.childId - kFirstIcon));
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId == kCancel) FrameClose(Frame());
        if (notify.childId != kEquip) return;
        const bool isSent = ChCliPlaceSkill(m_slot);  // false: the player's character has to be revived first
        if (isSent) FrameDestroy(Frame());            // FrameClose would refuse the skill
    }
    void OnCloseRequest(uint32_t&) override { ChCliPlaceSkill(kNoSlot); }
    void Choose(uint32_t slot) {
        if (m_slot != kNoSlot) SkImageMsgShowReplaced(Icon(m_slot), false);
        m_slot = slot;
        SkImageMsgShowReplaced(Icon(slot), true);
        const FramePlace place = FrameGetPlacement(Icon(slot));
        const float above = place.position.y + place.size.y + 2;
        FrameSetRect(Get(kNewSkill), {place.position.x, above}, place.size);
        FrameShow(Get(kNewSkill), true);
        FrameEnable(Get(kEquip), true);
    }

    uint32_t m_slot = kNoSlot;
};

}  // namespace

UserWord GmSkTomeProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Tome>(msg, data, result); }
UserWord GmSkCaptureProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Capture>(msg, data, result);
}
UserWord GmSkChoosePlaceProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Placement>(msg, data, result);
}
