#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "Const/Const.h"
#include "Const/ConstSkill.h"
#include "sample/pack/Content.h"
#include "sample/pack/Pack.h"
#include "test/Host/FullDisk.h"

namespace {

namespace fs = std::filesystem;

TEST(Content, TakesNumbersFromNames) {
    struct {
        const char* name;
        uint32_t id;
        int stream;
    } cases[] = {
        {"4097.txt", 4097, 0},       {"0123-title.ini", 123, 0}, {"7", 7, 0},
        {"7-oak-stream2.mdl", 7, 2}, {"7-stream255", 7, 255},    {"7-upstream-streamlet.mdl", 7, 0},
        {"README.md", 0, 0},         {"7b.txt", 0, 0},           {"7-stream.mdl", 7, 0},
        {"7-oak.mdl~", 0, 0},        {"7-oak.mdl.orig", 0, 0},
    };
    for (const auto& [name, id, stream] : cases) {
        std::optional<ContentFile> file = ContentParseName(name);
        EXPECT_EQ(file ? file->id : 0, id) << name;
        EXPECT_EQ(file ? file->stream : 0, stream) << name;
    }
    for (const char* name : {"0.txt", "4294967295.txt", "7-stream256.txt"})
        EXPECT_THROW(ContentParseName(name), std::runtime_error) << name;
}

class PackTest : public ::testing::Test {
protected:
    PackTest() { fs::create_directories(folder / "content/models"); }
    ~PackTest() override { fs::remove_all(folder); }

    void Put(const fs::path& name, const std::string& bytes) { std::ofstream(folder / name) << bytes; }
    std::string Get(const fs::path& name) {
        std::ifstream file(folder / name);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    std::string Run(auto command) {
        std::ostringstream out;
        command(folder / "Qm.dat", out);
        return out.str();
    }

    fs::path folder = fs::temp_directory_path() / ("pack-test-" + std::to_string(getpid()));
};

TEST_F(PackTest, PacksAFolderAndFindsDamage) {
    std::string text = "first line\nsecond line\n";
    Put("content/12.txt", text);
    Put("content/models/5-oak.mdl", std::string(5000, 'o'));
    Put("content/models/5-oak-stream2.hex", "4f 61 6b  # its name\n21");
    Put("content/notes.txt", "not for the game");
    PackFolder(folder / "content", folder / "Qm.dat");
    EXPECT_EQ(Run(PackList), "5 0 5000\n5 2 4\n12 0 23\n");
    EXPECT_EQ(Run(PackCheck), "");
    PackExtract(folder / "Qm.dat", "5:2", folder / "out");
    EXPECT_EQ(Get("out"), "Oak!");
    PackExtract(folder / "Qm.dat", "12", folder / "out");
    EXPECT_EQ(Get("out"), text);
    EXPECT_THROW(PackExtract(folder / "Qm.dat", "12:1", folder / "out"), std::runtime_error);

    std::string bytes = Get("Qm.dat");
    bytes[bytes.find("Oak!")] = 'o';
    Put("Qm.dat", bytes);
    EXPECT_EQ(Run(PackCheck), "File 0x5 stream 0x2 is corrupt\n");

    Put("content/12-again.txt", "");
    EXPECT_THROW(PackFolder(folder / "content", folder / "Qm.dat"), std::runtime_error);
}

TEST_F(PackTest, NamesTheBadLineOfATable) {
    EXPECT_EQ(ConstSkillGet(1).profession, 0);  // links the table, and loads nothing
    const std::string name = "content/" + std::to_string(uint32_t(ConstFile::kSkills)) + "-skills.tsv";
    const auto pack = [&](const std::string& table) -> std::string {
        Put(name, table);
        try {
            PackFolder(folder / "content", folder / "Qm.dat");
            return "";
        } catch (const std::exception& error) {
            return error.what();
        }
    };
    EXPECT_EQ(pack("id\tprofession\n1\t2\n"), "");
    const std::string error = pack("# Skills.\nid\tprofession\n1\t2\n2\tfour\n");
    EXPECT_TRUE(error.starts_with((folder / name).string() + ": line 4: ")) << error;
    EXPECT_EQ(ConstSkillGet(1).profession, 0) << "a check changes no table that is in use";
}

TEST_F(PackTest, CachesResultsUntilTheirSourcesChange) {
    const ContentFile oak = {.id = 5, .stream = 0, .path = folder / "sample/content/5-oak.hex"};
    const fs::path cache = folder / "build/content";
    // Results are only cached for content beside the compilers' folder.
    for (const char* name : {"sample/content", "sample/pack"}) fs::create_directories(folder / name);
    for (auto [digits, bytes] : {std::pair{"4f 61 6b", "Oak"}, {"21", "!"}}) {
        Put(oak.path, digits);
        EXPECT_EQ(ContentCompile(oak), bytes);
    }
    EXPECT_FALSE(fs::is_empty(cache));

    fs::remove_all(cache);
    {
        FullDisk disk;
        EXPECT_EQ(ContentCompile(oak), "!");
    }
    EXPECT_TRUE(fs::is_empty(cache)) << "no half result takes up the last room";
}

}  // namespace
