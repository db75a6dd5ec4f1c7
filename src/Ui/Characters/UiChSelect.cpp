#include "Ui/Characters/UiChSelect.h"

#include <algorithm>

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Characters/UiPregame.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"

namespace {

enum Child : int32_t {
    kTitle = 0,
    kLogOut = 6,
    kPlay = 7,
    kInfo = 14,
    kSelector = 21,
    kSlotCount = 22,
    kWait = 25,
    kError = 26,
    kMessage = 27,
    kPanel = 28,
    kLost = 29,
    kInfoPanel = 30
};
constexpr TextId kTextTitle = 452, kTextLogOut = 450, kTextPlay = 451, kTextSlotCount = 41843, kTextWaiting = 342;

std::vector<GcCharacterInfo> GetCharacters() {
    std::vector<GcCharacterInfo> characters;
    GcCharacterInfo info;
    for (uint32_t i = 0; GcGetCharacterInfo(i, info); ++i)
        if (info.status != kGcCharacterDeleted) characters.push_back(info);
    std::ranges::sort(characters, {}, [](const GcCharacterInfo& c) { return std::u16string_view(c.name); });
    return characters;
}

class ChSelect : public UiForm {
    void OnCreate(UserWord) override {
        FrameSetMouseFlags(Frame(), 0, kFrTakesAll);
        AddPanel(kPanel, u"Panel");
        AddPanel(kInfoPanel, u"InfoPanel");
        AddTitle(kTitle, u"Title", kTextTitle);
        const CtlViewChild selector = {0, UiChSelectorProc};
        FrameCreate(Frame(), kCtlViewHasBarRight, kSelector, UiViewProc, UserWord(&selector), u"Selector");
        FrameCreate(Frame(), kFrHidden, kInfo, UiChInfoProc, 0, u"Info");
        AddNote(kSlotCount, u"SlotCount", kUiFontSmall);
        AddNote(kMessage, u"TxtMessage", kUiFontText);
        AddButton(kLogOut, u"Logout", kTextLogOut);
        AddButton(kPlay, u"Play", kTextPlay, kCtlBtnTakesEnter);
        FrameSetForm(Frame(), u"UiCharSelect");
        FrameSubscribe(Frame(), kFrPosted);
        BuildList();
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kSelector && notify.code == kUiChSelectorChosen)
            Select(static_cast<const char16_t*>(notify.data));
        if (notify.childId == kWait && notify.code == kDlgMsgCancel) GcCancelPending(GcRequest::kSelectCharacter);
        if (notify.childId == kLost && notify.code == kUiDialogClosed) FrameNotifyParent(Frame(), kUiChSelectLogOut);
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId == kLogOut) FrameNotifyParent(Frame(), kUiChSelectLogOut);
        if (notify.childId == kPlay) Play();
    }

    void OnPostedMessage(const FrPosted& posted) override {
        const auto id = GcPosted(posted.id);
        GcSelectResult selected;
        if (id == GcPosted::kCharacterData) BuildList();
        if (id == GcPosted::kFeatures) ShowSlotCount();
        if (id == GcPosted::kLoginState && !GcAuthLoggedIn()) OnConnectionLost();
        if (m_isWaiting && UiReadPosted(posted, GcPosted::kCharacterSelected, selected)) OnSelected(selected);
    }

    void BuildList() {
        const std::vector<GcCharacterInfo> characters = GetCharacters();
        UiChSelectorClear(Get(kSelector));
        for (const GcCharacterInfo& character : characters) UiChSelectorAdd(Get(kSelector), character);
        m_count = uint32_t(characters.size());
        ShowSlotCount();

        GcCharacterInfo chosen;
        if (GcFindCharacter(m_name.empty() ? nullptr : m_name.c_str(), chosen) || !characters.empty())
            Select(*chosen.name ? chosen.name : characters.front().name);
        else
            Select(u"");
    }

    void ShowSlotCount() const {
        constexpr uint32_t kFreeSlots = 2, kExtraSlots = 1;
        const uint32_t slots = kFreeSlots + GcGetAccountFeature(kExtraSlots);
        CtlTextSetText(Get(kSlotCount), TextEncodeFormat(kTextSlotCount, {{1, slots}, {2, m_count}}));
    }

    void Select(const char16_t* name) {
        m_name = name;
        GcCharacterInfo character;
        const bool isThere = !m_name.empty() && GcFindCharacter(name, character);
        if (isThere) UiChInfoShow(Get(kInfo), character);
        FrameShow(Get(kInfo), isThere);
        UiChSelectorSelect(Get(kSelector), m_name.c_str());
        UpdateButtons();
    }

    // The login server keeps the place in the world for the character that it knows as the current one.
    void Play() {
        if (m_isWaiting) return;
        SetWaiting(true);
        GcSelectCharacter(m_name.c_str());
    }
    void OnSelected(const GcSelectResult& result) {
        SetWaiting(false);
        if (result.result > kGcCancelled) UiErrorDialogCreate(Frame(), kError, UiErrorOf(result));
        GcCharacterInfo character;
        if (result.result || !GcFindCharacter(m_name.c_str(), character)) return;
        UiPlayRecord play = {character, FriendStatus::kOnline};
        FrameNotifyParent(Frame(), kUiChSelectPlay, &play);
    }

    // What the player would do here needs the login.
    void OnConnectionLost() {
        if (Get(kLost)) return;
        if (m_isWaiting) SetWaiting(false);
        DestroyChild(kError);
        UiErrorDialogCreate(Frame(), kLost, {GcPosted::kLoginState, kGcConnectionLost});
    }

    void SetWaiting(bool isWaiting) {
        m_isWaiting = isWaiting;
        if (isWaiting) {
            CtlTextSetText(Get(kMessage), TextEncodeId(kTextWaiting));
            FrameCreate(Frame(), 0, kWait, DlgNetCancel);
        } else {
            CtlTextSetBaseText(Get(kMessage), u"");
            DestroyChild(kWait);
        }
        FrameEnable(Get(kSelector), !isWaiting);
        UpdateButtons();
    }
    void UpdateButtons() const { FrameEnable(Get(kPlay), !m_isWaiting && !m_name.empty()); }

    void AddPanel(Child child, const char16_t* name) const {
        HFrame panel = FrameCreate(Frame(), 0, child, UiPanelProc, 0, name);
        FrameSetMouseFlags(panel, 0, kFrTakesAll);
        FrameSetSortKey(panel, -1);  // it lies below the others
    }
    void AddNote(Child child, const char16_t* name, UiFont font) const {
        HFrame note = FrameCreate(Frame(), kCtlTextIsCentered, child, CtlTextProc, 0, name);
        FrameSetFont(note, font);
        CtlTextSetColor(note, kUiQuietText);
    }

    uint32_t m_count = 0;   // of characters
    std::u16string m_name;  // the selected one
    bool m_isWaiting = false;
};

}  // namespace

UserWord UiChSelectProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ChSelect>(msg, data, result);
}
