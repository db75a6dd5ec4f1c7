// The interface's pictures, and a window for controls. The gallery draws the controls on the real device.
// GALLERY=sheet.tga saves the screen: look at it after changing how something is drawn.
#pragma once

#include <filesystem>
#include <fstream>

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/CtlScroll.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/DlgMsg.h"
#include "Settings/PrefData.h"
#include "Ui/Kit/UiKit.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Engine/Frame/Offscreen.h"
#include "test/PackedContent.h"
#include "test/Settings/Preferences.h"

namespace fs = std::filesystem;

struct Pictures {
    PackedContent content{SampleFolder() / "content/interface"};
};

// The archive has to be opened before the event context is created, and closed after the context has ended.
template <class Device>
class KitOn : Pictures, public ControlTestOn<Device> {
protected:
    using ControlTestOn<Device>::Step, ControlTestOn<Device>::window;

    KitOn() { LoadPreferences(); }

    // `place` counts from the upper left corner of `parent`.
    HFrame Put(HFrame parent, FrameProc proc, uint32_t style, const FrRect& place, FrameProc skin = nullptr,
               uint32_t flags = 0) {
        HFrame frame = FrameCreate(parent, style, ++m_count, proc);
        if (skin) FrameHandlerPush(frame, skin, flags);
        const float top = FrameGetPlacement(frame).parentSize.y - place.y0;
        FrameSetRect(frame, {place.x0, top - place.Height()}, {place.Width(), place.Height()});
        Step();
        return frame;
    }
    HFrame Panel(FrameProc skin, uint32_t flags, const FrRect& place) {
        return Put(window, CtlDefGroupProc, 0, place, skin, flags);
    }
    HFrame Button(HFrame parent, uint32_t style, float x, float y, const char16_t* text) {
        HFrame button = Put(parent, UiCtlBtnProc, style, {x, y, x + 130, y + 40});
        CtlBtnSetBaseText(button, text);
        return button;
    }

private:
    int32_t m_count = 100;
};
using Kit = KitOn<RecorderTest>;

class KitGallery : public KitOn<OffscreenDevice> {
protected:
    // Draws frames until `isDone` finds that the picture is complete. During the first frames, images are still being
    // loaded.
    template <class IsDone>
    const ImgPicture& Draw(IsDone isDone) {
        static HGrDevice s_device;
        static ImgPicture s_sheet;
        s_device = device;
        s_sheet = ImgPicture(kImgArgb8888, kScreen, 1);
        FrameHandlerPush(
            window,
            [](const FrameMsg& msg, void* data, void* result) {
                if (msg.code == kFrAfterDraw)
                    GrDeviceReadBackBuffer(s_device, kImgArgb8888, kScreen, s_sheet.levels[0]);
                else if (msg.code == kFrPaint && FrameData<FrPaint>(data).Wants(kFrLayerFace))
                    CtlAddSolid(msg.frame, FrameData<FrPaint>(data).outer, 0xFF3A4A50, kFrLayerFace);
                return FrameDefaultProc(msg, data, result);
            },
            0);
        FrameContentClear(window);
        FrameSubscribe(window, kFrAfterDraw);
        for (int i = 0; i < 200 && !isDone(s_sheet); ++i) Step();
        return s_sheet;
    }
    static void Save(const ImgView& sheet, const char* path) {
        Array<uint8_t> file;
        ASSERT_TRUE(ImgTgaWrite(sheet, file));
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(file.Data()), file.Count());
    }
};
