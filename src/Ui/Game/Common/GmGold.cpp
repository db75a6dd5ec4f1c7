#include "Ui/Game/Common/GmGold.h"

#include "Client/Item/ItCli.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlScroll.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Widgets/UiTip.h"

namespace {

enum Coin : uint32_t { kPlatinumCoin, kGoldCoin };
constexpr TextId kCoinNames[] = {766, 765}, kTextEach = 31685;
constexpr float kCoinSize = 32;

Owned<HFrameImageList> LoadCoins() {
    constexpr uint32_t kFile = 122674;
    return Owned(FrameImageListLoad({.format = kImgArgb8888}, {32, 32}, {64, 32}, FileIdToName(kFile), 2));
}

HFrame AddCoin(HFrame parent, uint32_t style, int32_t id, FrameProc proc, CtlImageListPicture coin,
               const char16_t* name = nullptr) {
    const HFrame icon = FrameCreate(parent, style, id, proc, UserWord(&coin), name);
    FrameSetMouseFlags(icon, kFrTakesHover, 0);
    UiSetTip(icon, TextEncodeId(kCoinNames[coin.index]));
    return icon;
}

uint32_t GetCarried() { return ItCliInventoryExists() ? ItCliInventoryGetGold() : 0; }
uint32_t GetStored() { return ItCliInventoryExists() ? ItCliInventoryGetStorageGold() : 0; }
uint32_t GetRoom(uint32_t gold, uint32_t most) { return gold < most ? most - gold : 0; }

class DraggableCoin : public GmWindow {
public:
    enum Style : uint32_t { kIsCarried = 0x400, kIsStored = 0x800 };
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = CtlImageListProc; }

private:
    void OnCreate(UserWord) override {
        FrameSetMouseFlags(Frame(), kFrTakesLeft, 0);
        Listen(kGoldChanged, &DraggableCoin::SetCursor);
        Listen(kStoredGoldChanged, &DraggableCoin::SetCursor);
        SetCursor();
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button != kEvtLeftButton || !HasGold()) return;
        const CtlImageListPicture coin = CtlImageListGetImage(Frame());
        const Owned list(coin.list);  // CtlImageListGetImage leaves it to the caller to close the list
        FrameCursorAttach(0, CtlImageListProc, UserWord(&coin), {kCoinSize, kCoinSize}, {kCoinSize / 2, kCoinSize / 2});
        if (HasStyle(kIsCarried))
            GmDragBegin(Frame(), GmCarriedGoldDrag());
        else
            GmDragBegin(Frame(), GmStoredGoldDrag());
    }
    void OnOwnDragMove(const FrameDragMsg& drag) override { GmDragShowAnswer(Frame(), drag); }
    void OnOwnDragEnd(const FrameDragMsg&) override { SetCursor(); }

    bool HasGold() const { return HasStyle(kIsCarried) ? GetCarried() : GetStored(); }
    void SetCursor() {
        constexpr FrHotSpot kFingertip = {7, 14};
        if (HasGold())
            FrameSetCursorImage(Frame(), FileIdToName(kArtCursorHand), kFingertip);
        else
            FrameSetCursor(Frame(), kFrCursorArrow);
    }
};

class Display : public GmWindow {
    enum Child : int32_t { kGoldIcon, kPlatinumIcon, kGold, kPlatinum, kEach };

