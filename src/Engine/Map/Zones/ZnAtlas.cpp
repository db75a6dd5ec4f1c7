#include "Engine/Map/Zones/ZnAtlas.h"

#include <utility>

#include "Base/rtl/Log.h"

namespace IZones {

// A place for one size class can be cut into two places for the next smaller class.
AtlasLayout ZnAtlasPack(std::span<const uint32_t> sizeClasses) {
    uint32_t needed[kLargestAtlasClass + 1] = {};
    for (uint32_t sizeClass : sizeClasses) ++needed[sizeClass];
    for (uint32_t sizeClass = 0; sizeClass < kLargestAtlasClass; ++sizeClass)
        needed[sizeClass + 1] += (needed[sizeClass] + 1) / 2;

    // Halves the atlas as long as everything fits into one half, down to 16 x 8.
    uint32_t whole = kLargestAtlasClass;
    while (whole >= 2 && needed[whole] == 1 && needed[whole - 1] == 1) --whole;
    AtlasLayout layout = {SizeOfClass(whole), std::vector<ImgPoint>(sizeClasses.size())};
    if (needed[whole] > 1) {
        LogPrintf(kLogProblem, "Maximum groundcover texture budget exceeded");
        return layout;
    }

    // Begins with the largest class. Textures of this class get places from the end of the list. Each remaining place
    // is cut into two places for the next smaller class.
    std::vector<ImgPoint> places(1);
    for (uint32_t sizeClass = whole + 1; sizeClass-- > 0;) {
        places.resize(needed[sizeClass]);  // there may be one too many
        for (size_t i = 0; i < sizeClasses.size(); ++i) {
            if (sizeClasses[i] != sizeClass) continue;
            layout.places[i] = places.back();
            places.pop_back();
        }
        ImgSize size = SizeOfClass(sizeClass);
        bool isWide = sizeClass % 2 == 1;
        ImgPoint toSecondHalf = isWide ? ImgPoint{size.width / 2, 0} : ImgPoint{0, size.height / 2};
        for (ImgPoint place : std::exchange(places, {}))
            places.insert(places.end(), {place, {place.x + toSecondHalf.x, place.y + toSecondHalf.y}});
    }
    return layout;
}

}  // namespace IZones
