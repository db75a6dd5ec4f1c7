// The machine and its user.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

struct HostCpuWords {
    uint32_t a, b, c, d;
};
// Returns the result of the CPUID instruction, or zeros if the processor doesn't have this leaf.
HostCpuWords HostCpuId(uint32_t leaf);
uint32_t HostCpuCount();
uint32_t HostMeasureCpuMhz();  // takes 20 ms
uint64_t HostMemorySize();     // in bytes

std::string HostSystemName();    // the operating system, with its version
std::string HostUserName();      // empty if unknown
std::string HostComputerName();  // empty if unknown

uint64_t HostDiskFree(const std::string& path);  // the bytes that the user can still write there
void HostRandomBytes(void* to, size_t size);     // from the system: good enough for secrets
