#include "Ui/UiScreenshot.h"

#include <algorithm>
#include <bitset>
#include <optional>

#include "Base/rtl/Str.h"
#include "Client/ChatLine.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Map/Map.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Path.h"
#include "Settings/Param.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Options/UiQuality.h"
#include "View/Agent/AvApi.h"

namespace {

struct Pending {
    bool hidesInterface;  // for this picture
    UiDetail detail;      // to restore afterwards
};
std::optional<Pending> s_pending;

constexpr TextId kTextWritten = 1862, kTextNoRoom = 1863;
constexpr uint32_t kNumbers = 1000;

// Returns the number after the highest one in use. If that would be too high, returns the first free number, or 0 if
// all are taken.
uint32_t ChooseNumber(const char16_t* folder) {
    char16_t pattern[kPathSize];
    PathJoin(pattern, folder, u"qm???.???", kPathSize);
    Array<PathFound> found;
    PathFindFiles(found, pattern, kPathFiles);
    std::bitset<kNumbers> used;
    uint32_t highest = 0;
    for (const PathFound& file : found) {
        const uint32_t number = StrToUIntW(std::u16string(OsPathFileName(file.path).substr(2, 3)).c_str(), nullptr, 10);
        highest = std::max(highest, number);
        if (number < kNumbers) used.set(number);  // "-01" reads as a huge number
    }
    if (highest < kNumbers - 1) return highest + 1;
    for (uint32_t number = 1; number < kNumbers; ++number)
        if (!used[number]) return number;
    return 0;
}

}  // namespace

void UiShowInterfaceAndAgents(bool isShown) {
    const bool wasShown = FrameRenderCacheIsActive();
    FrameRenderCacheEnable(isShown);
    // Hides or shows the agents' names only if this call has really hidden or shown the interface. Without a game view,
    // leaves them alone, because the view hides them itself when it opens.
    if (!GmViewFrame() || FrameRenderCacheIsActive() == wasShown) return;
    if (isShown)
        AvShowAgents();
    else
        AvHideAgents();
}

void UiScreenshotBegin(bool keepsInterface) {
    constexpr UiDetail kFinest = {.reflections = 3, .terrain = 3, .shadows = 3, .skippedMipLevels = 0};
    if (s_pending) return;
    s_pending = {!keepsInterface,
                 {MapGetPref(MapPref::kReflections), MapGetPref(MapPref::kTerrainDetail), AvGetShadowQuality(),
                  GrDeviceGetSetting(nullptr, GrDevSetting::kSkippedMipLevels)}};
    if (s_pending->hidesInterface) UiShowInterfaceAndAgents(false);
    FrameCursorShow(false);
    ModelSuppressImpostors(true);
    UiSetDetailWithoutStoring(kFinest);
}

void UiScreenshotFinish() {
    EdCheck(s_pending.has_value());
    char16_t path[kPathSize];
    if (!UiScreenshotPath(path, kPathSize))
        CommCliShowCodedText(kChatSystem, TextEncodeId(kTextNoRoom));
    else if (UiScreenshotWrite(path))  // the chat doesn't mention a failure
        CommCliShowCodedText(kChatSystem, TextEncodeFormat(kTextWritten, {{kStr1, path}}));
    if (s_pending->hidesInterface) UiShowInterfaceAndAgents(true);
    FrameCursorShow(true);
    ModelSuppressImpostors(false);
    UiSetDetailWithoutStoring(s_pending->detail);
    s_pending.reset();
}

bool UiScreenshotPath(char16_t* out, size_t size) {
    char16_t folder[kPathSize], name[16];
    InGetUserFilesDir(folder, kPathSize);
    PathJoin(folder, folder, u"Screens", kPathSize);
    if (PathCreateDirectory(folder, kPathParents) != kPathCreated) return false;
    const uint32_t number = ChooseNumber(folder);
    StrPrintfW(name, std::size(name), u"qm%03u.jpg", number);
    PathJoin(out, folder, name, size);
    return number != 0;
}

bool UiScreenshotWrite(char16_t* path) {
    const ImgSize size = {GrDeviceGetSetting(nullptr, GrDevSetting::kWidth),
                          GrDeviceGetSetting(nullptr, GrDevSetting::kHeight)};
    if (!size.width || !size.height) return false;
    ImgPicture picture(kImgXrgb8888, size, 1);
    GrDeviceReadBackBuffer(nullptr, kImgXrgb8888, size, picture.levels[0]);
    if (!ParamGetFlag(kParamBmp) && GrImageSaveFile(path, picture)) return true;
    PathReplaceExtension(path, path, u".bmp", kPathSize);
    ImgPicture plain(kImgRgb888, size, 1);
    GrImageBlt(plain, picture);
    return GrImageSaveFile(path, plain);
}
