#include <gtest/gtest.h>

#include "Base/rtl/Riff.h"
#include "Engine/Model/Format/MdlFormat.h"
#include "Engine/Model/MdlFile.h"
#include "test/Base/rtl/TestClock.h"
#include "test/Engine/Model/ModelArchive.h"
#include "test/Engine/Model/ModelFixture.h"

namespace {

class MdlFiles : public ::testing::Test {
protected:
    // The model also has the sequences of the file `merged`.
    FileName Put(uint32_t id, const ModelRecords& model, uint32_t merged = 0) {
        const std::string bytes = ModelWriteExpandedFile(model);
        HRiff riff = RiffOpen(kRiffWritable, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
        if (merged) {
            Array<uint8_t>& names = RiffBeginChunk(riff, kMdlMergedNamesChunk);
            const uint32_t count = 1;
            const std::u16string name(FileIdToName(merged));
            names.Append(reinterpret_cast<const uint8_t*>(&count), sizeof count);
            names.Append(reinterpret_cast<const uint8_t*>(name.c_str()), uint32_t(2 * name.size() + 2));
            RiffEndChunk(riff, kMdlMergedNamesChunk);
        }
        Array<uint8_t> all;
        RiffWrite(riff, all);
        HandleClose(riff);
        return files.Put(id, {all.Data(), all.Count()}, kMdlStreamModel);
    }

    ModelArchive files;
    std::vector<std::string>& log = files.log;
};

TEST_F(MdlFiles, AreLoadedOnceAndKeptForAWhile) {
    TestClock clock;
    const FileName name = Put(5000, MakeTestModel());
    ModelFiles files = ModelFileLoad(name);
    EXPECT_EQ(files.anim->bones.size(), 4u);
    EXPECT_EQ(files.geometry->meshes.size(), 1u);
    EXPECT_EQ(ModelFileLoad(name, kModelAnim).anim, files.anim);

    const ModelFileAnim* anim = files.anim.get();
    files = {};
    TimeOverrideAdvance(1000);
    ModelFileSweep();
    EXPECT_EQ(ModelFileLoad(name).anim.get(), anim);
    TimeOverrideAdvance(1001);
    ModelFileSweep();
    EXPECT_FALSE(ModelFileIsCached(kModelAnim, name));
    EXPECT_TRUE(log.empty());
}

TEST_F(MdlFiles, ThatCantBeReadStayEmpty) {
    ModelRecords still = MakeTestModel();
    still.anim.sequences.clear();
    const ModelFiles files = ModelFileLoad(Put(5000, still));
    EXPECT_TRUE(files.anim->bones.empty());
    EXPECT_EQ(files.anim->bounds[0].top, 72);
    EXPECT_EQ(files.geometry->meshes.size(), 1u) << "the geometry must still load";
    EXPECT_EQ(log, (std::vector<std::string>{"Model: load failed on '0x001388' (8)", "Model: rebloating '0x001388'",
                                             "Model: load failed on '0x001388' (8)"}));

    log.clear();
    EXPECT_TRUE(ModelFileLoad(FileIdToName(5001)).anim->sequences.empty());
    EXPECT_EQ(log, (std::vector<std::string>{"Model: file '0x001389' could not be opened (2)"}));
}

TEST_F(MdlFiles, TakeSequencesFromOthersWithTheSameBones) {
    ModelRecords taking = MakeTestModel();
    taking.anim.sequences[0].file = 1;
    Put(5000, MakeTestModel());
    const ModelFiles files = ModelFileLoad(Put(5001, taking, 5000));
    ASSERT_EQ(files.anim->mergedFiles.size(), 1u);
    EXPECT_EQ(files.anim->mergedFiles[0], ModelFileLoad(FileIdToName(5000), kModelAnim).anim);

    taking.anim.bones.pop_back();
    taking.anim.boneSets.clear();
    EXPECT_TRUE(ModelFileLoad(Put(5002, taking, 5000)).anim->sequences.empty());
    EXPECT_TRUE(ModelFileLoad(Put(5003, MakeTestModel(), 5003)).anim->sequences.empty()) << "a file can't merge itself";
}

TEST_F(MdlFiles, HaveNoImpostorWhenTheyAreSmallOrFlat) {
    const struct {
        float height;
        size_t triangles;
        bool hasImpostor;
    } cases[] = {{50, 100, true}, {1.5f, 100, false}, {50, 99, false}};
    uint32_t id = 5000;
    for (const auto& [height, triangles, hasImpostor] : cases) {
        ModelRecords model = ModelParse("material wood 1000001\nuse wood\nbox 0 0 0 9 9 9");
        model.anim.flags = kMdlAnimHasImpostor;
        model.anim.bounds[0] = {9, height, 0};
        const std::vector<uint16_t> corners(3 * triangles);
        std::ranges::fill(model.geometry.meshes[0].levels, corners);
        EXPECT_EQ(bool(ModelFileLoad(Put(id++, model)).anim->flags & kMdlAnimHasImpostor), hasImpostor) << height;
    }
}

}  // namespace
