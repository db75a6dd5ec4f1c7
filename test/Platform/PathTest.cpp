#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <vector>

#include "Host/HostPath.h"
#include "Platform/Path.h"

namespace {

// In each test, the current folder is empty at first.
class PathOnDisk : public ::testing::Test {
protected:
    void SetUp() override {
        char name[] = "/tmp/path-XXXXXX";
        m_folder = mkdtemp(name);
        std::filesystem::current_path(m_folder);
        for (const char* folder : {"Data/Sub/Deep", "Data/.hidden", "Data/Empty"})
            std::filesystem::create_directories(folder);
        for (const char* file : {"Data/b.TXT", "Data/a.txt", "Data/c.dat", "Data/Sub/d.txt",
                                 "Data/Sub/Deep/\xC3\xA9.txt", "Data/.hidden/e.txt", "Data/.f.txt"})
            std::ofstream(file) << "text";
        std::filesystem::create_directory_symlink("..", "Data/Sub/up");
    }
    void TearDown() override {
        std::filesystem::current_path("/");
        std::filesystem::remove_all(m_folder);
    }

    std::string Find(const char16_t* pattern, uint32_t flags) {
        Array<PathFound> found;
        PathFindFiles(found, pattern, flags);
        std::string names;
        for (const PathFound& file : found) names += PathToHost(file.path) + ' ';
        return names;
    }

