// What the functions of Model.h do. The real device draws the models, and the tests look at the middle of the screen.
#include <gmock/gmock.h>

#include <set>

#include "Engine/Model/ModelArrival.h"
#include "test/Engine/Model/ModelFixture.h"
#include "test/Engine/Model/ModelStage.h"

namespace {

using testing::ElementsAre;

constexpr uint32_t kRed = 1000001, kBlue = 1000002;
constexpr GrArgb kSeesRed = 0xFF0000, kSeesBlue = 0x0000FF;

class Models : public ModelStage {
protected:
    Models() {
        PutTexture(kRed, 0xFFFF0000);
        PutTexture(kBlue, 0xFF0000FF);
    }
    HModel Make(uint32_t id, const ModelRecords& records, uint32_t flags = 0) {
        return Keep(ModelCreate(PutModel(id, records), {}, flags));
    }
    HModel Make(uint32_t id, const char* text) { return Make(id, ModelParse(text)); }
    HModel MakeBox(uint32_t id = 5000) { return Make(id, "material red 1000001 unlit\nuse red\nbox 0 0 0 20 20 20"); }
};

// A sign that can't be seen until its bone moves it to the middle of the screen.
constexpr char kSign[] = R"(
    material red 1000001 unlit two-sided
    bone pole 0 0 0
    link 77 pole 0 0 40
    use red pole
    box 40 0 0 20 20 20
    sequence 3 4
    turn pole 0 0 0 0
    turn pole 4 0 0 0
    sequence 5 4
    move pole 0 -40 0 0
    move pole 4 -40 0 0
    sequence 9 2
    move pole 0 0 0 0
    move pole 1 -80 0 0
    move pole 2 0 0 0
)";

// A post out of sight, to which visible models are attached. Its texture is missing at first.
constexpr char kPost[] = R"(
    material late 1000003 unlit
    bone post 0 0 0
    link 77 post 0 0 0
    use late post
    box 300 0 0 20 20 20
)";

TEST_F(Models, HaveThePositionAndDirectionThatWereSet) {
    // The box is to the right of the model's origin, and in front of it.
    HModel model = Make(5000, "material red 1000001 unlit\nuse red\nbox 30 50 0 20 20 20");
    struct {
        Vec3 position, forward, up;
        bool isSeen;
    } cases[] = {
        {{0, 0, 0}, {0, 1, 0}, {0, 0, -1}, false},    {{-30, -50, 0}, {0, 1, 0}, {0, 0, -1}, true},
        {{-50, 30, 0}, {1, 0, 0}, {0, 0, -1}, true},  {{30, 50, 0}, {0, -1, 0}, {0, 0, -1}, true},
        {{-30, 0, 40}, {0, 0, -1}, {0, -1, 0}, true},  // the model lies on its back
        {{10, 30, 40}, {0, 0, -1}, {-1, 0, 0}, true},  // the model lies on its back, turned by 90°
        {{-30, -50, 0}, {0, 2, 0}, {0, 0, -1}, true},  // not a unit vector: the default direction
    };
    for (const auto& [position, forward, up, isSeen] : cases) {
        const ModelOrientation turn = ModelMakeOrientation(forward, up);
        ModelSetPosition(model, position, turn.forward, turn.up);
        EXPECT_EQ(Look(model) == kSeesRed, isSeen) << position.x << " " << position.y << " " << position.z;
    }
    EXPECT_EQ(files.log.size(), 1u);
}

TEST_F(Models, PlayTheirSequences) {
    HModel sign = Make(5000, kSign);
    EXPECT_EQ(Look(sign), kNothing);
    ModelPlaySequence(sign, 5, kModelPlayAtOnce);
    EXPECT_EQ(Look(sign), kSeesRed);
    ModelPlaySequence(sign, 3);  // the sequences blend for a fifth of a second
    EXPECT_EQ(Look(sign), kSeesRed);
    EXPECT_EQ(Look(sign, 0.25f), kNothing);
    ModelPlaySequence(sign, 1234567);  // unknown: the first sequence plays
    EXPECT_EQ(Look(sign, 0.25f), kNothing);

    ModelPlaySequence(sign, 9, kModelPlayAtOnce | kModelPlayOnce);
    EXPECT_EQ(Look(sign, 0.5f), kSeesRed);
    EXPECT_EQ(Look(sign, 0.5f), kNothing);
    EXPECT_EQ(Look(sign, 1), kNothing);
    EXPECT_EQ(Look(sign, 0.5f), kNothing);  // the sequence has ended
    ModelPlaySequence(sign, 9, kModelPlayAtOnce);
    EXPECT_EQ(Look(sign, 2.5f), kSeesRed);  // the sequence has begun again
    EXPECT_THAT(ModelGetSequenceIds(sign), ElementsAre(3, 5, 9));
}

