#include "Platform/Path.h"

#include <vector>

#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Host/HostPath.h"
#include "Host/HostText.h"

namespace {

constexpr bool IsSeparator(char16_t c) { return c == u'/' || c == u'\\'; }

// Returns the end of the part that begins at `start`: the next separator, or the end of the path.
size_t PartEnd(std::u16string_view path, size_t start) {
    return std::min(path.find_first_of(u"/\\", start), path.size());
}

// Returns the length of a path's root: a drive, or "//server/share". Slashes without a server's name aren't a root.
size_t RootLength(std::u16string_view path) {
    if (path.size() >= 2 && path[1] == u':') return 2;
    if (path.size() < 3 || !IsSeparator(path[0]) || !IsSeparator(path[1]) || IsSeparator(path[2])) return 0;
    size_t serverEnd = PartEnd(path, 2), shareStart = serverEnd + 1, shareEnd = PartEnd(path, shareStart);
    bool hasShare = shareEnd > shareStart;
    return hasShare ? shareEnd : serverEnd;
}

std::u16string WithSlashes(std::u16string_view path) {
    std::u16string result(path);
    std::ranges::replace(result, u'\\', u'/');
    return result;
}

std::u16string Lower(std::u16string text) {
    StrLowerW(text.data(), text.size() + 1);
    return text;
}

// Compares a name with a pattern, in which '*' stands for any characters and '?' for one.
bool Matches(const char16_t* pattern, const char16_t* name) {
    const char16_t* star = nullptr;    // the last '*' so far
    const char16_t* afterStar = name;  // the end of the characters that it stands for: one more after each mismatch
    while (*name) {
        if (*pattern == u'*') {
            star = pattern++;
            afterStar = name;
        } else if (*pattern == u'?' || *pattern == *name) {
            ++pattern;
            ++name;
        } else if (star) {
            pattern = star + 1;
            name = ++afterStar;
        } else {
            return false;
        }
    }
    while (*pattern == u'*') ++pattern;
    return !*pattern;
}

struct Search {
    Array<PathFound>& found;
    std::u16string pattern;
    uint32_t flags;

    void Run(const std::u16string& folder) {
        std::vector<HostFileInfo> entries;
        HostError error = HostFolderList(PathToHost(folder), entries);
        if (error && error != kHostNotFound && error != kHostBadPath)
            LogPrintf(kLogProblem, "PathFindFiles(%s) failed %#x", (folder + pattern).c_str(), error);

        for (const HostFileInfo& entry : entries) {
            uint32_t kind = entry.kind == HostFileKind::kFolder ? kPathFolders : kPathFiles;
            if (entry.name.starts_with('.')) kind |= kPathHidden;
            std::u16string name = TextFromHost(entry.name);
            bool isWanted = (kind & ~flags) == 0;  // the flags have all bits of the kind
            if (!isWanted || !Matches(pattern.c_str(), Lower(name).c_str())) continue;
            PathFound& file = found.Add(PathFound{kind, entry.size, entry.writeTime, {}});
            StrCopyW(file.path, (folder + name).c_str(), kPathSize);
        }
        if (!(flags & kPathSubfolders)) return;
        for (const HostFileInfo& entry : entries) {
            bool isLeftOut = entry.name.starts_with('.') && !(flags & kPathHidden);
            // Links aren't followed: one that leads back up would make the search endless.
            if (entry.kind == HostFileKind::kFolder && !entry.isLink && !isLeftOut)
                Run(folder + TextFromHost(entry.name) + u'/');
        }
    }
};

// Returns the full path of a folder to make or to remove, without a separator at its end.
std::string FolderToHost(const char16_t* path, uint32_t flags) {
    std::string full = HostPathFull(PathToHost(path));
    if (flags & kPathNamesFile) full.resize(full.rfind('/') + 1);
    while (full.size() > 1 && full.ends_with('/')) full.pop_back();
    return full;
}

size_t GivePath(char16_t* out, const std::string& path, size_t size, const char* caller, HostError error) {
    size_t length = PathFromHost(out, error ? std::string() : path, size);
    if (!length) LogPrintf(kLogProblem, "%s() failed %#x", caller, error ? error : kHostBadName);
    return length;
}

}  // namespace

