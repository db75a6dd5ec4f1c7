// What frames look like. The real device draws them without a display.
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"
#include "test/Engine/Frame/FrameTest.h"
#include "test/Engine/Frame/Offscreen.h"

namespace {

class FrPictures : public FrameTestOn<OffscreenDevice> {
protected:
    // The first and last columns and rows that a colour fills, counted from the top left.
    struct Area {
        uint32_t left = ~0u, top = ~0u, right = 0, bottom = 0, count = 0;
        bool operator==(const Area&) const = default;
    };
    static Area Rect(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t hole = 0) {
        return {left, top, right, bottom, (right - left + 1) * (bottom - top + 1) - hole};
    }
    Area Find(GrArgb color) const {
        Area area;
        for (uint32_t y = 0; y < kScreen.height; ++y)
            for (uint32_t x = 0; x < kScreen.width; ++x) {
                if ((m_pixels[y * kScreen.width + x] ^ color) & 0xFFFFFF) continue;
                area = {std::min(area.left, x), std::min(area.top, y), std::max(area.right, x),
                        std::max(area.bottom, y), area.count + 1};
            }
        return area;
    }
    void Draw() {
        Step();
        FrameSubscribe(FrameGetChild(kFrRoot, 1), kFrAfterDraw);
        On(1, kFrAfterDraw,
           [this](void*, void*) { GrDeviceReadBackBuffer(device, kImgArgb8888, kScreen, m_pixels.data()); });
        Step();
    }

private:
    std::vector<GrArgb> m_pixels = std::vector<GrArgb>(kScreen.width * kScreen.height);
};

}  // namespace

TEST_F(FrPictures, ShowTheFrameInItsPlace) {
    ImgPicture halves(kImgArgb8888, {64, 64}, 1);
    auto* pixels = reinterpret_cast<GrArgb*>(halves.levels[0]);
    for (uint32_t i = 0; i < 64 * 64; ++i) pixels[i] = i < 64 * 32 ? 0xFF00FF00 : 0xFF0000FF;
    HGrTexture texture = GrTextureCreate(std::move(halves), kGrTextureHasFullDetail | kGrTextureHasOneLevel);
    const GrMaterialStage stage = {.texture = texture, .flags = kFrStageClamps};
    HGrMaterial picture = GrMaterialCreate({&stage, 1}, kFrMaterialFlags);
    HGrMaterial red = GrMaterialCreateFromColor(0xFFFF0000, kFrMaterialFlags);

    On(1, kFrQueryInsets, [](void*, void* result) { FrameData<FrInsets>(result) = {4, 4, 4, 4}; });
    HFrame frame = Make(1);
    FrameSetRect(frame, {100, 50}, {200, 150});
    On(1, kFrPaint, [&](void* data, void*) {
        const auto& paint = FrameData<FrPaint>(data);
        FrameContentAddQuad(frame, paint.outer, red, {1, 1}, {0, 0}, 0);
        FrameContentAddQuad(frame, paint.Client(), picture, {1, 1}, {0, 0}, 4);
    });
    Draw();
    EXPECT_EQ(Find(0xFF0000), Rect(100, 568, 299, 717, 192 * 142));
    const Area upper = Find(0x00FF00), lower = Find(0x0000FF);  // the colours blend along the border
    EXPECT_EQ(upper, Rect(104, 572, 295, upper.bottom));
    EXPECT_EQ(lower, Rect(104, lower.top, 295, 713));
    EXPECT_TRUE(upper.bottom > 638 && lower.top > upper.bottom && lower.top < 647);
    for (HandleRec* handle : std::initializer_list<HandleRec*>{texture, picture, red}) HandleClose(handle);
}

// A modal frame darkens everything behind it, and has an outline.
TEST_F(FrPictures, ShowTheVeilAndOutlines) {
    HGrMaterial white = GrMaterialCreateFromColor(0xFFFFFFFF, kFrMaterialFlags);
    HFrame screen = Make(1, 0, kFrFillsParent), box = Make(2, 0, kFrModal | kFrTopLevel);
    FrameSetRect(box, {0, 0}, {100, 64});
    On(1, kFrPaint, [&](void* data, void*) {
        FrameContentAddQuad(screen, FrameData<FrPaint>(data).Client(), white, {1, 1}, {0, 0}, 0);
    });
    On(2, kFrPaint, [&](void* data, void*) {
        const FrRect client = FrameData<FrPaint>(data).Client();
        FrameContentAddQuad(box, client, white, {1, 1}, {0, 0}, 4);
        FrameContentAddModel(box, client, 0xFF00FF00, 0xFFFFFFFF, 5);
    });
    Step(300);
    Draw();
    EXPECT_EQ(Find(0xCCCCCC), Rect(0, 0, 1023, 767, 100 * 64));
    EXPECT_EQ(Find(0x00FF00), Rect(462, 352, 561, 415, 98 * 62));
    EXPECT_EQ(Find(0xFFFFFF), Rect(463, 353, 560, 414));
    HandleClose(white);
}

TEST_F(FrPictures, AreFinishedWhenAViewChangesFramesWhileItDraws) {
    HGrMaterial red = GrMaterialCreateFromColor(0xFFFF0000, kFrMaterialFlags);
    HFrame view = Make(1, 0, kFrFillsParent | kFrView), above = Make(2, 0, kFrTopLevel), child = Make(3, view);
    FrameSetRect(above, {100, 50}, {200, 100});
    On(2, kFrPaint, [&](void* data, void*) {
        FrameContentAddQuad(above, FrameData<FrPaint>(data).outer, red, {1, 1}, {0, 0}, 0);
    });
    bool isShown = true;
    On(1, kFrRender, [&](void*, void*) {
        isShown = !isShown;
        FrameShow(child, isShown);
    });
    Draw();
    EXPECT_EQ(Find(0xFF0000).count, 20000u);
    HandleClose(red);
}
