#include "Const/ConstManifest.h"

namespace {

constexpr uint32_t kStart[] = {
    13290,   // what characters are put together from
    96337,   // the interface's layouts
    175191,  // reverbs
    175192,  // kinds of sounds
    192402,
    206255,
    // The materials of screen effects.
    1200001,
    1200002,
    1200003,
    1200004,
    1200005,
    1200006,
    1200007,
    1200008,
    1200009,
    1200010,
};

}  // namespace

std::span<const uint32_t> ConstManifestGet(ConstManifest which) {
    if (which == ConstManifest::kStart) return kStart;
    return {};  // all else comes when it is needed
}
