// Other programs, and other instances of this one.
#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "Host/HostPath.h"

// Starts a program. The first word is its path, or its name if the system can find it. The program keeps running when
// this one ends.
HostError HostProcessStart(const std::vector<std::string>& words);

// Runs a program until it ends, and appends the program's output to `output`, line by line. If `isCancelled` becomes
// true, the program is killed. `exitCode` is -1 if the program was killed or has crashed.
HostError HostProcessRun(const std::vector<std::string>& words, std::string& output,
                         const std::atomic<bool>& isCancelled, int& exitCode);

// Sets what to do when the system or a terminal asks this process to end. `procedure` runs on its own thread. If the
// process is asked a second time, it ends at once, unless its terminal has closed.
void HostSetEndRequestProc(void (*procedure)());

// A lock that all of the user's instances share. It is released when the process that holds it ends, even by a crash.
struct HostLock;
// Returns kHostInUse if another instance holds the lock.
HostError HostLockTake(const std::string& name, uint32_t waitMs, HostLock*& lock);
void HostLockRelease(HostLock* lock);
int HostLockLastOwner(const std::string& name);  // the process that took the lock last, even if it has ended; 0: none
// Whether the process is ending, or has ended already. The system may take seconds to remove it.
bool HostProcessIsGoneOrEnding(int process);

enum class HostRaise {
    kDone,
    kNoWindow,  // the process has no window
    kUnseen,    // on Wayland, only the desktop knows whether the process has a window
    kNoScreen,  // there is no display to ask
};
HostRaise HostProcessRaiseWindow(int process);  // brings its window to the front

// Sets an environment variable, or removes it if `value` is null. Other threads can read the environment at the same
// time. With setenv, they could crash, because it frees the list of variables that they are reading.
void HostEnvironmentSet(const std::string& name, const char* value);

// Replaces standard handles that the program's starter has closed. Otherwise the next files to be opened would get
// their numbers, and whatever libraries print would end up in those files.
void HostOpenStandardHandles();

// Makes the allocator keep freed memory. By default, it gives large blocks back to the system, and getting a page again
// costs more than most work on it.
void HostKeepFreedMemoryForReuse();