TEST_F(Models, HoldOthersAtTheirLinkPoints) {
    HModel sign = Make(5000, kSign);
    HModel held = Make(5001, "material blue 1000002 unlit\nuse blue\nbox 0 0 -40 20 20 20");
    ModelSetPosition(held, {5000, 0, 0}, kModelForward);
    ModelAttach(sign, 77, held);
    EXPECT_EQ(Look(sign), kSeesBlue);
    ModelAttach(sign, 77, held);
    EXPECT_EQ(files.log.size(), 1u);
    ModelPlaySequence(sign, 5, kModelPlayAtOnce);  // the bone takes the blue model away, and brings the sign into view
    EXPECT_EQ(Look(sign), kSeesRed);
    ModelPlaySequence(sign, 3, kModelPlayAtOnce);
    EXPECT_EQ(Look(sign), kSeesBlue);
    ModelSetAlpha(sign, 0);
    EXPECT_EQ(Look(sign), kNothing);
    ModelSetAlpha(sign, 255);
    EXPECT_EQ(Look(sign), kSeesBlue);
    ModelDetach(sign, 77, held);
    EXPECT_EQ(Look(sign), kNothing);
}

// The post isn't notified when the model on it changes, but still has to show the change.
TEST_F(Models, ChangeEvenOnAModelThatStandsStill) {
    HModel post = Make(5000, kPost);
    HModel held = MakeBox(5001);
    ModelAttach(post, 77, held, kModelLinkOwnAlpha);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(Look(post), kSeesRed);
    ModelSetAlpha(held, 0);
    EXPECT_EQ(Look(post), kNothing);
    ModelSetAlpha(held, 255);
    EXPECT_EQ(Look(post), kSeesRed);
    EXPECT_EQ(Look(post, 0, kModelHide), kNothing);
}

TEST_F(Models, AreAsTransparentAsTheirParent) {
    HModel post = Make(5000, kPost);
    ModelSetAlpha(post, 0);
    Look(post);
    ModelAttach(post, 77, MakeBox(5001));
    EXPECT_EQ(Look(post), kNothing);
    ModelSetAlpha(post, 255);
    EXPECT_EQ(Look(post), kSeesRed);
}

TEST_F(Models, WithLateTexturesFadeInWithAllThatTheyHold) {
    constexpr uint32_t kLate = 1000003;
    MdlSuspendReadiness(false);
    HModel post = Make(5000, kPost), held = MakeBox(5001);
    ModelAttach(post, 77, held);
    EXPECT_EQ(Look(post), kNothing);
    PutTexture(kLate, 0xFF00FF00);
    for (int i = 0; i < 100 && ModelGet(post).presence < ModelPresence::kFadingIn; ++i) EXPECT_EQ(Look(post), kNothing);
    EXPECT_NEAR(Look(post, 0.01f) >> 16, 0x10, 8);
    EXPECT_NEAR(Look(post, 0.19f) >> 16, (0x10 + 0xFF) / 2, 4);
    EXPECT_EQ(Look(post, 0.2f), kSeesRed);
    MdlSuspendReadiness(true);
}

TEST_F(Models, DisappearWhenTheirSequenceEnds) {
    HModel box = MakeBox();
    HModel sign = Make(5001, kSign);
    HModel spark = Make(5002, R"(
        material blue 1000002 unlit
        use blue
        box 0 0 -40 20 20 20
        sequence 3 1
        move root 0 0 0 0
        move root 1 0 0 1
    )");
    ModelAttach(sign, 77, spark, kModelLinkUntilDone);
    EXPECT_EQ(Look(sign), kSeesBlue);
    Look(sign, 0.9f);
    Look(sign, 0.9f);
    EXPECT_EQ(Look(sign), kNothing);
    EXPECT_EQ(Look(box), kSeesRed);

    // Effects also end while nobody sees the sign, even if the player saw them begin.
    HModel smoke = Make(5003, R"(
        material blue 1000002 unlit
        particles blue size 1 life 0.5 0.5
        emitter sphere root 0 0 0 every 0.1
        sequence 3 1
    )");
    ModelAttach(sign, 77, smoke, kModelLinkUntilDone);
    Look(sign, 0.5f);
    auto hasSmokeAfter = [&](float seconds) {
        ModelUpdate(sign, nullptr, seconds);
        return !ModelGet(sign).links[0].children.empty();
    };
    EXPECT_TRUE(hasSmokeAfter(0.4f));
    EXPECT_TRUE(hasSmokeAfter(0.2f));  // the sequence ends
    EXPECT_TRUE(hasSmokeAfter(0.6f));  // the last particles fade
    EXPECT_FALSE(hasSmokeAfter(0));
}

