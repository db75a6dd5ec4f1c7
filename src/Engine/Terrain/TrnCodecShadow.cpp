#include "Engine/Terrain/TrnCodecShadow.h"

#include <algorithm>

namespace {

constexpr uint32_t kLongestRun = 254;
constexpr uint8_t kGoesOn = 255;

}  // namespace

std::vector<uint8_t> TrnCodecShadowEncode(const TrnShadowImage& image) {
    std::vector<uint8_t> runs;
    for (uint32_t y = 0; y < kTrnShadowSide; ++y) {
        bool isDark = false;
        for (uint32_t x = 0; x < kTrnShadowSide; isDark = !isDark) {
            uint32_t length = 0;
            for (; x < kTrnShadowSide && image.Get(x, y) == isDark; ++x) ++length;
            for (; length > kLongestRun; length -= kLongestRun) runs.push_back(kGoesOn);
            runs.push_back(uint8_t(length));
        }
    }
    return runs;
}

bool TrnCodecShadowDecode(ByteCursor runs, TrnShadowImage& image) {
    image = {};
    for (uint32_t y = 0; y < kTrnShadowSide; ++y) {
        bool isDark = false;
        for (uint32_t x = 0; x < kTrnShadowSide;) {
            uint8_t run;
            if (!ByteCursorTake(runs, run)) return false;
            const uint32_t end = x + std::min<uint32_t>(run, kLongestRun);
            if (end > kTrnShadowSide) return false;
            if (isDark)
                for (uint32_t dark = x; dark < end; ++dark) image.Set(dark, y);
            x = end;
            if (run != kGoesOn) isDark = !isDark;
        }
    }
    return true;
}
