// Starts other programs, and deals with other instances of this program.
#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "Host/HostPath.h"

// Starts a program. The first word is the path of the program, or its name if the system can find it. The program keeps
// running when this process ends.
HostError HostProcessStart(const std::vector<std::string>& words);

// Runs a program until it ends, and appends the program's output to `output`, line by line. If `isCancelled` becomes
// true, the program is killed, and `exitCode` is -1.
HostError HostProcessRun(const std::vector<std::string>& words, std::string& output,
                         const std::atomic<bool>& isCancelled, int& exitCode);

// Sets the function to call when the system or a terminal asks this process to end. The function runs on a thread of
// its own. If the process is asked a second time, it ends immediately.
void HostSetEndProc(void (*procedure)());

// A lock that all of the user's instances of this program share. When the process that holds the lock ends, even by a
// crash, the lock is released.
struct HostLock;
// Returns kHostInUse if another instance holds the lock.
HostError HostLockTake(const std::string& name, uint32_t waitMs, HostLock*& lock);
void HostLockRelease(HostLock* lock);
int HostLockOwner(const std::string& name);  // returns the process that has taken the lock last; 0: none
// Returns whether the process is ending, or has already ended. The system may take seconds to remove it.
bool HostProcessIsEnding(int process);

enum class HostRaise {
    kDone,
    kNoWindow,  // the process has no window
    kUnseen,    // nobody can tell whether the process has a window: on Wayland, only the desktop knows
    kNoScreen,  // there is no display to ask
};
HostRaise HostProcessRaiseWindow(int process);  // brings the window of the process to the front

// Replaces standard handles that are closed, because the program's starter has closed them. Otherwise, the next open
// files would get the numbers of these handles, and whatever libraries print would end up in those files.
void HostOpenStandardHandles();

// Makes the allocator keep freed memory for later use. Otherwise, large blocks would go back to the system, and getting
// them again takes longer than most work with them.
void HostKeepFreedMemory();
