#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrGeosetData.h"
#include "Engine/Graphics/GrModelData.h"
#include "test/Engine/Frame/FrameTest.h"

namespace {

struct Vertex {
    Vec3 place;
    Vec2 texture;
};
std::span<const Vertex> VerticesOf(HGrModel model) {
    const CIGrGeoset& geoset = *GrModelGet(model).parts[0].geoset;
    return {reinterpret_cast<const Vertex*>(geoset.vertices->bytes.Data()), geoset.vertexCount};
}
uint32_t AlphaOf(HGrModel model) { return GrModelGet(model).parts[0].color >> 24; }

class FrContents : public FrameTest {
protected:
    // Makes a frame that draws a quad in each of `layers`. In layer 0, the quad covers the whole frame, in the others
    // only the area inside the insets.
    HFrame MakeDrawn(int32_t id, const FrRect& rect, uint32_t layers = FrLayerBit(kFrLayerImage), HFrame parent = 0,
                     uint32_t style = 0) {
        HFrame frame = Make(id, parent, style);
        FrameSetRect(frame, {rect.x0, rect.y0}, {rect.Width(), rect.Height()});
        On(id, kFrPaint, [=, this](void* data, void*) {
            const auto& paint = FrameData<FrPaint>(data);
            painted += std::to_string(id) + ':' + std::to_string(paint.layers & layers) + ' ';
            for (uint32_t layer = 0; layer < kFrLayerCount; ++layer)
                if (paint.Wants(layer) && layers & FrLayerBit(layer))
                    FrameContentAddQuad(frame, layer ? paint.Client() : paint.outer, material, {1, 1}, {0, 0}, layer);
        });
        return frame;
    }
    std::string Painted() {
        Step();
        return std::exchange(painted, {});
    }
    static HGrModel ModelOf(HFrame frame, uint32_t layer = kFrLayerImage) {
        return IFrameGetRecord(frame).layers[layer].models[0];
    }
    // Returns where the model of a frame's layer was last drawn, in pixels from the lower left.
    FrRect PixelsOf(HFrame frame, uint32_t layer) {
        const CIGrModel& model = GrModelGet(ModelOf(frame, layer));
        const GrRect view = ViewportOf(GrModelId{model.Id()});
        FrRect pixels = {1e9f, 1e9f, -1e9f, -1e9f};
        for (const Vertex& vertex : VerticesOf(ModelOf(frame, layer))) {
            const Vec3 seen =
                GrTransForwardPoint(model.view->projection, GrTransForwardPoint(model.view->view, vertex.place));
            const float x = (view.left + (seen.x / seen.z + 1) / 2 * (view.right - view.left)) * 1024;
            const float y = (view.top + (seen.y / seen.z + 1) / 2 * (view.bottom - view.top)) * 768;
            pixels = {std::min(pixels.x0, x), std::min(pixels.y0, y), std::max(pixels.x1, x), std::max(pixels.y1, y)};
        }
        return pixels;
    }
    static void ExpectNear(const FrRect& a, const FrRect& b) {
        for (float difference : {a.x0 - b.x0, a.y0 - b.y0, a.x1 - b.x1, a.y1 - b.y1}) EXPECT_NEAR(difference, 0, 0.01f);
    }

