#include "Ui/Controls/GmCtlItemImage.h"

#include <string>

#include "Client/Item/ItCli.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrModel.h"
#include "Ui/Controls/Skill/GmCtlSkImage.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "View/Composite/Cps.h"

namespace {

ItemImageTipFn s_setTip;

UiImages s_backgrounds(108152, {52, 64}, {128, 128}, 4, kUiTintedLook);
UiImages s_borders(108154, {52, 64}, {128, 128}, 4, kUiTintedLook);
UiImages s_digits(107278, {20, 20}, {128, 64}, 12, kUiTintedLook);
UiImages s_keys(143031, {24, 24}, {128, 128}, 22, kUiTintedLook);
UiImages s_largeMark(337391, {32, 32}, {32, 32}, 1, kUiTintedLook);
UiImages s_wait(257172, {56, 56}, {64, 64}, 1, kUiTintedLook);

bool Exists(const ItemImageItem& shown) {
    switch (shown.source) {
        case ItemSource::kPvpItem:
            return shown.item && shown.item < kConstPvpItems && ConstItemPvpGetItem(shown.item).file;
        case ItemSource::kPvpUpgrade:
            return shown.item && shown.item < kConstPvpUpgrades && ConstItemPvpGetUpgrade(shown.item).file;
        default: return shown.item && ItCliItemExists(shown.item);
    }
}

uint32_t GetPictureFile(const ItemImageItem& shown) {
    auto fileOf = [](const auto& row) {
        return row.flags & kItemIsComposite ? CpsGetItemGeometry(row.file) : row.file;
    };
    switch (shown.source) {
        case ItemSource::kPvpItem: return fileOf(ConstItemPvpGetItem(shown.item));
        case ItemSource::kPvpUpgrade: return fileOf(ConstItemPvpGetUpgrade(shown.item));
        default: return fileOf(ItCliItemGetInfo(shown.item));
    }
}

Owned<HGrTexture> GetPicture(const ItemImageItem& shown) {
    switch (shown.source) {
        case ItemSource::kPvpItem: return UiIconGetPvpItemTexture(shown.item, shown.dye);
        case ItemSource::kPvpUpgrade: return UiIconGetPvpUpgradeTexture(shown.item);
        default: return UiIconGetItemTexture(shown.item);
    }
}

// Shown in place of a picture until the picture's file has arrived.
class WaitMark : public UiWindow {
public:
    static constexpr uint32_t kArrived = 6;
    static void LoadShared() { s_wait.Load(); }
    static void ReleaseShared() { s_wait.Release(); }

private:
    static constexpr float kPollSeconds = 0.1f;

    void OnCreate(UserWord file) override {
        m_file = uint32_t(file);
        FrameIgnoreMouse(Frame());
        FrameSetSortKey(Frame(), 1);
        FrameSetTimer(Frame(), 0, kPollSeconds);
    }
    void OnTimer(const FrTimer&) override {
        if (!FileExists(m_file)) return FrameSetTimer(Frame(), 0, kPollSeconds);
        FrameFadeOutAndDestroy(Frame(), 0.75f);
        FrameNotifyParent(Frame(), kArrived);
    }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) s_wait.Draw(Frame(), paint.outer, 0, kFrLayerFace);
    }

    uint32_t m_file = 0;
};

class ItemImage : public UiWindow {
public:
    static void LoadShared() { UiKeepImages(kFrClassFirst, s_backgrounds, s_borders, s_digits, s_keys, s_largeMark); }
    static void ReleaseShared() { UiKeepImages(kFrClassLast, s_backgrounds, s_borders, s_digits, s_keys, s_largeMark); }

private:
    static constexpr int32_t kWait = 0;
    enum Layer : uint32_t {  // 3 is free
        kLayerBackground = 1,
        kLayerPicture = 2,
        kLayerBorder = 4,
        kLayerMarks = 5,
        kLayerDigits = 6
    };

    bool Has(uint32_t flags) const { return m_flags & flags; }
    uint32_t GetQuantity() const {
        if (m_quantity != kItemImageOwnQuantity) return uint32_t(m_quantity);
        return m_shown.source == ItemSource::kInventory && Exists(m_shown) ? ItCliItemGetQuantity(m_shown.item) : 0;
    }

