#include "Platform/EdReport.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <thread>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Product.h"
#include "Host/HostPath.h"
#include "Platform/EdReportText.h"
#include "Platform/ExeThread.h"
#include "Platform/Path.h"

extern "C" const char __executable_start[];  // defined by the linker

namespace {

constexpr char16_t kLogName[] = u"" PUBLISHER ".log", kDumpName[] = u"Crash.dmp";  // InInstall.cpp removes the log
constexpr char kNoSourceFile[] = "EdError";  // named by reports of failures without a source line
constexpr uint32_t kMaxThreads = 128;
constexpr bool kWithMemory = true;  // for EdReportThread

EdReport s_crash, s_deadlock;
std::atomic<uint32_t> s_reportingThread;

char16_t s_folder[kPathSize];
char s_logPath[3 * kPathSize], s_dumpPath[3 * kPathSize];  // UTF-8: up to 3 bytes for each UTF-16 unit
std::atomic<uint32_t> s_programFlags;
char s_dialogArgument[32];

// Never destroyed, as reports may still be written while the process exits.
struct ExtraLines {
    std::mutex lock;
    Array<char> text;
};
ExtraLines& s_extra = *new ExtraLines;

const char* s_sectionTitle;
std::atomic<EdDescribeProc> s_describe;

EdDialogInput s_dialog{
    .kind = {},
    .file = {},
    .line = 0,
    .shownTexts =
        {"&Send report to " PUBLISHER, "Don't send",
         "A serious error has occurred that prevents the program from continuing to run; however, your help can "
         "help prevent this error from occurring in the future by reporting the error to " PUBLISHER ". Please press "
         "the send button to report this error.",
         "Your assistance in tracking this error is greatly appreciated, and your email address will not be used "
         "for any purpose other than in relation to this error report.",
         "&Please enter any notes you think might be helpful to solving this problem.", "&Include email reply address",
         "Your error log has been sent to " PUBLISHER ". Your help is appreciated!",
         "An error prevented your email from being sent to " PUBLISHER "!", "Cancel send:%u", "Sho&w details >>"},
    .replyAddress = {},
    .mailServer = {},
    .mailRecipients = {}};

void SetReportPaths(const char16_t* folder) {
    char16_t path[kPathSize];
    PathJoin(path, folder, kLogName, kPathSize);
    StrCopyA(s_logPath, HostPathCorrectCase(PathToHost(path)).c_str(), sizeof s_logPath);
    PathJoin(path, folder, kDumpName, kPathSize);
    StrCopyA(s_dumpPath, HostPathCorrectCase(PathToHost(path)).c_str(), sizeof s_dumpPath);
}

void OpenDialog(std::string_view text) {
    const std::string_view input[] = {{reinterpret_cast<const char*>(&s_dialog), sizeof s_dialog}, text};
    if (s_dialogArgument[0]) HostStartAgain(s_dialogArgument, input);
}

// Only one thread reports. Threads that fail later wait for the process to end. If the report itself fails, the process
// ends immediately.
void BeginCrashReport() {
    const uint32_t self = HostThreadId();
    uint32_t reporting = 0;  // nobody; if the exchange fails, it sets this to the thread that already reports
    if (!s_reportingThread.compare_exchange_strong(reporting, self)) {
        if (reporting == self) std::_Exit(1);
        for (;;) std::this_thread::sleep_for(std::chrono::hours(1));
    }
    EdReportPrintf(s_crash, "*--> Crash <--*\r\n");
}

// Reports every named thread except the calling thread. The threads are stopped while their stacks are read. If
// `failing` has the registers of the calling thread, a dump of all threads is written as well.
void ReportOtherThreads(EdReport& report, const HostRegisters* failing = nullptr) {
    // Static, as the stack of a crashed thread may have no room for them.
    static HostThreadState s_threads[kMaxThreads];  // the first element is the calling thread
    static const char16_t* s_names[kMaxThreads];
    static uint32_t s_count;
    s_count = 1;
    ExeThreadVisit(
        [](ExeThreadRecord& thread, void*) {
            if (s_count == kMaxThreads || !thread.id || thread.id == HostThreadId()) return;
            if (!HostThreadStop(thread.id, s_threads[s_count].registers)) return;
            s_threads[s_count].id = thread.id;
            s_names[s_count++] = thread.name;
        },
        nullptr);
    for (uint32_t i = 1; i < s_count; ++i)
        EdReportThread(report, s_names[i], s_threads[i].id, s_threads[i].registers, kWithMemory);
    if (failing) {
        s_threads[0] = {HostThreadId(), *failing};
        HostCoreWrite(s_dumpPath, {s_threads, s_count});
    }
    HostThreadsContinue();
}

[[noreturn]] void FinishCrashReport(const char* kind, const char* file, int line, const HostRegisters& registers,
                                    bool withMemory) {
    HostLogAppend("/dev/stderr", s_crash.Text());  // the short form, for the terminal
    EdReportSystem(s_crash, s_programFlags);
    EdReportThread(s_crash, u"", HostThreadId(), registers, withMemory);
    EdReportErrorLogs(s_crash);
    char description[256];
    if (EdDescribeProc describe = s_describe; describe && describe(description, sizeof description))
        EdReportPrintf(s_crash, "*--> %s <--*\r\n%s\r\n", s_sectionTitle, description);
    if (std::unique_lock hold(s_extra.lock, std::try_to_lock); hold && !s_extra.text.IsEmpty())
        EdReportPrintf(s_crash, "%s", s_extra.text.Data());
    HostLogAppend(s_logPath, s_crash.Text());
    size_t written = s_crash.length;  // the log has this part already, in case reporting the other threads fails
    ReportOtherThreads(s_crash, &registers);
    HostLogAppend(s_logPath, s_crash.Text().substr(written));

    StrCopyA(s_dialog.kind, kind, sizeof s_dialog.kind);
    StrCopyA(s_dialog.file, file, sizeof s_dialog.file);
    s_dialog.line = uint32_t(line);
    OpenDialog(s_crash.Text());
    std::_Exit(1);
}

void EdReportAssertion(const char* expression, const char* file, int line) {
    HostRegisters registers = HostRegistersHere();
    // The report begins with the caller of EdAssert, so this unwinds the current function and EdAssert.
    HostRegistersUnwind(registers);
    HostRegistersUnwind(registers);
    if (!file) file = kNoSourceFile;
    BeginCrashReport();
    EdReportPrintf(s_crash, "Assertion: %s\r\n%s(%d)\r\n", expression, file, line);
    FinishCrashReport("Assertion", file, line, registers, kWithMemory);
}

void EdReportException(const HostCrash& crash) {
    if (OsExceptionSkipBreakpoint(crash.fault, crash.registers.ip)) return;
    BeginCrashReport();
    EdReportPrintf(s_crash, "Exception: %08x \r\n", crash.fault);
    if (crash.fault == kHostFaultMemory)
        EdReportPrintf(s_crash, "Memory at address %08x could not be %s\r\n", crash.address,
                       crash.isWrite ? "written" : "read");
    const bool isStackOverflow = crash.fault == kHostFaultStack;
    // A crash has no source line, but the mail with the report names one. The report of a stack overflow leaves out
    // the memory that the registers point to.
    FinishCrashReport("Exception", kNoSourceFile, __LINE__, crash.registers, !isStackOverflow);
}

}  // namespace

