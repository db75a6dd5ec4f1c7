#include "Const/ConstManifest.h"

namespace {

constexpr uint32_t kStart[] = {
    13290,    // what characters are put together from
    1070000,  // it needs the interface's pictures, layouts and fonts, the program's materials and sounds, and the
              // tables
    175191,   // reverbs
    175192,   // kinds of sounds
    206255,   // how models look under an effect
};
constexpr uint32_t kSoon[] = {134761, 134767, 134771};  // what is shown while maps load
constexpr uint32_t kLater[] = {kFireworkFlashes, kFireworkSound, kFireworkStars, kFireworkTrails};

}  // namespace

std::span<const uint32_t> ConstManifestGet(ConstManifest which) {
    if (which == ConstManifest::kStart) return kStart;
    if (which == ConstManifest::kSoon) return kSoon;
    return kLater;
}
