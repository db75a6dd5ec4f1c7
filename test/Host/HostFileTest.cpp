#include <gtest/gtest.h>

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
