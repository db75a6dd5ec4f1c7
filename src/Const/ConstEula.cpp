#include "Const/ConstEula.h"

#include <iterator>

ConstEula ConstEulaGet(int32_t region) {
    constexpr uint32_t kVersions[] = {17, 1, 23, 10};
    constexpr uint32_t kFirstFile = 1020000, kFilesOfRegion = 100;
    if (region < 0 || region >= int32_t(std::size(kVersions))) return {};
    return {kVersions[region], kFirstFile + uint32_t(region) * kFilesOfRegion};
}
