// Packs textures into an atlas. Their sizes come in classes, each twice as large as the one before: 8 x 8, 16 x 8, 16 x
// 16...
#pragma once

#include <span>
#include <vector>

#include "Engine/Image/Image.h"

namespace IZones {

constexpr uint32_t kLargestSlotClass = 12, kLargestAtlasClass = 16;
constexpr ImgSize SizeOfClass(uint32_t sizeClass) { return {8u << (sizeClass + 1) / 2, 8u << sizeClass / 2}; }

struct AtlasLayout {
    ImgSize size;
    std::vector<ImgPoint> places;  // all {0, 0} if the textures don't fit, which is logged
};
AtlasLayout ZnAtlasPack(std::span<const uint32_t> sizeClasses);

}  // namespace IZones