    HGrMaterial material = GrMaterialCreateFromColor(0xFFFF0000, kFrMaterialFlags);
    ~FrContents() override { HandleClose(material); }
    std::string painted;

private:
    GrRect ViewportOf(GrModelId model) {
        GrRect viewport = {0, 0, 1, 1}, found = {};
        ForEach([&](const GrCommand& command) {
            if (command.op == GrOp::kSetViewport) viewport = GrAs<GrCmdSetViewport>(command).fractions;
            if (command.op == GrOp::kBatchDrawGeoset && GrAs<GrCmdBatchDrawGeoset>(command).draw.model == model)
                found = viewport;
        });
        return found;
    }
};

TEST_F(FrContents, AreDrawnWhereTheFrameIs) {
    On(2, kFrQueryInsets, [](void*, void* result) { FrameData<FrInsets>(result) = {4, 4, 4, 4}; });
    HFrame parent = Make(1), frame = MakeDrawn(2, {50, 25, 250, 175}, 0x31, parent);
    FrameSetRect(parent, {50, 25}, {500, 500});
    for (int time = 0; time < 3; ++time) {
        Forget();
        Step();
        const float x = time ? 10 : 0;
        ExpectNear(PixelsOf(frame, 0), {100 + x, 50, 300 + x, 200});
        ExpectNear(PixelsOf(frame, 4), {104 + x, 54, 296 + x, 196});
        FrameMove(parent, {60, 25});
        if (time == 1) {  // the frame stays in its place even if its parent clips it
            FrameSetScrollOffset(parent, {0, 0});
            FrameSetSize(parent, {150, 80});
        }
    }
    EXPECT_EQ(painted, "2:49 ");  // moving the frame doesn't rebuild its content
}

TEST_F(FrContents, ShowPicturesTheRightWayUp) {
    HGrModel quad = FrModelMakeQuad({10, 20, 30, 60}, {0.1f, 0.2f}, {0.3f, 0.4f}, material);
    for (const Vertex& vertex : VerticesOf(quad)) {
        EXPECT_EQ(vertex.texture.y, vertex.place.y == 60 ? 0.2f : 0.4f);
        EXPECT_EQ(vertex.texture.x, vertex.place.x == 10 ? 0.1f : 0.3f);
    }
    HandleClose(quad);
    const FrPicture picture = {u"picture", {32, 16}};
    HGrModel textured = FrModelMakeTextured({0, 0, 8, 8}, picture, {8, 4, 16, 12});
    EXPECT_EQ(VerticesOf(textured)[0].texture, (Vec2{8.5f / 32, 11.5f / 16}));  // the lower left corner
    EXPECT_EQ(VerticesOf(textured)[3].texture, (Vec2{15.5f / 32, 4.5f / 16}));
    HandleClose(textured);

    const struct {
        FrRect rect;
        float x[4], u[4], y[4], v[4];
    } patches[] = {
        {{0, 0, 100, 50}, {0, 8, 92, 100}, {0.5f, 8.25f, 23.75f, 31.5f}, {0, 2, 46, 50}, {15.5f, 13.625f, 4.25f, 0.5f}},
        {{10, 0, 0, 50}, {10, 5, 5, 0}, {0.5f, 5, 27, 31.5f}, {0, 2, 46, 50}, {15.5f, 13.625f, 4.25f, 0.5f}},
    };
    for (const auto& p : patches) {
        HGrModel patch = FrModelMakeNinePatch(p.rect, picture, {8, 2, 8, 4});
        const auto vertices = VerticesOf(patch);
        ASSERT_EQ(vertices.size(), 16u);
        for (int i = 0; i < 4; ++i) {
            EXPECT_NEAR(vertices[i].place.x, p.x[i], 1e-4f) << i;
            EXPECT_NEAR(vertices[i].texture.x * 32, p.u[i], 1e-4f) << i;
            EXPECT_NEAR(vertices[4 * i].place.y, p.y[i], 1e-4f) << i;
            EXPECT_NEAR(vertices[4 * i].texture.y * 16, p.v[i], 1e-4f) << i;
        }
        HandleClose(patch);
    }
}

TEST_F(FrContents, AreBuiltOnlyWhenTheyChange) {
    HFrame parent = Make(1), frame = MakeDrawn(2, {0, 0, 100, 100}, 0x21, parent);
    FrameSetRect(parent, {0, 0}, {200, 200});
    FrameShow(parent, false);
    EXPECT_EQ(Painted(), "");
    FrameShow(parent, true);
    EXPECT_EQ(Painted(), "2:33 ");
    EXPECT_EQ(Painted(), "");
    FrameContentClearLayers(frame, 0x20);
    FrameContentClearLayers(frame, 0x10);
    EXPECT_EQ(Painted(), "2:32 ");
    FrameSetSize(frame, {50, 50});
    EXPECT_EQ(Painted(), "2:33 ");
    FrameSetSize(frame, {50, 0});
    FrameSetRectAnchored(frame, {50, 50}, {0, 0}, kFrAnchorLeft | kFrAnchorRight | kFrAnchorBottom);
    EXPECT_EXIT(FrameContentAddQuad(frame, {0, 0, 9, 9}, material, {1, 1}, {0, 0}, 5), ::testing::ExitedWithCode(1),
                "");
}

TEST_F(FrContents, FadeWithAllTheirParents) {
    constexpr FrRect kRect = {0, 0, 100, 100};
    HFrame parent = MakeDrawn(1, kRect), child = MakeDrawn(2, kRect, 0x20, parent);
    HFrame window = MakeDrawn(3, kRect, 0x20, parent, kFrTopLevel);
    FrameSetAlpha(child, 0.5f);
    Step();
    FrameSetAlpha(parent, 0.5f);
    EXPECT_EQ(AlphaOf(ModelOf(parent)), 128u);
    EXPECT_EQ(AlphaOf(ModelOf(child)), 64u);
    EXPECT_EQ(AlphaOf(ModelOf(window)), 255u);
    FrameContentClear(child);
    Step();
    EXPECT_EQ(AlphaOf(ModelOf(child)), 64u);

    FrameFade(parent, kFrFadeTakesFocus, 0, 1, 2);  // the fade goes on from the current alpha, 0.5
    for (int i = 0; i < 3; ++i) Step(300);
    EXPECT_NE(FrameGetFocus(), parent);
    Step(300);
    EXPECT_EQ(FrameGetFocus(), parent);
    EXPECT_EQ(FrameGetAlpha(parent), 1);
    FrameFade(parent, kFrFadeDestroys | kFrFadeFromStart, 0.5f, 0, 0);
    EXPECT_EQ(FrameGetAlpha(parent), 0.5f);
    Step();
    EXPECT_TRUE(FrameIsValid(parent));
    EXPECT_TRUE(IFrameGetRecord(parent).state & kFrIsTransparent);
    Step();
    EXPECT_FALSE(FrameIsValid(parent));
}

TEST_F(FrContents, FadeAtTheSameSpeedWhileTheWindowIsMinimized) {
    const HFrame early = Make(1), late = Make(2);
    Event(EvtType::kWindowSize, EvtWindowSize{0, 0});
    FrameFadeOutAndDestroy(early, 1);
    for (int i = 0; i < 3; ++i) Step(600);
    EXPECT_FALSE(FrameIsValid(early));
    FrameFadeOutAndDestroy(late, 1);
    Event(EvtType::kWindowSize, EvtWindowSize{1024, 768});
    Step(400);
    EXPECT_NEAR(FrameGetAlpha(late), 0.6f, 0.1f);
}

TEST_F(FrContents, ShowACaretThatBlinksWithTheFocus) {
    HFrame edit = MakeDrawn(1, {0, 0, 100, 100}, FrLayerBit(kFrLayerCaret));
    Step();
    auto isVisible = [&] { return GrModelGet(ModelOf(edit, kFrLayerCaret)).parts[0].isVisible; };
    EXPECT_FALSE(isVisible());
    FrameSetFocus(edit);
    EXPECT_TRUE(isVisible());
    bool seen[2] = {};
    for (int i = 0; i < 12; ++i) {
        Step(100);
        seen[isVisible()] = true;
    }
    EXPECT_TRUE(seen[0] && seen[1]);
    FrameSetFocus(0);
    EXPECT_FALSE(isVisible());
}

TEST_F(FrContents, DarkenWhatLiesBelowAModalFrame) {
    HFrame box = MakeDrawn(1, {0, 0, 100, 100}, 0x20, 0, kFrModal | kFrTopLevel);
    Step(0);
    auto alpha = [&] { return AlphaOf(IFrameModalBackdropGetModels(IFrameGetRecord(box))->models[0]); };
    EXPECT_LT(alpha(), 51u);
    Step(300);
    EXPECT_EQ(alpha(), 51u);
    FrameDestroy(box);
    Step();
}

// Frames with the same sort key are drawn together, with one call per layer. Frames above them are drawn later.
TEST_F(FrContents, AreDrawnTogetherWherePossible) {
    constexpr FrRect kRect = {0, 0, 100, 100};
    auto count = [&] {
        Forget();
        Step();
        return std::pair(Recorded<GrCmdDrawBatch>().size(), Recorded<GrCmdSetViewport>().size());
    };
    HFrame frames[10];
    for (int32_t i = 0; i < 10; ++i) frames[i] = MakeDrawn(i + 1, kRect, 0x21);
    EXPECT_EQ(count(), std::pair(size_t(2), size_t(2)));
    EXPECT_EQ(Recorded<GrCmdBatchDrawGeoset>().size(), 20u);
    FrameSetSortKey(frames[0], 1);
    EXPECT_EQ(count(), std::pair(size_t(4), size_t(2)));
    FrameShow(frames[0], false);
    EXPECT_EQ(count(), std::pair(size_t(2), size_t(2)));
    FrameRenderCacheEnable(false);
    FrameSetCached(frames[1], false);
    count();
    EXPECT_EQ(Recorded<GrCmdBatchDrawGeoset>().size(), 2u);
    FrameRenderCacheEnable(true);

    Log({kFrRender});
    HFrame view = MakeDrawn(20, kRect, 0x20, 0, kFrView);
    // The view may destroy frames while it draws.
    On(20, kFrRender, [&](void* data, void*) {
        EXPECT_EQ(FrameData<FrRender>(data).viewport, (GrRect{0, 0, 100.0f / 1024, 100.0f / 768}));
        if (FrameIsValid(frames[2])) FrameDestroy(frames[2]);
    });
    Step();
    EXPECT_EQ(TakeLog(), "20:43");
    FrameSetRenderEnabled(view, false);
    Step();
    EXPECT_EQ(TakeLog(), "");
}

TEST_F(FrContents, ComeFromImageLists) {
    HFrameImageList list = FrameImageListCreate({kImgArgb8888}, {20, 20});
    HGrTexture source = GrTextureCreateSolidEx(0xFFFF0000, 0);
    for (uint32_t i = 0; i < 6; ++i) EXPECT_EQ(FrameImageListAllocIndex(list), i);
    FrameImageListFreeIndex(list, 5);
    EXPECT_EQ(FrameImageListAllocIndex(list), 5u);
    FrameImageListSetImageEx(list, 1, {16, 16}, source, {0, 0, 4, 4});
    FrTextureArea place;
    HGrMaterial first = FrameImageListGetImage(list, 1, place), second = FrameImageListGetImage(list, 2, place);
    EXPECT_NE(GrMaterialFromHandle(first), GrMaterialFromHandle(second));  // a page has room for only one image
    EXPECT_EQ(place.origin, (Vec2{0.5f / 32, 0.5f / 32}));
    EXPECT_EQ(place.size, (Vec2{19.0f / 32, 19.0f / 32}));
    HFrameImageList loaded = FrameImageListLoad({kImgArgb8888}, {32, 32}, {256, 256}, u"icons", 70);
    HGrMaterial ninth = FrameImageListGetImage(loaded, 9, place);
    EXPECT_EQ(place.origin, (Vec2{32.5f / 256, 32.5f / 256}));
    EXPECT_EXIT(FrameImageListFreeIndex(loaded, 70), ::testing::ExitedWithCode(1), "");
    FrameImageListFreeIndex(list, 5);
    EXPECT_EXIT(FrameImageListFreeIndex(list, 5), ::testing::ExitedWithCode(1), "");
    for (HandleRec* handle : std::initializer_list<HandleRec*>{first, second, ninth, source, list, loaded})
        HandleClose(handle);
}

}  // namespace
