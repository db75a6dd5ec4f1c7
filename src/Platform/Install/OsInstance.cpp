#include "Platform/Install/OsInstance.h"

#include "Host/HostProcess.h"
#include "Platform/HostText.h"

namespace {

constexpr uint32_t kStepMs = 250;
constexpr uint32_t kLimitMs = 60'000;  // the other one may be starting, or ending

HostLock* s_place;

}  // namespace

OsInstance OsSingleInstance(const char16_t* title) {
    const std::string name = "TV-Mutex-Window-" + TextToHost(title);
    for (uint32_t ms = 0; ms < kLimitMs; ms += kStepMs) {
        s_place = HostLockTake(name, ms ? kStepMs : 0);
        if (s_place) return OsInstance::kOnly;
        switch (HostProcessRaiseWindow(HostLockOwner(name))) {
            case HostRaise::kDone: return OsInstance::kOther;
            case HostRaise::kNoScreen: return OsInstance::kUnknown;
            case HostRaise::kNoWindow: break;
        }
    }
    return OsInstance::kUnknown;
}
