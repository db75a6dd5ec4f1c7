// GmDropBundleProc (GmTrade.h): the button that drops a bundle.
#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliRequests.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/Trade/GmTrade.h"
#include "Ui/Widgets/UiCtlInput.h"

namespace {

class Bundle : public GmWindow {
    void OnCreate(UserWord) override {
        constexpr TextId kTextDrop = 762;
        FrameIgnoreMouse(Frame());
        const HFrame button = FrameCreate(Frame(), kFrFillsParent | kFrSizesParent | kUiBtnHasFace, 0,
                                          UiCtlTipButtonProc, UserWord(TextEncodeId(kTextDrop)));
        FrameEnable(button, false);
        FrameSetAlpha(button, 0);
        ShowOwn();
        Listen(kChCliOwnCharacterSet, [this] { ShowOwn(); });  // the character may have come back without its bundle
        Listen(kChCliBundleTaken, [this](const ChCliAgentValue& bundle) { Show(bundle.agent, bundle.value); });
        Listen(kChCliBundleDropped, [this](AgentId agent) { Show(agent, false); });
    }
    void ShowOwn() const { Show(ChCliGetOwnAgentId(), ChCliAgentGetBundle(ChCliGetOwnAgentId())); }
    void Show(AgentId agent, bool isShown) const {
        if (agent != ChCliGetOwnAgentId() || isShown == FrameIsEnabled(Get(0))) return;
        constexpr float kFadeSeconds = 0.15f;
        FrameEnable(Get(0), isShown);
        if (isShown)
            FrameFadeIn(Get(0), kFadeSeconds);
        else
            FrameFadeOut(Get(0), kFadeSeconds);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kCtlBtnActivated) ChCliDropBundle();
    }
    void OnMeasure(const FrMeasure& measure) override {
        const Vec2 button = FrameMeasure(Get(0), measure.Available());
        *measure.wanted = {std::max(measure.width, button.x), button.y};
    }
};

}  // namespace

UserWord GmDropBundleProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Bundle>(msg, data, result);
}
