// Crash reports. A failed check or a fault leaves a report in "Tovrenic.log": what happened, the machine, the thread's
// registers, calls and stack, the latest log messages, and what the other named threads did. The process then ends with
// code 1, and the program starts once more, only to show the report and to mail it when the user wants that.
#pragma once

#include "Base/rtl/Types.h"

// At the start of main(). From here on the process reports its own end.
void EdReportStart();

// Where the log file goes. It can be set once, before it is first asked for; otherwise it is the program's own folder.
void ExeSetReportFolder(const char16_t* path);  // made when missing
void ExeGetReportFolder(char16_t* out, size_t size);

void ExeSetReportInfo(uint32_t flag);  // printed in each report

// What a module knows that helps to understand a crash. Later reports carry it.
void EdLogLine(const char* title, const char* text);

// The same for what changes all the time: asked while a report is written, on the thread that failed. It may neither
// allocate nor wait for a lock. False: there is nothing to tell.
using EdDescribeProc = bool (*)(char* text, size_t size);
void EdSetDescription(const char* title, EdDescribeProc describe);

// Appends to the log file what every other named thread is doing.
void EdReportDeadlock();

// True: the fault is no crash, and the thread can go on behind it. Only breakpoints that were compiled in are crashes.
bool OsExceptionSkipBreakpoint(uint32_t fault, uint64_t instruction);

// What the window that shows a report needs to know.
constexpr uint32_t kEdTextCount = 10;
struct EdDialogInput {
    char kind[16];  // "Assertion" or "Exception"; empty: there is only a text
    char file[256];
    uint32_t line;
    char texts[kEdTextCount][1024];  // "&" stands before the letter of a shortcut
    char replyAddress[128];
    char mailServer[128];
    char mailRecipients[128];
};
// No window opens before the program says with which argument it shows one. The input is then its standard input, and
// the report's text follows it.
void EdSetDialogArgument(const char* argument);
void EdShowText(const char* text);  // alone in that window: why the program ends, when it is no crash
void EdSetDialogText(uint32_t index, const char* text);
void EdSetReplyAddress(const char16_t* address);
// "host:port"; "a@b.c; d@e.f". Without it no mail is offered.
void EdSetMail(const char* server, const char* recipients);