void PathGetModuleDir(char16_t* out, size_t size) {
    GetModuleName(out, size);
    PathGetDir(out, out, size);
}

void PathJoin(char16_t* out, const char16_t* folder, const char16_t* name, size_t size) {
    OsPathMake(out, size, {.folder = folder, .name = name});
}

void PathGetDir(char16_t* out, const char16_t* path, size_t size) {
    OsPathParts parts = OsPathSplit(path);
    OsPathMake(out, size, {.root = parts.root, .folder = parts.folder});
}

void PathRemoveExtension(char16_t* out, const char16_t* path, size_t size) {
    PathReplaceExtension(out, path, u"", size);
}

void PathReplaceExtension(char16_t* out, const char16_t* path, const char16_t* extension, size_t size) {
    OsPathParts parts = OsPathSplit(path);
    parts.extension = extension;
    OsPathMake(out, size, parts);
}

void PathDefaultExtension(char16_t* out, const char16_t* path, const char16_t* extension, size_t size) {
    OsPathParts parts = OsPathSplit(path);
    if (parts.extension.empty()) parts.extension = extension;
    OsPathMake(out, size, parts);
}

OsPathParts OsPathSplit(std::u16string_view path) {
    size_t root = RootLength(path);
    std::u16string_view file = OsPathFileName(path);
    std::u16string_view extension = OsPathExtension(path);
    return {.root = path.substr(0, root),
            .folder = path.substr(root, path.size() - root - file.size()),
            .name = file.substr(0, file.size() - extension.size()),
            .extension = extension};
}

void OsPathMake(char16_t* out, size_t size, const OsPathParts& parts) {
    EdCheck(out && size && (parts.root.empty() || !IsSeparator(parts.root.back())));
    std::u16string path(parts.root);
    path += parts.folder;
    if (!parts.folder.empty() && !IsSeparator(path.back())) path += u'/';
    std::u16string_view name = parts.name;
    if (!name.empty() && IsSeparator(name[0])) name.remove_prefix(1);
    path += name;
    if (!parts.extension.empty() && parts.extension[0] != u'.') path += u'.';
    path += parts.extension;
    StrCopyW(out, WithSlashes(path).c_str(), size);
}

std::u16string_view OsPathFileName(std::u16string_view path) {
    std::u16string_view withoutRoot = path.substr(RootLength(path));
    size_t separator = withoutRoot.find_last_of(u"/\\:");  // any ':' separates, not just that of a drive
    return separator == path.npos ? withoutRoot : withoutRoot.substr(separator + 1);
}

std::u16string_view OsPathExtension(std::u16string_view path) {
    std::u16string_view file = OsPathFileName(path);
    return file.substr(std::min(file.rfind(u'.'), file.size()));
}

const char16_t* OsPathNextComponent(const char16_t* path) {
    while (*path && !IsSeparator(*path)) ++path;
    return *path ? path + 1 : path;
}

bool OsPathIsRelative(const char16_t* path) { return !*path || (!IsSeparator(path[0]) && path[1] != u':'); }

bool OsPathFull(char16_t* out, const char16_t* path, size_t size) {
    return PathFromHost(out, HostPathFull(PathToHost(path)), size) > 0;
}

bool OsPathFullFrom(char16_t* out, const char16_t* path, size_t size, const char16_t* folder) {
    std::string base = HostPathCorrectCase(PathToHost(folder));
    bool isFolder = HostFileGetInfo(base).kind == HostFileKind::kFolder;
    return PathFromHost(out, isFolder ? HostPathFull(PathToHost(path), base) : std::string(), size) > 0;
}

