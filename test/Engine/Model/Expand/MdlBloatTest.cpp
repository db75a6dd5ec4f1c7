#include <gmock/gmock.h>

#include "Base/rtl/Crc.h"
#include "Engine/Model/Expand/MdlBloat.h"
#include "Engine/Model/Expand/MdlDecomp.h"
#include "Engine/Model/Format/MdlChunks.h"
#include "Engine/Model/MdlFile.h"
#include "Engine/Model/MdlKeys.h"
#include "sample/pack/ModelWrite.h"
#include "test/Engine/Model/ModelArchive.h"
#include "test/Engine/Model/ModelFixture.h"
#include "test/Engine/Model/SmallestModel.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

using Print = std::pair<size_t, uint32_t>;
Print PrintOf(ByteCursor bytes) { return {bytes.size(), CrcCompute(0, bytes.data(), bytes.size())}; }

class MdlExpansion : public testing::Test {
protected:
    static std::vector<uint8_t> Stream(uint32_t id, MdlStream stream) {
        return FileLoad(FileIdStreamToName(id, stream));
    }
    ModelFiles Load(uint32_t id, const std::string& text) { return ModelFileLoad(files.Put(id, ModelCompile(text))); }
    ModelArchive files;
};

TEST_F(MdlExpansion, MakesTheKnownBytesOfTheSmallestFiles) {
    const Array<uint8_t> box = MakeSmallestModel(1), lidded = MakeSmallestModel(2);
    ASSERT_EQ(PrintOf(box), Print(808, 0x400059C2));
    ASSERT_EQ(PrintOf(lidded), Print(858, 0xAD85656C));
    EXPECT_TRUE(MdlBloat(5000, box));
    EXPECT_EQ(PrintOf(Stream(5000, kMdlStreamModel)), Print(1157, 0x1B704628));
    EXPECT_EQ(PrintOf(Stream(5000, kMdlStreamCollision)), Print(25, 0x84D74D90));

    const ModelFiles loaded = ModelFileLoad(files.Put(5001, lidded));
    const std::vector<uint8_t> expanded = Stream(5001, kMdlStreamModel);
    const MdlChunks chunks{ByteCursor(expanded)};
    EXPECT_EQ(PrintOf(chunks[kMdlGeometryChunk]), Print(1089, 0xB3A86EE4));
    EXPECT_EQ(chunks[kMdlAnimChunk].size(), 215u);
    for (const auto& [time, corner] : {std::pair(0, Vec2{36, 36}), {25000, {50.91f, 0}}, {50000, {36, -36}}}) {
        GrMatrix turn;
        QuatToMatrix(turn.m, MdlEvaluateRotation(loaded.anim->bones[1].rotation, time), {});
        turn.flags = kGrMatrixRotate;
        const Vec3 turned = GrTransForwardPoint(turn, {36, 36, -72});
        EXPECT_LT(Vec3LengthSquared(turned - Vec3{corner.x, corner.y, -72}), 0.0003f) << time;
    }
}

TEST_F(MdlExpansion, DecodesTimesAndAngles) {
    const struct {
        std::vector<uint8_t> code;
        bool isTime;
        uint32_t last, beforeLast, value;
        const char* error = nullptr;
    } cases[] = {
        {{0x41}, true, 10, 7, 14},
        {{0x01}, true, 10, 7, 12},
        {{0x3F}, true, 10, 10, 0u - 53},
        {{0x80, 0xF1, 0x04}, true, 100000, 50000, 110000},
        {{0x04}, true, 10, 7, 0, "lvl(5)"},
        {{0xC0, 0x80}, true, 0, 0, 0, "lvl(1)"},
        {{0xC0, 0x80, 0x80, 0x80, 0x20}, true, 0, 0, 0, "lvl(4)"},
        {{0x80, 0x01}, false, 7, 0, 71},
        {{0xC0, 0x81, 0x01}, false, 0, 0, 65536 - 8256},
        {{}, false, 0, 0, 0, "lvl(0)"},
        {{0x80}, false, 0, 0, 0, "lvl(1)"},
        {{0x80, 0x80, 0x08}, false, 0, 0, 0, "lvl(3)"},
    };
    for (const auto& c : cases) {
        MsReader in(c.code);
        const uint32_t value = c.isTime ? ExpandUnsignedDeltaDeltaVLEToDword(in, c.last, c.beforeLast)
                                        : ExpandSignedDeltaVLEToWord(in, uint16_t(c.last));
        ASSERT_EQ(in.Ok(), !c.error) << c.value;
        if (c.error)
            EXPECT_THAT(files.log.back(), HasSubstr(c.error));
        else
            EXPECT_EQ(value, c.value);
    }
}

