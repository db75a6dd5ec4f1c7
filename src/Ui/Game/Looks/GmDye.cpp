// The window that mixes dyes and applies them to an item.
#include "Client/Char/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Const/ConstColor.h"
#include "Engine/Archive/File.h"
#include "Ui/Controls/GmCtlItemImage.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Common/GmItem.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/Looks/GmLooks.h"
#include "Ui/Game/Looks/GmLooksParts.h"
#include "Ui/Kit/UiSound.h"
#include "Ui/Widgets/UiTip.h"

namespace {

enum : TextId {
    kTextDye = 56283,
    kTextMixedWithPlain = 56400,
    kTextNoDye = 56450,
    kTextNoItem = 56451,
    kTextSameAsBefore = 56452,
    kTextAllTheSame = 56453,
};

// Returns a colour's digits, the lowest first.
std::vector<uint32_t> GetDigits(uint32_t color) {
    std::vector<uint32_t> digits;
    for (; color; color >>= 4)
        if (const uint32_t digit = color & 15; digit && digit < kConstDyes) digits.push_back(digit);
    return digits;
}

// Returns a dye's colour, or 0 if the item isn't a dye.
uint32_t GetColor(uint32_t item) {
    const bool isDye = ItCliItemExists(item) && ItCliItemGetInfo(item).type == kItemTypeDye;
    const uint32_t color = isDye ? ItCliItemGetDyes(item).value_or(0) : 0;
    return GetDigits(color).empty() ? 0 : color;
}

EquipSlot GetEquipSlot(uint32_t item) { return ItCliItemTypeGetClass(ItCliItemGetInfo(item).type); }

bool CanBeDyed(uint32_t item) {
    return ItCliItemExists(item) && !(ItCliItemGetFlags(item) & kItemTakesNoDye) && GetEquipSlot(item) != kEquipNone &&
           GmItemGetItemsAgent(ItCliItemGetOwner(item)) == ChCliGetOwnAgentId();
}

// Notification from the slots and the preview; data: the new item, or 0 if the slot is empty now. Lower numbers are
// notifications of the procedures that these are based on.
constexpr uint32_t kItemChosen = 16;

class DyeSlot : public GmWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = GmCtlItemImageProc; }

private:
    void OnCreate(UserWord) override {
        FrameSetMouseFlags(Frame(), kFrTakesLeft | kFrTakesHover | kFrTakesDrops, 0);
        RemoveHighlight();
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        const uint32_t dye = ItemImageMsgGetItem(Frame());
        if (mouse.button != kEvtLeftButton || !dye) return;
        const ItemImageCreate image = {kItemImageFloats | kItemImageIsDragged, {dye}};
        FrameCursorAttach(0, GmCtlItemImageProc, UserWord(&image), {52, 64}, {26, 32});
        GmDragBegin(Frame(), GmMixedDyeDrag{dye});
        Notify(kItemChosen, 0);
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        if ((drag.value != kGmDragItem && drag.value != kGmDragMixedDye) || !GetColor(GmDragGetItem(drag))) return true;
        *drag.result = kGmDropPut;
        ItemImageMsgSetFlags(Frame(), kItemImageKeepsTip | kItemImageIsHovered);
        return true;
    }
    // TryAnswerDropQuery follows, and may highlight the slot again.
    void OnDropOver(bool) override { RemoveHighlight(); }
    void OnDrop(const FrameDragMsg& drag) override { Notify(kItemChosen, GmDragGetItem(drag)); }
    void RemoveHighlight() const { ItemImageMsgSetFlags(Frame(), kItemImageKeepsTip); }
};

class DyePreview : public GmWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = GmPreviewProc; }

private:
    void OnCreate(UserWord) override { FrameSetMouseFlags(Frame(), kFrTakesDrops, 0); }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        if (drag.value == kGmDragItem && CanBeDyed(GmDragGetItem(drag))) *drag.result = kGmDropPut;
        return true;
    }
    void OnDrop(const FrameDragMsg& drag) override { Notify(kItemChosen, GmDragGetItem(drag)); }
};

class Dye : public GmWindow {
    enum Child : int32_t { kApply, kCancel, kFirstSlot, kPreview = kFirstSlot + 4, kWarning };

    void OnCreate(UserWord param) override {
        AddButton(kApply, 0, kTextDye, u"Apply");
        AddButton(kCancel, 0, kTextCancel, u"Cancel");
        int32_t id = kFirstSlot;
        for (const char16_t* name : {u"Dye1", u"Dye2", u"Dye3", u"Dye4"})
            FrameCreate(Frame(), 0, id++, UiWindowProc<DyeSlot>, 0, name);
        FrameCreate(Frame(), 0, kPreview, UiWindowProc<DyePreview>, kGmDollWhole, u"Preview");
        CtlTextSetColor(AddText(kWarning, kCtlTextIsCentered | kCtlTextIsMiddle, nullptr, u"MixWarning"), kGmRed);
        FrameSetForm(Frame(), u"GmView-Dye");
        FrameSetMaxSize(Frame(), 400, 600);

        const GmItemPair first = param ? *reinterpret_cast<const GmItemPair*>(param) : GmItemPair{};
        if (GetColor(first.tool)) m_dyes[0] = first.tool;
        SetTarget(CanBeDyed(first.item) ? first.item : 0);
        Listen(kItemRemoved, [this](const ItSlot& slot) {
            std::ranges::replace(m_dyes, slot.item, 0u);
            if (slot.item == m_target)
                SetTarget(0);
            else
                Show();
        });
        Listen(kItemChanged, [this](uint32_t item) {
            if (!ItCliItemExists(item) || !std::ranges::count(m_dyes, item)) return;
            LimitDye(item, ItCliItemGetQuantity(item));  // the player may have split the stack
            Show();
        });
    }
    void OnChildNotify(const FrNotify& notify) override {
        const auto item = uint32_t(FrameValue(notify.data));
        if (notify.code == kItemChosen) {
            if (notify.childId == kPreview)
                SetTarget(item);
            else
                SetDye(size_t(notify.childId - kFirstSlot), item);
        }
        const bool isButton = notify.childId == kApply || notify.childId == kCancel;
        if (!isButton || notify.code != kCtlBtnActivated) return;
        if (notify.childId == kApply) Apply();
        FrameClose(Frame());
    }

