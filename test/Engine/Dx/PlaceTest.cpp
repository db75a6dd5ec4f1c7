#include <gtest/gtest.h>

#include <set>

#include "Engine/Dx/DxPlace.h"

namespace {

using enum GrDevMode;

// Typical screens. `panel` is the height of the desktop's panel, at the bottom.
HostScreen MakeScreen(int32_t x, int32_t width, int32_t height, int32_t panel = 0) {
    return {{x, 0, width, height}, {x, 0, width, height - panel}, {60, 75}};
}
const HostScreen kOffice = MakeScreen(0, 1920, 1080, 40), kSquare = MakeScreen(1920, 1280, 1024),
                 kSmall = MakeScreen(0, 1024, 768), kLaptop = MakeScreen(0, 1366, 768),
                 kWide = MakeScreen(0, 1920, 1200), kUpright = MakeScreen(0, 1080, 1920),
                 kFine = MakeScreen(0, 3840, 2160), kOff = {{1920, 0, 0, 0}, {}, {}};
constexpr HostFrameSize kFrame = {2, 30, 2, 2};

TEST(Place, FollowsFromTheScreensAndThePlayersChoice) {
    const struct {
        const char* what;
        std::vector<HostScreen> screens;
        DxWish wish;
        DxWindowPlace expected;
    } kCases[] = {
        // The game runs in a window.
        {"the first start", {kOffice}, {.frameSize = kFrame}, {0, {2, 30, 1024, 768}, {1024, 768}}},
        {"the first start, with a main screen on the right",
         {kSquare, kOffice},
         {.frameSize = kFrame},
         {0, {1922, 30, 1024, 768}, {1024, 768}}},
        {"as it was left",
         {kOffice, kSquare},
         {.lastPlace = {2000, 90, 800, 600}},
         {1, {2000, 90, 800, 600}, {800, 600}}},
        {"its screen is off",
         {kOffice, kOff},
         {.lastPlace = {2000, 90, 800, 600}, .frameSize = kFrame},
         {0, {1118, 90, 800, 600}, {800, 600}}},
        {"its screen was removed in mid-game",
         {kOffice},
         {.lastPlace = {2000, 90, 800, 600}},
         {0, {1120, 90, 800, 600}, {800, 600}}},
        {"the screen to its left was removed",
         {MakeScreen(0, 1280, 1024)},
         {.lastPlace = {1400, 90, 1024, 768}},
         {0, {256, 90, 1024, 768}, {1024, 768}}},
        {"left on a larger screen",
         {kSmall},
         {.lastPlace = {288, 132, 1024, 736}, .frameSize = kFrame},
         {0, {2, 30, 1020, 736}, {1020, 736}}},
        {"too small to play in", {kOffice}, {.lastPlace = {500, 90, 20, 20}}, {0, {500, 90, 1024, 768}, {1024, 768}}},
        {"pushed partly off the screen",
         {kOffice},
         {.lastPlace = {1500, 900, 800, 600}, .mayStay = true},
         {0, {1500, 900, 800, 600}, {800, 600}}},
        {"pushed off with its title",
         {kOffice},
         {.lastPlace = {-50, -20, 800, 600}, .frameSize = kFrame, .mayStay = true},
         {0, {2, 30, 800, 600}, {800, 600}}},
        {"made small by hand",
         {kOffice},
         {.lastPlace = {10, 40, 0, 100}, .mayStay = true},
         {0, {10, 40, 1, 100}, {1, 100}}},
        {"borderless",
         {kOffice, kSquare},
         {.style = {.isBorderless = true}, .lastPlace = {2000, 90, 800, 600}},
         {1, kSquare.area, {1280, 1024}}},
        {"a picture larger than the screen",
         {kSmall},
         {.style = {kOwnSize}, .lastPlace = {0, 0, 256, 2000}, .frameSize = kFrame},
         {0, {0, 0, 256, 2000}, {256, 2000}}},
        // The game fills the screen, and the player hasn't chosen a size yet.
        {"1920 x 1080", {kOffice}, {.style = {kFullScreen}}, {0, kOffice.area, {1920, 1080}}},
        {"1920 x 1200", {kWide}, {.style = {kFullScreen}}, {0, kWide.area, {1920, 1200}}},
        {"1080 x 1920", {kUpright}, {.style = {kFullScreen}}, {0, kUpright.area, {1080, 1920}}},
        {"3840 x 2160", {kFine}, {.style = {kFullScreen}}, {0, kFine.area, {1920, 1080}}},
        {"on the second screen",
         {kOffice, kSquare},
         {.style = {kFullScreen}, .lastPlace = {2000, 90, 800, 600}},
         {1, kSquare.area, {1280, 1024}}},
        {"the desktop has moved it",
         {kSquare, kOffice},
         {.style = {kFullScreen}, .lastPlace = kOffice.area, .mayStay = true},
         {1, kOffice.area, {1920, 1080}}},
        // The game fills the screen, with a size that the player has chosen.
        {"a chosen size and rate",
         {kOffice},
         {.style = {kFullScreen}, .chosenFull = {1280, 720}, .rate = 75},
         {0, kOffice.area, {1280, 720}, 75}},
        {"all pixels of a high-resolution screen",
         {kFine},
         {.style = {kFullScreen}, .chosenFull = {3840, 2160}},
         {0, kFine.area, {3840, 2160}}},
        {"smaller than any size on offer",
         {kOffice},
         {.style = {kFullScreen}, .chosenFull = {640, 480}},
         {0, kOffice.area, {640, 480}}},
        {"chosen for another screen",
         {kLaptop},
         {.style = {kFullScreen}, .chosenFull = {1920, 1080}, .rate = 144},
         {0, kLaptop.area, {1366, 768}}},
        {"chosen for an upright screen",
         {kOffice},
         {.style = {kFullScreen}, .chosenFull = {1080, 1920}},
         {0, kOffice.area, {1920, 1080}}},
        {"chosen for a screen that wasn't upright",
         {kUpright},
         {.style = {kFullScreen}, .chosenFull = {1024, 768}},
         {0, kUpright.area, {1080, 1920}}},
        {"the safe size, on an upright screen",
         {kUpright},
         {.style = {kFullScreen}, .chosenFull = {800, 600}},
         {0, kUpright.area, {800, 600}}},
    };
    for (const auto& [what, screens, wish, expected] : kCases) {
        const DxWindowPlace found = DxFindPlace(screens, wish);
        EXPECT_EQ(found, expected) << what << ": " << found.window.x << ' ' << found.window.y << ' '
                                   << found.picture.width << " x " << found.picture.height;
    }
}

TEST(Place, EachScreenOffersItsOwnSizeAndWhatFitsIntoIt) {
    auto list = [](const HostScreen& screen) {
        std::set<std::pair<uint32_t, uint32_t>> sizes;
        for (const GrDisplayMode& mode : DxListModes(screen)) sizes.insert({mode.size.width, mode.size.height});
        return sizes;
    };
    EXPECT_EQ(list(kLaptop),
              (std::set<std::pair<uint32_t, uint32_t>>{{800, 600}, {1024, 768}, {1280, 720}, {1366, 768}}));
    EXPECT_TRUE(list(kSquare).contains({1280, 1024}));
    EXPECT_FALSE(list(kWide).contains({960, 600})) << "half the size, though the resolution isn't high";
    for (const HostScreen& screen : {kOffice, kSquare, kSmall, kLaptop, kWide, kUpright, kFine}) {
        const ImgSize begins = DxFindPlace({&screen, 1}, {.style = {kFullScreen}}).picture;
        EXPECT_TRUE(list(screen).contains({begins.width, begins.height})) << begins.width;
        EXPECT_EQ(DxListModes(screen).size(), 2 * list(screen).size()) << "each size once at both rates";
    }
}

}  // namespace
