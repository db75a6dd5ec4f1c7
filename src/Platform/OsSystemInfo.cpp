#include "Platform/OsSystemInfo.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "Base/rtl/Str.h"
#include "Host/HostSystem.h"

namespace {

struct {
    char name[24];
    char vendor[16];
    uint32_t numbers;
} s_sound;
OsDisplayInfo s_display;

}  // namespace

void OsSystemInfoFill(OsSystemInfoRecord& record) {
    constexpr uint64_t kMiB = 1 << 20;
    const uint64_t memoryMiB = (HostMemorySize() + kMiB / 2) / kMiB;  // rounded
    record = {.version = 3,
              .size = sizeof record,
              .cpuCount = uint8_t(std::min(HostCpuCount(), 0xFFu)),
              .systemMajor = kOsReportedMajor,
              .systemMinor = kOsReportedMinor,
              .memoryMiB = uint16_t(std::min<uint64_t>(memoryMiB, 0xFFFF)),
              .flags = kSystemModemUnknown | kSystemDvdUnknown,
              .displayDevice = s_display.device,
              .displayDriver = s_display.driverBuild,
              .displayVendor = s_display.vendor,
              .videoMemoryMiB = uint16_t(s_display.videoMemory / kMiB),
              .graphicsLevel = s_display.graphicsLevel,
              .soundNumbers = s_sound.numbers};
    OsCpuIdentify(record.cpuFeatures, record.cpuVendor, record.cpuSignature);
    if (record.cpuFeatures & kCpuTimeStamp) record.cpuMhz = uint16_t(HostMeasureCpuMhz());  // needs time stamps
    std::memcpy(record.soundName, s_sound.name, sizeof s_sound.name);
    std::memcpy(record.soundVendor, s_sound.vendor, sizeof s_sound.vendor);
}

void OsSystemInfoSetSound(const char* name, const char* vendor, uint32_t channels2d, uint32_t channels3d,
                          uint32_t eaxLevel) {
    StrCopyA(s_sound.name, name, sizeof s_sound.name);
    StrCopyA(s_sound.vendor, vendor, sizeof s_sound.vendor);
    s_sound.numbers = channels3d << 16 | channels2d << 4 | eaxLevel;
}

void OsSystemInfoSetDisplay(const OsDisplayInfo& display) { s_display = display; }

void OsCpuIdentify(uint16_t& features, char (&vendor)[12], uint16_t& signature) {
    HostCpuWords name = HostCpuId(0), basic = HostCpuId(1), extended = HostCpuId(0x80000001);
    const uint32_t vendorWords[3] = {name.b, name.d, name.c};  // the processor gives the name in this order
    std::memcpy(vendor, vendorWords, sizeof vendor);
    signature = basic.a & 0xFFF;
    bool isAmd = std::string_view(vendor, sizeof vendor) == "AuthenticAMD";
    const struct {
        uint16_t feature;
        uint32_t word;
        int bit;
    } sources[] = {
        {kCpu3dNow, isAmd ? extended.d : 0, 31},  // only AMD's processors have it
        {kCpuCmov, basic.d, 15},
        {kCpuSpeedStep, basic.c, 7},
        {kCpuHyperThreading, basic.d, 28},
        {kCpuMmx, basic.d, 23},
        {kCpuSerialNumber, basic.d, 18},
        {kCpuSse, basic.d, 25},
        {kCpuSse2, basic.d, 26},
        {kCpuSse3, basic.c, 0},
        {kCpuTimeStamp, basic.d, 4},
    };
    for (const auto& source : sources)
        if (source.word >> source.bit & 1) features |= source.feature;
}

size_t OsGetUserName(size_t size, char16_t* out) { return OsStrAnsiToWide(out, HostUserName().c_str(), size); }

size_t OsGetComputerName(size_t size, char16_t* out) {
    constexpr size_t kLongestName = 15;  // as for NetBIOS
    return OsStrAnsiToWide(out, HostComputerName().substr(0, kLongestName).c_str(), size);
}

std::array<uint8_t, 16> OsCreateGuid() {
    std::array<uint8_t, 16> guid;
    HostRandomBytes(guid.data(), guid.size());
    guid[7] = (guid[7] & 0x0F) | 0x40;  // version 4: a random one
    guid[8] = (guid[8] & 0x3F) | 0x80;  // the standard's variant
    return guid;
}
