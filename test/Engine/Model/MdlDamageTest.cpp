// Whatever a file server sends, the game goes on.
#include <gtest/gtest.h>

#include <cmath>

#include "test/Engine/Model/ModelFixture.h"
#include "test/Engine/Model/ModelTrial.h"
#include "test/Engine/Model/SmallestModel.h"

namespace {

ByteCursor BytesOf(const std::string& file) { return {reinterpret_cast<const uint8_t*>(file.data()), file.size()}; }

TEST(MdlDamage, TruncatedFilesAndChangedWordsDoNoHarm) {
    ModelTrial trial;
    for (uint32_t bones : {1, 2}) {
        const Array<uint8_t> good = MakeSmallestModel(bones);
        ASSERT_TRUE(trial.Try(good));
        for (uint32_t size = 0; size < good.Count(); size += bones)
            EXPECT_FALSE(trial.Try({good.Data(), size})) << size;
        for (uint32_t at = 1; at + 4 <= good.Count(); at += 4)
            for (int byte : {0, 0xFF}) {
                Array<uint8_t> damaged = good;
                std::memset(&damaged[at], byte, 4);
                trial.Try(damaged);
            }
    }
}

TEST(MdlDamage, OddFilesThatLoadAreShown) {
    static constexpr int32_t kTimes[] = {0, 50000};
    static constexpr Vec3 kNoNumbers[] = {{NAN, 1, 1}, {1, NAN, 1}}, kUneven[] = {{1, 2, 3}, {3, 2, 1}};
    void (*const cases[])(ModelRecords&) = {
        [](ModelRecords&) {},  // unchanged: an event attaches the model to itself
        [](ModelRecords& m) { m.anim.events.resize(40, m.anim.events[0]); },
        [](ModelRecords& m) {
            m.anim.colorTracks[0] = {{}, 1};
        },
        [](ModelRecords& m) {
            m.geometry.clouds[0].sizeTrackId = 9;
            m.anim.sizeTracks[0] = {{}, 9};
        },
        [](ModelRecords& m) {
            m.anim.bones[1].scale = {kTimes, kNoNumbers};
        },
        [](ModelRecords& m) {
            m.geometry.streaks[0].transformSlot = 1;
            m.anim.bones[1].scale = {kTimes, kUneven};
        },
        [](ModelRecords& m) {
            const MdlBone deeper = {.flags = kMdlBoneFacesView, .scale = {kTimes, kUneven}};
            m.anim.bones.resize(m.anim.bones.size() + 23, deeper);
        },
    };
    ModelTrial trial;
    for (size_t i = 0; i < std::size(cases); ++i) {
        ModelRecords model = MakeTestModel();
        AddTrialExtras(model);
        cases[i](model);
        EXPECT_TRUE(trial.Try(BytesOf(ModelWriteCompactFile(model)))) << i;
    }
    EXPECT_TRUE(trial.Try(BytesOf(ModelCompile(kTestPiece))));
    const Owned inverted(ModelCreate(trial.files.Put(6000, ModelCompile("scale -2")), {}));
    EXPECT_EQ(ModelGetFileScale(inverted), 1);
}

}  // namespace
