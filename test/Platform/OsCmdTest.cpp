#include <gtest/gtest.h>

#include <vector>

#include "Platform/OsCmd.h"

namespace {

TEST(OsCmd, KeepsTheCommandLineButHidesThePassword) {
    struct {
        std::vector<std::string> words;
        std::vector<std::string> left;
        const char16_t* line;
    } cases[] = {
        {{"a b/Qm.exe", "-password", "s e", "-mute"},
         {"a b/Qm.exe", "-password", "", "-mute"},
         u"\"a b/Qm.exe\" -password \"s e\" -mute"},
        {{"Qm.exe", "-Password=\u00E9", "x"}, {"Qm.exe", "-Password", "x"}, u"Qm.exe -Password=\u00E9 x"},
        {{"Qm.exe", "/mute/passwordsecret"}, {"Qm.exe", "/mute/password"}, u"Qm.exe /mute/passwordsecret"},
        {{"Qm.exe", "-password"}, {"Qm.exe", "-password"}, u"Qm.exe -password"},
        {{"Qm.exe", "-email", "", "password"}, {"Qm.exe", "-email", "", "password"}, u"Qm.exe -email \"\" password"},
    };
    for (auto& [words, left, line] : cases) {
        std::vector<std::string> storage = words;
        std::vector<char*> argv;
        for (std::string& word : storage) argv.push_back(word.data());
        OsCmdStoreAndHidePassword(int(argv.size()), argv.data());
        EXPECT_EQ(std::u16string(OsCmdGetLine()), line);
        EXPECT_EQ(std::vector<std::string>(OsCmdGetWords().begin(), OsCmdGetWords().end()), words);
        EXPECT_EQ(std::vector<std::string>(argv.begin(), argv.end()), left);
    }
}

}  // namespace
