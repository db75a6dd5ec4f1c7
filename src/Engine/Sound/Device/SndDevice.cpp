#include "Engine/Sound/Device/SndDevice.h"

#include <algorithm>

#include "Base/rtl/Str.h"
#include "Platform/EdReport.h"

int32_t ISndDevice::CheckedVolume(int32_t mb) {
    EdCheck(mb <= 0);
    return std::max(mb, kSndSilence);
}

void ISndDevice::AddCardToCrashReports(int32_t channels3d, int32_t channels2d, int32_t eaxLevel, int32_t devices,
                                       const char* details) {
    constexpr const char* kEaxNames[] = {"None", "EAX 1", "EAX 2", "EAX 3", "EAX 4", "EAX 5"};
    char text[1024];
    StrPrintfA(text, sizeof text,
               "3D channels  = %i\r\n2D channels  = %i\r\nEAX support  = %s\r\nDevice count = %i\r\n%s", channels3d,
               channels2d, kEaxNames[eaxLevel], devices, details);
    EdLogLine("DirectSound Device Info", text);
}
