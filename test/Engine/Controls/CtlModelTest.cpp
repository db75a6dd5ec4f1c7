#include "Engine/Controls/CtlModel.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Model/MdlMaterial.h"
#include "sample/pack/Model.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Engine/Model/ModelArchive.h"
#include "test/scene/Shapes.h"

namespace {

struct Content {  // a base class, so that the files exist before the interface
    ModelArchive files;
};
class CtlModels : protected Content, public ControlTest {
protected:
    // Returns the number of draw calls for the next picture.
    size_t Draws() {
        Forget();
        Step();
        return Recorded<GrCmdDrawBatch>().size();
    }
    static HGrModel MakeSquare() {
        HGrGeoset net = MakeNet(1, 1, [](float u, float v) {
            return NetVertex{{u - 0.5f, 0, v - 0.5f}, {0, -1, 0}, {u, v}};
        });
        HGrTexture white = GrTextureCreateSolid(0xFFFFFFFF);
        const GrMaterialStage stage = {.texture = white, .flags = kLitStage};
        HGrMaterial material = GrMaterialCreate({&stage, 1});
        HGrModel square = MakeModel(net, material);
        for (HandleRec* used : std::initializer_list<HandleRec*>{net, white, material}) HandleClose(used);
        return square;
    }
};

TEST_F(CtlModels, MoveInALightThatShinesOnNothingElse) {
    constexpr uint32_t kStay = 3, kHide = 5;
    const std::string bytes = ModelCompile(R"(
        material wood 1000001
        use wood
        box 0 0 0 20 20 20
        sequence 3 1
        sequence 5 1
        move root 0 5000 0 0
        move root 1 5000 0 0
    )");
    const FileName file = files.Put(5000, bytes);
    MdlSuspendReadiness(true);  // the texture is missing, and the model would wait for it
    HFrame view = Make(Ctl3dModelProc, kFrView);
    Ctl3dModelSetEye(view, {0, -100, -10});
    Ctl3dModelSetLight(view, {{0, 1, 0}, {10, 20, 30}, 1, {}, 0});
    EXPECT_EQ(Draws(), 0u);

    Ctl3dModelSetModel(view, file);
    EXPECT_EQ(Draws(), 1u);
    EXPECT_EQ(Recorded<GrCmdSetLight>().size(), 1u);
    Ctl3dModelPlaySequence(view, {kModelPlayAtOnce, kHide});
    EXPECT_EQ(Draws(), 0u);
    Ctl3dModelPlaySequence(view, {0, kStay});
    Step(250);
    EXPECT_EQ(Draws(), 1u);

    Ctl3dModelSetLight(view, {});
    EXPECT_EQ(Draws(), 1u);
    EXPECT_EQ(Recorded<GrCmdSetLight>().size(), 0u);
    Ctl3dModelSetModel(view, nullptr);
    EXPECT_EQ(Draws(), 0u);
    MdlSuspendReadiness(false);
}

TEST_F(CtlModels, ShowTheModelThatTheyHaveNow) {
    HGrModel square = MakeSquare();
    HFrame dragged = Make(CtlDragModelProc, 0, {100, 100, 300, 140}, 7, UserWord(square));
    HandleClose(square);
    EXPECT_EQ(Draws(), 1u);
    CtlDragModelSetModel(dragged, nullptr);
    EXPECT_EQ(Draws(), 0u);
}

}  // namespace
