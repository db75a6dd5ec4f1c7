// Paths and folders. A path is UTF-16 text with '/' between its parts. Names in content, in settings and in our own
// texts are written with '\' too: it counts as '/' in every path that comes in, and none that goes out has it. So a
// file with a '\' in its name can't be reached, and no caller needs to look for a second separator.
// Letter case makes no difference on the disk either: "DATA/A.txt" opens data/a.txt when nothing has that exact name.
#pragma once

#include <string>
#include <string_view>

#include "Base/rtl/Array.h"

constexpr size_t kPathSize = 1024;  // characters that hold any path in use, with its terminator

// Putting paths together. `out` may be one of the inputs; what doesn't fit is cut.
void PathGetModuleDir(char16_t* out, size_t size);  // the running program's folder, with '/' at its end
void PathJoin(char16_t* out, const char16_t* folder, const char16_t* name, size_t size);
void PathGetDir(char16_t* out, const char16_t* path, size_t size);  // with '/' at its end
void PathRemoveExtension(char16_t* out, const char16_t* path, size_t size);
void PathReplaceExtension(char16_t* out, const char16_t* path, const char16_t* extension, size_t size);
void PathDefaultExtension(char16_t* out, const char16_t* path, const char16_t* extension, size_t size);

// Taking them apart. "C:/data/map.tar.gz" has the parts "C:", "/data/", "map.tar" and ".gz". The root of most paths is
// empty; "//server/share" is one too.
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
const char16_t* OsPathNextComponent(const char16_t* path);
bool OsPathIsRelative(const char16_t* path);

// False, and an empty `out`: no such path, or it doesn't fit.
bool OsPathFull(char16_t* out, const char16_t* path, size_t size);
bool OsPathFullFrom(char16_t* out, const char16_t* path, size_t size, const char16_t* folder);
// The way from a folder to a path: "../textures/sky.bmp". False when they have no folder in common.
bool OsPathRelative(char16_t* out, const char16_t* folder, const char16_t* to, size_t size);

// Folders with a meaning. Each gives the length; 0 and an empty `out` when it isn't known.
size_t GetModuleName(char16_t* out, size_t size);   // the running program's file
size_t GetDir(char16_t* out, size_t size);          // the current folder
size_t GetPersonalDir(char16_t* out, size_t size);  // the user's documents; made when missing
size_t OsPathTemp(char16_t* out, size_t size);      // never empty
bool OsPathSetCurrentDir(const char16_t* path);
bool OsPathSetCurrentDirToProgram();

// Files and folders on the disk.
bool OsPathIsFile(const char16_t* path);
bool OsPathDeleteFile(const char16_t* path);

enum PathFindFlags : uint32_t {
    kPathFiles = 1,
    kPathFolders = 2,
    kPathHidden = 4,  // find hidden ones too; in a result: it is hidden
    kPathSubfolders = 0x10,
};
struct PathFound {
    uint32_t kind;  // kPathFiles or kPathFolders, with kPathHidden
    uint64_t size;
    uint64_t writeTime;  // a file time
    char16_t path[kPathSize];
};
// Adds what matches "folder/*.txt", in the order of names. "**" in the pattern searches the folders below as well.
void PathFindFiles(Array<PathFound>& found, const char16_t* pattern, uint32_t flags);

enum PathCreateFlags : uint32_t {
    kPathParents = 1,      // also make the missing parents; on removal also remove those that become empty
    kPathMustBeNew = 2,    // an existing folder is an error
    kPathSystemError = 4,  // the result is a HostError
    kPathNamesFile = 8,    // the path is a file's: take its folder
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

// For the modules that hand paths on to Host.
std::string PathToHost(std::u16string_view path);
size_t PathFromHost(char16_t* out, const std::string& path, size_t size);  // 0 and an empty `out` when it doesn't fit
