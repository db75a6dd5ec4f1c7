#include "Host/HostFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/uio.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>

namespace {

// The umask. Reading it means setting it for a moment, so this happens before there are other threads.
const mode_t s_withheldRights = [] {
    mode_t rights = umask(0);
    umask(rights);
    return rights;
}();

std::string FolderOf(const std::string& path) {
    const size_t slash = path.rfind('/');
    return slash == path.npos ? "./" : path.substr(0, slash + 1);
}

// Writes the folder to the disk, too. Otherwise, a new file in it might not survive a power cut.
void FlushFolder(const std::string& folder) {
    int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0) return;
    fsync(descriptor);
    close(descriptor);
}

// Never blocks. Without O_NONBLOCK, opening a pipe would.
int Open(const std::string& path, int flags, mode_t rights = 0) {
    return open(path.c_str(), flags | O_CLOEXEC | O_NONBLOCK, rights);
}

// Opens whatever has this name. Claim refuses anything but regular files.
HostError OpenAny(const std::string& path, HostFileAccess access, int& descriptor) {
    int mode = access == HostFileAccess::kRead ? O_RDONLY : O_RDWR;
    descriptor = Open(path, mode);
    if (descriptor < 0 && errno == ENOENT) {
        if (HostFileGetInfo(FolderOf(path)).kind != HostFileKind::kFolder) return kHostBadPath;
        if (access == HostFileAccess::kRead || access == HostFileAccess::kWrite) return kHostNotFound;
        descriptor = Open(path, mode | O_CREAT, access == HostFileAccess::kSecret ? 0600 : 0666);
        if (descriptor >= 0) FlushFolder(FolderOf(path));
    }
    return descriptor < 0 ? HostErrorFromSystem(errno) : kHostOk;
}

HostError Claim(int descriptor, HostFileAccess access, HostFile& file) {
    struct stat status;
    if (fstat(descriptor, &status) != 0) return HostErrorFromSystem(errno);
    if (S_ISDIR(status.st_mode)) return kHostDenied;
    if (!S_ISREG(status.st_mode)) return kHostNotFound;  // pipes and devices don't count as files
    // Fails only if another program holds the lock, because some network disks don't support locks.
    int lock = access == HostFileAccess::kRead ? LOCK_SH : LOCK_EX;
    if (flock(descriptor, lock | LOCK_NB) != 0 && errno == EWOULDBLOCK) return kHostInUse;
    file = {descriptor, uint64_t(status.st_size), HostFileTime(status.st_mtim)};
    return kHostOk;
}

// Gives the target's name to a file that has no name yet. Only a file with a name can replace another one, so it first
// gets a draft name. That is always the same: if the program is killed in between, the next call removes the draft. If
// there are several writers, the last one wins.
bool GiveName(int descriptor, const std::string& target) {
    const std::string file = "/proc/self/fd/" + std::to_string(descriptor), draft = target + ".saving";
    while (linkat(AT_FDCWD, file.c_str(), AT_FDCWD, draft.c_str(), AT_SYMLINK_FOLLOW) != 0) {
        if (errno != EEXIST) return false;
        const bool isRemoved = unlink(draft.c_str()) == 0 || errno == ENOENT;
        if (!isRemoved) return false;
    }
    if (rename(draft.c_str(), target.c_str()) == 0) return true;
    if (errno == ENOENT) return true;  // another writer has removed the draft, or moved it into place
    const int error = errno;
    unlink(draft.c_str());
    errno = error;
    return false;
}

}  // namespace

HostError HostFileOpen(const std::string& path, HostFileAccess access, HostFile& file) {
    int descriptor;
    HostError error = OpenAny(HostPathCorrectCase(path), access, descriptor);
    if (error) return error;
    error = Claim(descriptor, access, file);
    if (error) close(descriptor);
    return error;
}

int HostFileClose(int descriptor) { return close(descriptor); }

void HostFileLetOnlyWritersRead(const std::string& path) {
    HostFile file;
    if (HostFileOpen(path, HostFileAccess::kCreate, file)) return;
    struct stat status;
    if (fstat(file.descriptor, &status) == 0) {
        mode_t rights = status.st_mode & 0777 & ~mode_t(S_IRGRP | S_IROTH);
        if (rights & S_IWGRP) rights |= S_IRGRP;
        if (rights & S_IWOTH) rights |= S_IROTH;
        fchmod(file.descriptor, rights);  // fails if the file belongs to another user, who has to do this
    }
    close(file.descriptor);
}

int64_t HostFileRead(int descriptor, void* buffer, size_t size, uint64_t offset) {
    return pread(descriptor, buffer, size, off_t(offset));
}
int64_t HostFileReadCached(int descriptor, void* buffer, size_t size, uint64_t offset) {
    iovec part = {buffer, size};
    return preadv2(descriptor, &part, 1, off_t(offset), RWF_NOWAIT);
}
int64_t HostFileWrite(int descriptor, const void* buffer, size_t size, uint64_t offset) {
    return pwrite(descriptor, buffer, size, off_t(offset));
}
int HostFileFlush(int descriptor) { return fdatasync(descriptor); }
int HostFileTruncate(int descriptor, uint64_t size) { return ftruncate(descriptor, off_t(size)); }

HostError HostFileReplace(const std::string& path, std::span<const uint8_t> data, HostFileUse use) {
    std::error_code notFound;
    std::string target = HostPathCorrectCase(path);
    // Replaces the file that a link points to, not the link.
    if (auto file = std::filesystem::canonical(target, notFound); !notFound) target = file;
    // Data keeps the old file's rights. A program gets new ones, so that it can be executed in any case.
    struct stat old;
    mode_t rights = (use == HostFileUse::kProgram ? 0777 : 0666) & ~s_withheldRights;
    if (use == HostFileUse::kData && stat(target.c_str(), &old) == 0) rights = old.st_mode & 0777;

    // The file gets its name only when it is complete. On disks that don't support files without a name, it has a draft
    // name from the start.
    const std::string folder = FolderOf(target);
    std::string draft;
    int descriptor = Open(folder, O_TMPFILE | O_WRONLY, 0600);
    if (descriptor < 0) {
        draft = target + ".XXXXXX";
        descriptor = mkostemp(draft.data(), O_CLOEXEC);
    }
    if (descriptor < 0) return errno == ENOENT ? kHostBadPath : HostErrorFromSystem(errno);

    // So far, the file is private to the user. Some disks refuse to change that, because all their files have the same
    // owner and rights. The file is saved nevertheless.
    fchmod(descriptor, rights);
    bool isWritten = true;
    while (isWritten && !data.empty()) {
        ssize_t count = write(descriptor, data.data(), data.size());
        if (count > 0) data = data.subspan(size_t(count));
        isWritten = count > 0 || errno == EINTR;
    }
    if (isWritten) isWritten = fsync(descriptor) == 0;
    if (isWritten)
        isWritten = draft.empty() ? GiveName(descriptor, target) : rename(draft.c_str(), target.c_str()) == 0;
    const HostError error = isWritten ? kHostOk : HostErrorFromSystem(errno);
    close(descriptor);
    if (isWritten)
        FlushFolder(folder);
    else if (!draft.empty())
        unlink(draft.c_str());
    return error;
}
