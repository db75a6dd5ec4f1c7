// The public key that signatures of new versions are checked with. A publisher puts the key here that QmSign prints.
// All zeros mean that there is none: such a build takes no new versions from the file servers.
#include "Platform/Install/OsPatch.h"

namespace {

constexpr HostKeyBytes kBuildKey = {};

}  // namespace

const HostKeyBytes& OsPatchBuildKey() { return kBuildKey; }