    std::filesystem::path m_folder;
};

TEST(Path, SplitsIntoPartsAndBack) {
    struct {
        const char16_t* path;
        OsPathParts parts;
    } cases[] = {
        {u"/home/ann/map.tar.gz", {u"", u"/home/ann/", u"map.tar", u".gz"}},
        {u"//server/share/d/f.txt", {u"//server/share", u"/d/", u"f", u".txt"}},
        {u"C:/data/f", {u"C:", u"/data/", u"f", u""}},
        {u"some.folder/f", {u"", u"some.folder/", u"f", u""}},
        {u"folder/", {u"", u"folder/", u"", u""}},
        {u"//server/", {u"//server", u"/", u"", u""}},
        {u"//server//f", {u"//server", u"//", u"f", u""}},
        {u"//", {u"", u"//", u"", u""}},
        {u"////f", {u"", u"////", u"f", u""}},
        {u"", {}},
    };
    for (const auto& [path, parts] : cases) {
        OsPathParts split = OsPathSplit(path);
        EXPECT_EQ(split.root, parts.root) << PathToHost(path);
        EXPECT_EQ(split.folder, parts.folder) << PathToHost(path);
        EXPECT_EQ(split.name, parts.name) << PathToHost(path);
        EXPECT_EQ(split.extension, parts.extension) << PathToHost(path);

        char16_t made[kPathSize];
        OsPathMake(made, kPathSize, split);
        EXPECT_STREQ(PathToHost(made).c_str(), PathToHost(path).c_str());
    }
}

TEST(Path, BuildsWithinTheBufferThatHoldsAnInput) {
    char16_t path[kPathSize] = u"a\\b";
    auto expect = [&](const char* expected) { EXPECT_EQ(PathToHost(path), expected); };
    PathJoin(path, path, u"c", kPathSize);
    expect("a/b/c");
    PathDefaultExtension(path, path, u"txt", kPathSize);
    expect("a/b/c.txt");
    PathDefaultExtension(path, path, u"dat", kPathSize);
    expect("a/b/c.txt");
    PathReplaceExtension(path, path, u".001", kPathSize);
    expect("a/b/c.001");
    PathRemoveExtension(path, path, kPathSize);
    expect("a/b/c");
    PathGetDir(path, path, kPathSize);
    expect("a/b/");
    PathJoin(path, path, u"\\c", 6);  // what doesn't fit is cut
    expect("a/b/c");
    PathJoin(path, u"", u"c", kPathSize);
    expect("c");
}

TEST(Path, FindsTheWayFromAFolder) {
    struct {
        const char16_t *folder, *to;
        const char* expected;  // null: none
    } cases[] = {
        {u"C:\\a\\b\\", u"C:\\a\\c\\d.txt", "../c/d.txt"},
        {u"/a/b/", u"/a/B/x.txt", "./x.txt"},
        {u"/a/b", u"/a/b/x.txt", "./x.txt"},
        {u"/a/b", u"/a/b", "."},
        {u"/a/b/c/", u"/a/", "../.."},
        {u"/a/b/", u"/a/bc", "../bc"},
        {u"C:/a/", u"D:/a/", nullptr},
    };
    for (const auto& [folder, to, expected] : cases) {
        char16_t out[kPathSize];
        EXPECT_EQ(OsPathRelative(out, folder, to, kPathSize), expected != nullptr);
        EXPECT_EQ(PathToHost(out), expected ? expected : "");
    }
}

TEST_F(PathOnDisk, FindsFilesByPattern) {
    EXPECT_EQ(Find(u"data\\*.txt", kPathFiles), "data/a.txt data/b.TXT ");
    EXPECT_EQ(Find(u"Data/*.txt", kPathFiles | kPathHidden), "Data/.f.txt Data/a.txt Data/b.TXT ");
    EXPECT_EQ(Find(u"Data/**.txt", kPathFiles), "Data/a.txt Data/b.TXT Data/Sub/d.txt Data/Sub/Deep/\xC3\xA9.txt ");
    EXPECT_EQ(Find(u"Data/*", kPathFolders | kPathSubfolders), "Data/Empty Data/Sub Data/Sub/Deep Data/Sub/up ");
    EXPECT_EQ(Find(u"Data/?.dat", kPathFiles), "Data/c.dat ");
    EXPECT_EQ(Find(u"Nowhere/*", kPathFiles), "");
}

TEST_F(PathOnDisk, GivesFullPaths) {
    std::string here = m_folder;
    char16_t out[kPathSize];
    EXPECT_TRUE(OsPathFull(out, u"Data\\.\\Sub\\..\\a.txt", kPathSize));
    EXPECT_EQ(PathToHost(out), here + "/Data/a.txt");
    EXPECT_TRUE(OsPathFull(out, out, kPathSize));
    EXPECT_EQ(PathToHost(out), here + "/Data/a.txt");
    EXPECT_TRUE(OsPathFullFrom(out, u"../a.txt", kPathSize, u"Data/Sub"));
    EXPECT_EQ(PathToHost(out), here + "/Data/a.txt");

    EXPECT_FALSE(OsPathFullFrom(out, u"a.txt", kPathSize, u"Nowhere"));
    EXPECT_FALSE(OsPathFull(out, u"a.txt", 5));
    EXPECT_EQ(PathToHost(out), "");
}

TEST_F(PathOnDisk, MakesAndRemovesFolders) {
    struct {
        const char16_t* path;
        uint32_t flags;
        uint32_t expected;
    } cases[] = {
        {u"New/Er/Est", 0, kPathFailed},
        {u"New/Er/Est/", kPathParents | kPathMustBeNew, kPathCreated},
        {u"new/er/file.txt", kPathNamesFile, kPathCreated},
        {u"New", kPathMustBeNew, kPathExists},
        {u"New", kPathMustBeNew | kPathSystemError, kHostExists},
        {u"Data/a.txt", 0, kPathIsFile},
        {u"Data/a.txt/New", kPathSystemError, kHostBadPath},
    };
    for (const auto& [path, flags, expected] : cases)
        EXPECT_EQ(PathCreateDirectory(path, flags), expected) << PathToHost(path) << ' ' << flags;

    OsPathRemoveDirectory(u"Data/Sub/Deep", kPathParents);  // does nothing, because the folder isn't empty
    EXPECT_TRUE(std::filesystem::exists("Data/Sub/Deep"));
    OsPathRemoveDirectory(u"New/Er/Est/file.txt", kPathParents | kPathNamesFile);
    EXPECT_FALSE(std::filesystem::exists("New"));
    EXPECT_TRUE(std::filesystem::exists("Data"));
}

TEST_F(PathOnDisk, DeletesFilesOnly) {
    EXPECT_TRUE(OsPathIsFile(u"DATA\\SUB\\D.TXT"));
    EXPECT_FALSE(OsPathIsFile(u"Data/Sub"));
    EXPECT_TRUE(OsPathDeleteFile(u"DATA\\SUB\\D.TXT"));
    EXPECT_FALSE(OsPathIsFile(u"Data/Sub/d.txt"));
    EXPECT_FALSE(OsPathDeleteFile(u"Data/Empty"));
}

}  // namespace
