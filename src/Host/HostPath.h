// Paths, files and folders. Paths are UTF-8, with '/' between their parts. If a path doesn't exist, the functions use a
// path that differs only in the case of ASCII letters, because content and settings are careless about case.
#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <vector>

// The codes of errors. The program has always used these numbers.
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
HostError HostErrorFromSystem(int number);  // `number` is an errno of the system
std::string HostErrorText(HostError error);

// Returns the path as it is spelled on the disk. Parts that don't exist stay as they are.
std::string HostPathFind(const std::string& path);
// Returns the absolute path, without "." and "..". Links aren't resolved. A relative path starts from `base`, or from
// the current folder.
std::string HostPathFull(const std::string& path, const std::string& base = {});

// Returns this program's path at the time of the first call, because the file may be replaced while the program runs.
std::string HostProgramPath();
HostError HostCurrentFolder(std::string& folder);
HostError HostSetCurrentFolder(const std::string& path);

enum class HostFolder {
    kHome,
    kTemporary,
    kDocuments,
    kSettings,
    kMenu,     // each file in this folder is an entry in the desktop's menu of programs
    kRuntime,  // the folder for files that nobody needs after a restart of the computer
};
std::string HostUserFolder(HostFolder folder);  // empty if there is no such folder; the folder may not exist yet

enum class HostFileKind { kNone, kFile, kFolder };  // devices and pipes count as kNone
struct HostFileInfo {
    std::string name;
    HostFileKind kind;  // for a link, the kind of its target
    bool isLink;
    bool isProgram;  // the user may run the file
    uint64_t size;
    uint64_t writeTime;  // a time from HostFileTime
};
uint64_t HostFileTime(const timespec& time);            // returns the time in units of 100 ns since 1601
HostFileInfo HostFileGetInfo(const std::string& path);  // kNone: the file doesn't exist
// Returns the entries sorted by name.
HostError HostFolderList(const std::string& path, std::vector<HostFileInfo>& entries);

HostError HostFolderCreate(const std::string& path);  // the parent of the folder must exist
HostError HostFolderRemove(const std::string& path);  // the folder must be empty
HostError HostFileDelete(const std::string& path);
// HostFileMove replaces an existing file only if `replace` is true. HostFileAddName never replaces a file.
HostError HostFileMove(const std::string& from, const std::string& to, bool replace = false);
// Adds a second name to the file, which is a hard link.
HostError HostFileAddName(const std::string& path, const std::string& name);
