#include "Platform/Install/OsInstance.h"

#include "Base/rtl/Log.h"
#include "Host/HostProcess.h"
#include "Host/HostText.h"

namespace {

constexpr uint32_t kStepMs = 250;
// How long to wait for another copy, which may be starting or ending.
constexpr uint32_t kLimitMs = 60'000;
constexpr uint32_t kUnseenLimitMs = 4000;  // if it can't be seen whether the copy has a window, as on Wayland
constexpr uint32_t kEndingMs = 1000;       // if the copy has a window, which an ending game keeps for a moment

HostLock* s_lock;  // held until the process ends

}  // namespace

OsInstance OsSingleInstance(const char16_t* title) {
    const std::string name = "TV-Mutex-Window-" + TextToHost(title);
    for (uint32_t ms = 0; ms < kLimitMs; ms += kStepMs) {
        const uint32_t waitMs = ms == 0 ? 0 : kStepMs;  // the first attempt doesn't wait
        HostError error = HostLockTake(name, waitMs, s_lock);
        if (error && error != kHostInUse) LogPrintf(kLogProblem, "OsSingleInstance() failed %#x", error);
        if (error != kHostInUse) return OsInstance::kOnly;  // if the lock itself fails, the player may play
        const int owner = HostLockLastOwner(name);
        switch (HostProcessRaiseWindow(owner)) {
            case HostRaise::kDone:
                if (HostLockTake(name, kEndingMs, s_lock) == kHostOk) return OsInstance::kOnly;
                if (!HostProcessIsGoneOrEnding(owner)) return OsInstance::kOther;
                break;
            case HostRaise::kNoScreen: return OsInstance::kUnknown;
            case HostRaise::kNoWindow: break;
            case HostRaise::kUnseen:
                if (ms >= kUnseenLimitMs) return OsInstance::kUnknown;
        }
    }
    return OsInstance::kUnknown;
}