    void OnCreate(UserWord record) override {
        if (!record) return;
        m_flags = reinterpret_cast<const ItemImageCreate*>(record)->flags;
        m_shown = reinterpret_cast<const ItemImageCreate*>(record)->item;
    }
    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case ItemImageMsgGetItem: ItemImageMsgGetItem.Answer(result) = m_shown.item; return true;
            case ItemImageMsgGetQuantity: ItemImageMsgGetQuantity.Answer(result) = GetQuantity(); return true;
            case ItemImageMsgSetSize:
                m_size = ItemImageMsgSetSize.Read(data);
                FrameInvalidate(Frame());
                return true;
            case ItemImageMsgSetQuantity:
                m_quantity = ItemImageMsgSetQuantity.Read(data);
                EdCheck(m_quantity >= kItemImageOwnQuantity && m_quantity <= UINT8_MAX);
                RenewTip();
                break;
            case ItemImageMsgSetFlags: m_flags = ItemImageMsgSetFlags.Read(data); break;
            case ItemImageMsgSetKey: m_key = ItemImageMsgSetKey.Read(data); break;
            case ItemImageMsgSetItem:
                m_shown = ItemImageMsgSetItem.Read(data);
                // Only this source forgets an item that doesn't exist: ItemImageMsgGetItem then answers 0.
                if (m_shown.source == ItemSource::kPvpItem && !Exists(m_shown)) m_shown.item = 0;
                DestroyChild(kWait);
                RenewTip();
                break;
            default: return false;
        }
        FrameContentClear(Frame());
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kWait || notify.code != WaitMark::kArrived) return;
        // Drops the cached icon, which may be a placeholder.
        if (m_shown.source == ItemSource::kInventory) UiIconForgetItem(m_shown.item);
        FrameContentClear(Frame());
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = m_size; }

    // Sets the tooltip for a new item or quantity. The creation and new flags leave the tooltip alone.
    void RenewTip() const {
        if (Has(kItemImageIsDragged | kItemImageKeepsTip)) return;
        if (!Exists(m_shown) || !s_setTip) return FrameClearTooltip(Frame());
        s_setTip(Frame(), m_shown, m_quantity);
        const bool isAtLeft = Has(kItemImageHasTipAtLeft);
        FrameSetTooltipPlacement(Frame(), kFrTipTop | (isAtLeft ? kFrTipLeft : kFrTipRight),
                                 kFrTipBottom | (isAtLeft ? kFrTipRight : kFrTipLeft));
    }

    // A picture is a ninth taller than the frame. The rectangles below are in fractions of the picture's height.
    void OnPaint(const FrPaint& paint) override {
        constexpr FrRect kSlot = {0, 0, 0.734375f, 1};   // a little narrower than the picture
        constexpr uint32_t kMarkCell = 11;               // of s_digits
        constexpr uint32_t kUsual = 0, kDropTarget = 3;  // of s_backgrounds and s_borders
        constexpr uint32_t kRefused = 2;                 // of s_backgrounds
        constexpr uint32_t kHovered = 1, kDragged = 2;   // of s_borders
        auto draw = [&](const UiImages& images, uint32_t cell, const FrRect& place, Layer layer) {
            if (paint.Wants(layer)) images.Draw(Frame(), Scale(place, paint), cell, layer);
        };
        const uint32_t background = Has(kItemImageIsRefused)      ? kRefused
                                    : Has(kItemImageIsDropTarget) ? kDropTarget
                                                                  : kUsual;
        const uint32_t border = Has(kItemImageIsDropTarget) ? kDropTarget
                                : Has(kItemImageIsDragged)  ? kDragged
                                : Has(kItemImageIsHovered)  ? kHovered
                                                            : kUsual;
        if (!Has(kItemImageHasNoBackground | kItemImageFloats))
            draw(s_backgrounds, background, kSlot, kLayerBackground);
        draw(s_borders, border, kSlot, kLayerBorder);
        if (!Exists(m_shown)) return;

        if (paint.Wants(kLayerPicture)) DrawPicture(paint);
        if (Has(kItemImageHasLargeMark))
            draw(s_largeMark, 0, {0.3125f, 0, 0.8125f, 0.5f}, kLayerMarks);
        else if (Has(kItemImageHasMark))
            draw(s_digits, kMarkCell, {0.4375f, 0.0625f, 0.75f, 0.375f}, kLayerMarks);
        if (const auto glyph = GmKeyGetGlyph(m_key))
            draw(s_keys, *glyph, {0.34375f, -0.03125f, 0.84375f, 0.46875f}, kLayerMarks);
        if (!Has(kItemImageShowsQuantity) || GetQuantity() <= 1) return;
        float left = 0;
        for (const char digit : std::to_string(std::min(GetQuantity(), 999u))) {
            draw(s_digits, uint32_t(digit - '0'), {left, 0.625f, left + 0.3125f, 0.9375f}, kLayerDigits);
            left += 0.1875f;
        }
    }
    static FrRect Scale(const FrRect& place, const FrPaint& paint) {
        const float unit = paint.height * 10 / 9;
        return {place.x0 * unit, place.y0 * unit, place.x1 * unit, place.y1 * unit};
    }
    void DrawPicture(const FrPaint& paint) const {
        constexpr uint32_t kUnknownFile = 197730;
        constexpr float kWidth = 0.8125f;
        const Owned material = Has(kItemImageIsUnknown)
                                   ? UiLoadMaterial(kUnknownFile, kGrTextureHasFullDetail, kUiStageTinted)
                                   : UiMakeMaterial(GetPicture(m_shown), kUiStageTinted);
        const HGrModel model =
            FrameContentAddQuad(Frame(), Scale({0, 0, kWidth, 1}, paint), material, {kWidth, 1}, {0, 0}, kLayerPicture);
        if (model && Has(kItemImageIsDragged)) GrModelSetAlpha(model, 192);
        const uint32_t file = GetPictureFile(m_shown);
        if (file && !Get(kWait) && !FileExists(file))
            FrameCreate(Frame(), kFrFillsParent, kWait, UiWindowProc<WaitMark>, file);
    }

    ItemImageItem m_shown;
    uint32_t m_flags = 0, m_key = 0;
    int32_t m_quantity = kItemImageOwnQuantity;
    Vec2 m_size = {1, 1};
};

}  // namespace

UserWord GmCtlItemImageProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ItemImage>(msg, data, result);
}

void ItemImageSetTipFunction(ItemImageTipFn setTip) { s_setTip = setTip; }
