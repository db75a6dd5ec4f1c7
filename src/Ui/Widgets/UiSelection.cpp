// The animated band around selected frames.
#include <cmath>

#include "Engine/Archive/File.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

// Makes a band along the inside of the unit square, with the texture wrapped around it once. `v` chooses the upper half
// of the texture (0) or the lower (0.5).
HGrGeoset MakeBand(float width, float v) {
    struct Vertex {
        Vec3 position;
        Vec2 texture;
    } vertices[10];
    constexpr Vec2 kCorners[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}, {0, 0}};
    for (uint32_t i = 0; i < 5; ++i) {
        const auto [x, y] = kCorners[i];
        vertices[i] = {{x, y, 0}, {float(i) / 4, v}};
        // The inner corner: 0 becomes `width`, and 1 becomes 1 - `width`.
        vertices[5 + i] = {{std::abs(x - width), std::abs(y - width), 0}, {float(i) / 4, v + 0.5f}};
    }
    // Two triangles for each side of the square.
    constexpr uint16_t kIndices[] = {0, 1, 6, 0, 6, 5, 6, 1, 2, 6, 2, 7, 8, 7, 2, 8, 2, 3, 4, 9, 8, 4, 8, 3};
    return GrGeosetCreate(kGrFvfPosition | kGrFvfTexture0, 10, vertices, kIndices);
}

class Selection : public UiWindow {
    static constexpr float kStepSeconds = 0.01666f;  // about 60 steps per second

    void OnCreate(UserWord) override {
        constexpr uint32_t kFile = 164397;
        constexpr uint32_t kFlags = kFrStageFades | kGrStageColorFromTint | kGrStageClampV;
        const bool isThin = FrameGetStyle(Frame(), kUiSelectionIsThin);
        const float width = (isThin ? 4.0f : 10.0f) / 77;  // a fraction of the frame: 4 or 10 units if it is 77 wide
        m_speed = isThin ? 0.2f : 0.5f;
        const Owned texture(GrTextureLoad(FileIdToName(kFile), kGrTextureHasOneLevel));
        auto material = [&](uint32_t flags) {
            const GrMaterialStage stage = {texture, kGrBlendAddByAlpha, flags};
            return Owned(GrMaterialCreate({&stage, 1}, kFrMaterialFlags, kGrSortLate));
        };
        const Owned still = material(kFlags), moving = material(kFlags | kGrStageHasTransform);
        const Owned lower(MakeBand(width, 0.5f)), upper(MakeBand(width, 0));
        // The upper half of the texture moves over the lower one.
        const GrModelPartDesc parts[] = {{lower.Get(), still}, {upper.Get(), moving}};
        m_model.Reset(GrModelCreate(parts));
        March(0);
    }
    void OnTimer(const FrTimer& timer) override { March(timer.seconds); }

    void March(float seconds) {
        FrameSetTimer(Frame(), 0, kStepSeconds);
        m_offset = std::fmod(m_offset + seconds * m_speed, 1.0f);
        GrTransLoadIdentity(kGrStackTexture);
        GrTransTranslate(kGrStackTexture, {-m_offset, 0, 0});
        GrModelCaptureTransform(m_model, 0);  // the part with kGrStageHasTransform moves its texture by this
    }

    void OnPaint(const FrPaint& paint) override {
        if (!paint.Wants(kFrLayerTop) || paint.width <= 0 || paint.height <= 0) return;
        const GrMatrixRows toSize = {{paint.width, 0, 0, 0}, {0, paint.height, 0, 0}, {0, 0, 1, 0}};
        FrameContentAddModels(Frame(), std::array{m_model.Get()}, kFrLayerTop);
        UiTransformModel(m_model, toSize);
    }

    Owned<HGrModel> m_model;
    float m_speed = 0, m_offset = 0;
};

}  // namespace

UserWord UiCtlAnimSelectionProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Selection>(msg, data, result);
}
