// The windows that open after a kit or an upgrade was dropped on an item. One takes the item apart, the other replaces
// its upgrade.

#include "Client/Char/ChCliProgress.h"
#include "Client/Item/ItCli.h"
#include "Const/ConstChar.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Ui/Controls/GmCtlItemImage.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/Common/GmTipItem.h"
#include "Ui/Game/Inventory/Inv.h"
#include "Ui/Game/Inventory/InvBag.h"
#include "Ui/Kit/UiArt.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiStack.h"

namespace {

constexpr MarginsSize kPicture = UiFixed(kInvSlotSize.x, kInvSlotSize.y);

CodedString NameOf(uint32_t item, uint32_t flags) {
    const CodedString name = ItCliItemExists(item) ? ItCliItemComposeText(item, flags) : nullptr;
    return name ? name : TextEncodeId(kTextUnknown);
}

class ItemPanel : public UiStackWindow {
protected:
    static constexpr float kDialogWidth = 340;

    HFrame AddText(int32_t id, CodedString text) const {
        const HFrame child = FrameCreate(Frame(), kUiStacked, id, CtlTextMlProc, UserWord(text));
        FrameIgnoreMouse(child);
        return child;
    }
    void AddButton(int32_t id, TextId text) const {
        FrameCreate(Frame(), kUiStacked | kUiBtnHasFace, id, UiCtlBtnProc, UserWord(TextEncodeId(text)));
    }
    HFrame AddItem(int32_t id, uint32_t item) const {
        const ItemImageCreate image = {0, {item}};
        return FrameCreate(Frame(), 0, id, GmCtlItemImageProc, UserWord(&image));
    }
    float HalfLine() const { return LineHeight() / 2; }
    void StackButtons(UiStack& stack, int32_t left, int32_t right) const {
        constexpr MarginsSize kButton = {kMarginsFixedWidth, 100};
        stack.Gap(kMarginsTop, HalfLine());
        UiStack beside = stack;
        beside.Gap(kMarginsRight, kButton.width + HalfLine());
        beside.Place(Get(left), kMarginsBottom | kMarginsRight, kButton);
        stack.Place(Get(right), kMarginsBottom | kMarginsRight | kMarginsSubtractHeight, kButton);
    }
};

// One thing that salvage can yield: a component, or materials. Creation parameter: the item to show, or 0.
class SalvageRow : public ItemPanel {
public:
    static void LoadShared() { s_empty.Load(); }
    static void ReleaseShared() { s_empty.Release(); }

private:
    enum Child { kImage, kDescription, kName };
    static inline UiImages s_empty{175137, {64, 64}, {256, 256}, 4};

    void OnCreate(UserWord item) override {
        constexpr TextId kTextMaterials = 44176;
        constexpr uint32_t kEmptySlot = 3;
        m_item = uint32_t(item);
        m_slotPictures.Load();
        const CtlImageListPicture empty = {s_empty.List(), kEmptySlot};
        const HFrame image =
            m_item ? AddItem(kImage, m_item) : FrameCreate(Frame(), 0, kImage, CtlImageListProc, UserWord(&empty));
        FrameIgnoreMouse(image);

        // The row for materials shows the item to take apart if that stacks, and otherwise nothing. Components never
        // stack.
        const bool isComponent = m_item && !(ItCliItemGetInfo(m_item).flags & kItemStacks);
        const ItTexts texts = isComponent ? ItCliItemGetTextsDefault(m_item, kItTextsColored)
                                          : ItTexts{TextEncodeId(kTextMaterials), nullptr};
        FrameSetFont(AddText(kName, texts.name), kStyleList);
        if (isComponent) AddText(kDescription, texts.description);
        if (m_item) GmSetItemTip(Frame(), {m_item});
    }
    void OnDestroy() override { m_slotPictures.Release(); }

    bool OnMessage(uint32_t code, void*, void*) override {
        m_isChosen = code == CtlListItemSelect;  // the only other message is CtlListItemDeselect
        if (m_item) ItemImageMsgSetFlags(Get(kImage), m_isChosen ? uint32_t(kItemImageHasNoBackground) : 0);
        FrameContentClear(Frame());
        return true;
    }
    void OnMouseDown(const FrameMouseMsg&) override { FrameNotifyParent(Frame(), kCtlListItemWantsSelect); }
    void OnMouseOver(bool) override { FrameContentClear(Frame()); }
    void OnPaint(const FrPaint& paint) override {
        if (!paint.Wants(kFrLayerFace)) return;
        const float top = paint.height - HalfLine();
        UiArtDrawFrame(Frame(), paint.Client(), kFrLayerFace, m_isChosen, FrameIsMouseOver(Frame()));
        if (m_isChosen)
            m_slotPictures.Draw(Frame(), {0, top - kInvSlotSize.y, kInvSlotSize.x, top}, kInvPictureSelected,
                                kFrLayerFace);
    }
    void StackChildren(UiStack& stack) const override {
        stack.Gap(kMarginsTop, HalfLine());
        stack.PlaceBeside(Get(kImage), kPicture, HalfLine(), [this](UiStack& beside) {
            // Without a description, the name is level with the middle of the picture.
            if (!Get(kDescription)) beside.Gap(kMarginsTop, (kInvSlotSize.y - LineHeight()) / 2);
            beside.Place(Get(kName), kUiLeftLine);
            beside.Gap(kMarginsTop, HalfLine());
            beside.Place(Get(kDescription), kUiLeftLine);
        });
        stack.Gap(kMarginsTop, HalfLine());
    }