// A second sequence over the first one: on all bones for a while, or only on some bones.
TEST_F(Models, PlayTwoSequencesAtOnce) {
    ModelRecords records = ModelParse(kSign);
    records.anim.boneSets = {{.sequence = 5, .set = 0, .bones = {1}}};
    HModel sign = Make(5000, records);
    const uint32_t wave = ModelFindSequences(sign, 5).first;
    ModelBlendSequence(sign, wave, {.start = 0, .duration = 1, .fadeIn = 0, .fadeOut = 0});
    EXPECT_EQ(Look(sign, 0.5f), kSeesRed);
    // A new blend replaces the one before it.
    ModelBlendSequence(sign, wave, {.start = 0, .duration = 9, .fadeIn = 0, .fadeOut = 0});
    EXPECT_EQ(Look(sign, 0.6f), kNothing);

    ModelPlayBoneSequence(sign, 5, 1);
    EXPECT_EQ(Look(sign, 1), kSeesRed);
    ModelPlayBoneSequence(sign, 9, 1);  // this sequence has no set of bones
    EXPECT_EQ(Look(sign, 1), kSeesRed);
    ModelStopBoneSequence(sign, 5);
    EXPECT_EQ(Look(sign), kNothing);

    // If a sequence begins while a blend has hardly begun, the model doesn't jump.
    ModelPlaySequence(sign, 5, kModelPlayAtOnce);
    ModelBlendSequence(sign, wave, {.start = 0, .duration = 2, .fadeIn = 1, .fadeOut = 1});
    ModelPlaySequence(sign, 3);
    EXPECT_EQ(Look(sign, 0.02f), kSeesRed);
    EXPECT_EQ(Look(sign, 0.3f), kNothing);
}

TEST_F(Models, GetWhatTheirSequencesAttachOncePerTurn) {
    ModelRecords spark = ModelParse("material blue 1000002 unlit\nuse blue\nbox 0 0 0 9 9 9\nsequence 3 60");
    spark.anim.attachKey = 77;
    ModelRecords records = ModelParse(kSign);
    records.anim.modelNames = {std::u16string(PutModel(5001, spark))};
    const MdlSequence& wave = *std::ranges::find(records.anim.sequences, 9u, &MdlSequence::id);
    records.anim.events = {{.time = wave.start + 50000, .kind = 0, .value = 0}};
    records.anim.boneSets = {{.sequence = 9, .set = 0, .bones = {0, 1}}};
    HModel sign = Make(5000, records);
    auto sparks = [&](float seconds) {
        Look(sign, seconds);
        return ModelGet(sign).links[0].children.size();
    };
    ModelPlaySequence(sign, 9, kModelPlayAtOnce);
    EXPECT_EQ(sparks(0.25f), 0u);
    EXPECT_EQ(sparks(0.5f), 1u);
    EXPECT_EQ(sparks(1.25f), 1u);  // the sequence ends exactly now
    EXPECT_EQ(sparks(0.25f), 1u);
    EXPECT_EQ(sparks(0.5f), 2u);
    ModelPlaySequence(sign, 3, kModelPlayAtOnce);
    ModelPlayBoneSequence(sign, 9, 1);
    EXPECT_EQ(sparks(0.75f), 3u);
}

