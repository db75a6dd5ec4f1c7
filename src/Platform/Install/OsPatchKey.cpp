// The public half of the key that signs new versions of the program. All zeros are none: such a build takes no new
// version from the file servers. A publisher puts the own one here, as QmSign prints it.
#include "Platform/Install/OsPatch.h"

namespace {

constexpr HostKeyBytes kBuildKey = {};

}  // namespace

const HostKeyBytes& OsPatchBuildKey() { return kBuildKey; }
