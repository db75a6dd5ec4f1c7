#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>
#include <vector>

#include "Host/HostText.h"
#include "Platform/OsReg.h"

namespace {

class Registry : public ::testing::Test {
protected:
    void SetUp() override {
        char name[] = "/tmp/registry-XXXXXX";
        m_folder = mkdtemp(name);
        for (const char* variable : {"XDG_CONFIG_HOME", "XDG_RUNTIME_DIR"}) setenv(variable, m_folder.c_str(), 1);
        setenv("XDG_CONFIG_DIRS", (m_folder + "/system:/etc/xdg").c_str(), 1);
    }
    void TearDown() override { std::filesystem::remove_all(m_folder); }

    static std::string Get(const OsRegKey& key, const char16_t* name, size_t size = 100) {
        char16_t text[100];
        OsRegGetString(key, name, size, text);
        return TextToHost(text);
    }

    std::string m_folder;
    const OsRegKey m_key{HostHive::kUser, u"Software\\Tovrenic\\Quellmark"};
};

TEST_F(Registry, KeepsTextsAndNumbers) {
    const char16_t* texts[] = {u"", u"/home/ann/a \"b\"\\c=[d]", u"two\nlines", u"\u6E38\u620F"};
    for (const char16_t* text : texts) {
        EXPECT_TRUE(OsRegSetString(m_key, u"Path", text));
        EXPECT_EQ(Get({HostHive::kUser, u"software/tovrenic/QUELLMARK"}, u"path"), TextToHost(text));
    }
    EXPECT_TRUE(OsRegSetDword(m_key, u"Territory", 0xFFFFFFFF));
    uint32_t number;
    EXPECT_TRUE(OsRegGetDword(m_key, u"Territory", number));
    EXPECT_EQ(number, 0xFFFFFFFF);

    EXPECT_EQ(Get(m_key, u"Territory"), "");  // a number, not a text
    EXPECT_FALSE(OsRegGetDword(m_key, u"Path", number));
    EXPECT_EQ(number, 0u);
    EXPECT_EQ(Get(m_key, u"Path", 2), "");  // doesn't fit
}

TEST_F(Registry, DeletesKeysFromBelow) {
    OsRegKey parent{HostHive::kUser, u"Software/Tovrenic"}, neighbour{HostHive::kUser, u"Software/Tovrenic-2"};
    EXPECT_TRUE(OsRegCreateKey(parent) && OsRegCreateKey(neighbour) && OsRegSetDword(m_key, u"A", 1));
    EXPECT_EQ(OsRegDeleteKey(parent), kHostDenied);
    EXPECT_EQ(OsRegDeleteValue(m_key, u"A"), kHostOk);
    EXPECT_EQ(OsRegDeleteValue(m_key, u"A"), kHostNotFound);
    EXPECT_EQ(OsRegDeleteKey(m_key), kHostOk);
    EXPECT_EQ(OsRegDeleteKey(parent), kHostOk);
    EXPECT_EQ(OsRegDeleteKey(parent), kHostNotFound);
    EXPECT_TRUE(OsRegHasKey(neighbour));
}

TEST_F(Registry, PrefersTheSettingsForAllUsers) {
    std::filesystem::create_directories(m_folder + "/system/quellmark");
    std::ofstream(m_folder + "/system/quellmark/registry") << "[Software/Shared]\nMusicPath=\"/everybody\"\n";
    for (const char16_t* path : {u"Software/Shared", u"Software/Own"})
        OsRegSetString({HostHive::kUser, path}, u"MusicPath", u"/user");
    char16_t text[20];
    OsRegGetSoftwareString(u"Shared", u"MusicPath", text, 20);
    EXPECT_EQ(TextToHost(text), "/everybody");
    OsRegGetSoftwareString(u"Own", u"MusicPath", text, 20);
    EXPECT_EQ(TextToHost(text), "/user");
    EXPECT_FALSE(OsRegSetDword({HostHive::kEverybody, u"Software/Shared"}, u"A", 1));
}

TEST_F(Registry, LosesNothingWhenSeveralWriteAtOnce) {
    std::vector<std::thread> writers;
    for (uint32_t writer = 0; writer < 4; ++writer) {
        writers.emplace_back([&, writer] {
            for (uint32_t i = 0; i < 10; ++i)
                OsRegSetDword(m_key, TextFromHost(std::to_string(10 * writer + i)).c_str(), i);
        });
    }
    for (std::thread& writer : writers) writer.join();
    EXPECT_EQ(HostRegistryRead(HostHive::kUser)["Software/Tovrenic/Quellmark"].size(), 40u);
}

}  // namespace
