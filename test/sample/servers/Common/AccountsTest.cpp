#include <gtest/gtest.h>
#include <sys/wait.h>

#include <filesystem>
#include <fstream>

#include "Engine/Archive/ExeFile.h"
#include "sample/servers/Common/Accounts.h"
#include "test/Host/FullDisk.h"

namespace {

namespace fs = std::filesystem;

// Calls `use` in a process of its own, like a run of the servers. Returns its result; -1: the process was killed.
template <class Use>
int InAProcess(Use use) {
    const pid_t process = fork();
    if (process == 0) _exit(use());
    int status;
    waitpid(process, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

TEST(Accounts, AreSavedAsAWholeOrNotAtAll) {
    const fs::path folder = fs::temp_directory_path() / ("accounts." + std::to_string(getpid()));
    const fs::path file = folder / "accounts.ini";
    fs::create_directories(folder);
    std::ofstream(file) << "[Account first]\ncharacters = Ana Lee\n[Account last]\ncharacters = Bo Wren\n"
                           "[Character Ana Lee]\nranks = 3, 0, 7\nskills = 2, 9\nbelongings = bow, iron\n";
    // Returns the levels of both characters as two digits.
    auto load = [&] {
        Accounts accounts(file.u16string());
        Account *first = accounts.Find(u"first"), *last = accounts.Find(u"last");
        if (!first || !last || first->characters.size() != 1 || last->characters.size() != 1) return 99;
        return int(10 * first->characters[0].level + last->characters[0].level);
    };
    auto save = [&](uint32_t level) {
        Accounts accounts(file.u16string());
        for (const char16_t* name : {u"first", u"last"}) accounts.Find(name)->characters[0].level = level;
        accounts.Save();
        return 0;
    };
    EXPECT_EQ(InAProcess([&] { return save(1); }), 0);
    const uintmax_t half = fs::file_size(file) / 2;

    EXPECT_EQ(InAProcess([&] {
                  FullDisk disk(half);
                  return save(2);
              }),
              0);
    EXPECT_EQ(InAProcess(load), 11);
    EXPECT_EQ(InAProcess([&] {
                  FullDisk disk(half);
                  disk.KillOnOverflow();
                  return save(3);
              }),
              -1);
    EXPECT_EQ(InAProcess(load), 11);
    EXPECT_EQ(InAProcess([&] { return save(4); }), 0);
    EXPECT_EQ(InAProcess(load), 44);

    EXPECT_TRUE(Accounts(file.u16string()).Find(u"FIRST")) << "an account renamed to this would replace the first";
    const Character ana = Accounts(file.u16string()).Find(u"first")->characters[0];
    EXPECT_EQ(ana.attributeRanks, (std::vector<uint32_t>{3, 0, 7}));
    EXPECT_EQ(ana.skillBar, (std::vector<uint32_t>{2, 9}));
    EXPECT_EQ(ana.belongings, (std::vector<std::u16string>{u"bow", u"iron"}));
    fs::remove_all(folder);
}

TEST(Accounts, AreRefusedWhereAQuotationMarkIsMissing) {
    const fs::path file = fs::temp_directory_path() / ("quotes." + std::to_string(getpid()));
    // Returns what is wrong with the file, or an empty string.
    const auto load = [&]() -> std::string {
        try {
            Accounts(file.u16string());
            return "";
        } catch (const std::runtime_error& error) {
            return error.what();
        }
    };
    const std::pair<const char*, const char*> cases[] = {
        {"[Account a]\npassword = \"sesame\ncharacters = Ana\n", ": line 2: "},
        {"[Account a]\r\ncharacters = \"Ana\", Bo\"\r\n", ": line 2: "},
        {"[Account a] password = x\"", ": line 1: "},
        {"[Account a\"b]\n; 5\" tall\npassword = \"a;b\"  ; 6\" tall\n", ""},
        {"[Account a]\ncharacters = \"Ana, Lee\", \"Bo ;x\"\n", ""},
    };
    for (const auto& [text, mistake] : cases) {
        ExeFileWaitIo(1);
        std::ofstream(file, std::ios::binary) << text;
        const std::string error = load();
        EXPECT_EQ(error.empty(), !*mistake) << text << error;
        EXPECT_NE(error.find(mistake), std::string::npos) << text << error;
    }
    // The last file can be read. It is also accepted as the servers write it.
    Accounts(file.u16string()).Save();
    ExeFileWaitIo(1);
    EXPECT_EQ(load(), "");
    EXPECT_EQ(Accounts(file.u16string()).Find(u"a")->characters[1].name, u"Bo ;x");
    fs::remove(file);
}

}  // namespace
