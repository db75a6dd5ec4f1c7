#include "Ui/UiChip.h"

#include <algorithm>

#include "Const/ConstTxtEmb.h"
#include "Download/Alert.h"
#include "Engine/Graphics/GrDevice.h"
#include "Host/HostWindow.h"
#include "Settings/Pref.h"

namespace {

struct Chips {
    uint32_t vendor, first, last;  // PCI ids
};
constexpr Chips kWarnAlways[] = {
    {0x10DE, 0x0020, 0x0020}, {0x10DE, 0x0028, 0x002F}, {0x10DE, 0x00A0, 0x00A0},
    {0x5333, 0x8A26, 0x8A26}, {0x5333, 0x8D04, 0x8D04},
};
constexpr Chips kWarnOnce[] = {
    {0x1002, 0x4337, 0x4337}, {0x1002, 0x4C59, 0x4C5A}, {0x1002, 0x4C57, 0x4C57}, {0x1002, 0x5159, 0x515A},
    {0x1002, 0x5144, 0x5144}, {0x1002, 0x5157, 0x5157}, {0x8086, 0x7800, 0x7800}, {0x8086, 0x7120, 0x712A},
    {0x8086, 0x1132, 0x1132}, {0x8086, 0x2562, 0x2562}, {0x8086, 0x3582, 0x3582}, {0x8086, 0x2572, 0x2572},
    {0x10DE, 0x0100, 0x011F}, {0x10DE, 0x0150, 0x015F},
};

// Chips in kWarnOnce only need a warning when they are first seen.
bool NeedsWarning(uint32_t vendor, uint32_t chip) {
    auto has = [&](const Chips& row) { return row.vendor == vendor && chip >= row.first && chip <= row.last; };
    if (std::ranges::any_of(kWarnAlways, has)) return true;
    if (chip == PrefGetValue(kPrefLastDevice)) return false;
    PrefSetValue(kPrefLastDevice, chip);
    return std::ranges::any_of(kWarnOnce, has);
}

}  // namespace

bool UiCheckGraphicsChip(HGrDevice device) {
    constexpr uint32_t kHardwarePage = 2;  // a web page about graphics chips
    if (!NeedsWarning(GrDeviceGetSetting(device, GrDevSetting::kAdapterVendor),
                      GrDeviceGetSetting(device, GrDevSetting::kAdapterChip)))
        return true;
    HostWindowMinimize(GrDeviceGetWindow(device));  // in full screen, it would cover the question
    if (!AlertAsk(ConstTxtEmbGet(kTxtUnsupportedHardware), ConstTxtEmbGet(kTxtContinue), kHardwarePage)) return false;
    HostWindowRestore(GrDeviceGetWindow(device));
    return GrDeviceApplySettings(device);  // fails if the device no longer works in the restored window
}
