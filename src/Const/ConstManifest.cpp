#include "Const/ConstManifest.h"

namespace {

constexpr uint32_t kStart[] = {
    13290,   // what characters are put together from
    96337,   // the interface's layouts
    175191,  // reverbs
    175192,  // kinds of sounds
    192402, 206255,
};

}  // namespace

std::span<const uint32_t> ConstManifestGet(ConstManifest which) {
    if (which == ConstManifest::kStart) return kStart;
    return {};  // all else comes when it is needed
}
