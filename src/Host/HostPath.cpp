#include "Host/HostPath.h"

#include <dirent.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>

namespace {

constexpr uint64_t kUnitsPerSecond = 10'000'000;
constexpr uint64_t kSeconds1601To1970 = 11'644'473'600;

struct SystemError {
    int number;
    HostError error;
};
constexpr SystemError kErrors[] = {
    {ENOENT, kHostNotFound},    {ENOTDIR, kHostBadPath}, {ELOOP, kHostBadPath},     {EACCES, kHostDenied},
    {EPERM, kHostDenied},       {EROFS, kHostDenied},    {EISDIR, kHostDenied},     {EXDEV, kHostOtherDisk},
    {EBUSY, kHostInUse},        {ETXTBSY, kHostInUse},   {EWOULDBLOCK, kHostInUse}, {ENOSPC, kHostDiskFull},
    {EDQUOT, kHostDiskFull},    {EFBIG, kHostDiskFull},  {EINVAL, kHostBadName},    {ENAMETOOLONG, kHostBadName},
    {ENOTEMPTY, kHostNotEmpty}, {EEXIST, kHostExists},
};

HostError Result(int result) { return result == 0 ? kHostOk : HostErrorFromSystem(errno); }

bool Exists(const std::string& path) {
    struct stat status;
    return lstat(path.c_str(), &status) == 0;
}

using Folder = std::unique_ptr<DIR, decltype([](DIR* folder) { closedir(folder); })>;

std::string FindInFolder(const std::string& folder, const std::string& name) {
    if (Exists(folder + name)) return name;
    if (Folder entries{opendir(folder.empty() ? "." : folder.c_str())}) {
        while (const dirent* entry = readdir(entries.get())) {
            if (strcasecmp(entry->d_name, name.c_str()) == 0) return entry->d_name;
        }
    }
    return name;
}

HostFileInfo GetInfo(const std::string& path, std::string name) {
    HostFileInfo info{std::move(name), HostFileKind::kNone, false, false, 0, 0};
    struct stat status;
    if (lstat(path.c_str(), &status) != 0) return info;
    info.isLink = S_ISLNK(status.st_mode);
    if (info.isLink && stat(path.c_str(), &status) != 0) return info;
    if (S_ISDIR(status.st_mode)) info.kind = HostFileKind::kFolder;
    if (S_ISREG(status.st_mode)) {
        info.kind = HostFileKind::kFile;
        info.isProgram = status.st_mode & 0111;
        info.size = uint64_t(status.st_size);
    }
    info.writeTime = HostFileTime(status.st_mtim);
    return info;
}

// Returns the folder that the environment variable names, or else one in the user's home.
std::string FolderOf(const char* variable, const char* inHome) {
    if (const char* value = getenv(variable); value && *value) return value;
    const char* home = getenv("HOME");
    return home && *home ? home + std::string(inHome) : std::string();
}

// The desktop's settings name this folder in a line such as XDG_DOCUMENTS_DIR="$HOME/Documents".
std::string DocumentsFolder() {
    constexpr std::string_view kKey = "XDG_DOCUMENTS_DIR=\"", kHome = "$HOME";
    std::ifstream settings(HostUserFolder(HostFolder::kSettings) + "/user-dirs.dirs");
    for (std::string line; std::getline(settings, line);) {
        if (!line.starts_with(kKey) || !line.ends_with('"')) continue;
        std::string value = line.substr(kKey.size(), line.size() - kKey.size() - 1);
        return value.starts_with(kHome) ? FolderOf("HOME", "") + value.substr(kHome.size()) : value;
    }
    // The variable comes last, as for the desktop's own tool, xdg-user-dir.
    return FolderOf("XDG_DOCUMENTS_DIR", "/Documents");
}

}  // namespace

HostError HostErrorFromSystem(int number) {
    if (number == 0) return kHostOk;
    auto found = std::ranges::find(kErrors, number, &SystemError::number);
    return found == std::end(kErrors) ? kHostFailed : found->error;
}

std::string HostErrorText(HostError error) {
    auto found = std::ranges::find(kErrors, error, &SystemError::error);
    return strerror(found == std::end(kErrors) ? EIO : found->number);  // EIO stands for kHostFailed
}

