#include "Const/ConstManifest.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "Const/Const.h"

namespace {

constexpr uint32_t kFiles[] = {
    13290,    // what characters are put together from
    96337,    // the interface's layouts
    175191,   // reverbs
    175192,   // kinds of sounds
    1030000,  // behind the first screens
    192402,
    206255,  // how models look under an effect
};
// Of the interface: a window must not open before its frame is there.
constexpr uint32_t kPictures[] = {
    8957,   8959,   106033, 134682, 134688, 134690, 134692, 134694, 134696, 134697, 134698, 134699,  134700,
    134702, 134703, 134704, 134705, 134707, 134708, 134709, 134710, 134711, 134712, 134713, 134714,  134715,
    134716, 134717, 134720, 134721, 134722, 134723, 134724, 134725, 134726, 134727, 134728, 134731,  134733,
    134737, 143005, 143762, 144524, 144535, 151817, 151818, 151819, 151820, 156340, 157942, 1040000, 158484,
    164309, 164426, 164469, 191395, 192406, 193142, 195338, 199311, 284000, 293020, 293021, 300838,  344369};
// That the program itself plays: one that isn't there at its first play stays silent.
constexpr uint32_t kSounds[] = {78986, 91602, 91603, 96693, 152357, 175324, 175326, 175330};
constexpr uint32_t kFirstMaterial = 1200001, kMaterials = 37;  // that the program itself draws with
constexpr uint32_t kFirstGlyphs = 1010000, kGlyphs = 27;       // of all fonts
constexpr uint32_t kFirstTable = uint32_t(ConstFile::kFirst), kTables = uint32_t(ConstFile::kEnd) - kFirstTable;

constexpr auto kStart = [] {
    std::array<uint32_t, std::size(kFiles) + std::size(kSounds) + std::size(kPictures) + kMaterials + kGlyphs + kTables>
        ids{};
    auto sounds = std::ranges::copy(kFiles, ids.begin()).out;
    auto pictures = std::ranges::copy(kSounds, sounds).out;
    auto materials = std::ranges::copy(kPictures, pictures).out;
    std::iota(materials, materials + kMaterials, kFirstMaterial);
    std::iota(materials + kMaterials, ids.end() - kTables, kFirstGlyphs);
    std::iota(ids.end() - kTables, ids.end(), kFirstTable);
    return ids;
}();

}  // namespace

std::span<const uint32_t> ConstManifestGet(ConstManifest which) {
    if (which == ConstManifest::kStart) return kStart;
    return {};  // all else comes when it is needed
}
