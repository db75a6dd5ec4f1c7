// Paths and folders. A path is UTF-16 text with '/' between its parts. Content, settings and our own texts also use
// '\': all functions accept it as '/', and none returns it. So callers only need to look for one separator, but files
// with a '\' in their names can't be opened. Letter case doesn't matter on the disk either: "DATA/A.txt" opens
// data/a.txt if no file has that exact name.
#pragma once

#include <string>
#include <string_view>

#include "Base/rtl/Array.h"

constexpr size_t kPathSize = 1024;  // enough for any path in use, with its terminator

// Put paths together. `out` may be one of the inputs. A path that doesn't fit is cut.
void PathGetModuleDir(char16_t* out, size_t size);  // the running program's folder, with '/' at its end
void PathJoin(char16_t* out, const char16_t* folder, const char16_t* name, size_t size);
void PathGetDir(char16_t* out, const char16_t* path, size_t size);  // with '/' at its end
void PathRemoveExtension(char16_t* out, const char16_t* path, size_t size);
void PathReplaceExtension(char16_t* out, const char16_t* path, const char16_t* extension, size_t size);
void PathDefaultExtension(char16_t* out, const char16_t* path, const char16_t* extension, size_t size);

// These functions take paths apart, and put them together again. "C:/data/map.tar.gz" has the parts "C:", "/data/",
// "map.tar" and ".gz". Most paths have no root. A root is a drive such as "C:", or "//server/share".
struct OsPathParts {
    std::u16string_view root;
    std::u16string_view folder;
    std::u16string_view name;
    std::u16string_view extension;
};
OsPathParts OsPathSplit(std::u16string_view path);
void OsPathMake(char16_t* out, size_t size, const OsPathParts& parts);
std::u16string_view OsPathFileName(std::u16string_view path);  // with its extension
std::u16string_view OsPathExtension(std::u16string_view path);
const char16_t* OsPathNextComponent(const char16_t* path);  // what follows the first separator, or the path's end
bool OsPathIsRelative(const char16_t* path);

// Make a full path. If that fails, or the path doesn't fit, they return false and `out` is empty.
bool OsPathFull(char16_t* out, const char16_t* path, size_t size);
bool OsPathFullFrom(char16_t* out, const char16_t* path, size_t size, const char16_t* folder);
// Makes the relative path from `folder` to `to`, such as "../textures/sky.bmp". Returns false if the two have no folder
// in common.
bool OsPathRelative(char16_t* out, const char16_t* folder, const char16_t* to, size_t size);

// Special folders. Return the length of the path. 0: it isn't known, and `out` is empty.
size_t GetModuleName(char16_t* out, size_t size);   // the running program's file
size_t GetDir(char16_t* out, size_t size);          // the current folder
size_t GetPersonalDir(char16_t* out, size_t size);  // the user's documents; made if it doesn't exist
size_t OsPathTemp(char16_t* out, size_t size);      // never empty
bool OsPathSetCurrentDir(const char16_t* path);
bool OsPathSetCurrentDirToProgram();

// Files and folders on the disk.
bool OsPathIsFile(const char16_t* path);
bool OsPathDeleteFile(const char16_t* path);

enum PathFindFlags : uint32_t {
    kPathFiles = 1,
    kPathFolders = 2,
    kPathHidden = 4,  // also finds hidden entries; in a result: the entry is hidden
    kPathSubfolders = 0x10,
};
struct PathFound {
    uint32_t kind;  // kPathFiles or kPathFolders, with kPathHidden
    uint64_t size;
    uint64_t writeTime;  // a file time
    char16_t path[kPathSize];
};
// Adds what matches a pattern such as "folder/*.txt", sorted by name. "**" in the pattern also searches the folders
// below.
void PathFindFiles(Array<PathFound>& found, const char16_t* pattern, uint32_t flags);

enum PathCreateFlags : uint32_t {
    kPathParents = 1,      // also make missing parents; when removing, also remove parents that become empty
    kPathMustBeNew = 2,    // an existing folder is an error
    kPathSystemError = 4,  // return a HostError instead of a PathCreateResult
    kPathNamesFile = 8,    // the path is that of a file: use its folder
};
enum PathCreateResult : uint32_t {
    kPathCreated = 0,
    kPathFailed = 1,
    kPathDenied = 2,
    kPathIsFile = 3,
    kPathExists = 4,  // only with kPathMustBeNew
};
uint32_t PathCreateDirectory(const char16_t* path, uint32_t flags);
void OsPathRemoveDirectory(const char16_t* path, uint32_t flags);

// Convert paths for the functions of Host, which take UTF-8.
std::string PathToHost(std::u16string_view path);
// Returns 0 and an empty `out` if the path doesn't fit.
size_t PathFromHost(char16_t* out, const std::string& path, size_t size);
