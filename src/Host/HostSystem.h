// The machine and its user.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

struct HostCpuWords {
    uint32_t a, b, c, d;
};
HostCpuWords HostCpuId(uint32_t leaf);  // as the processors' makers publish them; zeros for a leaf it doesn't have
uint32_t HostCpuCount();
uint32_t HostCpuMhz();      // measured, which takes a moment
uint64_t HostMemorySize();  // in bytes

std::string HostSystemName();  // with its version
std::string HostUserName();    // empty when it isn't known, as is the next
std::string HostComputerName();

uint64_t HostDiskFree(const std::string& path);  // the bytes that the user can still write there
void HostRandomBytes(void* to, size_t size);     // from the system: good enough for secrets
