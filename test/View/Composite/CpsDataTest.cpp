#include <gtest/gtest.h>

#include "View/Composite/CpsData.h"
#include "sample/pack/Composites.h"
#include "sample/servers/Common/Bytes.h"
#include "test/Engine/Model/ModelArchive.h"

namespace {

using Files = std::vector<uint32_t>;
constexpr size_t kSkeletonIdAt = 45, kRecordsAt = 1335, kBreastplateAt = 1411;

// One man of profession 1, and a breastplate.
std::vector<uint8_t> SmallestFile() {
    Bytes file;
    file.U8(3).Zeros(40);
    for (uint32_t record : {0, 1, 0, 4, 7, 5, 6, 0, 0, 0, 0, 2, 0, 3, 0, 0, 0, 0, 0, 0}) {
        file.U16(record ? 1 : 0);
        if (record) file.U16(record);
    }
    file.Zeros(9 * 40 + 2 * 440).U32(0).U32(1).U32(31001).U32(9).U32(31001).U32(31010).U32(0);
    for (uint32_t model = 31002; model <= 31005; ++model) file.U32(9).U32(model).U32(31010);
    const std::string bytes = file.U32(0x03C40403).U32(31006).U32(31012).U32(31007).ToString();
    return {bytes.begin(), bytes.end()};
}

TEST(CompositeFile, AnswersForItsListsAndRecords) {
    ModelArchive files;
    ASSERT_EQ(SmallestFile().size(), 1427u);
    files.Put(kCpsDataFile, SmallestFile());
    CpsStartup();
    EXPECT_EQ(CpsGetCompositeList(kCpsMenFaces, 2, 1)[0], 2);  // race 2 has no faces, so those of race 0 are used
    EXPECT_TRUE(CpsGetCompositeList(kCpsSkeletons, 0, 9).empty());
    EXPECT_TRUE(CpsGetCompositeList(kCpsSkeletons, 3, 1).empty());
    EXPECT_TRUE(CpsMatchesClass(8, 1, 15));
    for (CompositeId id : {0, 9}) EXPECT_EQ(std::pair(CpsGetClass(id), CpsIsItemComposite(id)), std::pair(20u, false));

    Files wanted;
    CpsCollectManifestFiles(Files{8, 9, 0, 1}, wanted);
    EXPECT_EQ(wanted, (Files{31006, 31012, 31007, 31001}));
    EXPECT_EQ(files.log.size(), 3u);
    wanted = {};
    CpsCollectAllFiles(wanted);
    EXPECT_EQ(Files(wanted.end() - 5, wanted.end()), (Files{31005, 31011, 31006, 31013, 31007}));
    CpsDataRelease();
}

TEST(CompositeFile, MayOnlyEndBetweenRecordsThatNoListNames) {
    const std::vector<uint8_t> whole = SmallestFile();
    for (size_t size = 0; size <= whole.size(); ++size)
        EXPECT_EQ(CpsDataParse({whole.data(), size}).has_value(),
                  size == whole.size() || (size >= kBreastplateAt && size < kBreastplateAt + 4))
            << size;
    EXPECT_TRUE(CpsDataParse(std::vector<uint8_t>{0}));
}

TEST(CompositeFile, NamesNothingThatCannotBe) {
    const std::pair<size_t, uint8_t> damages[] = {{kSkeletonIdAt, 0}, {kSkeletonIdAt, 9}, {kRecordsAt + 11, 0x80}};
    for (auto [at, value] : damages) {
        std::vector<uint8_t> file = SmallestFile();
        file[at] = value;
        EXPECT_FALSE(CpsDataParse(file)) << at;
    }
}

TEST(CompositeFileDeathTest, ABrokenFileEndsTheProgramAtItsStart) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    ModelArchive files;
    files.Put(kCpsDataFile, std::vector<uint8_t>{1, 0, 0});
    EXPECT_DEATH(CpsStartup(), "Failed to parse composite data file");
}

TEST(CompositeFile, IsCompiledFromItsText) {
    const std::string bytes =
        CompositesCompile("record 2\nlist 11\nman 50 skin 60 dyed\narmour 10 15\nwoman 51 clothes 70\nplain 52");
    const std::optional<CpsData> data = CpsDataParse({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    ASSERT_TRUE(data);
    using Slots = std::array<uint32_t, kCpsFileSlots>;
    EXPECT_EQ(data->List(kCpsMenFaces, 2, 10)[0], 2);
    EXPECT_EQ(data->records[2].files, (Slots{50, 0, 0, 60, 62}));
    EXPECT_EQ(data->records[13].files, (Slots{0, 0, 0, 0, 0, 51, 70, 0, 0, 0, 52}));
    EXPECT_EQ(std::pair(data->records[13].Class(), data->records[13].Profession()), std::pair(15u, 3u));
}

}  // namespace
