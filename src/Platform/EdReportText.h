// Writes the sections of a crash report. The process may be broken by then, so nothing here allocates or waits for a
// lock.
#pragma once

#include "Base/rtl/Str.h"
#include "Host/HostCrash.h"

struct EdReport {
    std::string_view Text() const { return {text, length}; }

    size_t length;
    char text[0x80000 + 1];
};

// Text that doesn't fit is cut. Lines end with "\r\n"; a lone "\n" becomes a space.
void EdReportVPrintf(EdReport& report, const char* format, StrArgs args);
template <class... Args>
void EdReportPrintf(EdReport& report, const char* format, const Args&... args) {
    EdReportVPrintf(report, format, StrMakeArgs(args...));
}

void EdReportPrepare();  // collects facts about the machine before anything is broken
void EdReportSystem(EdReport& report, uint32_t programFlags);
// `withMemory` adds the memory around the addresses that the registers hold.
void EdReportThread(EdReport& report, const char16_t* name, uint32_t id, const HostRegisters& registers,
                    bool withMemory);
void EdReportErrorLogs(EdReport& report);
