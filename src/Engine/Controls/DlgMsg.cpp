#include "Engine/Controls/DlgMsg.h"

#include <algorithm>
#include <cmath>

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Event/Evt.h"
#include "Engine/Frame/Margins.h"

namespace {

enum ChildId : int32_t { kIcon = 0, kText = 1, kCancel = 2, kCheckBox = 3, kNo = 4, kOk = 5, kYes = 6 };
constexpr uint32_t kIconStyles = kDlgMsgHasIcon0 | kDlgMsgHasIcon1 | kDlgMsgHasIcon2;
constexpr uint32_t kChildStyle = kFrArrangedByParent | kFrSizesParent;

HFrameImageList s_icons = nullptr;
void ReleaseIcons(const EvtInfo&, const void*) { HandleCloseSafe(std::exchange(s_icons, nullptr)); }

void MakeButtons(HFrame box, uint32_t style) {
    const bool hasOk = style & kDlgMsgHasOk, hasCancel = style & kDlgMsgHasCancel;
    const bool hasYesNo = (style & kDlgMsgHasYesNo) == kDlgMsgHasYesNo;  // needs both of its bits
    // Enter presses the first button, and Escape the last one.
    std::vector<int32_t> buttons;
    if (hasOk && hasCancel)
        buttons = {kOk, kCancel};
    else if (hasYesNo && hasCancel)
        buttons = {kYes, kNo, kCancel};
    else if (hasYesNo)
        buttons = {kYes, kNo};
    else
        buttons = {hasOk ? kOk : kCancel};
    for (int32_t id : buttons) {
        uint32_t buttonStyle = kChildStyle | kCtlBtnHasNoIndicator | kCtlBtnIsWider;
        if (id == buttons.front()) buttonStyle |= kCtlBtnTakesEnter;
        if (id == buttons.back()) buttonStyle |= kCtlBtnTakesEscape;
        FrameCreate(box, buttonStyle, id, CtlBtnProc);
    }
}

void ShowIcon(HFrame icon, uint32_t style) {
    if (!s_icons) return;
    // If a box has several of the styles, icon 2 comes first, then icon 0.
    const uint32_t index = style & kDlgMsgHasIcon2 ? 2 : style & kDlgMsgHasIcon0 ? 0 : 1;
    FrTextureArea area;
    HGrMaterial material = FrameImageListGetImage(s_icons, index, area);
    CtlImgSetImage(icon, {material, FrameImageListGetCellSize(s_icons), area.size, area.origin});
    HandleClose(material);
}

void MakeChildren(HFrame box, uint32_t style, CodedString text) {
    // The icon has no kChildStyle: its size is fixed, so another image doesn't change the layout.
    if (style & kIconStyles) ShowIcon(FrameCreate(box, 0, kIcon, CtlImgProc), style);
    const CtlViewChild content = {0, CtlTextMlProc};
    const HFrame view = FrameCreate(box, kChildStyle | kCtlViewHasBarRight, kText, CtlViewProc, UserWord(&content));
    if (text) CtlTextMlSetText(view, text);
    MakeButtons(box, style);
    if (style & kDlgMsgHasCheckBox) FrameCreate(box, kChildStyle | kCtlBtnIsCheckBox, kCheckBox, CtlBtnProc);
}

void PushSkins(HFrame box) {
    const DlgMsgSkins skins = DlgMsgGetSkins(box);
    for (int32_t id : {kText, kCancel, kCheckBox, kNo, kOk, kYes}) {
        const HFrame child = FrameGetChild(box, id);
        const FrameProc skin = id == kText ? skins.text : skins.button;
        if (child && skin) FrameHandlerPush(child, skin, 0);
    }
}

enum Pass { kMeasure, kPlace };

// Returns the size that the parts of the box need within an area. With kPlace, also places them.
Vec2 LayOut(HFrame box, const FrRect& area, Pass pass) {
    constexpr float kGap = 10, kIconSide = 56, kLeastButtonWidth = 120;
    constexpr float kRightMargin = 20;  // only with an icon
    auto put = [&](HFrame child, uint32_t flags, FrRect& rect, Vec2& extent, const MarginsSize& size = {}) {
        const FrRect place = MarginsMeasureFrame(child, flags, rect, extent, size);
        if (pass == kPlace) MarginsPlaceMeasuredFrame(child, flags, place);
    };
    Vec2 buttons{}, icon{}, checkBox{}, margins{}, text{};
    FrRect rect = area;
    for (int32_t id : {kCancel, kOk, kNo, kYes})  // from right to left
        if (HFrame button = FrameGetChild(box, id))
            put(button, kMarginsRight | kMarginsBottom | kMarginsSubtractWidth, rect, buttons,
                {kMarginsMinWidth, kLeastButtonWidth, 0});
    rect = area;
    MarginsInsetRect(kMarginsBottom, rect, buttons.y);

    const HFrame iconFrame = FrameGetChild(box, kIcon);
    if (iconFrame) {
        put(iconFrame, kMarginsLeft | kMarginsTop | kMarginsSubtractWidth, rect, icon,
            {kMarginsFixedWidth | kMarginsFixedHeight, kIconSide, kIconSide});
        MarginsInsetRectAccumulate(kMarginsLeft, rect, kGap, icon);
    }
    float gapBelowText = 14;
    if (HFrame frame = FrameGetChild(box, kCheckBox)) {
        gapBelowText = 16;
        MarginsInsetRectAccumulate(kMarginsBottom, rect, kGap, checkBox);
        put(frame, kMarginsLeft | kMarginsBottom | kMarginsSubtractHeight, rect, checkBox);
    }
    MarginsInsetRectAccumulate(kMarginsBottom, rect, gapBelowText, checkBox);
    MarginsInsetRectAccumulate(kMarginsTop, rect, kGap, margins);
    if (iconFrame) MarginsInsetRectAccumulate(kMarginsRight, rect, kRightMargin, margins);
    put(FrameGetChild(box, kText), kMarginsLeft | kMarginsTop | kMarginsSubtractHeight, rect, text);
    return {std::max({buttons.x, checkBox.x, text.x + margins.x + icon.x}),
            std::max(icon.y, text.y + margins.y) + checkBox.y + buttons.y};
}

Vec2 Measure(HFrame box, uint32_t style, float height) {
    // How wide the box may become. A long text breaks into lines.
    constexpr float kWidth = 360, kLargeWidth = 560, kMoreWithIcon = 40;
    constexpr float kLeastWidth = 330, kLeastHeight = 130;
    const float width =
        (style & kDlgMsgIsWide ? kLargeWidth : kWidth) + (FrameGetChild(box, kIcon) ? kMoreWithIcon : 0);
    const Vec2 wanted = LayOut(box, {0, 0, width, height}, kMeasure);
    return {std::max(kLeastWidth, std::ceil(wanted.x)), std::max(kLeastHeight, std::ceil(wanted.y))};
}

void OnNotify(HFrame box, uint32_t style, const FrNotify& notify) {
    if (notify.childId == kCheckBox) {
        if (notify.code == kCtlBtnChecked) CtlNotify(box, kDlgMsgChecked, 1);
        if (notify.code == kCtlBtnUnchecked) CtlNotify(box, kDlgMsgChecked, 0);
        return;
    }
    uint32_t answer = 0;
    UserWord link = 0;
    if (notify.childId == kText && notify.code == kCtlTextMlLinkActivated) {
        answer = kDlgMsgLink;
        link = FrameValue(notify.data);
    } else if (notify.code == kCtlBtnActivated) {
        switch (notify.childId) {
            case kCancel: answer = kDlgMsgCancel; break;
            case kNo: answer = kDlgMsgNo; break;
            case kOk: answer = kDlgMsgOk; break;
            case kYes: answer = kDlgMsgYes; break;
        }
    }
    if (!answer) return;
    CtlNotify(box, answer, link);
    if (!(style & kDlgMsgStays)) FrameDestroy(box);  // unless the parent has done so
}

HFrame GetCheckBox(const FrameMsg& msg) {
    EdCheck(msg.style & kDlgMsgHasCheckBox);
    return FrameGetChild(msg.frame, kCheckBox);
}

void SetCaption(HFrame box, int32_t id, CodedString text) {
    if (HFrame button = FrameGetChild(box, id)) CtlBtnSetText(button, text);
    FrameContentClear(box);
}

}  // namespace

