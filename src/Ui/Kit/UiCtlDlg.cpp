// The border and title bar of dialogs.
#include "Const/ConstFont.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrModel.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"

namespace {

enum Layer : uint32_t { kLayerBody = 0, kLayerFrame = 1, kLayerTitle = 3 };  // 2: kUiLayerClose
constexpr float kTitleHeight = 20, kCloseSide = 16;
constexpr UiPictureFile kPlain = {134710, {128, 128}}, kTitleBar = {134731, {128, 32}}, kBody = {134712, {128, 128}},
                        kSizedBody = {134711, {128, 128}}, kWideBody = {293020, {128, 128}},
                        kHighBody = {293021, {128, 128}}, kColoredBody = {158484, {128, 128}};

UiImages s_close(134733, {16, 16}, {64, 16}, 3);

class Dialog {
public:
    explicit Dialog(const FrameMsg& msg)
        : m_frame(msg.frame),
          m_flags(msg.flags),
          m_color(msg.user ? GrArgb(*msg.user) : 0),
          m_hasTitle(Has(kUiDlgHasTitle) || IsSized()) {}

    FrInsets Insets() const {
        FrInsets insets = Has(kUiDlgIsNarrow) ? FrInsets{9, 10, 9, 3} : FrInsets{14, 16, 14, 10};
        if (m_hasTitle)
            insets.top += kTitleHeight;
        else if (Has(kUiDlgHasClose))
            insets.top = kCloseSide;  // even in a narrow dialog
        return insets;
    }

    void HitTest(const FrHitTest& test) const {
        constexpr float kGripWidth = 28, kGripHeight = 24;
        if (IsSized() && UiIsInside(test, {test.width - kGripWidth, 0, test.width, kGripHeight}))
            *test.hit = !Has(kUiDlgSizesHeight)  ? kFrPartRight
                        : !Has(kUiDlgSizesWidth) ? kFrPartBottom
                                                 : kFrPartBottomRight;
        else if (Has(kUiDlgHasClose) && UiIsInside(test, CloseRect({0, 0, test.width, test.height})))
            *test.hit = kFrPartClose;
        else if (m_hasTitle && UiIsInside(test, {0, test.height - kTitleHeight, test.width, test.height}))
            *test.hit = kFrPartCaption;
    }

    // The picture is larger than the frame: its shadow falls outside.
    void Draw(const FrPaint& paint) const {
        const FrRect& r = paint.outer;
        const FrRect all = {r.x0 - 3, r.y0 - 5, r.x1 + 3, r.y1 + 12};
        if (m_hasTitle) {
            const float split = all.y1 - float(kTitleBar.size.height);
            const FrRect body = {all.x0, all.y0, all.x1, split};
            if (paint.Wants(kLayerFrame)) {
                UiDrawPatch(m_frame, {all.x0, split, all.x1, all.y1}, kTitleBar, kLayerFrame);
                UiDrawPatch(m_frame, body, BodyPicture(), kLayerFrame);
            }
            if (paint.Wants(kLayerBody) && HasColor())
                CtlAddSolid(m_frame, {body.x0 + 10, body.y0 + 14, body.x1 - 10, body.y1}, m_color, kLayerBody);
            if (paint.Wants(kLayerTitle)) DrawTitle(r);
        } else if (paint.Wants(kLayerFrame)) {
            constexpr uint8_t kTranslucent = 80;
            HGrModel model = UiDrawPatch(m_frame, all, kPlain, kLayerFrame);
            if (model && Has(kUiDlgIsTranslucent)) GrModelSetAlpha(model, kTranslucent);
        }
        if (paint.Wants(kUiLayerClose) && Has(kUiDlgHasClose))
            s_close.Draw(m_frame, CloseRect(r), UiCloseImage(paint), kUiLayerClose);
    }