TEST_F(Models, ShowOnlyWhatIsOnAndNearEnough) {
    ModelRecords records = ModelParse("material red 1000001 unlit\nuse red\nbox 0 0 0 90 20 90");
    static constexpr int32_t kTimes[] = {0, 50000};
    records.anim.visibilityTracks = {{.requiredTrack = 0, .isOnAtFirst = true, .times = kTimes}};
    records.geometry.visibilityLists = {{{MdlSwitchableKind::kMesh, 0}}};
    HModel blinking = Make(5000, records);
    EXPECT_EQ(Look(blinking), kSeesRed);
    EXPECT_EQ(Look(blinking, 0.6f), kNothing);
    EXPECT_EQ(Look(blinking, 0, kModelHideMeshes), kNothing);
    EXPECT_EQ(Look(blinking), kNothing);

    records.anim.visibilityTracks.clear();
    records.geometry.visibilityLists.clear();
    records.geometry.meshes[0].isDetail = true;
    records.anim.bounds[0] = {.radius = 1, .top = 2, .bottom = 0};  // a small model soon counts as far away
    HModel small = Make(5001, records), important = Make(5001, records, kModelFullDetail);
    for (HModel model : {small, important}) {
        EXPECT_EQ(Look(model), kSeesRed);
        ModelSetPositionOnly(model, {0, 200, 0});
        EXPECT_EQ(Look(model), model == important ? kSeesRed : kNothing);
    }
    ModelSetLodBias(true);
    EXPECT_EQ(Look(small), kSeesRed);
    ModelSetLodBias(false);
}

// As on water, the texture flows whatever sequence the model plays.
TEST_F(Models, CanHaveTexturesThatFlow) {
    constexpr uint32_t kStriped = 1000004, kFlow = 6;
    TestImage stripes(kImgArgb8888, {4, 4}, 1);
    for (uint32_t i = 0; i < 16; ++i) stripes.At(i % 4, i / 4) = i % 4 < 2 ? 0xFFFF0000 : 0xFF0000FF;
    Array<uint8_t> bytes;
    ImgTgaWrite(stripes, bytes);
    files.Put(kStriped, {bytes.Data(), bytes.Count()});

    ModelRecords water = ModelParse("material water 1000004 unlit\nuse water\nbox 5 0 0 40 20 40");
    static constexpr int32_t kTimes[] = {0, 100000};
    static constexpr Vec3 kPlaces[] = {{0, 0, 0}, {1, 0, 0}};
    water.anim.textureAnims = {
        {.id = kFlow, .pivot = {0.5f, 0.5f, 0}, .flags = kMdlTextureAnimLoops, .translation = {kTimes, kPlaces}}};
    water.geometry.materials[0].stages[0].textureAnim = kFlow;
    water.geometry.materials[0].stages[0].flags |= kGrStageHasTransform;
    HModel model = Make(5000, water);
    std::set<GrArgb> seen;
    for (int i = 0; i < 8; ++i) seen.insert(Look(model, 0.125f));
    EXPECT_TRUE(seen.contains(kSeesRed) && seen.contains(kSeesBlue));
}

// Effects have coordinates of their own. Still, they must appear in the right place, wherever the model and its bones
// are.
TEST_F(Models, HaveTheirEffectsInPlace) {
    ModelRecords bolt = ModelParse(R"(
        material blue 1000002 unlit two-sided
        bone from 0 0 0
        link 1 from -90 0 10
        link 2 from 90 0 10
    )");
    MdlLightning& lightning = bolt.geometry.lightning.emplace_back();
    lightning.life = {1000, 1000};
    lightning.halfWidth = 20;
    lightning.points = 3;
    lightning.sources.push_back({{{}, 0.01f}, 0});
    lightning.targets.push_back({{}, 1});
    HModel between = Make(5000, bolt);
    ModelSetPosition(between, {0, 30, 0}, kModelForward);
    Look(between, 0.05f);
    EXPECT_EQ(Look(between, 0.05f), kSeesBlue);
    bolt.geometry.lightning[0].isBetweenParams = true;
    HModel aimed = Make(5001, bolt);
    ModelSetPosition(aimed, {0, 500, 500}, kModelForward);
    ModelSetEffectParam(aimed, ModelParam::kFrom, {-90, 0, -10, 0});
    ModelSetEffectParam(aimed, ModelParam::kTo, {90, 0, -10, 0});
    Look(aimed, 0.05f);
    EXPECT_EQ(Look(aimed, 0.05f), kSeesBlue);

    for (uint32_t slot : {1u, kMdlNoBone}) {
        SCOPED_TRACE(slot);
        ModelRecords smoke = ModelParse(R"(
            material blue 1000002 unlit
            bone pole 0 0 0
            particles blue size 30 life 100 100
            emitter sphere pole 40 0 10 every 0.01
            sequence 5 4
            move pole 0 -40 0 0
            move pole 4 -40 0 0
        )");
        smoke.geometry.clouds[0].transformSlot = slot;
        HModel moved = Make(slot == kMdlNoBone ? 5002 : 5003, smoke);
        Look(moved, 0.05f);
        EXPECT_EQ(Look(moved, 0.05f), kSeesBlue);
    }
}

