#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <vector>

#include "Host/HostFile.h"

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

    // The disk ends in the middle of the next one.
    signal(SIGXFSZ, SIG_IGN);
    rlimit old, small;
    getrlimit(RLIMIT_FSIZE, &old);
    small = {.rlim_cur = 1000, .rlim_max = old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    HostError error = HostFileReplace(path, data);
    setrlimit(RLIMIT_FSIZE, &old);
    EXPECT_NE(error, kHostOk);
    EXPECT_EQ(Read(path), "xxx");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);  // nothing lies about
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
