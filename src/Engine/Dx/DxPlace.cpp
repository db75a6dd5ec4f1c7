#include "Engine/Dx/DxPlace.h"

#include <algorithm>

namespace {

ImgSize SizeOf(const HostRect& rect) { return {uint32_t(rect.width), uint32_t(rect.height)}; }

// Returns the screen's size in pixels. If text would be too small to read at this size, the size is divided by 2, 3 and
// so on.
ImgSize ReadableSize(const HostScreen& screen) {
    constexpr uint32_t kMostLines = 1600;
    const auto [width, height] = SizeOf(screen.area);
    const uint32_t parts = 1 + std::min(width, height) / (kMostLines + 1);  // the fewest that leave kMostLines or less
    return {width / parts, height / parts};
}

constexpr ImgSize kSafe = {800, 600};  // a fallback that is allowed even if it looks squeezed

// Whether a picture of this size can be stretched over the screen. Upright pictures would be squeezed on a wide screen,
// and wide ones on an upright screen.
bool IsSuitable(const HostScreen& screen, const ImgSize& size) {
    const ImgSize all = SizeOf(screen.area);
    const bool isTurned = (size.height > size.width) != (all.height > all.width);
    return size.width && size.width <= all.width && size.height <= all.height && (!isTurned || size == kSafe);
}

std::vector<ImgSize> ListSizes(const HostScreen& screen) {
    constexpr ImgSize kUsual[] = {{1024, 768},  {1152, 864},  {1280, 720},  {1280, 800},  {1280, 960},  {1280, 1024},
                                  {1366, 768},  {1440, 900},  {1600, 900},  {1600, 1200}, {1680, 1050}, {1920, 1080},
                                  {1920, 1200}, {2560, 1080}, {2560, 1440}, {2560, 1600}, {3440, 1440}};
    std::vector<ImgSize> sizes = {ReadableSize(screen)};
    auto add = [&](const ImgSize& size) {
        if (IsSuitable(screen, size) && std::ranges::find(sizes, size) == sizes.end()) sizes.push_back(size);
    };
    const ImgSize all = SizeOf(screen.area);
    add(all);
    add(kSafe);
    for (const auto& [width, height] : kUsual)
        add(all.height > all.width ? ImgSize{height, width} : ImgSize{width, height});
    return sizes;
}

// Fits the window, including its frame, onto the screen. Returns the area inside the frame.
HostRect PutWindow(const HostScreen& screen, const DxWish& wish) {
    // A new window that is smaller than this gets the usual size, because nobody could play in it.
    constexpr int32_t kLeastWidth = 100, kLeastHeight = 100;
    const HostRect& all = screen.workArea;
    const HostFrameSize& frame = wish.frameSize;
    const HostRect room = {all.x + frame.left, all.y + frame.top, all.width - frame.left - frame.right,
                           all.height - frame.top - frame.bottom};
    HostRect window = wish.lastPlace;
    if (!wish.mayStay && (window.width < kLeastWidth || window.height < kLeastHeight)) {
        window.width = DxWish().lastPlace.width;
        window.height = DxWish().lastPlace.height;
    }
    window.width = std::max(std::min(window.width, room.width), 1);
    window.height = std::max(std::min(window.height, room.height), 1);
    if (!wish.mayStay) {
        window.x = std::min(window.x, room.x + room.width - window.width);
        window.y = std::min(window.y, room.y + room.height - window.height);
    }
    window.x = std::max(window.x, room.x);
    window.y = std::max(window.y, room.y);
    return window;
}

}  // namespace

DxWindowPlace DxFindPlace(std::span<const HostScreen> screens, const DxWish& wish) {
    if (wish.style.mode == GrDevMode::kOwnSize) return {.window = wish.lastPlace, .picture = SizeOf(wish.lastPlace)};
    const bool isNew = !wish.mayStay && !wish.lastPlace.x && !wish.lastPlace.y;
    DxWindowPlace place = {.screen = isNew ? 0 : HostScreenUnder(screens, wish.lastPlace)};
    const HostScreen& screen = screens[place.screen];
    place.window = wish.style.CoversScreen() ? screen.area : PutWindow(screen, wish);
    place.picture = SizeOf(place.window);
    if (wish.style.mode != GrDevMode::kFullScreen) return place;
    place.picture = IsSuitable(screen, wish.chosenFull) ? wish.chosenFull : ReadableSize(screen);
    if (std::ranges::find(screen.rates, wish.rate) != screen.rates.end()) place.rate = wish.rate;
    return place;
}

std::vector<GrDisplayMode> DxListModes(const HostScreen& screen) {
    constexpr uint32_t kColorBits = 24;  // a pixel has 32 bits, but 8 of them aren't used
    std::vector<GrDisplayMode> modes;
    for (const ImgSize& size : ListSizes(screen))
        for (uint32_t rate : screen.rates)
            modes.push_back({.size = size, .bitsPerPixel = kColorBits, .refreshRate = rate});
    return modes;
}
