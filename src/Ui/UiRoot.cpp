#include <cmath>

#include "Download/DnApi.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/DlgMsg.h"
#include "Engine/Event/Evt.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Text/Text.h"
#include "Net/Client/Gc.h"
#include "Settings/Pref.h"
#include "Ui/UiEvents.h"
#include "Ui/UiScreens.h"
#include "Ui/UiWeb.h"
#include "Ui/UiWindow.h"

namespace {

constexpr int32_t kGame = 2;

void SaveWindowPlace(const EvtInfo&, const void*) {
    if (GrDeviceGetMode(nullptr) != GrDevMode::kWindowed) return;
    PrefSetValue(kPrefWindowPosX, GrDeviceGetSetting(nullptr, GrDevSetting::kLeft));
    PrefSetValue(kPrefWindowPosY, GrDeviceGetSetting(nullptr, GrDevSetting::kTop));
}

void SaveWindowSize() {
    const bool isWindowed = GrDeviceGetMode(nullptr) == GrDevMode::kWindowed;
    PrefSetFlag(kPrefWindowed, isWindowed);
    PrefSetValue(isWindowed ? kPrefWindowSizeX : kPrefScreenSizeX, GrDeviceGetSetting(nullptr, GrDevSetting::kWidth));
    PrefSetValue(isWindowed ? kPrefWindowSizeY : kPrefScreenSizeY, GrDeviceGetSetting(nullptr, GrDevSetting::kHeight));
}

void LoadMessageIcons() {
    HFrameImageList icons = FrameImageListLoad({.format = kImgArgb8888}, {64, 64}, {256, 64}, FileIdToName(144535), 3);
    DlgMsgSetIconImageList(icons);
    HandleClose(icons);
}

class Root : public UiWindow {
    void OnCreate(UserWord) override {
        EvtHandlerAdd(EvtType::kWindowMoved, SaveWindowPlace);
        FrameSubscribe(Frame(), kFrUpdate);
        FrameSubscribe(Frame(), kUiOpenUrl);
        LoadMessageIcons();
        FrameSetSortKey(FrameCreate(Frame(), 0, kGame, UiGameProc, 0, u"Game"), -1);
    }
    void OnDestroy() override { EvtHandlerRemove(EvtType::kWindowMoved, SaveWindowPlace); }
    void OnArrange(const FrArrange&) override { SaveWindowSize(); }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != kUiOpenUrl) return false;
        UiWebAsk(Frame(), static_cast<const char*>(data));
        return true;
    }

    // What must go on with every frame.
    void OnUpdate(const FrUpdate& update) override {
        DnPump();
        TextCacheUpdate(uint32_t(std::lrint(update.stepTime * 1000)));
        TextBufferRelease();
        GcFlushSends();
    }
};

}  // namespace

UserWord UiRootProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Root>(msg, data, result); }
