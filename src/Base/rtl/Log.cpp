#include "Base/rtl/Log.h"

#include <atomic>
#include <chrono>
#include <memory>
#include <thread>

#include "Base/rtl/List.h"
#include "Base/rtl/Lock.h"
#include "Base/rtl/LogStore.h"
#include "Base/rtl/Time.h"

// An entry of the store: either a message, or a reader's position between the messages.
struct LogCursor {
    bool IsCursor() const { return level == kLogNoMessage; }

    Link<LogCursor> link;
    int level;
    bool hasReadNext = false;  // for a cursor: the message after its position has been returned
    std::unique_ptr<char16_t, void (*)(void*)> text{nullptr, MemFree};
};

namespace {

constexpr uint32_t kMaxText = 1024;
constexpr uint32_t kRecentMs = 10000;

struct RecentMessage {
    Link<RecentMessage> link;
    const char* file;
    int line;
    uint32_t time;
    char16_t text[kMaxText];
};

// Never destroyed: threads log until the process ends.
struct State {
    OsCriticalSection lock;
    std::atomic<LogCallback> callbacks[4];
    List<LogCursor, &LogCursor::link> store;
    uint32_t messages = 0;  // in the store
    uint32_t cursors = 0;
    List<RecentMessage, &RecentMessage::link> recent;
};
State& s_log = *new State;

// There must be a message. Readers that stood before it now stand before the next one, which they haven't returned yet.
void DropOldestMessage() {
    LogCursor* entry = s_log.store.First();
    for (; entry->IsCursor(); entry = s_log.store.Next(entry)) entry->hasReadNext = false;
    delete entry;
    --s_log.messages;
}

void KeepMessage(int level, const char16_t* text) {
    auto* message = new LogCursor{.link = {}, .level = level, .text = {StrDupW(text), MemFree}};
    OsLockGuard hold(s_log.lock);
    s_log.store.InsertLast(message);
    if (++s_log.messages > kLogMostKept) DropOldestMessage();
}

// Frees the messages that every cursor has passed.
void DropMessagesReadByAll() {
    while (!s_log.store.IsEmpty() && !s_log.store.First()->IsCursor()) DropOldestMessage();
}

// Returns false if the same line has logged the same text recently. Otherwise, remembers the message.
bool RememberIfNew(const char* file, int line, const char16_t* text) {
    uint32_t now = TimeGetMs();
    OsLockGuard hold(s_log.lock);
    while (RecentMessage* oldest = s_log.recent.First()) {
        if (now - oldest->time < kRecentMs) break;
        delete oldest;
    }
    for (RecentMessage* message : s_log.recent)
        if (message->file == file && message->line == line && StrCmpW(message->text, text) == 0) return false;
    auto* message = new RecentMessage{.link = {}, .file = file, .line = line, .time = now, .text = {}};
    StrCopyW(message->text, text, kMaxText);
    s_log.recent.InsertLast(message);
    return true;
}

void FormatWide(char16_t (&text)[kMaxText], const char* format, StrArgs args) {
    char narrow[kMaxText];
    StrVPrintfA(narrow, kMaxText, format, args);
    OsStrAnsiToWide(text, narrow, kMaxText);
}

void CheckArguments(int level, const void* format) { EdCheck(format && level >= kLogTrace && level <= kLogSerious); }

}  // namespace

void LogDispatch(int level, const char16_t* text) {
    for (std::atomic<LogCallback>& slot : s_log.callbacks)
        if (LogCallback callback = slot) callback(level, text);
}

void LogVPrintf(int level, const char* format, StrArgs args) {
    CheckArguments(level, format);
    char16_t text[kMaxText];
    FormatWide(text, format, args);
    LogDispatch(level, text);
}

void LogVPrintfW(int level, const char16_t* format, StrArgs args) {
    CheckArguments(level, format);
    char16_t text[kMaxText];
    StrVPrintfW(text, kMaxText, format, args);
    LogDispatch(level, text);
}

void LogVPrintfUnlessRepeated(int level, const char* file, int line, const char* format, StrArgs args) {
    CheckArguments(level, format);
    char16_t text[kMaxText];
    FormatWide(text, format, args);
    if (RememberIfNew(file, line, text)) LogDispatch(level, text);
}

void LogAddCallback(LogCallback callback) {
    EdCheck(callback);
    OsLockGuard hold(s_log.lock);
    for (std::atomic<LogCallback>& slot : s_log.callbacks) {
        if (slot) continue;
        slot = callback;
        return;
    }
}

void LogRemoveCallback(LogCallback callback) {
    OsLockGuard hold(s_log.lock);
    for (std::atomic<LogCallback>& slot : s_log.callbacks)
        if (slot == callback) slot = nullptr;
}

LogCursor* LogCursorOpen(uint32_t flags) {
    auto* cursor = new LogCursor{.link = {}, .level = kLogNoMessage};
    OsLockGuard hold(s_log.lock);
    if (s_log.cursors++ == 0) LogAddCallback(KeepMessage);
    if (flags & kLogFromOldest)
        s_log.store.InsertFirst(cursor);
    else
        s_log.store.InsertLast(cursor);
    return cursor;
}

const char16_t* LogCursorNext(LogCursor* cursor, int& level) {
    EdCheck(cursor);
    OsLockGuard hold(s_log.lock);
    LogCursor* found = s_log.store.Next(cursor);
    for (; found; found = s_log.store.Next(found)) {
        if (found->IsCursor()) continue;
        if (!cursor->hasReadNext) break;
        cursor->hasReadNext = false;  // skips the message that the previous call returned
    }
    // The cursor stays in front of the message, so that DropMessagesReadByAll keeps it while the caller uses its text.
    // If there is no message, the cursor moves to the end.
    s_log.store.InsertBefore(cursor, found);
    DropMessagesReadByAll();
    cursor->hasReadNext = found != nullptr;
    level = found ? found->level : kLogNoMessage;
    return found ? found->text.get() : nullptr;
}

void LogCursorClose(LogCursor* cursor) {
    EdCheck(cursor);
    OsLockGuard hold(s_log.lock);
    delete cursor;
    DropMessagesReadByAll();
    if (--s_log.cursors == 0) LogRemoveCallback(KeepMessage);
}

void LogReadAll(void (*visitor)(int level, const char16_t* text, void* context), void* context) {
    std::unique_lock<std::recursive_mutex> hold(s_log.lock.mutex, std::defer_lock);
    for (int tries = 0; !hold.try_lock(); ++tries) {
        if (tries == 100) return;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    for (LogCursor* entry : s_log.store)
        if (!entry->IsCursor()) visitor(entry->level, entry->text.get(), context);
}