bool OsPathRelative(char16_t* out, const char16_t* folder, const char16_t* to, size_t size) {
    EdCheck(out && size);
    std::u16string base = Lower(WithSlashes(folder));
    std::u16string target = WithSlashes(to);
    std::u16string lowerTarget = Lower(target) + u'/';
    if (!base.ends_with(u'/')) base += u'/';

    size_t common = 0;  // the length of the folders that both paths begin with
    while (common < base.size()) {
        size_t end = base.find(u'/', common) + 1;
        if (base.compare(common, end - common, lowerTarget, common, end - common) != 0) break;
        common = end;
    }
    // "." if all of `folder` is common; otherwise, one ".." for each part that isn't.
    std::u16string path = common == base.size() ? u"." : u"..";
    for (const char16_t* rest = OsPathNextComponent(&base[common]); *rest; rest = OsPathNextComponent(rest))
        path += u"/..";
    if (common < target.size()) path += u'/' + target.substr(common);
    StrCopyW(out, common ? path.c_str() : u"", size);
    return common > 0;
}

size_t GetModuleName(char16_t* out, size_t size) {
    return GivePath(out, HostProgramPath(), size, "GetModuleName", kHostOk);
}

size_t GetDir(char16_t* out, size_t size) {
    std::string folder;
    HostError error = HostCurrentFolder(folder);
    return GivePath(out, folder, size, "GetDir", error);
}

size_t GetPersonalDir(char16_t* out, size_t size) {
    std::string folder = HostUserFolder(HostFolder::kDocuments);
    auto error = HostError(PathCreateDirectory(TextFromHost(folder).c_str(), kPathParents | kPathSystemError));
    return GivePath(out, folder, size, "GetPersonalDir", error);
}

size_t OsPathTemp(char16_t* out, size_t size) {
    size_t length = PathFromHost(out, HostUserFolder(HostFolder::kTemporary) + '/', size);
    bool isKnown = length > 1;  // more than the '/' at its end
    return isKnown ? length : PathFromHost(out, "/tmp/", size);
}

bool OsPathSetCurrentDir(const char16_t* path) { return HostSetCurrentFolder(PathToHost(path)) == kHostOk; }

bool OsPathSetCurrentDirToProgram() {
    char16_t folder[kPathSize];
    PathGetModuleDir(folder, kPathSize);
    return OsPathSetCurrentDir(folder);
}

bool OsPathIsFile(const char16_t* path) { return HostFileGetInfo(PathToHost(path)).kind == HostFileKind::kFile; }
bool OsPathDeleteFile(const char16_t* path) { return HostFileDelete(PathToHost(path)) == kHostOk; }

void PathFindFiles(Array<PathFound>& found, const char16_t* pattern, uint32_t flags) {
    std::u16string path = WithSlashes(pattern);
    size_t nameStart = path.rfind(u'/') + 1;  // 0 if there is no folder
    if (StrFindW(pattern, u"**")) flags |= kPathSubfolders;
    Search{found, Lower(path.substr(nameStart)), flags}.Run(path.substr(0, nameStart));
}

uint32_t PathCreateDirectory(const char16_t* path, uint32_t flags) {
    std::string folder = FolderToHost(path, flags);
    if (flags & kPathParents) {
        for (size_t end = folder.find('/', 1); end != folder.npos; end = folder.find('/', end + 1))
            HostFolderCreateNew(folder.substr(0, end));
    }
    HostError error = HostFolderCreateNew(folder);
    bool isOldFolder = error == kHostExists && HostFileGetInfo(folder).kind == HostFileKind::kFolder;
    if (isOldFolder && !(flags & kPathMustBeNew)) error = kHostOk;
    if (flags & kPathSystemError) return error;
    switch (error) {
        case kHostOk: return kPathCreated;
        case kHostDenied: return kPathDenied;
        case kHostExists: return isOldFolder ? kPathExists : kPathIsFile;
        default: return kPathFailed;
    }
}

void OsPathRemoveDirectory(const char16_t* path, uint32_t flags) {
    std::string folder = FolderToHost(path, flags);
    while (!folder.empty()) {
        bool isRemoved = HostFolderRemoveIfEmpty(folder) == kHostOk;
        if (!isRemoved || !(flags & kPathParents)) return;
        folder.resize(folder.rfind('/'));
    }
}

std::string PathToHost(std::u16string_view path) { return TextToHost(WithSlashes(path)); }

size_t PathFromHost(char16_t* out, const std::string& path, size_t size) {
    EdCheck(out && size);
    std::u16string text = TextFromHost(path);
    if (text.size() >= size) text.clear();
    StrCopyW(out, text.c_str(), size);
    return text.size();
}
