// The window in which players enlist their characters as mercenaries, and dismiss them.
#include "Client/Account/AcctCli.h"
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliProgress.h"
#include "Client/Chat/GmName.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlScroll.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/Looks/GmLooks.h"
#include "Ui/Game/Looks/GmLooksParts.h"

namespace {

enum : TextId {
    kTextTypeName = 93646,
    kTextEnlist = 93650,
    kTextDismiss = 93651,
    kTextAlreadyEnlisted = 93733,
    kTextFreePlace = 93734,
};
// What the player can choose as a mercenary's way of talking.
constexpr TextId kChatters[] = {93735, 93751, 93767, 93783, 93799, 93815, 93831,
                                93847, 93863, 93879, 93927, 93943, 93895, 93911};
constexpr uint32_t kSlotFeatures[] = {119, 120, 121};  // of the account; each can add slots

// Returns the mercenary in a slot, or null if the slot is free.
const HeroData* FindMercenary(uint32_t slot) {
    const HeroData* data = ChCliHeroDataFind(ConstCharGetMercenaryHero(slot));
    return data && data->appearance ? data : nullptr;
}

GmLook GetLook(const HeroData* mercenary) {
    if (!mercenary) return {};
    GmLook look = {mercenary->appearance};
    for (uint32_t piece = 0; piece < kChCliPieces; ++piece) {
        const uint32_t word = mercenary->itemWords[piece];
        if (!word) continue;
        const uint32_t id = word & 0xFFFF, tint = word >> 16;
        look.armour.push_back({id, mercenary->colourWords[piece], tint ? tint : kCpsDefaultTint});
    }
    return look;
}

// Asks the player to type the name of a mercenary who is about to be dismissed. Creation parameter: the name.
class ConfirmName : public GmStackedWindow {
public:
    enum Notification : uint32_t { kConfirmed = 6, kCancelled = 7 };
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = CtlDefGroupProc; }

private:
    enum Child : int32_t { kText, kBox, kConfirm, kCancel };

    void OnCreate(UserWord name) override {
        m_name = reinterpret_cast<const char16_t*>(name);
        FrameSetFont(Frame(), kStyleLabel);
        AddText(kText, kUiStacked, TextEncodeFormat(kTextTypeName, {{kStr1, m_name.c_str()}}));
        FrameSetFocus(FrameCreate(Frame(), kUiStacked | kCtlEditComposes, kBox, UiCtlEditFieldProc));
        FrameEnable(AddButton(kConfirm, kUiStacked | kCtlBtnTakesEnter, kTextDismiss), false);
        AddButton(kCancel, kUiStacked | kCtlBtnTakesEscape, kTextCancel);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kBox && notify.code == kCtlEditChanged) {
            std::u16string typed = CtlEditGetText(notify.child);
            GmNameCollapseSpace(typed);
            FrameEnable(Get(kConfirm), typed == m_name);
        } else if (notify.childId == kConfirm && notify.code == kCtlBtnActivated) {
            Notify(kConfirmed);
            FrameDestroy(Frame());
        } else if (notify.childId == kCancel && notify.code == kCtlBtnActivated) {
            Notify(kCancelled);
            FrameDestroy(Frame());
        }
    }
    void OnMeasure(const FrMeasure& measure) override {
        constexpr float kWidth = 300;
        GmStackedWindow::OnMeasure({kWidth, measure.height, measure.wanted});
    }
    void StackChildren(UiStack& stack) const override {
        stack.Gap(kUiAllSides, LineHeight() / 2);
        for (Child part : {kText, kBox}) {
            stack.Place(Get(part), kUiFullRow);
            stack.Gap(kMarginsTop, LineHeight());
        }
        for (Child button : {kCancel, kConfirm})
            stack.Place(Get(button), kMarginsRight | kMarginsBottom | kMarginsSubtractWidth, {kMarginsFixedWidth, 120});
    }

    std::u16string m_name;
};

class Roster : public GmWindow {
    enum Child : int32_t { kDismiss, kCancel, kEnlist, kPreview, kChatterSpinner, kChatter, kInfo, kPicker, kQuestion };

