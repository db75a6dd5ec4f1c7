// GmReportPlayerProc (GmSocial.h): the dialog for reporting a player.
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliRequests.h"
#include "Engine/Controls/CtlImg.h"
#include "Settings/Pref.h"
#include "Ui/Game/Chat/GmSocial.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Widgets/UiTip.h"

namespace {

enum : TextId { kTextReport = 77606, kTextHeading = 77607, kTextNotAllowed = 77612 };

struct Choice {
    TextId text, description;
    uint32_t value;
};
constexpr Choice kChoices[] = {{77613, 77614, 2}, {77610, 77611, 1}, {77617, 77618, 4},
                               {77608, 77609, 0}, {83740, 83741, 5}, {77615, 77616, 3}};

UiImages s_icons(144535, {64, 64}, {256, 64}, 3);

class ReportDialog : public GmStackedWindow {
public:
    static void LoadShared() { s_icons.Load(); }
    static void ReleaseShared() { s_icons.Release(); }

private:
    // The choices have the ids 0 to 5.
    enum Child : int32_t { kRestrictedChoice = 5, kCancel, kReport, kIcon, kDescription, kHeading };

    void OnCreate(UserWord param) override {
        const auto& opening = *reinterpret_cast<const ChCliReportOpening*>(param);
        m_name = opening.name;
        const CtlImageListPicture icon = {s_icons.List(), 1};
        FrameCreate(Frame(), kUiStacked, kIcon, CtlImageListProc, UserWord(&icon));
        AddMarkup(kHeading, kUiStacked, TextEncodeFormat(kTextHeading, {{kCoded1, GmText::Escaped(m_name)}}));
        for (int32_t id = 0; id <= kRestrictedChoice; ++id)
            AddCheckBox(id, kUiStacked | kCtlBtnIsRadio, kChoices[id].text);
        AddMarkup(kDescription, kUiStacked);
        FrameHandlerSetFlags(AddButton(kCancel, kUiStacked | kCtlBtnTakesEscape, kTextCancel), UiCtlBtnProc,
                             kUiBtnIsWide, 0);
        FrameHandlerSetFlags(AddButton(kReport, kUiStacked, kTextReport), UiCtlBtnProc, kUiBtnIsWide, 0);
        if (!opening.allowsLastChoice) {
            FrameEnable(Get(kRestrictedChoice), false);
            UiSetTip(Get(kRestrictedChoice), TextEncodeId(kTextNotAllowed));
            FrameSetTooltipPlacement(Get(kRestrictedChoice), kFrTipLeft | kFrTipTop, kFrTipRight | kFrTipBottom);
        }
        const auto remembered =
            int32_t(std::ranges::find(kChoices, PrefGetValue(kPrefVote), &Choice::value) - kChoices);
        const bool isOffered = remembered <= kRestrictedChoice && FrameIsEnabled(Get(remembered));
        Choose(isOffered ? remembered : 0);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId <= kRestrictedChoice) {
            PrefSetValue(kPrefVote, kChoices[notify.childId].value);
            return Choose(notify.childId);
        }
        if (notify.childId != kCancel && notify.childId != kReport) return;
        if (notify.childId == kReport) ChCliSendVote(m_name.c_str(), kChoices[m_choice].value);
        FrameDestroy(Frame());
    }
    void Choose(int32_t choice) {
        m_choice = choice;
        for (int32_t id = 0; id <= kRestrictedChoice; ++id) CtlBtnSetChecked(Get(id), id == choice);
        CtlTextMlSetText(Get(kDescription), TextEncodeId(kChoices[choice].description));
    }

    void OnMeasure(const FrMeasure& measure) override {
        constexpr float kLeastWidth = 450, kIconWidth = 56;
        const float half = LineHeight() / 2, gaps = 4 * half;  // the gaps that Stack leaves beside a choice
        float width = kLeastWidth;
        for (int32_t id = 0; id <= kRestrictedChoice; ++id)
            width = std::max(width, FrameMeasure(Get(id), {0, 0}).x + gaps);
        width += half + kIconWidth;
        GmStackedWindow::OnMeasure({width, measure.height, measure.wanted});
        measure.wanted->x = width;
    }
    void StackChildren(UiStack& stack) const override {
        const float half = LineHeight() / 2;
        stack.Gap(kUiAllSides, half);
        stack.Place(Get(kIcon), kMarginsLeft | kMarginsTop | kMarginsSubtractWidth);
        stack.Gap(kMarginsLeft, LineHeight());
        stack.Place(Get(kHeading), kUiFullRow);
        for (int32_t id = 0; id <= kRestrictedChoice; ++id) {
            stack.Gap(kMarginsTop, half);
            stack.Place(Get(id), kUiLeftLine);
        }
        stack.Gap(kMarginsTop, half);
        stack.Place(Get(kDescription), kUiFullRow, {kMarginsMinHeight, 0, 80});
        for (Child button : {kCancel, kReport}) {
            stack.Place(Get(button), kMarginsRight | kMarginsBottom | kMarginsSubtractWidth);
            stack.Gap(kMarginsRight, half);
        }
    }

    std::u16string m_name;
    int32_t m_choice = 0;
};

}  // namespace

UserWord GmReportPlayerProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ReportDialog>(msg, data, result);
}
