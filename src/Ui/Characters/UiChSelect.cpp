#include "Ui/Characters/UiChSelect.h"

#include <algorithm>

#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Graphics/GrFont.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Ui/Characters/UiChOrder.h"
#include "Ui/Characters/UiPregame.h"
#include "Ui/Kit/UiArt.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Login/UiSounds.h"
#include "Ui/Widgets/UiPagedScreen.h"

namespace {

// While no character is chosen, kPlayNobody and kCreateFirst replace kPlay and kCreate, so that Enter creates one.
// The player can't press kPlayNobody: while it is visible, it is disabled.
enum Child : int32_t {
    kTitle = 0,
    kLogOut = 6,
    kPlay = 7,
    kPlayNobody = 8,
    kCreate = 10,
    kCreateFirst = 11,
    kDelete = 12,
    kEditAccount = 13,
    kInfo = 14,
    kDeleteDialog = 15,
    kRename = 16,
    kStatus = 17,
    kSortLabel = 18,
    kPaidRenameDialog = 19,
    kRenameDialog = 20,
    kSelector = 21,
    kSlotCount = 22,
    kSort = 23,
    kWaitForDelete = 24,
    kWaitForPlay = 25,
    kError = 26,
};
constexpr TextId kTextCreate = 447, kTextDelete = 448, kTextEditAccount = 449, kTextLogOut = 450, kTextPlay = 451,
                 kTextTitle = 452, kTextSort = 36213, kTextSlotCount = 41843, kTextRename = 87533;
constexpr float kFadeSeconds = 0.25f;

struct Choice {
    TextId text;
    uint32_t value;
};
constexpr Choice kStatuses[] = {{71971, uint32_t(FriendStatus::kOnline)},
                                {71968, uint32_t(FriendStatus::kAway)},
                                {71969, uint32_t(FriendStatus::kBusy)},
                                {71970, uint32_t(FriendStatus::kOffline)}};
constexpr Choice kSorts[] = {
    {33901, uint32_t(UiChSort::kSaved)}, {33903, uint32_t(UiChSort::kByName)}, {34767, uint32_t(UiChSort::kByKind)}};

class ChSelect : public UiForm {
public:
    static void ChooseBaseAndStyle(FrBaseQuery&) {}  // the focus and Tab aren't handled as in dialogs

private:
    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        UiAddBanner(Frame(), kTitle, u"Title", kTextTitle);
        AddButton(kPlay, u"Play", kTextPlay, kCtlBtnTakesEnter);
        AddButton(kCreate, u"CharCreate", kTextCreate);
        AddButton(kPlayNobody, u"PlayNoChar", kTextPlay);
        AddButton(kCreateFirst, u"CharCreateNoChar", kTextCreate, kCtlBtnTakesKeys);
        AddButton(kDelete, u"CharDelete", kTextDelete);
        AddButton(kLogOut, u"Logout", kTextLogOut, kCtlBtnTakesEscape);
        AddButton(kEditAccount, u"EditAcct", kTextEditAccount);
        AddButton(kRename, u"CharRename", kTextRename);
        AddChoices(kStatus, u"StatusOverride", kStatuses, uint32_t(FriendStatus::kOnline));
        FrameSetFont(AddLabel(kSortLabel, u"SortLabel", kTextSort), kStyleLabel);
        AddChoices(kSort, u"Sort", kSorts, uint32_t(PrefGetEnum(kPrefCharSortOrder)));
        const HFrame slotCount = FrameCreate(Frame(), kCtlTextIsCentered, kSlotCount, CtlTextProc, 0, u"SlotCount");
        FrameSetFont(slotCount, kStyleSmall);
        CtlTextSetGlyphFlags(slotCount, kGrTextOutline);
        FrameSetSortKey(FrameCreate(Frame(), 0, kSelector, UiChSelectorProc, 0, u"Selector"), -1);
        FrameSetAlpha(FrameCreate(Frame(), 0, kInfo, UiChInfoProc, 0, u"Info"), 0);
        FrameSetForm(Frame(), u"UiCharSelect");
        FrameSubscribe(Frame(), kFrPosted);
        Listen(kMsAccountChanged, &ChSelect::UpdateSlots);
    }
    void OnCreated() override {
        Deal();
        if (!m_count) Create();
    }