    void OnCreate(UserWord) override {
        // Most parts have the names of those in the stylist's form, whatever they do here.
        AddButton(kDismiss, 0, kTextDismiss, u"Apply");
        AddButton(kCancel, 0, kTextCancel, u"Cancel");
        AddButton(kEnlist, 0, kTextEnlist, u"Random");
        FrameCreate(Frame(), 0, kPreview, GmPreviewProc, kGmDollWhole, u"Preview");
        const HFrame spinner =
            FrameCreate(Frame(), kCtlScrollHasOnlyArrows, kChatterSpinner, UiCtlScrollProc, 0, u"SpinnerChatter");
        CtlScrollSetRange(spinner, {0, 10});  // not the number of chatters: only the arrows' notifications are used
        AddMarkup(kChatter, 0, nullptr, u"CostText");
        AddMarkup(kInfo, 0, nullptr, u"InfoText");
        FrameCreate(Frame(), 0, kPicker, GmLookPickerProc, kGmDollPortrait, u"RosterPicker");
        FrameSetForm(Frame(), u"GmView-MercenaryRoster");
        for (uint32_t feature : kSlotFeatures)
            m_slots = std::min(m_slots + AcctCliFeatureGetAmount(feature), kConstMercenaries);
        StepChatter(0);
        Refill();
        // For a free slot, the preview shows the player's character, and what it wears.
        Listen(kItemEquipped, [this] { Select(m_slot); });
        Listen(kItemUnequipped, [this] { Select(m_slot); });
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kPicker && notify.code == kGmLookPicked) Select(uint32_t(FrameValue(notify.data)));
        // The spinner's upper arrow, which steps back in a scroll bar, leads to the next text here.
        if (notify.childId == kChatterSpinner && notify.code == kCtlScrollStepBack) StepChatter(1);
        // The buttons, the spinner's lower arrow and ConfirmName::kConfirmed all notify with this number.
        if (notify.code != kCtlBtnActivated) return;
        const uint32_t hero = ConstCharGetMercenaryHero(m_slot);
        switch (notify.childId) {
            case kChatterSpinner: return StepChatter(std::size(kChatters) - 1);  // to the previous text
            case kCancel: FrameClose(Frame()); return;
            case kEnlist: ChCliHeroLookSet(hero, m_chatter); return Refill();
            case kDismiss: return Ask();
            case kQuestion: ChCliHeroLookClear(hero); return Refill();
        }
    }

    void Ask() const {
        const HeroData* mercenary = FindMercenary(m_slot);
        if (!mercenary) return;
        const HFrame question = FrameCreate(Frame(), kFrModal | kFrTopLevel, kQuestion, UiWindowProc<ConfirmName>,
                                            UserWord(mercenary->name.c_str()));
        FrameHandlerPush(question, UiCtlDlgProc, kUiDlgIsQuiet);
    }
    void StepChatter(size_t step) {
        m_chatter = uint32_t((m_chatter + step) % std::size(kChatters));
        CtlTextMlSetText(Get(kChatter), TextEncodeId(kChatters[m_chatter]));
    }
    void Refill() {
        std::vector<GmLook> looks;
        for (uint32_t slot = 0; slot < m_slots; ++slot) looks.push_back(GetLook(FindMercenary(slot)));
        GmLookPickerSetLooks(Get(kPicker), looks);
        Select(m_slot);
    }
    bool IsEnlisted() const {
        for (uint32_t slot = 0; slot < m_slots; ++slot)
            if (const HeroData* mercenary = FindMercenary(slot);
                mercenary && mercenary->name == MsCliGetCharacterName())
                return true;
        return false;
    }
    void Select(uint32_t slot) {
        m_slot = slot;
        const HeroData* mercenary = m_slots ? FindMercenary(slot) : nullptr;
        const bool canEnlist = m_slots && !mercenary && !IsEnlisted();
        GmLookPickerSelect(Get(kPicker), slot);
        GmPreviewShow(Get(kPreview), mercenary ? GetLook(mercenary) : GetUnarmedLook());
        CtlTextMlSetText(Get(kInfo), mercenary  ? GmText::Escaped(mercenary->name)
                                     : !m_slots ? TextEncodeId(kTextEmpty)
                                                : TextEncodeId(canEnlist ? kTextFreePlace : kTextAlreadyEnlisted));
        for (Child part : {kChatterSpinner, kChatter}) FrameShow(Get(part), canEnlist);
        FrameEnable(Get(kEnlist), canEnlist);
        FrameEnable(Get(kDismiss), mercenary);
    }
    // Shows the costume as it is outside towns, even in a town.
    static GmLook GetUnarmedLook() {
        GmLook look = GmGetOwnLook(ChCliGetOwnFlags() & kOwnShowsCostume, ChCliGetOwnFlags() & kOwnShowsCostumeHead);
        look.items[kEquipMainHand] = look.items[kEquipOffHand] = 0;
        return look;
    }

    uint32_t m_slots = 0, m_slot = 0, m_chatter = 0;
};

}  // namespace

UserWord GmMercenaryRosterProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Roster>(msg, data, result);
}
