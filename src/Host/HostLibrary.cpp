#include "Host/HostLibrary.h"

#include <dlfcn.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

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
