#include "Engine/Controls/CtlModel.h"
#include "Engine/Graphics/GrBuild.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/scene/Shapes.h"

namespace {

class CtlModels : public ControlTest {
protected:
    // What the next picture takes.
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

TEST_F(CtlModels, HaveALightThatShinesOnNothingElse) {
    HFrame view = Make(Ctl3dModelProc, kFrView);
    Ctl3dModelSetEye(view, {0, -5, 0});
    Ctl3dModelSetLight(view, {{0, 1, 0}, {10, 20, 30}, 1, {}, 0});
    EXPECT_EQ(Draws(), 0u);

    HGrModel square = MakeSquare();
    Ctl3dModelSetModel(view, {&square, 1});
    HandleClose(square);
    EXPECT_EQ(Draws(), 1u);
    EXPECT_EQ(Recorded<GrCmdSetLight>().size(), 1u);

    Ctl3dModelSetLight(view, {});
    EXPECT_EQ(Draws(), 1u);
    EXPECT_EQ(Recorded<GrCmdSetLight>().size(), 0u);
    Ctl3dModelSetModel(view, {});
    EXPECT_EQ(Draws(), 0u);
}

TEST_F(CtlModels, CanBeDraggedAndExchanged) {
    HGrModel square = MakeSquare();
    HFrame dragged = Make(CtlDragModelProc, 0, {100, 100, 300, 140}, 7, UserWord(square));
    HandleClose(square);
    EXPECT_EQ(Draws(), 1u);
    CtlDragModelSetModel(dragged, nullptr);
    EXPECT_EQ(Draws(), 0u);
}

}  // namespace