UserWord DlgMsgProc(const FrameMsg& msg, void* data, void* result) {
    const HFrame box = msg.frame;
    switch (msg.code) {
        case kFrQueryBase:
            CtlSetBase(data, CtlDefGroupProc);
            *FrameData<FrBaseQuery>(data).style |= kFrModal | kFrTopLevel;
            break;
        case kFrCreate: MakeChildren(box, msg.style, CtlCreateParam<CodedString>(data)); break;
        case kFrCreated: PushSkins(box); break;
        case kFrChildNotify: OnNotify(box, msg.style, FrameData<FrNotify>(data)); break;
        case kFrArrange: {
            const auto& arrange = FrameData<FrArrange>(data);
            LayOut(box, {0, 0, arrange.width, arrange.height}, kPlace);
            break;
        }
        case kFrMeasure: {
            const auto& offered = FrameData<FrMeasure>(data);
            *offered.wanted = Measure(box, msg.style, offered.height);
            break;
        }

        case DlgMsgIsChecked: DlgMsgIsChecked.Answer(result) = CtlBtnIsChecked(GetCheckBox(msg)); break;
        case DlgMsgSetText:
            CtlTextMlSetText(FrameGetChild(box, kText), DlgMsgSetText.Read(data));
            FrameContentClear(box);
            break;
        case DlgMsgSetChecked: CtlBtnSetChecked(GetCheckBox(msg), DlgMsgSetChecked.Read(data)); break;
        case DlgMsgSetCancelText: SetCaption(box, kCancel, DlgMsgSetCancelText.Read(data)); break;
        case DlgMsgSetCheckBoxText: SetCaption(box, kCheckBox, DlgMsgSetCheckBoxText.Read(data)); break;
        case DlgMsgSetNoText: SetCaption(box, kNo, DlgMsgSetNoText.Read(data)); break;
        case DlgMsgSetOkText: SetCaption(box, kOk, DlgMsgSetOkText.Read(data)); break;
        case DlgMsgSetYesText: SetCaption(box, kYes, DlgMsgSetYesText.Read(data)); break;
        case DlgMsgSetIcon:
            if (HFrame icon = FrameGetChild(box, kIcon)) CtlImgSetImage(icon, DlgMsgSetIcon.Read(data));
            FrameContentClear(box);
            break;
    }
    return FrameDefaultProc(msg, data, result);
}

void DlgMsgSetIconImageList(HFrameImageList icons) {
    EdCheck(icons);
    HandleCloseSafe(std::exchange(s_icons, HandleDuplicate(icons)));
    EvtHandlerRemove(EvtType::kQuit, ReleaseIcons);  // from an earlier call
    EvtHandlerAdd(EvtType::kQuit, ReleaseIcons);
}
