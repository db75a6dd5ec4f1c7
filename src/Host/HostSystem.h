// Facts about the machine and its user.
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
uint32_t HostCpuMhz();      // takes 20 ms to measure the speed
uint64_t HostMemorySize();  // returns the size in bytes

std::string HostSystemName();    // returns the name of the system with its version
std::string HostUserName();      // empty if the name isn't known
std::string HostComputerName();  // empty if the name isn't known

uint64_t HostDiskFree(const std::string& path);  // returns the number of bytes that the user can still write there
void HostRandomBytes(void* to, size_t size);     // the system's random numbers are good enough for secrets