// Expanding a compact file must give the same as writing the expanded form directly.
TEST_F(MdlExpansion, CarriesEverySectionOver) {
    ModelRecords model = MakeTestModel();
    const ModelFiles loaded = ModelFileLoad(files.Put(5000, ModelWriteCompactFile(model)));
    ASSERT_THAT(files.log, ElementsAre());
    ModelRecords again = {*loaded.anim, *loaded.geometry}, direct = ReadBack(ModelWriteExpandedFile(model));
    const Vec4 turn = again.anim.bones[2].rotation.values.back(), wanted = direct.anim.bones[2].rotation.values.back();
    EXPECT_NEAR(turn.z, wanted.z, 1e-4);
    EXPECT_EQ(again.geometry.meshes[0].vertexCount, direct.geometry.meshes[0].vertexCount);
    // Doesn't compare values that are packed or computed again, because their last bits may differ.
    again.anim.bones[2].rotation = direct.anim.bones[2].rotation;
    again.geometry.meshes[0].vertices = direct.geometry.meshes[0].vertices;
    again.geometry.cloth = direct.geometry.cloth;
    EXPECT_EQ(ModelWriteExpandedFile(again), ModelWriteExpandedFile(direct));
}

TEST_F(MdlExpansion, LeavesOutAChunkWithAByteTooManyAndGoesOn) {
    const Array<uint8_t> geometry = MakeSmallestGeometry(1);
    const std::string file =
        ModelWriteChunks(kRiffModel, {{kMdlSourceGeometryChunk, std::string(geometry.begin(), geometry.end()) + "x"},
                                      {kMdlSourceUnusedChunk, std::string("\1\0\0\0ok", 6)}});
    EXPECT_FALSE(MdlBloat(5000, FileLoad(files.Put(5000, file))));
    EXPECT_THAT(files.log,
                ElementsAre("Model Decomp failed on '0x001388' chunk 3000 size 670 flags 0", HasSubstr("checksum")));
    const std::vector<uint8_t> expanded = Stream(5000, kMdlStreamModel);
    EXPECT_TRUE(MdlChunks(ByteCursor(expanded))[kMdlGeometryChunk].empty());
    EXPECT_EQ(MdlChunks(ByteCursor(expanded))[kMdlUnusedChunk].size(), 6u);
}

TEST_F(MdlExpansion, LeavesPicturesToASecondStep) {
    ModelRecords model = ModelParse("");
    model.image = "picture";
    const std::vector<uint8_t> source = FileLoad(files.Put(5000, ModelWriteCompactFile(model)));
    void* job = nullptr;
    EXPECT_TRUE(MdlBloat(5000, source, &job));
    EXPECT_TRUE(job && !Stream(5000, kMdlStreamModel).empty() && Stream(5000, kMdlStreamUiImpostor).empty());
    EXPECT_TRUE(MdlBloat(5000, source, &job));
    EXPECT_FALSE(job);
    EXPECT_EQ(Stream(5000, kMdlStreamUiImpostor).size(), 16u + 7);
}

TEST_F(MdlExpansion, MakesCoarserLevelsWhereTheySaveEnough) {
    const ModelFiles loaded =
        Load(5000, "reduce 1 6\nmaterial a 1\nmaterial b 2\nuse a\nball 0 0 0 20\nuse b\nbox 0 0 0 90 90 90");
    const MdlMesh &ball = loaded.geometry->meshes[0], &box = loaded.geometry->meshes[1];
    EXPECT_LT(ball.levels[2].size(), ball.levels[1].size());
    EXPECT_GT(ball.levels[2].size(), 0u);
    EXPECT_EQ(box.levels[2].size(), 36u);
}

TEST_F(MdlExpansion, MergesFilesThatNameEachOtherWithAllTheirCues) {
    auto text = [](const char* head, const char* cue) {
        std::string lines = head;
        for (int i = 0; i < 200; ++i) lines += cue;
        return lines;
    };
    files.Put(5001, ModelCompile(text("merge 5000\nsequence 9 4\nsequence 2 1\n", "cue 0.5 22\n")));
    files.Put(5002, ModelCompile("bone more 0 0 0\nsequence 3 1"));
    const ModelFiles loaded =
        Load(5000, text("merge 5001\nmerge 5002\nsound 2 0.25 700 0 0 0 0\nsound 3 0 700 0 0 0 0\n"
                        "ambient 701 0 0 0 0\nsequence 9 1\n",
                        "cue 0.5 99\n"));
    const std::vector<MdlSequence>& sequences = loaded.anim->sequences;
    ASSERT_EQ(sequences.size(), 2u);
    EXPECT_EQ(std::tuple(sequences[0].id, sequences[0].file, sequences[0].cues.size()), std::tuple(2u, 1u, 200u));
    EXPECT_EQ(std::tuple(sequences[1].id, sequences[1].file, sequences[1].cues.size()), std::tuple(9u, 0u, 200u));
    EXPECT_EQ(sequences[0].cues.back().value, 22u);
    EXPECT_THAT(loaded.anim->soundKeys, ElementsAre(testing::Field(&MdlSoundKey::sequence, 0),
                                                    testing::Field(&MdlSoundKey::sequence, 0x10000)));
    for (const char* message : {"MdlBloat: unable to find anim file 0x1388", "MdlBloat: Animation counts differ",
                                "Model (0x001388): Sound effect missing sequence 3:0"})
        EXPECT_THAT(files.log, testing::Contains(message));
}

