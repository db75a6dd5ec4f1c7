#include "Const/ConstManifest.h"

namespace {

constexpr uint32_t kStart[] = {
    13290,    // what characters are put together from
    1070000,  // it needs the interface's pictures, layouts and fonts, the program's materials, and the tables
    175191,   // reverbs
    175192,   // kinds of sounds
    1030000,  // behind the first screens
    // Sounds that the program itself plays: one that isn't there at its first play stays silent.
    78986, 91602, 91603, 152357,
    206255,  // how models look under an effect
};

}  // namespace

std::span<const uint32_t> ConstManifestGet(ConstManifest which) {
    if (which == ConstManifest::kStart) return kStart;
    return {};  // all else comes when it is needed
}
