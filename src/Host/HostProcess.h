// Other programs, and other runs of this one.
#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "Host/HostPath.h"

// The first word is the program: a path, or the name of one that the system knows. It runs on when this one ends.
HostError HostProcessStart(const std::vector<std::string>& words);

// Runs it to its end and appends what it writes, a line at a time, to the output. It is ended when `isCancelled` turns
// true; then the exit code is -1.
HostError HostProcessRun(const std::vector<std::string>& words, std::string& output,
                         const std::atomic<bool>& isCancelled, int& exitCode);

// What to do when the system or a terminal asks this process to end. It runs on a thread of its own, and only the first
// time: after that the process ends at once.
void HostSetEndProc(void (*procedure)());

// A lock that all runs of the user share. It goes when its process ends, however that happens.
struct HostLock;
HostError HostLockTake(const std::string& name, uint32_t waitMs, HostLock*& lock);  // kHostInUse: another run has it
void HostLockRelease(HostLock* lock);
int HostLockOwner(const std::string& name);  // the process that took it last; 0: none
bool HostProcessIsEnding(int process);       // or has gone. The system may take seconds to clear it away

enum class HostRaise {
    kDone,
    kNoWindow,  // it shows none
    kUnseen,    // or one that only the desktop knows, as on Wayland
    kNoScreen,  // or none that we can reach
};
HostRaise HostProcessRaiseWindow(int process);  // brings its window to the front

// A starter may have closed the standard handles. The next files to be opened would get their numbers, and with them
// what libraries write there.
void HostOpenStandardHandles();

// Memory that is freed stays with this process for its next use. Large blocks would otherwise go back to the system,
// and each page that comes again costs more than most work on it.
void HostKeepFreedMemory();
