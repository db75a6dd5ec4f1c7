// The public key for checking the signatures of new versions. Publishers put the key that QmSign prints here. All zeros
// mean that there is no key: such a build takes no new versions from the file servers.
#include "Platform/Install/OsPatch.h"

namespace {

constexpr HostKeyBytes kBuildKey = {};

}  // namespace

const HostKeyBytes& OsPatchBuildKey() { return kBuildKey; }
