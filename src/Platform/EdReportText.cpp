#include "Platform/EdReportText.h"

#include <algorithm>

#include "Base/rtl/LogStore.h"
#include "Base/rtl/Product.h"
#include "Base/rtl/Time.h"
#include "Host/HostSystem.h"
#include "Host/HostTime.h"
#include "Platform/OsSystemInfo.h"
#include "Platform/OsTime.h"

namespace {

constexpr int kMaxCalls = 100;
constexpr uint64_t kTicksPerSecond = 10'000'000;  // of file times
constexpr size_t kMostLogCharacters = 0x20000;    // leaves room for the rest of the report

struct {
    char name[128];
    uint32_t cpuCount;
    char cpuVendor[12];
    uint16_t cpuSignature;
    int32_t localOffset;  // of the local time from UTC, in seconds
} s_machine;

struct Line {
    uint64_t address;
    union {
        uint32_t words[4];
        uint8_t bytes[16];
    };

    bool Read(uint64_t from) {
        address = from;
        return HostMemoryRead(from, bytes, sizeof bytes);
    }
};

void PrintCharacters(EdReport& report, const Line& line) {
    char text[17] = {};
    for (int i = 0; i < 16; ++i) text[i] = line.bytes[i] < 32 || line.bytes[i] > 126 ? '.' : char(line.bytes[i]);
    EdReportPrintf(report, "%s\r\n", text);
}

void PrintAround(EdReport& report, const char* name, uint64_t value) {
    Line line;
    for (int offset = -32; offset < 64; offset += 16) {
        if (!line.Read((value & ~uint64_t(3)) + uint64_t(offset))) continue;
        EdReportPrintf(report, "%s%+ 3d %p  %08x %08x %08x %08x \r\n", name, offset, line.address, line.words[0],
                       line.words[1], line.words[2], line.words[3]);
    }
}

void PrintCode(EdReport& report, uint64_t instruction) {
    EdReportPrintf(report, "*--> Code <--*\r\n");
    Line line;
    for (int offset = -32; offset < 64; offset += 16) {
        if (!line.Read(instruction + uint64_t(offset))) continue;
        EdReportPrintf(report, "%p  ", line.address);
        for (int i = 0; i < 16; ++i) EdReportPrintf(report, i % 4 == 3 ? "%02x " : "%02x", line.bytes[i]);
        PrintCharacters(report, line);
    }
    EdReportPrintf(report, "\r\n");
}

void PrintTrace(EdReport& report, HostRegisters at) {
    EdReportPrintf(report, "*--> Trace <--*\r\n");
    for (int i = 0; i < kMaxCalls; ++i) {
        HostRegisters caller = at;
        uint64_t arguments[4] = {};
        bool hasCaller = HostRegistersUnwind(caller);
        // Functions get only some of their arguments on the stack. The others were in registers, and are lost.
        if (hasCaller) HostMemoryRead(caller.sp, arguments, sizeof arguments);
        // The frame pointer in bp is unreliable, so this calculates it from the caller's stack pointer. Between the two
        // are the saved bp and the return address.
        const uint64_t frame = hasCaller ? caller.sp - 2 * sizeof caller.sp : at.bp;
        EdReportPrintf(report, "Pc:%08x Fr:%08x Rt:%08x Arg:%08x %08x %08x %08x \r\n", at.ip, frame,
                       hasCaller ? caller.ip : 0, arguments[0], arguments[1], arguments[2], arguments[3]);
        if (!hasCaller) break;
        at = caller;
    }
    EdReportPrintf(report, "\r\n");
}

void PrintStackMemory(EdReport& report, uint64_t stack) {
    EdReportPrintf(report, "*--> Stack <--*\r\n");
    Line line;
    for (uint64_t offset = 0; offset < 1024 && line.Read(stack + offset); offset += 16) {
        EdReportPrintf(report, "%p  %08x %08x %08x %08x ", line.address, line.words[0], line.words[1], line.words[2],
                       line.words[3]);
        PrintCharacters(report, line);
    }
    EdReportPrintf(report, "\r\n");
}

// Prints the log's messages, except those that repeat one of the last four.
struct MessagePrinter {
    static void Visit(int level, const char16_t* text, void* context) {
        auto& self = *static_cast<MessagePrinter*>(context);
        for (const char16_t* known : self.latest)
            if (StrCmpW(known, text) == 0) return;
        self.latest[self.next] = text;
        self.next = (self.next + 1) % std::size(self.latest);
        self.size += StrLenW(text);
        if (self.size > self.skipped) EdReportPrintf(self.report, "(%u) %S\r\n", level, text);
    }

