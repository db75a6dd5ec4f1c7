#include "Host/HostLibrary.h"

#include <dlfcn.h>
#include <sys/mman.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstring>
#include <sstream>

#include "Host/HostProcess.h"

namespace {

bool WriteAll(int file, std::span<const uint8_t> bytes) {
    while (!bytes.empty()) {
        ssize_t size = write(file, bytes.data(), bytes.size());
        if (size < 0 && errno != EINTR) return false;
        if (size > 0) bytes = bytes.subspan(size_t(size));
    }
    return true;
}

}  // namespace

HostLibrary* HostLibraryLoad(std::span<const uint8_t> bytes, std::string& error) {
    int file = memfd_create("library", MFD_CLOEXEC);
    void* library = nullptr;
    if (file < 0 || !WriteAll(file, bytes)) {
        error = strerror(errno);
    } else {
        library = dlopen(("/proc/self/fd/" + std::to_string(file)).c_str(), RTLD_NOW | RTLD_LOCAL);
        if (!library) error = dlerror();
    }
    if (file >= 0) close(file);
    return static_cast<HostLibrary*>(library);
}

void* HostLibraryFind(HostLibrary* library, const char* function) { return dlsym(library, function); }
void HostLibraryUnload(HostLibrary* library) { dlclose(library); }

std::string HostLibraryFindMissing(const std::string& program) {
    const std::atomic<bool> isCancelled = false;
    std::string report;
    int exitCode;
    // With the first variable, the system's loader only reports what it would load. With the second one, it also
    // reports missing functions, but only in programs that are linked with "-z now", as the game is.
    HostProcessRun({"env", "LD_TRACE_LOADED_OBJECTS=1", "LD_WARN=yes", program}, report, isCancelled, exitCode);
    // A missing library also makes all its functions undefined, so functions only matter if there is no other reason.
    for (const char* reason : {"not found", "undefined symbol"}) {
        std::string missing;
        std::istringstream lines(report);
        for (std::string line; std::getline(lines, line);) {
            const bool isOptional = line.find("weak version") != line.npos;  // the program runs without it
            if (isOptional || line.find(reason) == line.npos) continue;
            if (!missing.empty()) missing += '\n';
            missing += line.substr(line.find_first_not_of('\t'));
        }
        if (!missing.empty()) return missing;
    }
    return {};
}