void EdReportStart() {
    static HostCrashHandlerStack s_mainStack;  // for the reports of crashes on this thread
    EdReportPrepare();
    char16_t folder[kPathSize];
    PathGetModuleDir(folder, kPathSize);
    SetReportPaths(folder);
    char address[20];
    StrPrintfA(address, sizeof address, "%p", static_cast<const void*>(__executable_start));
    EdLogLine("Program loaded at", address);  // needed to find a report's functions, as it differs from run to run
    EdSetReporter(EdReportAssertion);
    HostCrashCatch(EdReportException);
}

void ExeSetReportFolder(const char16_t* path) {
    if (s_folder[0]) return;
    StrCopyW(s_folder, path, kPathSize);
    PathCreateDirectory(path, kPathParents);
    SetReportPaths(path);
}

void ExeGetReportFolder(char16_t* out, size_t size) {
    if (!s_folder[0]) PathGetModuleDir(s_folder, kPathSize);
    StrCopyW(out, s_folder, size);
}

void ExeSetReportInfo(uint32_t programFlags) { s_programFlags = programFlags; }

void EdLogLine(const char* title, const char* text) {
    std::lock_guard hold(s_extra.lock);
    StrAppendfA(s_extra.text, "*--> %s <--*\r\n%s\r\n", title, text);
}

void EdSetReportSection(const char* title, EdDescribeProc describe) {
    s_sectionTitle = title;
    s_describe = describe;  // last, as a thread that fails now uses the title, too
}

void EdReportDeadlock() {
    s_deadlock.length = 0;
    // All reports begin with this title.
    EdReportPrintf(s_deadlock, "*--> Crash <--*\r\nCheck Deadlock\r\n");
    EdReportSystem(s_deadlock, s_programFlags);
    ReportOtherThreads(s_deadlock);
    HostLogAppend(s_logPath, s_deadlock.Text());
}

bool OsExceptionSkipBreakpoint(uint32_t fault, uint64_t instruction) {
    if (fault != kHostFaultBreakpoint) return false;
    constexpr uint8_t kBreakpoint = 0xCC, kReturn = 0xC3;
    uint8_t code[2];  // the breakpoint, just before the instruction pointer, and the next byte
    // A compiled-in breakpoint is the end of its function. A return follows, or padding, which consists of breakpoints.
    bool isCompiledIn = HostMemoryRead(instruction - 1, code, sizeof code) && code[0] == kBreakpoint &&
                        (code[1] == kReturn || code[1] == kBreakpoint);
    return !isCompiledIn;
}

void EdSetDialogArgument(const char* argument) { StrCopyA(s_dialogArgument, argument, sizeof s_dialogArgument); }

void EdShowFatalMessage(const char* text) { OpenDialog(text); }

void EdSetDialogText(uint32_t index, const char* text) {
    if (index < kEdTextCount) StrCopyA(s_dialog.shownTexts[index], text, sizeof s_dialog.shownTexts[index]);
}

void EdSetReplyAddress(const char16_t* address) {
    StrToAnsi(s_dialog.replyAddress, address, sizeof s_dialog.replyAddress);
}

void EdSetMail(const char* server, const char* recipients) {
    StrCopyA(s_dialog.mailServer, server, sizeof s_dialog.mailServer);
    StrCopyA(s_dialog.mailRecipients, recipients, sizeof s_dialog.mailRecipients);
}