    uint32_t m_item;
    UiImages m_slotPictures = InvSlotImagesForOwnSex();
    bool m_isChosen = false;
};

class Salvage : public ItemPanel {
public:
    static void LoadShared() { s_pictures.Load(); }
    static void ReleaseShared() { s_pictures.Release(); }

private:
    enum Child { kQuestion, kCancel, kSalvage, kInformation, kIntroduction, kChoices, kWarning };
    static constexpr int32_t kMaterialsRow = 3;  // rows 0 to 2 are the components
    static inline UiImages s_pictures{kArtSalvage, {64, 64}, {256, 64}, 3};

    void OnCreate(UserWord record) override {
        constexpr TextId kTextSalvage = 38526, kTextFromStack = 50580, kTextChoose = 38527, kTextOnlyMaterials = 51162;
        m_salvage = *reinterpret_cast<const InvSalvage*>(record);
        m_isOneOfMany = ItCliItemGetQuantity(m_salvage.stack) > 1;
        m_isKitPerfect = ItCliItemGetKitKind(m_salvage.kit) == kInvKitPerfect;

        const EquipSlot worn = ItCliItemGetEquipSlot(m_salvage.stack);
        const bool isHeld = worn == kEquipMainHand || worn == kEquipOffHand;
        const bool isHerosArmour = worn != kEquipNone && !isHeld && !InvIsOwn(ItCliItemGetOwner(m_salvage.stack));
        if (!isHerosArmour) AddText(kInformation, nullptr);  // a hero's armour has no text about the risk
        AddButton(kCancel, kTextCancel);
        AddButton(kSalvage, kTextSalvage);
        const CtlImageListPicture warning = {s_pictures.List(), 0};
        FrameCreate(Frame(), 0, kWarning, CtlImageListProc, UserWord(&warning));
        const TextId introduction = m_isOneOfMany ? kTextFromStack : HasComponents() ? kTextChoose : kTextOnlyMaterials;
        AddText(kIntroduction, TextEncodeFormat(introduction, {{kCoded1, NameOf(m_salvage.item, kItTextsAll)}}));
        AddChoices();

        Listen(kItemRemoved, [this](const ItSlot& removed) {
            if (removed.item == m_salvage.kit) FrameDestroy(Frame());
        });
        Listen(kSalvagedMaterials, [this] { SetWaiting(false); });
        Listen(kSalvagedUpgrade, [this] { SetWaiting(false); });
    }
    void AddChoices() {
        const uint32_t style = kUiStacked | kCtlListSelectsFirst | kCtlListMovesSelection;
        const HFrame list = FrameCreate(Frame(), style, kChoices, CtlFrameListSelectProc);
        for (int32_t row = 0; row < kMaterialsRow; ++row)
            if (const uint32_t component = m_salvage.components[size_t(row)])
                CtlFrameListAddItem(list, {0, row, UiWindowProc<SalvageRow>, component});
        const bool stacks = ItCliItemGetInfo(m_salvage.stack).flags & kItemStacks;
        if (InvGivesMaterials(m_salvage.item) && !m_isKitPerfect)
            CtlFrameListAddItem(list, {0, kMaterialsRow, UiWindowProc<SalvageRow>, stacks ? m_salvage.stack : 0});
        const CtlListSelection first = CtlFrameListGetSelection(list);
        if (first.isSome) Choose(first.id);
        FrameEnable(Get(kSalvage), first.isSome);
    }
    void OnDestroy() override {
        if (!m_isOneOfMany) FrameBroadcast(kGmSalvageChanged, {});  // the rest of a stack can still be salvaged
    }

    bool HasComponents() const { return std::ranges::any_of(m_salvage.components, std::identity()); }
    void SetWaiting(bool isWaiting) const {
        for (Child child : {kCancel, kSalvage, kChoices}) FrameEnable(Get(child), !isWaiting);
    }

