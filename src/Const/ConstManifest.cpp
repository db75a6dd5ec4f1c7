#include "Const/ConstManifest.h"

namespace {

constexpr uint32_t kStart[] = {
    13290,    // which components make up a character
    1070000,  // lists what the first window needs: fonts, forms, materials, sounds, tables and more
    kSoundReverbsFile,
    kSoundCategoriesFile,
    206255,  // how effects change the look of models
};
constexpr uint32_t kSoon[] = {134761, 134767, 134771};  // what is shown while maps load
constexpr uint32_t kLater[] = {kFireworkFlashesFile, kFireworkSoundFile, kFireworkStarsFile, kFireworkTrailsFile};

}  // namespace

std::span<const uint32_t> ConstManifestGet(ConstManifest which) {
    if (which == ConstManifest::kStart) return kStart;
    if (which == ConstManifest::kSoon) return kSoon;
    return kLater;
}
