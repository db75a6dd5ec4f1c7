#include "Ui/UiLook.h"

#include <cmath>

#include "Engine/Archive/File.h"
#include "Engine/Frame/FrContent.h"

void UiAddBackdrop(HFrame frame, const FrRect& rect, uint32_t layer) {
    constexpr ImgSize kSize = {512, 256};
    constexpr float kShape = float(kSize.width) / kSize.height;
    // What has no room is cut off at the sides, or above.
    const float shape = rect.Width() / rect.Height();
    ImgRect seen = {0, 0, kSize.width, kSize.height};
    if (shape < kShape) {
        const auto margin = uint32_t(std::lrint(float(kSize.width) * (1 - shape / kShape) / 2));
        seen.left += margin;
        seen.right -= margin;
    } else {
        seen.top = uint32_t(std::lrint(float(kSize.height) * (1 - kShape / shape)));
    }
    const FileName name = FileIdToName(1030000);
    FrameContentAddTexture(frame, rect, {name, kSize}, seen, layer);
}