TEST_F(MdlExpansion, FollowsMergedFilesThatAreReplacedByNewerVersions) {
    files.Put(5001, ModelCompile("sequence 2 1\nsequence 3 1"));
    Load(5000, "merge 5001\nsequence 9 1");
    ModelFiles old = ModelFileLoad(FileIdToName(5001));
    FileArchiveRemoveId(nullptr, 5001);
    files.Put(5001, ModelCompile("sequence 2 4\nsequence 3 1\nsequence 4 1"));
    // While others use the old version, so do new models.
    EXPECT_EQ(Load(5002, "merge 5001").anim->mergedFiles, std::vector{old.anim});
    old = {};
    ModelFileFlush();

    const ModelFiles model = ModelFileLoad(FileIdToName(5000)), newer = ModelFileLoad(FileIdToName(5001));
    ASSERT_EQ(model.anim->sequences.size(), 4u);  // also the new one
    for (size_t i = 0; i < 3; ++i) {
        const MdlSequence &shown = model.anim->sequences[i], &own = newer.anim->sequences[i];
        EXPECT_EQ(std::tuple(shown.id, shown.start, shown.end), std::tuple(own.id, own.start, own.end));
    }
}

TEST_F(MdlExpansion, TakesSharedSequencesWhenTheirFileArrivesLate) {
    const FileName name = files.Put(5000, ModelCompile("merge 5001\nsequence 9 1"));
    const std::string shared = ModelCompile("sequence 2 1");
    for (size_t count : {1, 2, 1, 2}) {  // the shared file is missing at first, and again while a new version arrives
        if (count == 2)
            files.Put(5001, shared);
        else
            FileArchiveRemoveId(nullptr, 5001);
        for (int round = 0; round < 2; ++round) {
            files.log.clear();
            ModelFileFlush();
            EXPECT_EQ(ModelFileLoad(name).anim->sequences.size(), count);
        }
        EXPECT_THAT(files.log, Not(Contains(HasSubstr("rebloating")))) << "it is expanded again only once";
    }
}

TEST_F(MdlExpansion, GivesClothACoarseMeshThatTheRestFollowsFrom) {
    const ModelFiles loaded = Load(5000, "material a 1\ncloth a root 0 0 80 40 80 4 8");
    const MdlCloth& cloth = loaded.geometry->cloth.at(0);
    auto position = [&](size_t i) {
        Vec3 p;
        std::memcpy(&p, static_cast<const uint8_t*>(cloth.particles) + 20 * i, sizeof p);
        return p;
    };
    ASSERT_GT(cloth.coarseCount, cloth.pinnedCount);
    EXPECT_LE(cloth.coarseIndices.size(), cloth.indices.size() * 3 / 4);
    for (uint32_t pinned = 0; pinned < 5; ++pinned) EXPECT_EQ(position(pinned).z, -80);
    for (size_t i = 0; i < cloth.particleCount - cloth.coarseCount; ++i) {
        Vec3 miss = position(cloth.coarseCount + i);
        for (size_t k = 3 * i; k < 3 * i + 3; ++k)
            miss -= position(cloth.followedParticles[k]) * cloth.followWeights[k];
        EXPECT_LT(Vec3LengthSquared(miss), 0.01f) << i;
    }
    // A cloth of two triangles has five edges and a bend between the triangles. It keeps the length of each, except for
    // the edge between the pinned corners, which can't change.
    EXPECT_EQ(
        Load(5001, "material a 1\ncloth a root 0 0 80 40 80 1 1").geometry->cloth.at(0).constraints.lengths.size(), 5u);
}

TEST_F(MdlExpansion, RefusesCoarseClothThatHangsOnNothing) {
    const uint16_t apart[] = {0, 1, 2, 4, 3, 5}, joined[] = {0, 1, 2, 2, 3, 4};
    EXPECT_TRUE(MdlClothValidate(5, joined, 1));
    EXPECT_FALSE(MdlClothValidate(6, std::span(apart).subspan(3), 1));
    EXPECT_FALSE(MdlClothValidate(6, apart, 1));
    EXPECT_THAT(files.log, ElementsAre("Cloth edge (3, 4) is not connected to a locked vertex."));
}

}  // namespace
