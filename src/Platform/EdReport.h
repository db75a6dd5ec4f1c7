// Crash reports. When a check fails or the program crashes, a report is added to the error log, which is named after
// the publisher. The report contains what happened, the machine, the thread's registers, calls and stack, the latest
// log messages, and what the other named threads were doing. The process then ends with code 1. The program is started
// again, only to show the report and to mail it if the user agrees.
#pragma once

#include "Base/rtl/Types.h"

// Call this at the start of main(). From then on, the process reports its own crashes.
void EdReportStart();

// The folder of the log file. It can be set once, before ExeGetReportFolder is first called. Otherwise it is the
// program's own folder.
void ExeSetReportFolder(const char16_t* path);  // made if it doesn't exist
void ExeGetReportFolder(char16_t* out, size_t size);

void ExeSetReportInfo(uint32_t programFlags);  // a number of the program's choice, which each report shows as "Flags"

// Adds a line to all later reports: something that a module knows, and that helps to understand a crash.
void EdLogLine(const char* title, const char* text);

// Like EdLogLine, but for facts that change all the time. There is only one such section. `describe` is called while a
// report is written, on the thread that failed, so it must neither allocate nor wait for a lock. It returns false if
// there is nothing to say.
using EdDescribeProc = bool (*)(char* text, size_t size);
void EdSetReportSection(const char* title, EdDescribeProc describe);

// Appends a report to the log file. It shows what every other named thread is doing.
void EdReportDeadlock();

// Returns whether the fault is a breakpoint after which the thread can continue. This is true for all breakpoints
// except those that were compiled into the program.
bool OsExceptionSkipBreakpoint(uint32_t fault, uint64_t instruction);

// The data for the window that shows a report.
constexpr uint32_t kEdTextCount = 10;
struct EdDialogInput {
    char kind[16];  // "Assertion" or "Exception"; empty: the window only shows a text
    char file[256];
    uint32_t line;
    char shownTexts[kEdTextCount][1024];  // in the order of EdDialog.cpp; "&" marks the letter of a shortcut
    char replyAddress[128];
    char mailServer[128];
    char mailRecipients[128];
};
// The argument that starts the program only to show a report. Until it is set, no window opens. The new process reads
// an EdDialogInput from its standard input, and then the text of the report.
void EdSetDialogArgument(const char* argument);
// Shows only this text: the reason why the program ends, when it hasn't crashed.
void EdShowFatalMessage(const char* text);
void EdSetDialogText(uint32_t index, const char* text);  // `index`: in EdDialogInput::shownTexts
void EdSetReplyAddress(const char16_t* address);
// `server` is "host:port", and `recipients` "a@b.c; d@e.f". Without a server, the window doesn't offer to send mail.
void EdSetMail(const char* server, const char* recipients);
