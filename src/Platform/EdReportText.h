// The sections of a crash report. They are written in a broken process: nothing allocates or waits for a lock.
#pragma once

#include "Base/rtl/Str.h"
#include "Host/HostCrash.h"

struct EdReport {
    std::string_view Text() const { return {text, length}; }

    size_t length;
    char text[0x80000 + 1];
};

// What doesn't fit is cut. Lines end with "\r\n"; a lone "\n" becomes a blank.
void EdReportVPrintf(EdReport& report, const char* format, StrArgs args);
template <class... Args>
void EdReportPrintf(EdReport& report, const char* format, const Args&... args) {
    EdReportVPrintf(report, format, StrMakeArgs(args...));
}

void EdReportPrepare();  // learns about the machine, while it can still ask
void EdReportSystem(EdReport& report, uint32_t flag);
void EdReportThread(EdReport& report, const char16_t* name, uint32_t id, const HostRegisters& registers,
                    bool withMemory);
void EdReportErrorLogs(EdReport& report);
