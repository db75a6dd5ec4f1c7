#include "Host/HostSystem.h"

#include <cpuid.h>
#include <pwd.h>
#include <sys/random.h>
#include <sys/statvfs.h>
#include <sys/utsname.h>
#include <unistd.h>
#include <x86intrin.h>

#include <chrono>
#include <thread>

HostCpuWords HostCpuId(uint32_t leaf) {
    HostCpuWords words{};
    __get_cpuid(leaf, &words.a, &words.b, &words.c, &words.d);
    return words;
}

uint32_t HostCpuCount() { return std::thread::hardware_concurrency(); }

uint32_t HostMeasureCpuMhz() {
    using Clock = std::chrono::steady_clock;
    Clock::time_point start = Clock::now();
    const uint64_t firstCycle = __rdtsc();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    const uint64_t cycles = __rdtsc() - firstCycle;
    std::chrono::duration<double, std::micro> elapsed = Clock::now() - start;
    return uint32_t(double(cycles) / elapsed.count() + 0.5);
}

uint64_t HostMemorySize() { return uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGESIZE)); }

std::string HostSystemName() {
    utsname name;
    uname(&name);
    return std::string(name.sysname) + ' ' + name.release + ' ' + name.machine;
}

std::string HostUserName() {
    char buffer[4096];
    passwd entry, *found = nullptr;
    getpwuid_r(getuid(), &entry, buffer, sizeof buffer, &found);
    return found ? found->pw_name : "";
}

std::string HostComputerName() {
    char name[256] = {};
    return gethostname(name, sizeof name - 1) == 0 ? name : "";
}

uint64_t HostDiskFree(const std::string& path) {
    struct statvfs disk;
    return statvfs(path.c_str(), &disk) == 0 ? uint64_t(disk.f_bavail) * disk.f_frsize : 0;
}

void HostRandomBytes(void* to, size_t size) {
    auto* bytes = static_cast<char*>(to);
    while (size) {
        ssize_t done = getrandom(bytes, size, 0);
        if (done <= 0) continue;
        bytes += done;
        size -= size_t(done);
    }
}
