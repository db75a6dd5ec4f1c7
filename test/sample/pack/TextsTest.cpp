#include <gtest/gtest.h>

#include <fstream>
#include <map>

#include "Const/ConstEula.h"
#include "Engine/Text/TextRecord.h"
#include "Platform/OsLocale.h"
#include "sample/pack/Content.h"
#include "sample/pack/Texts.h"
#include "test/SampleFolder.h"

namespace {

namespace fs = std::filesystem;

class TextsTest : public ::testing::Test {
protected:
    TextsTest() { fs::create_directories(folder); }
    ~TextsTest() override { fs::remove_all(folder); }

    void Put(const char* name, const std::string& lines) { std::ofstream(folder / name) << lines; }

    fs::path folder = fs::temp_directory_path() / ("texts-test-" + std::to_string(getpid()));
};

TEST_F(TextsTest, ALanguageIsARowOfStringFiles) {
    Put("500-english.texts", "# Buttons\n23 OK\n24 Cancel\n1100..1103 gone\n1101..1102 left\n1101 one\\nline\n");
    Put("700-german.texts", "else 500-english.texts\n24 Zurück\n");
    std::vector<ContentFile> files = ContentFind(folder);
    ASSERT_EQ(files.size(), 2 * kTextsFiles);
    EXPECT_EQ(files[kTextsFiles + 1].id, 701u);

    std::map<uint32_t, std::u16string> texts;
    for (uint32_t part : {0, 1}) {
        std::string bytes = ContentCompile(files[kTextsFiles + part]);
        uint32_t id = part * 1024;
        for (size_t at = 0, size; at < bytes.size(); at += size, ++id) {
            size = uint8_t(bytes[at]) + 256 * uint8_t(bytes[at + 1]);
            std::u16string text = TextRecordDecode({reinterpret_cast<const uint8_t*>(&bytes[at]), size}, 0);
            if (!text.empty()) texts[id] = text;
        }
        EXPECT_EQ(id, (part + 1) * 1024);
    }
    EXPECT_EQ(
        texts,
        (std::map<uint32_t, std::u16string>{
            {23, u"OK"}, {24, u"Zurück"}, {1100, u"gone"}, {1101, u"one\nline"}, {1102, u"left"}, {1103, u"gone"}}));
}

TEST_F(TextsTest, RefusesLinesThatCantBeMeant) {
    for (const char* line : {"Cancel", "24", "x Cancel", "24.26 Cancel", "24..x Cancel"}) {
        Put("500.texts", "24 Cancel\n" + std::string(line) + "\n");
        EXPECT_THROW(TextsCompile(folder / "500.texts", 0), std::runtime_error) << line;
    }
    Put("500.texts", "24 Cancel\n24 Back\n");
    EXPECT_THROW(TextsCompile(folder / "500.texts", 0), std::runtime_error);
}

TEST(SampleTexts, HaveTheLicenceInEveryLanguage) {
    const std::vector<ContentFile> files = ContentFind(SampleFolder() / "content/texts");
    for (uint32_t language = 0; language < uint32_t(OsLanguage::kCount); ++language)
        EXPECT_TRUE(std::ranges::count(files, ConstEulaGet(0).firstFile + language, &ContentFile::id)) << language;
}

}  // namespace
