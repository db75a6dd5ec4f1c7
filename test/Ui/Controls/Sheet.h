// The sheets of the gallery that show controls of the game, on the real device.
// GALLERY=sheet.tga saves what was drawn. If the display is large enough, GALLERY_HEIGHT=1440 gives a wide sheet of
// that height.
#pragma once

#include "Engine/Dx9/Dx9Ddi.h"
#include "Ui/Kit/UiLanguage.h"
#include "Ui/Kit/UiPicture.h"
#include "test/Engine/Graphics/TestDevice.h"
#include "test/Ui/Controls/GameKit.h"

inline const char* const s_path = getenv("GALLERY");
inline const char* const s_wide = getenv("GALLERY_HEIGHT");
inline const uint32_t s_height = s_wide ? uint32_t(atoi(s_wide)) : 768;
inline const ImgSize s_screen = {s_wide ? s_height * 16 / 9 : 1024, s_height};

class WideDevice : public testing::Test {
protected:
    WideDevice() {
        if (!s_wide) setenv("SDL_VIDEODRIVER", "offscreen", 1);
        GrBackEndRegister(GrBackEndKind::kDx9, Dx9DdiExecute);
        device = CreateTestDevice(GrBackEndKind::kDx9, s_screen);
        GrDeviceApplySettings(device);
    }
    ~WideDevice() override { HandleClose(device); }
    HGrDevice device;
};

class Sheet : public GameKitOn<WideDevice> {
protected:
    explicit Sheet(const std::vector<std::string>& folders) : GameKitOn(folders, s_screen) {
        s_sheet = ImgPicture(kImgArgb8888, s_screen, 1);
        UiLanguageRegisterStringFiles();
        FrameHandlerPush(window, UiWindowProc<Backdrop>, 0);
        FrameSubscribe(window, kFrAfterDraw);
        FrameContentClear(window);
    }

    // Draws several frames, because pictures load gradually.
    void Draw() {
        for (int i = 0; i < (s_path ? 100 : 25); ++i) Live(4);
        Array<uint8_t> file;
        if (s_path && ImgTgaWrite(s_sheet, file))
            std::ofstream(s_path, std::ios::binary).write(reinterpret_cast<const char*>(file.Data()), file.Count());
    }
    static GrArgb ColorAt(HFrame frame, Vec2 share) {
        const Vec2 place = FrameMapPoint(frame, FrameGetPlacement(frame).size * share, kFrRoot);
        const auto x = uint32_t(place.x / FrameGetPixelSize()),
                   y = s_height - 1 - uint32_t(place.y / FrameGetPixelSize());
        return reinterpret_cast<const GrArgb*>(s_sheet.levels[0])[y * s_screen.width + x];
    }
    static int Red(HFrame frame, Vec2 share) { return ColorAt(frame, share) >> 16 & 255; }

private:
    class Backdrop : public UiWindow {
        void OnPaint(const FrPaint& paint) override {
            if (paint.Wants(kFrLayerFace)) CtlAddSolid(Frame(), paint.outer, 0xFF1C232E, kFrLayerFace);
        }
        void OnAfterDraw() override { GrDeviceReadBackBuffer(nullptr, kImgArgb8888, s_screen, s_sheet.levels[0]); }
    };
    static inline ImgPicture s_sheet;
};
