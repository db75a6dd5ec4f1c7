// Names and folders on the disk. Names are UTF-8 with '/' between their parts. Where a name doesn't exist, the one that
// differs from it in the case of ASCII letters only is meant: content and settings are not careful about case.
#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <vector>

// Failures have the numbers by which the program has always known them.
enum HostError : uint32_t {
    kHostOk = 0,
    kHostNotFound = 2,
    kHostBadPath = 3,
    kHostDenied = 5,
    kHostOtherDisk = 18,
    kHostFailed = 31,
    kHostInUse = 32,
    kHostDiskFull = 112,
    kHostBadName = 123,
    kHostNotEmpty = 145,
    kHostExists = 183,
};
HostError HostErrorFromSystem(int number);  // of an errno
std::string HostErrorText(HostError error);

std::string HostPathFind(const std::string& path);  // as the disk spells it; what doesn't exist stays as given
// Absolute, without "." and "..", links not resolved. A relative path starts from `base`, or from the current folder.
std::string HostPathFull(const std::string& path, const std::string& base = {});

std::string HostProgramPath();  // as it was at the first call: the file may be replaced while it runs
HostError HostCurrentFolder(std::string& folder);
HostError HostSetCurrentFolder(const std::string& path);

enum class HostFolder {
    kHome,
    kTemporary,
    kDocuments,
    kSettings,
    kMenu,     // a file here is an entry in the desktop's menu of programs
    kRuntime,  // for what means nothing after the next start of the computer
};
std::string HostUserFolder(HostFolder folder);  // empty when there is none; it may have to be made

enum class HostFileKind { kNone, kFile, kFolder };  // devices and pipes are none
struct HostFileInfo {
    std::string name;
    HostFileKind kind;  // of what a link leads to
    bool isLink;
    bool isProgram;  // may be run
    uint64_t size;
    uint64_t writeTime;  // as HostFileTime gives it
};
uint64_t HostFileTime(const timespec& time);                                            // 100 ns units since 1601
HostFileInfo HostFileGetInfo(const std::string& path);                                  // kNone: nothing there
HostError HostFolderList(const std::string& path, std::vector<HostFileInfo>& entries);  // ordered by name

HostError HostFolderCreate(const std::string& path);  // its parent must exist
HostError HostFolderRemove(const std::string& path);  // it must be empty
HostError HostFileDelete(const std::string& path);
// Moving and naming never replace a file, unless they are told to.
HostError HostFileMove(const std::string& from, const std::string& to, bool replace = false);
HostError HostFileAddName(const std::string& path, const std::string& name);  // the file then has both
