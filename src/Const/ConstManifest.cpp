#include "Const/ConstManifest.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace {

constexpr uint32_t kFiles[] = {
    13290,   // what characters are put together from
    96337,   // the interface's layouts
    175191,  // reverbs
    175192,  // kinds of sounds
    192402,
    206255,
    // The letters of the fonts, and the first texts.
    1010000,
    1010001,
    1010002,
    1010010,
    1010011,
    1010012,
    1010020,
    1010021,
    1010022,
    1010030,
    1010031,
    1010032,
    1010040,
    1010041,
    1010042,
    1010050,
    1010051,
    1010052,
    1010060,
    1010061,
    1010062,
    1010070,
    1010071,
    1010072,
    1010080,
    1010081,
    1010082,
    1000000,
    1000001,
};
constexpr uint32_t kFirstMaterial = 1200001, kMaterials = 37;  // that the program itself draws with

constexpr auto kStart = [] {
    std::array<uint32_t, std::size(kFiles) + kMaterials> ids;
    std::copy(std::begin(kFiles), std::end(kFiles), ids.begin());
    std::iota(ids.begin() + std::size(kFiles), ids.end(), kFirstMaterial);
    return ids;
}();

}  // namespace

std::span<const uint32_t> ConstManifestGet(ConstManifest which) {
    if (which == ConstManifest::kStart) return kStart;
    return {};  // all else comes when it is needed
}
