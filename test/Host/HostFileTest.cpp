#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>

#include <cstddef>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <vector>

#include "Host/HostFile.h"
#include "test/Host/FullDisk.h"

namespace {

std::string Read(const std::string& path) {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

TEST(HostFile, IsReplacedAsAWholeOrNotAtAll) {
    char name[] = "/tmp/file-XXXXXX";
    const std::string folder = mkdtemp(name), path = folder + "/file";
    const std::vector<uint8_t> data(5000, 'x');
    EXPECT_EQ(HostFileReplace(path, std::span(data).first(3)), kHostOk);
    EXPECT_EQ(Read(path), "xxx");

    // The next replacement fails halfway: the disk is full, or the process is killed.
    for (const bool isKilled : {false, true}) {
        auto replace = [&] {
            FullDisk disk(1000);
            if (isKilled) disk.KillOnOverflow();
            _exit(HostFileReplace(path, data) != kHostOk);
        };
        if (isKilled)
            EXPECT_EXIT(replace(), ::testing::KilledBySignal(SIGXFSZ), "");
        else
            EXPECT_EXIT(replace(), ::testing::ExitedWithCode(1), "");
        EXPECT_EQ(Read(path), "xxx");
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);  // no temporary file is left
    }
    std::filesystem::remove_all(folder);
}

TEST(HostFile, KeepsItsRightsAndItsPlaceWhenItIsReplaced) {
    namespace fs = std::filesystem;
    char name[] = "/tmp/file-XXXXXX";
    const fs::path folder = mkdtemp(name), file = folder / "there/file", link = folder / "link";
    fs::create_directory(folder / "there");
    std::ofstream(file) << "old";
    fs::permissions(file, fs::perms::owner_read | fs::perms::owner_write);  // it holds passwords
    fs::create_symlink(file, link);
    std::ofstream(file.string() + ".saving") << "left by a program that was killed";
    const std::vector<uint8_t> data(3, 'x');
    EXPECT_EQ(HostFileReplace(link, data), kHostOk);
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_EQ(Read(file), "xxx");
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder / "there"), {}), 1);
    fs::remove_all(folder);
}

TEST(HostFile, IsReplacedOnADiskThatRefusesToChangeRights) {
    // Shared disks often belong to the administrator as a whole, though everybody may write to them.
    auto refuseRights = [] {
        sock_filter steps[] = {
            BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
            BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_fchmod, 0, 1),
            BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EPERM),
            BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
        };
        const sock_fprog filter{std::size(steps), steps};
        return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter) == 0;
    };
    char name[] = "/tmp/file-XXXXXX";
    const std::string folder = mkdtemp(name), path = folder + "/file";
    const std::vector<uint8_t> data(3, 'x');
    EXPECT_EXIT(_exit(!refuseRights() || HostFileReplace(path, data) != kHostOk), ::testing::ExitedWithCode(0), "");
    EXPECT_EQ(Read(path), "xxx");
    std::filesystem::remove_all(folder);
}

TEST(HostFile, HidesPersonalFilesFromUsersWhoCannotWriteToThem) {
    namespace fs = std::filesystem;
    struct {
        const char* players;
        mode_t umask;
        unsigned oldRights;  // 0: the file is new
        unsigned expected;
    } cases[] = {
        {"one", 022, 0, 0600},
        {"a group", 002, 0, 0660},
        {"everybody", 0, 0, 0666},
        {"one, with an old file", 022, 0644, 0600},
        {"a group, with an old file", 022, 0664, 0660},
        {"a group, which got the right to write later", 022, 0620, 0660},
    };
    char name[] = "/tmp/file-XXXXXX";
    const std::string folder = mkdtemp(name), path = folder + "/file";
    for (const auto& [players, withheld, oldRights, expected] : cases) {
        if (oldRights) {
            std::ofstream(path) << "old";
            fs::permissions(path, fs::perms(oldRights));
        }
        const mode_t before = umask(withheld);
        HostFileLetOnlyWritersRead(path);
        umask(before);
        EXPECT_EQ(fs::status(path).permissions(), fs::perms(expected)) << players;
        fs::remove(path);
    }
    fs::remove_all(folder);
}

TEST(HostFile, OpensInTheCurrentFolder) {
    char name[] = "/tmp/file-XXXXXX";
    std::filesystem::current_path(mkdtemp(name));
    struct {
        const char* path;
        HostFileAccess access;
        HostError expected;
    } cases[] = {
        {"new", HostFileAccess::kRead, kHostNotFound},
        {"new", HostFileAccess::kSecret, kHostOk},
        {"none/new", HostFileAccess::kCreate, kHostBadPath},
    };
    for (const auto& [path, access, expected] : cases) {
        HostFile file;
        HostError error = HostFileOpen(path, access, file);
        EXPECT_EQ(error, expected) << path;
        if (!error) HostFileClose(file.descriptor);
    }
    std::filesystem::current_path("/");
    std::filesystem::remove_all(name);
}

}  // namespace
