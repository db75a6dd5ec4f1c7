#include "Ui/Ui.h"
#include "Ui/UiEvents.h"
#include "Ui/UiScreens.h"
#include "Ui/UiWindow.h"

namespace {

class Game : public UiWindow {
    void OnPaint(const FrBuildContent& build) override {
        if (build.Wants(kFrLayerFace)) CtlAddSolid(Frame(), build.Client(), 0xFF12161C, kFrLayerFace);
    }
};

}  // namespace

UserWord UiGameProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Game>(msg, data, result); }
