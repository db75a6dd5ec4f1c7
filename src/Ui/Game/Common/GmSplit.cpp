#include "Ui/Game/Common/GmSplit.h"

#include "Client/Item/ItCli.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlScroll.h"
#include "Ui/Game/Common/GmParts.h"

namespace {

enum : TextId { kTextAllItems = 962, kTextAllGold = 963 };

struct Question {
    GmSplitTexts texts;
    uint32_t item = 0;
};

class Split : public GmWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = CtlDefGroupProc;
        *query.style |= kFrModal | kFrTopLevel;
    }
    enum Child : int32_t { kPrompt, kEntry, kSpinner, kOk, kAll, kCancel };

protected:
    void AddCommonParts(const GmSplitTexts& texts) const {
        AddText(kPrompt, 0, TextEncodeId(texts.prompt), u"TxtPrompt");
        AddButton(kAll, 0, kTextNone, u"BtnMax");
        AddButton(kOk, kCtlBtnTakesEnter, texts.ok, u"BtnOk");
        AddButton(kCancel, kCtlBtnTakesEscape, kTextCancel, u"BtnCancel");
    }
    void Agree(UserWord answer) const {
        Notify(kGmSplitChosen, answer);
        FrameDestroy(Frame());
    }
};

class GoldSplit : public Split {
    void OnCreate(UserWord question) override {
        AddCommonParts(reinterpret_cast<const Question*>(question)->texts);
        const uint32_t mode = FrameGetStyle(Frame(), kGmGoldDeposit | kGmGoldWithdraw | kGmGoldCarried);
        const HFrame entry = FrameCreate(Frame(), mode, kEntry, GmGoldEditProc, 0, u"GoldEdit");
        FrameSetForm(Frame(), u"GmGoldSplit");
        Refresh(entry);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code < kFrFirstOwnNotify) return;  // such as kFrNotifyCreated; all others from a button are clicks
        switch (notify.childId) {
            case kEntry:
                if (notify.code == kGmGoldIsShort) return FrameDestroy(Frame());
                return Refresh(notify.child);
            case kAll: GmGoldEditSetToMaximum(Get(kEntry)); return Refresh(Get(kEntry));
            case kOk: return Agree(GmGoldEditGetValue(Get(kEntry)));
            case kCancel: return FrameDestroy(Frame());
        }
    }
    void Refresh(HFrame entry) const {
        FrameEnable(Get(kOk), GmGoldEditGetValue(entry));
        const CodedString most = ItCliFormatGold(GmGoldEditGetMaximum(entry), kItOmitsAnd);
        CtlBtnSetText(Get(kAll), TextEncodeFormat(kTextAllGold, {{kCoded1, most}}));
    }
};

class ItemSplit : public Split {
    void OnCreate(UserWord param) override {
        const auto& question = *reinterpret_cast<const Question*>(param);
        m_item = question.item;
        EdCheck(ItCliItemGetQuantity(m_item) >= 2);
        AddCommonParts(question.texts);
        CtlEditSetMaxCount(FrameCreate(Frame(), kCtlEditDigits, kEntry, UiCtlEditFieldProc, 0, u"EditValue"), 7);
        // Any range would do, because only the arrows are used.
        CtlScrollSetRange(FrameCreate(Frame(), kCtlScrollHasOnlyArrows, kSpinner, UiCtlScrollProc, 0, u"Spinner"),
                          {0, 1});
        FrameSetForm(Frame(), u"GmItemSplit");
        FollowStack();
        Set(1);
        Listen(kItemChanged, [this](uint32_t item) {
            if (item == m_item) FollowStack();
        });
        Listen(kItemRemoved, [this](const ItSlot& slot) {
            if (slot.item == m_item) FrameDestroy(Frame());
        });
    }
    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code == GmItemSplitGetTarget) GmItemSplitGetTarget.Answer(result) = m_target;
        if (code == GmItemSplitSetTarget) m_target = GmItemSplitSetTarget.Read(data);
        return code <= GmItemSplitSetTarget;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kSpinner) {
            // "Back" is the upper arrow.
            if (notify.code == kCtlScrollStepBack && m_count < m_most) Set(m_count + 1);
            if (notify.code == kCtlScrollStepForward && m_count > 1) Set(m_count - 1);
        } else if (notify.childId == kEntry && notify.code == kCtlEditChanged) {
            // Reads the number as C++ would, so 010 is 8.
            const uint32_t typed = StrToUIntW(CtlEditGetText(Get(kEntry)).c_str());
            Set(typed <= m_most ? typed : m_count);
        } else if (notify.code == kCtlBtnActivated) {
            const GmItemCount answer = {m_item, m_count};
            if (notify.childId == kOk) Agree(UserWord(&answer));
            if (notify.childId == kAll) {
                Set(m_most);
                FrameSetFocus(Get(kEntry));
            }
            if (notify.childId == kCancel) FrameDestroy(Frame());
        }
    }

    void FollowStack() {
        m_most = ItCliItemGetQuantity(m_item);
        CtlBtnSetText(Get(kAll), TextEncodeFormat(kTextAllItems, {{kNum1, m_most}}));
        if (m_count > m_most) Set(m_most);
    }
    void Set(uint32_t count) {
        m_count = count;
        const std::u16string text = count ? CtlFormatShort(u"%u", count) : u"";
        if (text != CtlEditGetText(Get(kEntry))) CtlEditSetText(Get(kEntry), text.c_str());
        FrameEnable(Get(kOk), count);
    }

    uint32_t m_item = 0, m_count = 0, m_most = 0;
    GmSplitTarget m_target = {};
};

HFrame Open(HFrame parent, int32_t id, uint32_t style, FrameProc proc, const Question& question) {
    if (HFrame earlier = FrameGetChild(parent, id)) FrameDestroy(earlier);
    const HFrame dialog = FrameCreate(parent, style, id, proc, UserWord(&question));
    FrameHandlerPush(dialog, UiCtlDlgProc, kUiDlgIsQuiet);
    FrameSetFocus(FrameGetChild(dialog, Split::kEntry));
    return dialog;
}

}  // namespace

HFrame GmGoldSplitCreate(HFrame parent, int32_t id, GmGoldMode mode, GmSplitTexts texts) {
    return Open(parent, id, mode, UiWindowProc<GoldSplit>, {texts});
}
HFrame GmItemSplitCreate(HFrame parent, int32_t id, uint32_t item, GmSplitTexts texts) {
    return Open(parent, id, 0, UiWindowProc<ItemSplit>, {texts, item});
}
