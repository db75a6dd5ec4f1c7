// The log passes formatted messages to up to four callbacks. One of these keeps the messages in memory while a cursor
// is open, for the crash report. In a normal run, nothing is written to disk.
#pragma once

#include "Base/rtl/Str.h"

enum LogLevel : int { kLogTrace, kLogNotice, kLogProblem, kLogSerious };
void LogVPrintf(int level, const char* format, StrArgs args);
void LogVPrintfW(int level, const char16_t* format, StrArgs args);
void LogVPrintfUnlessRepeated(int level, const char* file, int line, const char* format, StrArgs args);

template <class... Args>
void LogPrintf(int level, const char* format, const Args&... args) {
    LogVPrintf(level, format, StrMakeArgs(args...));
}
template <class... Args>
void LogPrintfW(int level, const char16_t* format, const Args&... args) {
    LogVPrintfW(level, format, StrMakeArgs(args...));
}
// Drops a message if the same source line has logged the same text within the last 10 seconds:
//
//     LogPrintfOnce(kLogProblem, __FILE__, __LINE__, "...");
template <class... Args>
void LogPrintfOnce(int level, const char* file, int line, const char* format, const Args&... args) {
    LogVPrintfUnlessRepeated(level, file, line, format, StrMakeArgs(args...));
}
void LogDispatch(int level, const char16_t* text);  // passes the text on as it is, without formatting it

using LogCallback = void (*)(int level, const char16_t* text);
void LogAddCallback(LogCallback callback);  // does nothing if there are four already
void LogRemoveCallback(LogCallback callback);

// Reads the kept messages. A message is kept until every cursor has passed it, or until there are too many newer ones.
struct LogCursor;
enum LogCursorFlags : uint32_t { kLogFromOldest = 1 };  // without it, a cursor reads only later messages
constexpr int kLogNoMessage = 4;
LogCursor* LogCursorOpen(uint32_t flags);
const char16_t* LogCursorNext(LogCursor* cursor, int& level);  // null and kLogNoMessage at the end
void LogCursorClose(LogCursor* cursor);