uint64_t HostFileTime(const timespec& time) {
    return (uint64_t(time.tv_sec) + kSeconds1601To1970) * kUnitsPerSecond + uint64_t(time.tv_nsec) / 100;
}

std::string HostPathCorrectCase(const std::string& path) {
    if (Exists(path)) return path;
    std::string found;
    for (size_t start = 0; start < path.size();) {
        size_t end = std::min(path.find('/', start), path.size());
        if (end > start) found += FindInFolder(found, path.substr(start, end - start));
        if (end < path.size()) found += '/';
        start = end + 1;
    }
    return found;
}

std::string HostPathFull(const std::string& path, const std::string& base) {
    if (path.empty()) return {};
    std::error_code error;
    // If a path is absolute, the operator drops what is before it.
    std::filesystem::path full = std::filesystem::current_path(error) / base / path;
    return full.is_absolute() ? full.lexically_normal().string() : std::string();
}

std::string HostProgramPath() {
    // Never destroyed, because other threads may need the path until the very end.
    static const std::string& s_path = *new std::string([] {
        std::error_code error;
        return std::filesystem::read_symlink("/proc/self/exe", error).string();
    }());
    return s_path;
}

HostError HostCurrentFolder(std::string& folder) {
    std::error_code error;
    folder = std::filesystem::current_path(error).string();
    return HostErrorFromSystem(error.value());
}

HostError HostSetCurrentFolder(const std::string& path) { return Result(chdir(HostPathCorrectCase(path).c_str())); }

std::string HostUserFolder(HostFolder folder) {
    switch (folder) {
        case HostFolder::kHome: return FolderOf("HOME", "");
        case HostFolder::kTemporary: {
            std::error_code error;
            return std::filesystem::temp_directory_path(error).string();
        }
        case HostFolder::kDocuments: return DocumentsFolder();
        case HostFolder::kSettings: return FolderOf("XDG_CONFIG_HOME", "/.config");
        case HostFolder::kCache: return FolderOf("XDG_CACHE_HOME", "/.cache");
        case HostFolder::kMenu: {
            std::string data = FolderOf("XDG_DATA_HOME", "/.local/share");
            return data.empty() ? data : data + "/applications";
        }
        case HostFolder::kRuntime: return FolderOf("XDG_RUNTIME_DIR", "/.cache");
    }
    return {};
}

HostFileInfo HostFileGetInfo(const std::string& path) {
    std::string found = HostPathCorrectCase(path);
    return GetInfo(found, found.substr(found.rfind('/') + 1));
}

HostError HostFolderList(const std::string& path, std::vector<HostFileInfo>& entries) {
    std::string folder = path.empty() ? "./" : HostPathCorrectCase(path) + "/";
    Folder open{opendir(folder.c_str())};
    if (!open) return HostErrorFromSystem(errno);
    while (const dirent* entry = readdir(open.get())) {
        std::string name = entry->d_name;
        if (name == "." || name == "..") continue;
        HostFileInfo info = GetInfo(folder + name, name);
        if (info.kind != HostFileKind::kNone) entries.push_back(std::move(info));
    }
    std::ranges::sort(entries, {}, &HostFileInfo::name);
    return kHostOk;
}

HostError HostFolderCreateNew(const std::string& path) {
    HostError error = Result(mkdir(HostPathCorrectCase(path).c_str(), 0777));
    return error == kHostNotFound ? kHostBadPath : error;  // the parent folder is missing
}

HostError HostFolderRemoveIfEmpty(const std::string& path) { return Result(rmdir(HostPathCorrectCase(path).c_str())); }
HostError HostFileDelete(const std::string& path) { return Result(unlink(HostPathCorrectCase(path).c_str())); }

HostError HostFileMove(const std::string& from, const std::string& to) {
    return Result(rename(HostPathCorrectCase(from).c_str(), HostPathCorrectCase(to).c_str()));
}

HostError HostFileAddHardLink(const std::string& path, const std::string& newPath) {
    return Result(link(HostPathCorrectCase(path).c_str(), HostPathCorrectCase(newPath).c_str()));
}
