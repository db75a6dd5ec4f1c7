// Facts about the machine, for the login server and for crash reports.
#pragma once

#include <array>

#include "Base/rtl/Types.h"

// The version of the operating system that is reported to servers, whichever one the program runs on.
constexpr uint8_t kOsReportedMajor = 6, kOsReportedMinor = 1;

enum OsCpuFeatures : uint16_t {
    kCpu3dNow = 0x001,
    kCpuCmov = 0x002,
    kCpuSpeedStep = 0x004,
    kCpuHyperThreading = 0x008,
    kCpuMmx = 0x010,
    kCpuSerialNumber = 0x020,
    kCpuSse = 0x040,
    kCpuSse2 = 0x080,
    kCpuSse3 = 0x100,
    kCpuTimeStamp = 0x200,
};

enum OsSystemInfoFlags : uint32_t {
    kSystemModem = 1,
    kSystemModemUnknown = 2,
    kSystemDvd = 4,
    kSystemDvdUnknown = 8,
};

// The login server gets this record as it is. Unknown values are 0.
struct OsSystemInfoRecord {
    uint8_t version;
    uint8_t unused1;
    uint16_t size;
    uint8_t cpuCount;
    uint8_t unused2;
    uint16_t cpuFeatures;
    uint16_t cpuMhz;
    uint16_t cpuSignature;
    char cpuVendor[12];
    uint8_t systemMajor;
    uint8_t systemMinor;
    uint16_t memoryMiB;
    uint32_t flags;
    uint32_t displayDevice;
    uint32_t displayDriver;
    uint32_t displayVendor;
    uint16_t videoMemoryMiB;
    uint16_t graphicsLevel;
    char soundName[24];
    char soundVendor[16];
    uint32_t soundNumbers;  // from the lowest bit: 4 bits for eaxLevel, 12 for channels2d, 16 for channels3d
};
static_assert(sizeof(OsSystemInfoRecord) == 92);

void OsSystemInfoFill(OsSystemInfoRecord& record);
void OsSystemInfoSetSound(const char* name, const char* vendor, uint32_t channels2d, uint32_t channels3d,
                          uint32_t eaxLevel);
struct OsDisplayInfo {
    uint32_t vendor, device, driverBuild;
    uint32_t videoMemory;    // in bytes
    uint16_t graphicsLevel;  // stands for the version of the graphics interface
};
void OsSystemInfoSetDisplay(const OsDisplayInfo& display);
// Adds the processor's features to `features`. `signature` gets its family, model and stepping, 4 bits each.
void OsCpuIdentify(uint16_t& features, char (&vendor)[12], uint16_t& signature);

// Return the length of the name. 0: it isn't known, and `out` is empty.
size_t OsGetUserName(size_t size, char16_t* out);
size_t OsGetComputerName(size_t size, char16_t* out);

std::array<uint8_t, 16> OsCreateGuid();
