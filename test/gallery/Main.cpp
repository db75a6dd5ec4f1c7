// Shows every control of the interface in every state, to look at and to try: Gallery sample/content
//
// With a file's name, it draws the same picture without a display: Gallery sample/content gallery.tga
// As a test, it compares the picture with the last good one. After an intended change, keep the new one:
// Gallery sample/content test/gallery/Gallery.dds

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <vector>

#include "Base/rtl/Time.h"
#include "Const/ConstFont.h"
#include "Const/ConstText.h"
#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Event/Evt.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrText.h"
#include "Engine/Graphics/GrDevice.h"
#include "Platform/ExeIo.h"
#include "test/PackedContent.h"
#include "test/Problems.h"
#include "test/gallery/Gallery.h"
#include "test/gallery/Look.h"
#include "test/scene/Reference.h"

namespace {

constexpr ImgSize kSize = {uint32_t(kGalleryWidth), uint32_t(kGalleryHeight)};
std::unique_ptr<TestImage> s_picture;  // null: there is a window

void DefineFonts() {
    // The gallery's fonts in their order, each with the style and size of the game's font.
    constexpr struct {
        uint32_t style, size;
        GrArgb color;
    } kFonts[] = {{0, 0, kInk}, {3, 0, kQuietInk}, {1, 0, kInk}, {10, 0, kInk}};
    for (uint32_t id = 0; id < std::size(kFonts); ++id) {
        const ConstFont& font = ConstFontGet(kFonts[id].style, kFonts[id].size);
        std::vector<FileName> names;
        for (uint32_t i = 0; i < ConstFontGetRanges().size(); ++i)
            names.push_back(FileIdToName(font.firstGlyphFile + i));
        std::vector<FrFontRange> ranges;
        for (const ConstFontRange& range : ConstFontGetRanges())
            ranges.push_back({range.first, range.end, names[ranges.size()]});
        FrameFontDefine(0, 0, id, {.maxGlyphWidth = 2 * font.height, .height = font.height}, ranges);
        FrameTextStyleDefine(id, id, 0, kFonts[id].color, nullptr);
    }
}

// Takes the picture late, because the content is still being read during the first frames.
UserWord TakePicture(const FrameMsg& msg, void* data, void* result) {
    constexpr int kPictures = 30;
    constexpr uint32_t kMs = 2000;
    static int s_count = 0;
    static const uint32_t s_start = TimeGetRealMs();
    if (msg.code == kFrAfterDraw && ++s_count >= kPictures && TimeGetRealMs() - s_start >= kMs) {
        GrDeviceReadBackBuffer(nullptr, kImgArgb8888, kSize, s_picture->levels[0]);
        FrameUnsubscribe(msg.frame, kFrAfterDraw);
        EvtQuitContext();
    }
    return FrameDefaultProc(msg, data, result);
}

void Start(const EvtInfo&, const void*) {
    GrBackEndRegister(GrBackEndKind::kDx9, Dx9DdiExecute);
    HGrDevice device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
    GrDeviceSetTitle(device, u"Gallery");
    // A window can't be larger than the screen, which is small without a display. So pictures are drawn without a
    // window.
    const GrDevMode mode = s_picture ? GrDevMode::kOwnSize : GrDevMode::kWindowed;
    GrDeviceSetModeSetting(device, mode, GrDevSetting::kWidth, kSize.width);
    GrDeviceSetModeSetting(device, mode, GrDevSetting::kHeight, kSize.height);
    GrDeviceSetModeSetting(device, mode, GrDevSetting::kAntiAliasing, 2);
    GrDeviceSetMode(device, mode);
    GrDeviceApplySettings(device);
    FrameInitialize(device);
    HandleClose(device);
    TextCacheSetFiles(0, ConstTextGetFirstFile(0), kConstTextFiles);
    DefineFonts();
    HFrame gallery = GalleryCreate(bool(s_picture));
    if (s_picture) {
        FrameHandlerPush(gallery, TakePicture, 0);
        FrameSubscribe(gallery, kFrAfterDraw);
    }
    EvtHandlerAdd(EvtType::kQuit, [](const EvtInfo&, const void*) {
        FrameShutdown();
        LookShutdown();
    });
}

}  // namespace

int main(int count, char** words) {
    if (count < 2) {
        std::fprintf(stderr, "Usage: Gallery CONTENT [FILE.tga|FILE.dds [GOOD.dds]]\n");
        return 2;
    }
    if (count > 2) {
        setenv("SDL_VIDEODRIVER", "offscreen", 1);
        s_picture = std::make_unique<TestImage>(kImgArgb8888, kSize, kReferenceLevels);
    }
    PackedContent content(words[1]);
    TellProblems();
    EvtRegister();
    TextRegister();
    EvtRunMain(Start);
    ExeRunMain();
    const bool isGood = !s_picture || ReferenceKeep(*s_picture, words[2], count > 3 ? words[3] : nullptr);
    return isGood && !g_hadProblem ? 0 : 1;
}