    void OnCreate(UserWord) override {
        EdCheck(!HasStyle(kGmGoldIsPrice) || !HasStyle(kGmGoldIsPriceOfAll));
        FrameIgnoreMouse(Frame());
        AddLabel(kPlatinum);
        AddLabel(kGold);
        if (HasStyle(kGmGoldIsEach)) CtlTextSetText(AddLabel(kEach), TextEncodeId(kTextEach));

        const uint32_t source = HasStyle(kGmGoldStaysPut)       ? 0
                                : HasStyle(kGmGoldShowsCarried) ? uint32_t(DraggableCoin::kIsCarried)
                                : HasStyle(kGmGoldShowsStored)  ? uint32_t(DraggableCoin::kIsStored)
                                                                : 0;
        const FrameProc proc = source ? UiWindowProc<DraggableCoin> : CtlImageListProc;
        const Owned coins = LoadCoins();
        AddCoin(Frame(), source, kPlatinumIcon, proc, {coins, kPlatinumCoin});
        AddCoin(Frame(), source, kGoldIcon, proc, {coins, kGoldCoin});
        Listen(kGoldChanged, &Display::FollowGold);
        Listen(kStoredGoldChanged, &Display::FollowGold);
        FollowGold();
    }
    HFrame AddLabel(Child id) const {
        const HFrame label = AddText(id, kUiStacked | kCtlTextIsOneLine | kCtlTextIsMiddle | kCtlTextIsRight);
        CtlTextSetGlyphFlags(label, kGrTextShadow);
        CtlTextSetColor(label, kUiLabelText);
        return label;
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == GmGoldSetAmount) Show(GmGoldSetAmount.Read(data));
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (IsIcon(notify.childId) && notify.code == kCtlImgDragEnd) Notify(kGmGoldDragEnded, UserWord(notify.data));
    }

    static bool IsIcon(int32_t id) { return id == kGoldIcon || id == kPlatinumIcon; }
    void FollowGold() {
        // An amount that the parent has set stays the same, but it may be a price that the player can now pay.
        Show(HasStyle(kGmGoldShowsCarried) ? GetCarried() : HasStyle(kGmGoldShowsStored) ? GetStored() : m_amount);
    }
    void Show(uint32_t amount) {
        m_amount = amount;
        const bool isSplit = !HasStyle(kGmGoldIsEach);
        const bool hasPlatinum = isSplit && (amount >= kGoldPerPlatinum || HasStyle(kGmGoldKeepsPlatinum));
        CtlTextSetText(Get(kGold), TextEncodeNumber(isSplit ? amount % kGoldPerPlatinum : amount));
        CtlTextSetText(Get(kPlatinum), TextEncodeNumber(amount / kGoldPerPlatinum));
        for (Child id : {kPlatinum, kPlatinumIcon}) FrameShow(Get(id), hasPlatinum);

        const uint64_t available = uint64_t(GetCarried()) + (HasStyle(kGmGoldIsPriceOfAll) ? GetStored() : 0);
        const bool isTooMuch = HasStyle(kGmGoldIsPrice | kGmGoldIsPriceOfAll) && available < amount;
        for (Child id : {kPlatinum, kGold}) CtlTextSetColor(Get(id), isTooMuch ? kGmRed : kUiLabelText);
        Rearrange();
    }

    enum Pass { kMeasure, kPlace };
    // Goes through the visible parts from left to right, beginning at `x`, and returns where they end.
    float WalkThroughParts(float x, float side, Pass pass) const {
        constexpr float kNumberBottom = 1, kGapAfterPlatinum = 4;
        for (Child id : {kPlatinum, kPlatinumIcon, kGold, kGoldIcon, kEach}) {
            const HFrame part = Get(id);
            if (!part || !FrameIsVisible(part)) continue;
            const bool isIcon = IsIcon(id);
            const float width = isIcon ? side : FrameMeasure(part, {0, 0}).x;
            if (pass == kPlace) FrameSetRect(part, {x, isIcon ? 0 : kNumberBottom}, {width, side});
            x += width + (id == kPlatinumIcon ? kGapAfterPlatinum : 0);
        }
        return x;
    }
    static float GetSide(float height) { return height > 0 ? std::min(height, kCoinSize) : kCoinSize; }
    void OnArrange(const FrArrange& arrange) override {
        const float side = GetSide(arrange.height);
        const float start = HasStyle(kGmGoldIsLeft) ? 0 : arrange.width - WalkThroughParts(0, side, kMeasure);
        WalkThroughParts(start, side, kPlace);
    }
    void OnMeasure(const FrMeasure& measure) override {
        const float side = GetSide(measure.height);
        *measure.wanted = {WalkThroughParts(0, side, kMeasure), side};
    }

    uint32_t m_amount = 0;
};

class Entry : public GmWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = CtlDefProc; }