    void Choose(int32_t row) {
        constexpr TextId kTextDestroys = 52136, kTextMayBreak = 38528;
        constexpr uint32_t kSafetyTitles[] = {45, 46};  // their ranks make salvage safer
        uint32_t ranks = 0;
        for (uint32_t title : kSafetyTitles) ranks += ChCliGetTitleName(ChCliGetTitleTrack(title).Title()).rank;
        const uint32_t risk = m_isKitPerfect ? 0 : InvSalvageRisk(ranks);
        m_row = row;
        FrameShow(Get(kWarning), row == kMaterialsRow);
        if (Get(kInformation))
            CtlTextMlSetText(
                Get(kInformation),
                row == kMaterialsRow
                    ? TextEncodeId(kTextDestroys)
                    : TextEncodeFormat(kTextMayBreak,
                                       {{kNum1, risk}, {kCoded1, NameOf(m_salvage.stack, kItTextsColored)}}));
        Rearrange();
    }
    void Begin() const {
        constexpr TextId kTextLosesComponents = 44177;
        SetWaiting(true);
        if (m_row != kMaterialsRow) {
            ItCliSalvageUpgrade(uint32_t(m_row));
            FrameDestroy(Frame());
        } else if (HasComponents()) {
            UiAsk(Frame(), kQuestion, TextEncodeId(kTextLosesComponents));
        } else {
            ItCliSalvageMaterials();
            if (!m_isOneOfMany) FrameDestroy(Frame());  // for a stack, waits to salvage the next item
        }
    }
    void Cancel() const {
        ItCliSalvageCancel();
        FrameDestroy(Frame());
    }
    void OnCloseRequest(uint32_t&) override { ItCliSalvageCancel(); }
    void OnChildNotify(const FrNotify& notify) override {
        const auto is = [&](Child child, uint32_t code) { return notify.childId == child && notify.code == code; };
        if (is(kChoices, kCtlListSelected)) Choose(int32_t(FrameValue(notify.data)));
        if (is(kSalvage, kCtlBtnActivated)) Begin();
        if (is(kCancel, kCtlBtnActivated)) Cancel();
        if (is(kQuestion, kDlgMsgNo)) SetWaiting(false);
        if (is(kQuestion, kDlgMsgYes)) {
            ItCliSalvageMaterials();
            FrameDestroy(Frame());
        }
    }

    void StackChildren(UiStack& stack) const override {
        if (stack.IsMeasuring()) stack.rect.x1 = kDialogWidth;
        stack.Place(Get(kIntroduction), kUiFullRow);
        stack.Gap(kMarginsTop, HalfLine());
        stack.Place(Get(kChoices), kUiFullRow);
        stack.Gap(kMarginsTop, HalfLine());
        stack.PlaceBeside(Get(kWarning), UiFixed(32, 32), HalfLine(), [this](UiStack& beside) {
            // At least three and a half lines, so that the window doesn't shrink with a short text.
            beside.Place(Get(kInformation), kUiFullRow, {kMarginsMinHeight, 0, 7 * HalfLine()});
        });
        StackButtons(stack, kSalvage, kCancel);
    }

    InvSalvage m_salvage;
    int32_t m_row = kMaterialsRow;
    bool m_isOneOfMany, m_isKitPerfect;
};

class Upgrade : public ItemPanel {
    enum Child { kCancel, kConfirm, kIntroduction, kDescription, kImage, kName };

    void OnCreate(UserWord record) override {
        constexpr TextId kTextUpgrade = 39909, kTextReplaces = 52391;
        constexpr uint32_t kWithType = kItTextsColored | kItTextsType;
        const auto& upgrade = *reinterpret_cast<const InvUpgrade*>(record);
        AddText(kIntroduction, TextEncodeFormat(kTextReplaces, {{kCoded1, NameOf(upgrade.item, kItTextsColored)},
                                                                {kCoded2, NameOf(upgrade.upgrade, kWithType)}}));
        AddItem(kImage, upgrade.replaced);
        FrameSetFont(AddText(kName, NameOf(upgrade.replaced, kWithType)), kStyleList);
        AddText(kDescription, ItCliItemGetDescription(upgrade.replaced, kWithType | kItTextsCustom, 0));
        AddButton(kCancel, kTextCancel);
        AddButton(kConfirm, kTextUpgrade);
    }
    void OnCloseRequest(uint32_t&) override { ItCliUpgradeCancel(); }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId == kCancel) {
            FrameClose(Frame());
        } else if (notify.childId == kConfirm) {
            ItCliUpgradeConfirm();
            FrameDestroy(Frame());
        }
    }
    void StackChildren(UiStack& stack) const override {
        if (stack.IsMeasuring()) stack.rect.x1 = kDialogWidth;
        stack.Place(Get(kIntroduction), kUiFullRow);
        stack.Gap(kMarginsTop, LineHeight());
        stack.PlaceBeside(Get(kImage), kPicture, HalfLine(), [this](UiStack& beside) {
            beside.Place(Get(kName), kUiFullRow);
            beside.Place(Get(kDescription), kUiFullRow);
        });
        StackButtons(stack, kConfirm, kCancel);
    }
};

}  // namespace

uint32_t InvSalvageRisk(uint32_t titleRanks) {
    constexpr uint64_t kUntrained = 50, kPerRank = 3;
    return uint32_t(kUntrained - std::min(kPerRank * titleRanks, kUntrained));
}

UserWord SalvageProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Salvage>(msg, data, result); }
UserWord InvUpgradeProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Upgrade>(msg, data, result);
}
