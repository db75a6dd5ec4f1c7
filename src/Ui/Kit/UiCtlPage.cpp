// Message boxes, and pages with tabs.
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/DlgMsg.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"

namespace {

void DrawFace(const FrameMsg& msg, void* data, const UiPictureFile& patch) {
    const auto& paint = FrameData<FrPaint>(data);
    if (paint.Wants(kFrLayerFace)) UiDrawPatch(msg.frame, paint.outer, patch, kFrLayerFace);
}

}  // namespace

UserWord UiMsgBoxProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, DlgMsgProc);
    if (msg.code == DlgMsgGetSkins) {
        DlgMsgGetSkins.Answer(result) = {UiCtlBtnProc, UiViewProc};
        return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlPageProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlPageProc); break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {}; return 0;
        case CtlPageGetMetrics: {
            const bool hidesTabs = CtlPageGetMetrics.Read(data);
            CtlPageGetMetrics.Answer(result) = hidesTabs ? CtlPageMetrics{.spacing = 0, .tabHeight = 0}
                                                         : CtlPageMetrics{.pageSkin = UiCtlPagePanelProc,
                                                                          .tabSkin = UiCtlTabBtnProc,
                                                                          .left = 8,
                                                                          .spacing = 0,
                                                                          .gap = -2,
                                                                          .tabHeight = 26};
            return 0;
        }
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlPagePanelProc(const FrameMsg& msg, void* data, void* result) {
    constexpr UiPictureFile kPanel = {134720};
    if (msg.code == kFrQueryInsets) {
        FrameData<FrInsets>(result) = {8, 8, 8, 12};
        return 0;
    }
    if (msg.code == kFrPaint) DrawFace(msg, data, kPanel);
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlTabBtnProc(const FrameMsg& msg, void* data, void* result) {
    constexpr UiPictureFile kCurrent = {134721}, kOther = {134722};
    switch (msg.code) {
        case kFrDrawElement: return 0;  // kFrPaint draws the whole tab
        case kFrPaint: DrawFace(msg, data, CtlBtnIsChecked(msg.frame) ? kCurrent : kOther); break;
        case kFrQueryInsets:
            FrameData<FrInsets>(result) =
                CtlBtnIsChecked(msg.frame) ? FrInsets{16, 4, 16, 12} : FrInsets{16, 2, 16, 14};
            return 0;
        case CtlBtnDrawCaption: {
            // Centres the caption in the tab. The insets leave less than a line of height, near the lower edge, where
            // the page would hide the tails of letters.
            CtlCaption caption = CtlBtnDrawCaption.Read(data);
            caption.text.rect = UiGrow(caption.text.rect, {0, 0, 0, CtlBtnIsChecked(msg.frame) ? 8.f : 12.f});
            UiDrawCaption(msg.frame, caption.text, FrameIsEnabled(msg.frame) ? kUiCaption : kUiCaptionDisabled,
                          caption.models, kGrTextGlow);
            return 0;
        }
    }
    return FrameDefaultProc(msg, data, result);
}