private:
    enum Child : int32_t { kEditGold, kEditPlatinum, kIconGold, kIconPlatinum, kSpinGold, kSpinPlatinum };
    static constexpr uint32_t kModes = kGmGoldDeposit | kGmGoldWithdraw | kGmGoldCarried;

    void OnCreate(UserWord) override {
        // The player may type more than 999 gold: the rest is added to the platinum.
        CtlEditSetMaxCount(FrameCreate(Frame(), kCtlEditDigits, kEditGold, UiCtlEditFieldProc, 0, u"EditGold"), 4);
        CtlEditSetMaxCount(FrameCreate(Frame(), kCtlEditDigits, kEditPlatinum, UiCtlEditFieldProc, 0, u"EditPlat"), 5);
        AddSpinner(kSpinGold, u"SpinGold");
        AddSpinner(kSpinPlatinum, u"SpinPlat");
        const Owned coins = LoadCoins();
        AddCoin(Frame(), 0, kIconGold, CtlImageListProc, {coins, kGoldCoin}, u"IconGold");
        AddCoin(Frame(), 0, kIconPlatinum, CtlImageListProc, {coins, kPlatinumCoin}, u"IconPlat");
        FrameSetForm(Frame(), u"GmGoldEdit");
        Show(kAllBoxes);
        Track(true);
    }
    void AddSpinner(Child id, const char16_t* name) const {
        // Any range would do, because only the arrows are used.
        CtlScrollSetRange(FrameCreate(Frame(), kCtlScrollHasOnlyArrows, id, UiCtlScrollProc, 0, name), {0, 1});
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case GmGoldEditSetTracking: Track(GmGoldEditSetTracking.Read(data)); break;
            case GmGoldEditGetValue: GmGoldEditGetValue.Answer(result) = m_value; break;
            case GmGoldEditGetMaximum: GmGoldEditGetMaximum.Answer(result) = m_maximum; break;
            case GmGoldEditSetValue: Set(GmGoldEditSetValue.Read(data)); break;
            case GmGoldEditSetToMaximum: Set(m_maximum); break;
            case GmGoldEditSetMaximum:
                m_maximum = GmGoldEditSetMaximum.Read(data);
                Change(m_value);  // the value may be too large now
                break;
            case GmGoldEditSetMinimum:
                m_minimum = GmGoldEditSetMinimum.Read(data);
                Change(m_value);  // the value may be too small now
                break;
            default: return false;
        }
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kEditGold || notify.childId == kEditPlatinum) {
            if (notify.code == kCtlEditChanged) OnTyped(notify.childId);
            if (notify.code == kCtlEditEnter || notify.code == kCtlEditEscape) FrameSetFocus(0);
        } else if (notify.childId == kSpinGold || notify.childId == kSpinPlatinum) {
            const uint32_t step = notify.childId == kSpinGold ? 1 : kGoldPerPlatinum;
            // "Back" is the upper arrow.
            if (notify.code == kCtlScrollStepBack) Change(uint64_t(m_value) + step);
            if (notify.code == kCtlScrollStepForward && m_value >= step) Change(m_value - step);
        }
    }
    void OnEnable(bool isEnabled) override {
        if (!isEnabled && FrameContains(Frame(), FrameGetFocus())) FrameSetFocus(0);
        for (HFrame child : UiGetChildren(Frame())) FrameEnable(child, isEnabled);
    }
    void OnFocus(bool hasFocus) override {
        if (hasFocus) FrameSetFocus(Get(kEditGold));
    }

    void OnTyped(int32_t box) {
        const std::u16string text = CtlEditGetText(Get(box));
        const uint32_t typed = StrToUIntW(text.c_str(), nullptr, 10);
        const uint32_t gold = m_value % kGoldPerPlatinum, worthOfPlatinum = m_value - gold;
        const uint64_t wanted = box == kEditGold ? worthOfPlatinum + typed : gold + uint64_t(typed) * kGoldPerPlatinum;
        if (wanted != Clamp(wanted)) return Show(kAllBoxes);  // not possible: takes back what the player typed
        const bool hasGrown = typed >= FrameGetUserData(Get(box));
        FrameSetUserData(Get(box), typed);
        // The text stays as the player types it, with one exception: if a digit is added, a leading zero is removed,
        // because the box has room for only a few digits. After a deletion a leading zero stays, because the player may
        // be about to replace it.
        if (hasGrown && text.size() > 1 && text.starts_with(u'0'))
            CtlEditSetText(Get(box), CtlFormatShort(u"%u", typed).c_str());
        Change(wanted);
    }
    uint32_t Clamp(uint64_t value) const { return std::max(m_minimum, uint32_t(std::min<uint64_t>(m_maximum, value))); }
    bool Set(uint64_t value) {
        const bool isChanged = Assign(m_value, Clamp(value));
        Show(kChangedBoxes);
        return isChanged;
    }
    void Change(uint64_t value) {
        if (Set(value)) Notify(kGmGoldEditChanged, m_value);
    }
    // Each edit box has the number that it shows as its user data.
    enum Boxes { kChangedBoxes, kAllBoxes };
    void Show(Boxes boxes) const {
        for (Child id : {kEditGold, kEditPlatinum}) {
            const uint32_t number = id == kEditGold ? m_value % kGoldPerPlatinum : m_value / kGoldPerPlatinum;
            if (boxes == kChangedBoxes && FrameGetUserData(Get(id)) == number) continue;
            FrameSetUserData(Get(id), number);
            CtlEditSetText(Get(id), CtlFormatShort(u"%u", number).c_str());
        }
    }

    void Track(bool isOn) {
        if (!isOn || !HasStyle(kModes)) {
            StopListening(kGoldChanged);
            return StopListening(kStoredGoldChanged);
        }
        Listen(kGoldChanged, &Entry::FollowGold);
        Listen(kStoredGoldChanged, &Entry::FollowGold);
        FollowGold();
    }
    void FollowGold() {
        if (!Assign(m_maximum, GmGoldGetAvailable(GmGoldMode(FrameGetStyle(Frame(), kModes))))) return;
        Change(m_value);
        Notify(kGmGoldMaximumChanged, m_maximum);
        if (m_maximum < m_minimum) Notify(kGmGoldIsShort);
    }

    uint32_t m_value = 0, m_minimum = 0, m_maximum = 0;
};

}  // namespace

uint32_t GmGoldGetAvailable(GmGoldMode mode) {
    const uint32_t carried = GetCarried(), stored = GetStored();
    if (mode & kGmGoldDeposit) return std::min(carried, GetRoom(stored, kMostStoredGold));
    if (mode & kGmGoldWithdraw) return std::min(stored, GetRoom(carried, kMostCarriedGold));
    return carried;
}

UserWord GmGoldProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Display>(msg, data, result); }
UserWord GmGoldEditProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Entry>(msg, data, result);
}