    EdReport& report;
    size_t skipped;   // how many characters of the oldest messages are left out
    size_t size = 0;  // the characters of all messages so far
    const char16_t* latest[4] = {u"", u"", u"", u""};
    size_t next = 0;  // the index in `latest` to replace next
};

}  // namespace

void EdReportVPrintf(EdReport& report, const char* format, StrArgs args) {
    size_t start = report.length;
    report.length += StrVPrintfA(report.text + start, sizeof report.text - start, format, args);
    for (size_t i = start; i < report.length; ++i)
        if (report.text[i] == '\n' && (i == 0 || report.text[i - 1] != '\r')) report.text[i] = ' ';
}

void EdReportPrepare() {
    StrCopyA(s_machine.name, HostComputerName().c_str(), sizeof s_machine.name);
    if (!s_machine.name[0]) StrCopyA(s_machine.name, "*unknown*", sizeof s_machine.name);
    s_machine.cpuCount = HostCpuCount();
    uint16_t features = 0;
    OsCpuIdentify(features, s_machine.cpuVendor, s_machine.cpuSignature);
    s_machine.localOffset = HostLocalOffset(TimeGetUnixSeconds());
}

void EdReportSystem(EdReport& report, uint32_t programFlags) {
    OsTimeFields now = OsTimeFileTimeToFields(ExeTimeFileTime() + uint64_t(s_machine.localOffset) * kTicksPerSecond);
    EdReportPrintf(report,
                   "App: Qm.exe\r\nProgramId: 1\r\nBuild: %u\r\nWhen: %d/%d/%d %02d:%02d:%02d\r\nFlags: %#x\r\n\r\n",
                   BuildNumber(), now.month, now.day, now.year, now.hour, now.minute, now.second, programFlags);

    char addresses[256] = {};
    uint32_t found[16];
    uint32_t count = HostIpAddresses(found);
    for (uint32_t i = 0; i < count; ++i) {
        char one[20];
        auto byte = [&](int index) { return found[i] >> 8 * index & 0xFF; };
        StrPrintfA(one, sizeof one, "%u.%u.%u.%u", byte(0), byte(1), byte(2), byte(3));
        if (i > 0) StrCatA(addresses, " ", sizeof addresses);
        StrCatA(addresses, one, sizeof addresses);
    }
    uint32_t signature = s_machine.cpuSignature;  // has the family, the model and the stepping
    EdReportPrintf(report, "*--> System <--*\r\n");
    EdReportPrintf(report,
                   "Name: %s\r\nIpAddr: %s\r\nProcessors: %u [%.*s:%d:%d:%d]\r\nOSVersion: %d.%d (64 bit)\r\n\r\n",
                   s_machine.name, addresses, s_machine.cpuCount, sizeof s_machine.cpuVendor, s_machine.cpuVendor,
                   signature >> 8 & 15, signature >> 4 & 15, signature & 15, kOsReportedMajor, kOsReportedMinor);
}

void EdReportThread(EdReport& report, const char16_t* name, uint32_t id, const HostRegisters& registers,
                    bool withMemory) {
    const HostRegisters& r = registers;
    // The registers have 64 bits, but keep their 32-bit names: the format of reports is fixed.
    EdReportPrintf(report,
                   "*--> %SThread %#x <--*\r\neax=%08lx ebx=%08lx ecx=%08lx edx=%08lx esi=%08lx edi=%08lx\r\n"
                   "eip=%08lx esp=%08lx ebp=%08lx\r\n"
                   "cs=%04lx ss=%04lx ds=%04lx es=%04lx fs=%04lx gs=%04lx efl=%08lx\r\n\r\n",
                   name, id, r.ax, r.bx, r.cx, r.dx, r.si, r.di, r.ip, r.sp, r.bp, r.cs, r.ss, r.ds, r.es, r.fs, r.gs,
                   r.flags);
    if (withMemory) {
        const struct {
            const char* name;
            uint64_t value;
        } pointers[] = {{"eax", r.ax}, {"ebx", r.bx}, {"ecx", r.cx}, {"edx", r.dx}, {"esi", r.si}, {"edi", r.di}};
        for (const auto& pointer : pointers) PrintAround(report, pointer.name, pointer.value);
    }
    EdReportPrintf(report, "\r\n");
    PrintCode(report, r.ip);
    PrintTrace(report, r);
    PrintStackMemory(report, r.sp);
}

void EdReportErrorLogs(EdReport& report) {
    EdReportPrintf(report, "*--> Error Logs <--*\r\n");
    MessagePrinter measure{report, SIZE_MAX};  // prints nothing, but counts the characters
    LogReadAll(MessagePrinter::Visit, &measure);
    MessagePrinter printer{report, measure.size - std::min(measure.size, kMostLogCharacters)};
    LogReadAll(MessagePrinter::Visit, &printer);
    EdReportPrintf(report, "\r\n");
}
