// Paths, files and folders. Paths are UTF-8, with '/' between their parts. If a path doesn't exist, the functions use
// one that differs only in the case of ASCII letters, because content and settings are careless about case.
#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <vector>

// Messages and logs contain these numbers, so they must not change.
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
HostError HostErrorFromSystem(int number);  // `number` is an errno
std::string HostErrorText(HostError error);

// Returns the path as it is spelled on the disk. Parts that don't exist stay as they are.
std::string HostPathCorrectCase(const std::string& path);
// Returns the absolute path, without "." and "..". Links aren't resolved. A relative path starts from `base`, or from
// the current folder.
std::string HostPathFull(const std::string& path, const std::string& base = {});

std::string HostProgramPath();  // as of the first call: the file may be replaced while the program runs
HostError HostCurrentFolder(std::string& folder);
HostError HostSetCurrentFolder(const std::string& path);

enum class HostFolder {
    kHome,
    kTemporary,
    kDocuments,
    kSettings,
    kCache,    // for files that programs can make again
    kMenu,     // a file here is an entry in the desktop's menu of programs
    kRuntime,  // for files that nobody needs after a restart of the computer
};
std::string HostUserFolder(HostFolder folder);  // empty if there is none; the folder may not exist yet

enum class HostFileKind { kNone, kFile, kFolder };  // devices and pipes count as kNone
struct HostFileInfo {
    std::string name;
    HostFileKind kind;  // for a link, the kind of its target
    bool isLink;
    bool isProgram;  // executable
    uint64_t size;
    uint64_t writeTime;  // a time from HostFileTime
};
uint64_t HostFileTime(const timespec& time);                                            // in units of 100 ns since 1601
HostFileInfo HostFileGetInfo(const std::string& path);                                  // kNone: doesn't exist
HostError HostFolderList(const std::string& path, std::vector<HostFileInfo>& entries);  // sorted by name

HostError HostFolderCreateNew(const std::string& path);  // kHostBadPath: the parent folder is missing
HostError HostFolderRemoveIfEmpty(const std::string& path);
HostError HostFileDelete(const std::string& path);
HostError HostFileMove(const std::string& from, const std::string& to);              // replaces an existing file
HostError HostFileAddHardLink(const std::string& path, const std::string& newPath);  // never replaces a file
