#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "Host/HostLibrary.h"

namespace {

// Programs can have functions that they only use if the system has them. The loader mentions these, too.
TEST(Library, IsNotMissingIfTheProgramRunsWithoutIt) {
    namespace fs = std::filesystem;
    char name[] = "/tmp/library-XXXXXX";
    const fs::path folder = mkdtemp(name), loader = folder / "env";
    std::ofstream(loader) << "#!/bin/sh\n"
                             "echo \"Qm.exe: /lib/libc.so.6: weak version 'GLIBC_9' not found (required by Qm.exe)\"\n"
                             "cat \"$3\"\n";
    fs::permissions(loader, fs::perms::owner_all);
    std::ofstream(folder / "good") << "\tlibc.so.6 => /lib/libc.so.6 (0x1)\n";
    std::ofstream(folder / "bad") << "\tlibnew.so => not found\n";
    const std::string path = getenv("PATH");
    setenv("PATH", (folder.string() + ':' + path).c_str(), 1);
    EXPECT_EQ(HostLibraryFindMissing(folder / "good"), "");
    EXPECT_EQ(HostLibraryFindMissing(folder / "bad"), "libnew.so => not found");
    setenv("PATH", path.c_str(), 1);

    // Some users' shells run a script first, which may complain about other programs.
    std::ofstream(folder / "script") << "missing-tool\n";
    setenv("BASH_ENV", (folder / "script").c_str(), 1);
    EXPECT_EQ(HostLibraryFindMissing("/bin/true"), "");
    unsetenv("BASH_ENV");
    fs::remove_all(folder);
}

}  // namespace
