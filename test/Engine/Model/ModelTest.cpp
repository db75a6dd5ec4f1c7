// Models as their owners use them: on the real device, by what is seen in the middle of the screen.
#include <gmock/gmock.h>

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
    HModel Make(uint32_t id, const char* text) { return Keep(ModelCreate(PutModel(id, ModelParse(text)), {})); }
    HModel MakeBox(uint32_t id = 5000) { return Make(id, "material red 1000001 unlit\nuse red\nbox 0 0 0 20 20 20"); }
};

// A flag that lies aside until its bone turns it into view.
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

TEST_F(Models, StandAndLookWhereTheyAreTold) {
    // The box lies to the right of its model's middle, and in front of it.
    HModel model = Make(5000, "material red 1000001 unlit\nuse red\nbox 30 50 0 20 20 20");
    struct {
        Vec3 position, forward, up;
        bool isSeen;
    } cases[] = {
        {{0, 0, 0}, {0, 1, 0}, {0, 0, -1}, false},    {{-30, -50, 0}, {0, 1, 0}, {0, 0, -1}, true},
        {{-50, 30, 0}, {1, 0, 0}, {0, 0, -1}, true},  {{30, 50, 0}, {0, -1, 0}, {0, 0, -1}, true},
        {{-30, 0, 40}, {0, 0, -1}, {0, -1, 0}, true},  // it lies on its back,
        {{10, 30, 40}, {0, 0, -1}, {-1, 0, 0}, true},  // or looks up and leans to the side
        {{-30, -50, 0}, {0, 2, 0}, {0, 0, -1}, true},  // no direction: as if nothing was said
    };
    for (const auto& [position, forward, up, isSeen] : cases) {
        ModelSetPosition(model, position, forward, up);
        EXPECT_EQ(Look(model) == kSeesRed, isSeen) << position.x << " " << position.y << " " << position.z;
    }
    EXPECT_EQ(files.log.size(), 1u);
}

TEST_F(Models, PlayTheirSequences) {
    HModel sign = Make(5000, kSign);
    EXPECT_EQ(Look(sign), kNothing);
    ModelPlaySequence(sign, 5, kModelPlayAtOnce);
    EXPECT_EQ(Look(sign), kSeesRed);
    ModelPlaySequence(sign, 3);  // it gets there in a fifth of a second
    EXPECT_EQ(Look(sign), kSeesRed);
    EXPECT_EQ(Look(sign, 0.25f), kNothing);
    ModelPlaySequence(sign, 1234567);  // unknown: the first one
    EXPECT_EQ(Look(sign, 0.25f), kNothing);

    ModelPlaySequence(sign, 9, kModelPlayAtOnce | kModelPlayOnce);
    EXPECT_EQ(Look(sign, 0.5f), kSeesRed);
    EXPECT_EQ(Look(sign, 0.5f), kNothing);
    EXPECT_EQ(Look(sign, 1), kNothing);
    EXPECT_EQ(Look(sign, 0.5f), kNothing);  // it has ended
    ModelPlaySequence(sign, 9, kModelPlayAtOnce);
    EXPECT_EQ(Look(sign, 2.5f), kSeesRed);  // it has begun again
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
    ModelPlaySequence(sign, 5, kModelPlayAtOnce);  // the bone takes it along, and the sign comes into view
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

TEST_F(Models, GoWhenTheyAreDone) {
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
}

TEST_F(Models, OfFilesThatCanNotBeShownAreAPillar) {
    HModel missing = Keep(ModelCreate(FileIdToName(6000), {}));
    EXPECT_FALSE(ModelIsBuilt(missing));
    EXPECT_EQ(Look(missing), 0xFFFFFFu);
    // All calls still work.
    HModel box = MakeBox();
    ModelPlaySequence(missing, 3);
    ModelAttach(missing, 77, box);
    ModelSetAlpha(missing, 3);
    EXPECT_TRUE(ModelGetLinkPoints(missing, 77).empty());
    EXPECT_EQ(Look(missing), 0xFFFFFFu);
}

TEST_F(Models, WithAllThatAFileCanHoldGoThroughTheirTime) {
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

// Each of these numbers ends the program when it reaches the graphics layer.
TEST_F(Models, SurviveWhatTheirFilesAskFor) {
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
        {"a model that holds itself",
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
        HandleClose(model);
        ModelFileFlush();
    }
}

}  // namespace