    void UpdateEscape() const { UiCtlDlgEscapeUpdate(m_frame, Has(kUiDlgHasClose), !Has(kUiDlgKeepsEscape)); }

private:
    bool Has(uint32_t flag) const { return m_flags & flag; }
    bool IsSized() const { return Has(kUiDlgSizesWidth | kUiDlgSizesHeight); }
    bool HasColor() const { return m_color >> 24; }  // alpha 0: none

    FrRect CloseRect(const FrRect& r) const {
        const Vec2 corner = m_hasTitle ? Vec2{r.x1 - 8, r.y1 - 2} : Vec2{r.x1 - 10, r.y1 + 2};
        return {corner.x - kCloseSide, corner.y - kCloseSide, corner.x, corner.y};
    }
    const UiPictureFile& BodyPicture() const {
        if (!IsSized()) return kBody;
        if (HasColor()) return kColoredBody;
        return !Has(kUiDlgSizesHeight) ? kWideBody : !Has(kUiDlgSizesWidth) ? kHighBody : kSizedBody;
    }
    void DrawTitle(const FrRect& r) const {
        constexpr GrArgb kColor = 0xFFDCDCDC;
        constexpr float kMargin = 16, kCloseWidth = 12;
        std::u16string title = FrameGetTitle(m_frame);
        if (const char16_t* shortcut = FrameGetShortcutText(m_frame); *shortcut)
            title = CtlFormatShort(u"%s  [%s]", title.c_str(), shortcut);
        const float right = r.x1 - kMargin - (Has(kUiDlgHasClose) ? kCloseWidth : 0);
        FrameContentAddText(m_frame,
                            {.text = title,
                             .rect = {r.x0 + kMargin, r.y1 - kTitleHeight, right, r.y1},
                             .flags = kFrTextMiddle | kFrTextOneLine,
                             .style = kStyleButton,
                             .glyphFlags = kGrTextGlow,
                             .color = kColor},
                            {}, nullptr, kLayerTitle);
    }

    HFrame m_frame;
    uint32_t m_flags;
    GrArgb m_color;  // the skin's user word; UiCtlSetBodyColor sets it
    bool m_hasTitle;
};

}  // namespace

UserWord UiCtlDlgProc(const FrameMsg& msg, void* data, void* result) {
    const Dialog dialog(msg);
    UiKeepImages(msg.code, s_close);
    switch (msg.code) {
        case kFrCreate:
            dialog.UpdateEscape();
            FrameGetListener(msg.frame).Listen(kPrefFlagChanged, [msg](const PrefChange& change) {
                if (change.index == kPrefEscapeKeepsWindows) Dialog(msg).UpdateEscape();
            });
            break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = dialog.Insets(); return 0;
        case kFrHitTestOuter: dialog.HitTest(FrameData<FrHitTest>(data)); return 0;
        case kFrPaint: dialog.Draw(FrameData<FrPaint>(data)); break;
        case kFrKeyDown:
            if (FrameData<FrameKeyMsg>(data).code == kKeyEscape && FrameClose(msg.frame)) return 0;
            break;
        case kFrPartChanged: UiRedrawClose(msg.frame, FrameData<FrPartStateChanged>(data)); break;
        case kFrMoveEnd:
        case kFrSizeEnd:
            if (!(msg.flags & kUiDlgIsQuiet)) FrameBroadcast(kUiDlgPlaced, msg.frame);
            break;
        case UiCtlSetBodyColor:
            if (Assign(*msg.user, UserWord(UiCtlSetBodyColor.Read(data)))) FrameContentClear(msg.frame);
            break;
    }
    return FrameDefaultProc(msg, data, result);
}

void UiCtlDlgEscapeUpdate(HFrame frame, bool hasClose, bool allowsEscape) {
    const bool closes = hasClose && allowsEscape && !PrefGetFlag(kPrefEscapeKeepsWindows);
    if (closes)
        FrameKeyRegister(frame, kKeyEscape);
    else
        FrameKeyUnregister(frame, kKeyEscape);
}