    void AddChoices(Child child, const char16_t* name, std::span<const Choice> choices, uint32_t chosen) const {
        const HFrame list = FrameCreate(Frame(), 0, child, UiCtlDropListProc, 0, name);
        for (const Choice& choice : choices) CtlDropListAddItem(list, {TextEncodeId(choice.text), choice.value});
        CtlDropListFindValue(list, chosen);
    }
    uint32_t Chosen(Child list) const { return CtlDropListGetItemValue(Get(list), CtlDropListGetSelection(Get(list))); }

    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) UiArtBanner(Frame(), paint.width, kFrLayerFace);
    }
    void OnEnable(bool) override { UpdateButtons(); }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code == UiChSelectGetCard)
            UiChSelectGetCard.Answer(result) = std::max(UiChSelectorGetCard(Get(kSelector)), 0);
        if (code == UiChSelectChoose) Select(UiChSelectChoose.Read(data));
        if (code == UiChSelectPlay) {
            Select(UiChSelectPlay.Read(data));
            Play();
        }
        return true;
    }

    // The cards.

    void Deal() {
        const std::vector<GcCharacterInfo> characters = UiChGetUndeletedCharacters();
        m_count = uint32_t(characters.size());
        m_cards = UiChDeal(characters, UiChGetSlotCount(), UiChSort(Chosen(kSort)));
        FrameNotifyParent(Frame(), kUiChSelectCleared);
        UiChSelectorClear(Get(kSelector));
        for (const auto& character : m_cards) {
            UiChCard card;
            if (character) {
                card = {&*character, std::make_shared<UiChModel>()};
                FrameNotifyParent(Frame(), kUiChSelectAdded, &card);
            }
            UiChSelectorAdd(Get(kSelector), card);
        }
        UpdateSlots();

        const char16_t* wanted = m_name.empty() ? nullptr : m_name.c_str();  // null: the login server's current one
        GcCharacterInfo character;
        const bool isFound = Find(wanted, character);
        Select(isFound ? character.name.text : u"");
    }

    static bool Find(const char16_t* name, GcCharacterInfo& character) {
        return GcFindCharacter(name, character) && character.status != kGcCharacterDeleted;
    }

    // Adds empty cards if the account has got more slots, and shows how many there are.
    void UpdateSlots() {
        while (m_cards.size() < UiChGetSlotCount()) {
            UiChSelectorAdd(Get(kSelector), {});
            m_cards.emplace_back();
        }
        CtlTextSetText(Get(kSlotCount),
                       TextEncodeFormat(kTextSlotCount, {{kNum1, UiChGetSlotCount()}, {kNum2, m_count}}));
        UpdateButtons();
    }

    void Select(std::u16string name) {
        UiChSelectorSelect(Get(kSelector), name.c_str());
        Show(std::move(name));
    }
    void Show(std::u16string name) {
        GcCharacterInfo character;
        const bool isFound = !name.empty() && Find(name.c_str(), character);
        m_name = isFound ? std::move(name) : u"";
        if (isFound) UiChInfoShow(Get(kInfo), character);
        const float alpha = isFound ? 1 : 0;
        FrameFade(Get(kInfo), 0, 1 - alpha, alpha, kFadeSeconds);
        UpdateButtons();
        FrameNotifyParent(Frame(), kUiChSelectChanged, m_name.data());
    }

    void UpdateButtons() const {
        const bool isEnabled = FrameIsEnabled(Frame()), hasChoice = !m_name.empty();
        for (Child child : {kPlay, kCreate}) FrameShow(Get(child), hasChoice);
        for (Child child : {kPlayNobody, kCreateFirst}) FrameShow(Get(child), !hasChoice);
        FrameShow(Get(kRename), UiChGetRenameCreditsLeft());
        for (Child child : {kCreate, kCreateFirst}) FrameEnable(Get(child), isEnabled && m_count < UiChGetSlotCount());
        for (Child child : {kDelete, kRename, kPlay, kPlayNobody, kStatus})
            FrameEnable(Get(child), isEnabled && hasChoice);
        for (Child child : {kEditAccount, kLogOut, kSort, kSelector}) FrameEnable(Get(child), isEnabled);
    }

    // Input.

    void OnChildNotify(const FrNotify& notify) override {
        switch (notify.childId) {
            case kSelector:
                if (notify.code == kUiChSelectorChosen) OnCard(FrameData<UiChChoice>(notify.data));
                return;
            case kSort:
                if (notify.code != kCtlDropListChosen) return;
                UiPlaySound(kUiSoundClick);
                PrefSetEnum(kPrefCharSortOrder, int32_t(Chosen(kSort)));
                return Deal();
            case kDeleteDialog:
            case kRenameDialog:
            case kPaidRenameDialog: return OnDialog(notify);
            case kWaitForDelete:
            case kWaitForPlay:
                if (notify.code == kDlgMsgCancel)
                    GcCancelPending(notify.childId == kWaitForPlay ? GcRequest::kSelectCharacter
                                                                   : GcRequest::kDeleteCharacter);
                return;
            case kStatus:
                if (notify.code == kCtlDropListChosen) UiPlaySound(kUiSoundClick);
                return;
            case kError:
                if (notify.code == kUiDialogClosed) UiPlaySound(kUiSoundClick);
                return;
            case kTitle:  // ignores texts, which also send notifications with the number of kCtlBtnActivated
            case kSortLabel:
            case kSlotCount: return;
        }
        if (notify.code == kCtlBtnActivated) OnButton(notify.childId);
    }

    void OnCard(const UiChChoice& choice) {
        Show(choice.name);
        if (!choice.isDoubleClick) return;
        UiPlaySound(kUiSoundClick);
        if (m_name.empty())
            Create();
        else
            Play();
    }

    void OnButton(int32_t button) {
        UiPlaySound(kUiSoundClick);
        switch (button) {
            case kPlay: return Play();
            case kCreate:
            case kCreateFirst: return Create();
            case kDelete: return Open(kDeleteDialog, UiChDeleteProc);
            case kRename: return Open(kPaidRenameDialog, UiChPaidRenameProc);
            case kEditAccount: return FrameNotifyParent(Frame(), kUiChSelectEditAccount);
            case kLogOut: return FrameNotifyParent(Frame(), kUiChSelectLogOut);
        }
    }

    // Creates a character on the chosen card. If that isn't empty, the first empty card is used.
    void Create() const {
        const auto isEmpty = [](const std::optional<GcCharacterInfo>& character) { return !character; };
        const int32_t chosen = UiChSelectorGetCard(Get(kSelector));  // -1: none
        auto card = std::ranges::find_if(m_cards, isEmpty);
        if (chosen >= 0 && chosen < int32_t(m_cards.size()) && isEmpty(m_cards[size_t(chosen)]))
            card = m_cards.begin() + chosen;
        if (card != m_cards.end()) CtlNotify(Frame(), kUiChSelectCreate, UserWord(card - m_cards.begin()));
    }

    void Open(Child dialog, FrameProc proc) const {
        FrameEnable(Frame(), false);
        FrameHandlerPush(FrameCreate(Frame(), 0, dialog, proc, UserWord(m_name.c_str())), UiCtlDlgProc, 0);
    }

    void OnDialog(const FrNotify& notify) {
        if (notify.code != kUiChDialogDone && notify.code != kUiChDialogCancelled) return;
        FrameEnable(Frame(), true);
        if (notify.code == kUiChDialogCancelled) return;
        UiPlaySound(kUiSoundClick);
        if (notify.childId != kDeleteDialog) return OnRenamed(FrameData<GcRenameResult>(notify.data));
        BeginWait(kWaitForDelete);
        GcDeleteCharacter(m_name.c_str());
    }

    // Keeps the login page from offering a name that the account no longer has. Some servers would refuse the login.
    static void ReplaceOfferedName(const char16_t* former, const char16_t* name) {
        const auto isFormer = [former](const char16_t* offered) { return StrCmpIW(offered, former) == 0; };
        if (isFormer(PrefGetString(kPrefSecurityCharacterName))) PrefSetString(kPrefSecurityCharacterName, name);
        if (isFormer(ParamGetString(kParamCharacter))) ParamSetString(kParamCharacter, name);
    }

    void OnRenamed(GcRenameResult& rename) {
        UiChUpdateOrder(UiChGetUndeletedCharacters(), UiChGetSlotCount(), {rename.oldName.text, rename.newName.text});
        FrameNotifyParent(Frame(), kUiChSelectRenamed, &rename);
        ReplaceOfferedName(rename.oldName.text, rename.newName.text);
        UiChSelectorRename(Get(kSelector), rename);
        Select(rename.newName.text);
    }

    // Plays the chosen character. The login server only lets its current character into the world, so it may have to
    // select this one first.
    void Play() {
        constexpr uint32_t kNeedsName = 107;
        GcCharacterInfo character, current;
        if (m_name.empty() || !Find(m_name.c_str(), character)) return;
        if (character.pending == kNeedsName) return Open(kRenameDialog, UiChRenameProc);
        if (character.pending) return TellError({GcPosted::kCharacterSelected, character.pending});
        if (GcFindCharacter(nullptr, current) && current.id == character.id) return Enter();
        BeginWait(kWaitForPlay);
        FrameBroadcast(kUiPlaying, false);  // clears the chat
        GcSelectCharacter(m_name.c_str());
    }
    void Enter() const {
        UiPlayRequest play = {.status = FriendStatus(Chosen(kStatus))};
        if (Find(m_name.c_str(), play.character)) FrameNotifyParent(Frame(), kUiChSelectPlay, &play);
    }

    // Answers from the login server. Other screens send the same requests, so this one ignores answers that it isn't
    // waiting for.

    void BeginWait(Child child) const {
        FrameEnable(Frame(), false);
        FrameCreate(Frame(), 0, child, DlgNetCancel);
    }
    // Ends the wait, and reports an error to the player. Returns whether the request succeeded.
    bool EndWait(Child wait, const UiError& answer) const {
        if (!Get(wait)) return false;
        DestroyChild(wait);
        FrameEnable(Frame(), true);
        if (answer.code > kGcCancelled) TellError(answer);
        return answer.code == 0;
    }
    void TellError(const UiError& error) const {
        DestroyChild(kError);
        UiErrorDialogCreate(Frame(), kError, error);
    }

    void OnPostedMessage(const FrPosted& posted) override {
        const auto id = GcPosted(posted.id);
        GcSelectResult selected;
        GcDeleteResult deleted;
        if (id == GcPosted::kCharacterData) Deal();
        if (id == GcPosted::kFeatures) UpdateSlots();
        if (UiReadPosted(posted, GcPosted::kCharacterSelected, selected)) {
            const bool isSelected = EndWait(kWaitForPlay, UiErrorOf(selected));
            if (isSelected) Enter();
        }
        if (UiReadPosted(posted, GcPosted::kCharacterDeleted, deleted)) {
            const bool isDeleted = EndWait(kWaitForDelete, {id, deleted.result});
            if (isDeleted) OnDeleted(deleted);
        }
    }

    void OnDeleted(GcDeleteResult& deleted) {
        UiChUpdateOrder(UiChGetUndeletedCharacters(), UiChGetSlotCount(), {.before = deleted.name.text});
        FrameNotifyParent(Frame(), kUiChSelectDeleted, deleted.name.text);
        ReplaceOfferedName(deleted.name.text, u"");
        m_name.clear();
        Deal();
        if (!m_count) Create();
    }

    UiChCards m_cards;
    uint32_t m_count = 0;   // how many characters there are
    std::u16string m_name;  // the chosen character's name; empty: none
};

}  // namespace

UserWord UiChSelectProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ChSelect>(msg, data, result);
}