    void SetTarget(uint32_t item) {
        constexpr GmDollPreset kViews[kEquipSlots] = {kGmDollMainHand, kGmDollOffHand, kGmDollChest,
                                                      kGmDollLegs,     kGmDollHead,    kGmDollFeet,
                                                      kGmDollHands,    kGmDollChest,   kGmDollHead};
        m_target = item;
        GmLook look = GmGetOwnTownLook();
        look.fadesIn = false;
        GmPreviewShow(Get(kPreview), look);
        if (item) {
            GmDollSetInteraction(Get(kPreview),
                                 {.isTurnable = true, .hasHandCursor = true, .mayZoomTo = kViews[GetEquipSlot(item)]});
            GmDollSetPreset(Get(kPreview), {kViews[GetEquipSlot(item)]});
        }
        Show();
    }
    // A stack of dyes can fill only as many slots as it has dyes. If it was in more slots, the extra ones are emptied.
    void SetDye(size_t slot, uint32_t item) {
        if (m_dyes[slot] == item) return;
        if (item) LimitDye(item, ItCliItemGetQuantity(item) - 1);  // keeps one for this slot
        m_dyes[slot] = item;
        Show();
    }
    void LimitDye(uint32_t item, uint32_t most) {
        for (uint32_t& dye : m_dyes) {
            if (dye != item) continue;
            if (most)
                --most;
            else
                dye = 0;
        }
    }
    std::vector<uint32_t> GetColors() const {
        std::vector<uint32_t> colors;
        for (uint32_t dye : m_dyes)
            if (const uint32_t color = GetColor(dye)) colors.push_back(color);
        return colors;
    }

    void Show() const {
        for (size_t i = 0; i < m_dyes.size(); ++i) ShowDye(Get(kFirstSlot + int32_t(i)), m_dyes[i]);
        const uint32_t mix = GmDyeMix(GetColors());
        if (CanBeDyed(m_target)) GmDollSetItem(Get(kPreview), {m_target, GetEquipSlot(m_target), mix});
        GmDollSetGlow(Get(kPreview),
                      {.color = mix ? ConstDyesGetAverageColor(GetDigits(mix)) : kGmPreviewGlow, .isAtOnce = false});
        const TextId warning = GetWarning();
        CtlTextSetText(Get(kWarning), TextEncodeId(warning));
        FrameEnable(Get(kApply), warning == kTextEmpty);
    }
    static void ShowDye(HFrame slot, uint32_t dye) {
        CodedString names = nullptr;
        for (uint32_t digit : GetDigits(GetColor(dye))) {
            const CodedString start = names ? TextAppendId(names, kTextComma) : u"";
            names = TextAppendId(start, ConstItemGetDyeName(digit));
        }
        ItemImageMsgSetItem(slot, {dye});
        UiSetTip(slot, names);
        FrameSetTooltipPlacement(slot, kFrTipRight | kFrTipTop, kFrTipLeft | kFrTipBottom, {-20, -20});
    }
    TextId GetWarning() const {
        const std::vector<uint32_t> colors = GetColors(), digits = GetDigits(GmDyeMix(colors));
        const auto plainDyes =
            size_t(std::ranges::count_if(colors, [](uint32_t color) { return GetDigits(color).size() == 1; }));
        if (!CanBeDyed(m_target)) return kTextNoItem;  // the server may have changed it
        if (colors.empty()) return kTextNoDye;
        if (plainDyes && plainDyes < colors.size()) return kTextMixedWithPlain;
        if (digits.size() > 1 && size_t(std::ranges::count(digits, digits[0])) == digits.size()) return kTextAllTheSame;
        const ItItemInfo& target = ItCliItemGetInfo(m_target);
        if (target.flags & kItemDyed && GmDyeSignature(target.dye) == GmDyeSignature(GmDyeMix(colors)))
            return kTextSameAsBefore;
        return kTextEmpty;
    }
    void Apply() const {
        constexpr uint32_t kSoundDye = 91632;
        if (GetWarning() != kTextEmpty) return;  // the server may have removed an item meanwhile
        std::vector<uint32_t> dyes;
        std::ranges::copy_if(m_dyes, std::back_inserter(dyes), GetColor);
        ItCliItemApplyDyes(m_target, dyes);
        UiPlaySound(FileIdToName(kSoundDye));
    }

    uint32_t m_target = 0;
    std::array<uint32_t, 4> m_dyes = {};
};

}  // namespace

uint32_t GmDyeMix(std::span<const uint32_t> colors) {
    uint32_t mix = 0;
    for (uint32_t color : colors)
        for (uint32_t digit : GetDigits(color)) mix = (mix << 4 | digit) & 0xFFFF;
    return mix;
}

uint32_t GmDyeSignature(uint32_t mix) {
    uint32_t signature = 0;
    for (uint32_t digit : GetDigits(mix)) {
        // Two bits count how often this digit occurs. After 3 they begin again at 0, without a carry.
        const uint32_t one = 1u << 2 * digit, count = 3 * one;
        signature = (signature & ~count) | ((signature + one) & count);
    }
    return signature;
}

UserWord GmDyeProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Dye>(msg, data, result); }
