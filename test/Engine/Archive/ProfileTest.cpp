#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "Engine/Archive/ExeFile.h"
#include "Engine/Archive/Profile.h"

namespace {

class ProfileTest : public ::testing::Test {
protected:
    ~ProfileTest() override {
        HandleClose(profile);
        ExeFileWaitIo(1);
        std::filesystem::remove(path);
    }
    void Add(const std::string& text) {
        ExeFileWaitIo(1);
        std::ofstream(path, std::ios::binary) << text;
        ASSERT_TRUE(ProfileAddFile(profile, path.u16string().c_str()));
    }
    // The whole profile, as [section] key=value|value
    std::u16string Dump() {
        std::u16string dump;
        HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
        while (const char16_t* section = ProfileSectionEnumNext(sections)) {
            dump += u"[" + std::u16string(section) + u"]";
            HProfKeyEnum keys = ProfileKeyEnumCreate(profile, section);
            while (const char16_t* key = ProfileKeyEnumNext(keys)) {
                dump += u" " + std::u16string(key) + u"=";
                for (uint32_t i = 0; i < 4; ++i)
                    if (const char16_t* value = ProfileGetString(profile, section, key, nullptr, i))
                        dump += (i ? u"|" : u"") + std::u16string(value);
            }
            HandleClose(keys);
        }
        HandleClose(sections);
        return dump;
    }

    HProfile profile = ProfileCreate();
    std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("profile-test-" + std::to_string(getpid()) + ".ini");
};

TEST_F(ProfileTest, ReadsWhatPeopleWrite) {
    struct {
        const char* text;
        const char16_t* dump;
    } cases[] = {
        {"k = a , b ;c", u"[] k=a|b"},
        {"k=a;b\n", u"[] k=a;b"},
        {"k=\"x, y ;\nz\"\r\n", u"[] k=x, y ;\nz"},
        {"[S\nk", u"[S] k="},
        {"[S", u""},
        {"[a b] two words = 1\r\n;[c]\r\n[d]", u"[a b] two words=1[d]"},
        {"k=a,,b,\nl=\nm=\"\"\n", u"[] k=a|b l= m="},
        {"k=a ", u"[] k=a "},
        {"k=a \n", u"[] k=a"},
    };
    for (const auto& [text, dump] : cases) {
        HandleClose(profile);
        profile = ProfileCreate();
        Add(text);
        EXPECT_EQ(Dump(), dump) << text;
    }
}

TEST_F(ProfileTest, PutsLaterFilesOverEarlierOnes) {
    Add("[S]\nk=1\nl=5,6,7");
    Dump();
    Add("[s]\nK=2,3\nL=8");
    EXPECT_EQ(Dump(), u"[S] k=2|3 l=8|6|7");
}

TEST_F(ProfileTest, ConvertsNumbers) {
    Add("k=0x10, 12abc, abc, -7, 1.5");
    EXPECT_EQ(ProfileGetInt(profile, u"", u"k", 99, 0), 16);
    EXPECT_EQ(ProfileGetUInt(profile, u"", u"k", 99, 1), 12u);
    EXPECT_EQ(ProfileGetInt(profile, u"", u"k", 99, 2), 99);
    EXPECT_EQ(ProfileGetInt(profile, u"", u"k", 99, 3), -7);
    EXPECT_EQ(ProfileGetFloat(profile, u"", u"k", 99, 4), 1.5f);
    EXPECT_EQ(ProfileGetInt(profile, u"", u"k", 99, 5), 99);
}

TEST_F(ProfileTest, SavesValuesSoThatTheyComeBack) {
    ProfileSetString(profile, u"", u"quote", u"x\"y");
    ProfileSetString(profile, u"", u"list", u"a, b ;c", 1);
    ProfileSetString(profile, u"S", u"long", std::u16string(5000, u'x').c_str());
    ProfileSetUInt(profile, u"S", u"number", 0xFFFFFFFF);
    ASSERT_TRUE(ProfileSaveFile(profile, path.u16string().c_str()));
    HandleClose(profile);
    profile = ProfileCreate();
    ASSERT_TRUE(ProfileAddFile(profile, path.u16string().c_str()));
    EXPECT_EQ(Dump(), u"[] quote=xy list=|a, b ;c[S] long=" + std::u16string(5000, u'x') + u" number=4294967295");
}

}  // namespace