TEST_F(Models, ThatCannotBeShownArePillars) {
    HModel missing = Keep(ModelCreate(FileIdToName(6000), {}));
    EXPECT_FALSE(ModelIsBuilt(missing));
    EXPECT_EQ(Look(missing), 0xFFFFFFu);
    // All functions accept the missing model.
    HModel box = MakeBox();
    ModelPlaySequence(missing, 3);
    ModelAttach(missing, 77, box);
    ModelSetAlpha(missing, 3);
    EXPECT_TRUE(ModelGetLinkPoints(missing, 77).empty());
    EXPECT_EQ(Look(missing), 0xFFFFFFu);
}

TEST_F(Models, AreCreatedAgainOnceTheirSharedSequencesHaveArrived) {
    ModelRecords records = ModelParse("merge 5001\nmaterial red 1000001 unlit\nuse red\nbox 0 0 0 20 20 20");
    records.anim.sequences.clear();
    const FileName name = files.Put(5000, ModelWriteCompactFile(records));
    const HModel early = Keep(ModelCreate(name, {}));
    files.log.clear();
    const HModel second = Keep(ModelCreate(name, {}));
    EXPECT_THAT(files.log, ElementsAre()) << "in a crowd, the file is read only once";
    EXPECT_FALSE(ModelIsBuilt(second) || ModelMissingFilesArrived(second));
    files.Put(5001, ModelCompile("sequence 3 1"));
    EXPECT_TRUE(ModelMissingFilesArrived(early));
    const HModel late = Keep(ModelCreate(name, {}));
    EXPECT_TRUE(ModelIsBuilt(late));
    EXPECT_FALSE(ModelMissingFilesArrived(late));
}

TEST_F(Models, PlayWithEverythingThatAFileCanHold) {
    ModelRecords records = MakeTestModel();
    records.anim.events.clear();
    records.geometry.shaderMaterials.clear();
    records.geometry.constants.clear();
    HModel model = Keep(ModelCreate(PutModel(5000, records), {}));
    ASSERT_TRUE(ModelIsBuilt(model));
    ModelPlaySequence(model, 3);
    for (int i = 0; i < 100; ++i) Look(model, 0.05f);
    EXPECT_GT(ModelStopEmitters(model, true), 0);
}

// Each of these numbers would end the program if it reached the graphics layer.
TEST_F(Models, SurviveOddValuesInTheirFiles) {
    static constexpr int32_t kTimes[] = {0, 50000};
    static constexpr Vec3 kFlat[] = {{1, 1, 0}, {-1, 1, 1}};
    struct {
        const char* name;
        void (*change)(ModelRecords&);
    } cases[] = {
        {"bones without height",
         [](ModelRecords& m) {
             m.anim.bones[1].scale = {kTimes, kFlat};
         }},
        {"a directional light with a range",
         [](ModelRecords& m) {
             m.geometry.lights[0].kind = GrLightKind::kDirectional;
             m.geometry.lights[0].far = 100;
         }},
        {"link points that aren't there", [](ModelRecords& m) { m.geometry.emitters[0].place.linkPoint = 99; }},
        {"a texture transform that isn't there",
         [](ModelRecords& m) {
             m.anim.textureAnims.clear();
             for (MdlMaterial& material : m.geometry.materials)
                 for (MdlStage& stage : material.stages) {
                     stage.textureAnim = 99;
                     stage.flags |= kGrStageHasTransform;
                 }
         }},
        {"a cube texture where others are painted",
         [](ModelRecords& m) {
             m.geometry.materials[0].stages[0].isCube = true;
             m.geometry.materials[0].stages[0].slot = 1;
         }},
        {"a model that is attached to itself",
         [](ModelRecords& m) {
             m.anim.attachKey = 0x8EBF;
             m.anim.modelNames = {std::u16string(FileIdToName(5000))};
         }},
    };
    for (const auto& [name, change] : cases) {
        SCOPED_TRACE(name);
        ModelRecords records = MakeTestModel();
        records.anim.events.clear();
        change(records);
        if (!records.anim.modelNames.empty()) records.anim.events = {{.time = kMdlAlways, .kind = 0, .value = 0}};
        HModel model = ModelCreate(PutModel(5000, records), {});
        for (int i = 0; i < 3; ++i) Look(model, 0.1f);
        ModelResetTexture(model, 1);
        HandleClose(model);
        ModelFileFlush();
    }
}

}  // namespace
