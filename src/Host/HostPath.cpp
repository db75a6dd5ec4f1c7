#include "Host/HostPath.h"

#include <dirent.h>
#include <fcntl.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>

namespace {

constexpr uint64_t kUnitsPerSecond = 10'000'000;
constexpr uint64_t kSeconds1601To1970 = 11'644'473'600;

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
    HostFileInfo info{std::move(name), HostFileKind::kNone, false, 0, 0};
    struct stat status;
    if (lstat(path.c_str(), &status) != 0) return info;
    info.isLink = S_ISLNK(status.st_mode);
    if (info.isLink && stat(path.c_str(), &status) != 0) return info;
    info.kind = S_ISDIR(status.st_mode) ? HostFileKind::kFolder : HostFileKind::kFile;
    info.size = S_ISDIR(status.st_mode) ? 0 : uint64_t(status.st_size);
    info.writeTime = HostFileTime(status.st_mtim);
    return info;
}

std::string Environment(const char* name) {
    const char* value = getenv(name);
    return value ? value : "";
}

// The desktop's own setting, a line such as XDG_DOCUMENTS_DIR="$HOME/Documents".
std::string DesktopFolder(const std::string& key, const char* standardName) {
    std::string home = Environment("HOME");
    if (home.empty()) return {};
    std::string config = Environment("XDG_CONFIG_HOME");
    std::ifstream settings((config.empty() ? home + "/.config" : config) + "/user-dirs.dirs");
    for (std::string line; std::getline(settings, line);) {
        if (!line.starts_with(key + "=\"") || !line.ends_with('"')) continue;
        std::string value = line.substr(key.size() + 2, line.size() - key.size() - 3);
        if (value.starts_with("$HOME")) value.replace(0, 5, home);
        return value;
    }
    return home + "/" + standardName;
}

}  // namespace

HostError HostErrorFromSystem(int number) {
    switch (number) {
        case 0: return kHostOk;
        case ENOENT: return kHostNotFound;
        case ENOTDIR:
        case ELOOP: return kHostBadPath;
        case EACCES:
        case EPERM:
        case EROFS:
        case EISDIR: return kHostDenied;
        case EXDEV: return kHostOtherDisk;
        case EBUSY:
        case ETXTBSY:
        case EWOULDBLOCK: return kHostInUse;
        case ENOSPC:
        case EDQUOT: return kHostDiskFull;
        case ENAMETOOLONG:
        case EINVAL: return kHostBadName;
        case ENOTEMPTY: return kHostNotEmpty;
        case EEXIST: return kHostExists;
        default: return kHostFailed;
    }
}

uint64_t HostFileTime(const timespec& time) {
    return (uint64_t(time.tv_sec) + kSeconds1601To1970) * kUnitsPerSecond + uint64_t(time.tv_nsec) / 100;
}

std::string HostPathFind(const std::string& path) {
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
    std::filesystem::path full = std::filesystem::current_path(error) / base / path;
    return full.is_absolute() ? full.lexically_normal().string() : std::string();
}

std::string HostProgramPath() {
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

HostError HostSetCurrentFolder(const std::string& path) { return Result(chdir(HostPathFind(path).c_str())); }

std::string HostUserFolder(HostFolder folder) {
    switch (folder) {
        case HostFolder::kTemporary: {
            std::error_code error;
            return std::filesystem::temp_directory_path(error).string();
        }
        case HostFolder::kDocuments: return DesktopFolder("XDG_DOCUMENTS_DIR", "Documents");
    }
    return {};
}

HostFileInfo HostFileGetInfo(const std::string& path) {
    std::string found = HostPathFind(path);
    return GetInfo(found, found.substr(found.rfind('/') + 1));
}

HostError HostFolderList(const std::string& path, std::vector<HostFileInfo>& entries) {
    std::string folder = path.empty() ? "./" : HostPathFind(path) + "/";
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

HostError HostFolderCreate(const std::string& path) {
    HostError error = Result(mkdir(HostPathFind(path).c_str(), 0777));
    return error == kHostNotFound ? kHostBadPath : error;
}

HostError HostFolderRemove(const std::string& path) { return Result(rmdir(HostPathFind(path).c_str())); }
HostError HostFileDelete(const std::string& path) { return Result(unlink(HostPathFind(path).c_str())); }

HostError HostFileMove(const std::string& from, const std::string& to) {
    return Result(
        renameat2(AT_FDCWD, HostPathFind(from).c_str(), AT_FDCWD, HostPathFind(to).c_str(), RENAME_NOREPLACE));
}
