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

    // The disk, or the process, ends in the middle of the next one.
    for (const bool isKilled : {false, true}) {
        auto replace = [&] {
            FullDisk disk(1000);
            if (isKilled) disk.Kills();
            _exit(HostFileReplace(path, data) != kHostOk);
        };
        if (isKilled)
            EXPECT_EXIT(replace(), ::testing::KilledBySignal(SIGXFSZ), "");
        else
            EXPECT_EXIT(replace(), ::testing::ExitedWithCode(1), "");
        EXPECT_EQ(Read(path), "xxx");
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);  // nothing lies about
    }
    std::filesystem::remove_all(folder);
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
