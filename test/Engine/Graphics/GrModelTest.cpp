#include <bit>
#include <cstring>
#include <functional>
#include <limits>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrModelData.h"
#include "Engine/Graphics/GrPerf.h"
#include "test/Engine/Graphics/Recorder.h"

namespace {

constexpr float kInfinite = std::numeric_limits<float>::infinity();

struct BoneVertex {
    Vec3 position;
    uint32_t group;
};

TEST(GrCombiner, MovesEachGroupByTheAverageOfItsSlots) {
    // Six groups of one vertex each. The matrices in these slots move them: {0} {0,1} {1,2} {2} {0,1,2} {4,5}.
    const uint32_t counts[] = {1, 2, 2, 1, 3, 2}, slots[] = {0, 0, 1, 1, 2, 2, 0, 1, 2, 4, 5};
    GrRef buffer(new GrVertexBuffer(kGrFvfPosition | kGrFvfBone, 6));
    for (uint32_t i = 0; i < 6; ++i)
        *reinterpret_cast<BoneVertex*>(&buffer->bytes[i * sizeof(BoneVertex)]) = {{0, 0, 0}, i};
    GrRef geoset(new CIGrGeoset(buffer, 6));
    geoset->SetGroupSlots({counts, slots});

    GrCombiner combiner;
    const GrCombiner::Part part = {geoset.get(), nullptr};
    combiner.Build({&part, 1});
    ASSERT_EQ(combiner.SlotCount(), 6u);
    for (int time = 0; time < 2; ++time) {  // in the second round, the matrices still hold the blends of the first
        for (uint32_t slot = 0; slot < 6; ++slot) {
            GrMatrix matrix;
            GrMatrixIdentity(matrix);
            matrix.m[0][3] = float(1 << slot);
            combiner.SetSlot(slot, matrix);
        }
        combiner.Update();
        const float expected[] = {1, 1.5f, 3, 4, 7.0f / 3, 24};
        for (uint32_t group = 0; group < 6; ++group)
            EXPECT_NEAR(combiner.GroupMatrices(0)[group].m[0][3], expected[group], 1e-5f) << group;
        EXPECT_NEAR(combiner.PartBounds(0).sphere.center.x, 12.5f, 1e-4f);
    }
}

class GrModels : public RecorderTest {
protected:
    GrModels() {
        GrTransLoadIdentity(kGrStackWorld);
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, 1.5f, 1000);
        GrTransLoadIdentity(kGrStackView);  // at the origin, looking along z
        const GrDeviceStage state = {nullptr, kGrInputLightColor, kGrBlendReplace, kGrStageKeep};
        const GrMaterialPass pass = {kGrBlendReplace, {&state, 1}};
        material = GrMaterialCreateWithStates({&pass, 1});
    }
    ~GrModels() override {
        for (HandleRec* handle : handles) HandleClose(handle);
        HandleClose(material);
    }

    template <class H>
    H Keep(H handle) {
        handles.push_back(handle);
        return handle;
    }
    // A triangle of 20 units that faces the camera from a distance.
    HGrModel MakeTriangle(float distance) {
        const Vec3 corners[] = {{-10, -10, 0}, {0, 10, 0}, {10, -10, 0}};
        const uint16_t indices[] = {0, 1, 2};
        triangle = Keep(GrGeosetCreate(kGrFvfPosition, 3, corners, indices));
        const GrModelPartDesc part = {triangle, material};
        HGrModel model = Keep(GrModelCreate({&part, 1}));
        GrTransPush(kGrStackWorld);
        GrTransTranslate(kGrStackWorld, {0, 0, distance});
        GrModelSetTransform(model, 0);
        GrTransPop(kGrStackWorld);
        GrModelBindView(model);
        return model;
    }

    HGrMaterial material;
    HGrGeoset triangle;  // the newest triangle
    std::vector<HandleRec*> handles;
};

TEST_F(GrModels, DrawWhatTheCameraSeesInOneBatch) {
    const HGrModel models[] = {MakeTriangle(100), MakeTriangle(-100), MakeTriangle(50)};
    GrDeviceRenderModels(device, models);
    GrDeviceEndFrame(device);
    auto draws = Recorded<GrCmdDrawBatch>();
    ASSERT_EQ(draws.size(), 1u);
    EXPECT_EQ(Recorded<GrCmdBatchMaterial>().size(), 1u);
    EXPECT_EQ(Recorded<GrCmdBatchDrawGeoset>().size(), 2u);
}

TEST_F(GrModels, AreDrawnByMaterialFromTheNearestAndTranslucentFromTheFarthest) {
    const GrDeviceStage state = {nullptr, kGrInputTintColor, kGrBlendReplace, kGrStageKeep};
    const GrMaterialPass solid = {kGrBlendReplace, {&state, 1}}, glass = {kGrBlendByAlpha, {&state, 1}};
    HGrMaterial other = Keep(GrMaterialCreateWithStates({&solid, 1}));
    HGrMaterial clear = Keep(GrMaterialCreateWithStates({&glass, 1}));
    const struct {
        float distance;
        HGrMaterial material;
    } parts[] = {{50, clear}, {300, material}, {200, other}, {250, clear}, {100, material}, {150, clear}};
    std::vector<HGrModel> models;
    for (const auto& part : parts) {
        models.push_back(MakeTriangle(part.distance));
        GrModelSetMaterial(models.back(), part.material);
    }
    GrDeviceRenderModels(device, models);
    GrDeviceEndFrame(device);
    // The model and the reorderGroup of each draw.
    const uint32_t expected[][2] = {{1, 1}, {4, 1}, {2, 1}, {3, 2}, {5, 3}, {0, 4}};
    auto draws = Recorded<GrCmdBatchDrawGeoset>();
    ASSERT_EQ(draws.size(), std::size(expected));
    for (size_t i = 0; i < draws.size(); ++i) {
        EXPECT_EQ(draws[i]->draw.model.value, GrModelGet(models[expected[i][0]]).Id()) << i;
        EXPECT_EQ(draws[i]->draw.reorderGroup, expected[i][1]) << i;
    }
}

TEST_F(GrModels, AreHitWhereTheRayMeetsTheirFront) {
    HGrModel model = MakeTriangle(100);
    auto depthFrom = [&](const Vec3& origin, const Vec3& direction, float spread) {
        float depth = kInfinite;
        const bool isHit = GrModelIntersectRay(model, origin, direction, spread, depth);
        EXPECT_EQ(isHit, depth < kInfinite);
        return depth;
    };
    EXPECT_NEAR(depthFrom({0, 0, 0}, {0, 0, 1}, 0), 100, 0.5f);
    EXPECT_EQ(depthFrom({0, 0, 200}, {0, 0, -1}, 0), kInfinite);  // from behind
    EXPECT_EQ(depthFrom({12, 0, 0}, {0, 0, 1}, 0), kInfinite);
    EXPECT_LT(depthFrom({12, 0, 0}, {0, 0, 1}, 0.1f), kInfinite);
}

TEST_F(GrModels, FindTheDepthOfASlopeInACone) {
    const Vec3 corners[] = {{0, -10, 10}, {-10, 10, 100}, {10, 10, 100}};
    for (const std::array<uint16_t, 3>& indices : {std::array<uint16_t, 3>{0, 1, 2}, {0, 2, 1}}) {
        HGrGeoset geoset = Keep(GrGeosetCreate(kGrFvfPosition, 3, corners, indices));
        float depth = kInfinite;
        if (GrGeosetIntersectCone(geoset, {0, 0, 0}, {0, 0, 1}, 0.001f, depth)) {
            EXPECT_NEAR(depth, 55, 0.5f);
            return;
        }
    }
    FAIL() << "neither side was hit";
}

TEST_F(GrModels, KeepTheirPlacesWhenTheirGeometryChanges) {
    HGrModel model = MakeTriangle(100);
    MakeTriangle(0);
    GrModelSetPartGeoset(model, 0, triangle);
    float depth = kInfinite;
    EXPECT_TRUE(GrModelIntersectRay(model, {0, 0, 0}, {0, 0, 1}, 0, depth));
}

TEST_F(GrModels, CantChangeWhileTheyWaitToBeDrawn) {
    HGrModel model = MakeTriangle(100);
    GrDeviceRenderModels(device, {&model, 1});
    EXPECT_EXIT(GrModelBindView(model), testing::ExitedWithCode(1), "");
    GrDeviceEndFrame(device);
    GrModelBindView(model);
}

// A drawing that is kept from the previous frame must send the same commands as a new one, whatever has happened to the
// models.
TEST_F(GrModels, AreDrawnFromAKeptDrawingUntilTheyChange) {
    std::vector<HGrModel> models = {MakeTriangle(100), MakeTriangle(200)};
    const HGrModel third = MakeTriangle(300);
    const GrDeviceStage state = {nullptr, kGrInputTintColor, kGrBlendReplace, kGrStageKeep};
    const GrMaterialPass solid = {kGrBlendReplace, {&state, 1}}, glass = {kGrBlendByAlpha, {&state, 1}};
    const HGrMaterial unlit = Keep(GrMaterialCreateWithStates({&solid, 1}));
    const HGrMaterial clear = Keep(GrMaterialCreateWithStates({&glass, 1}));
    for (HGrModel model : {models[0], models[1], third}) GrModelSetMaterial(model, unlit);
    GrKeptDrawing drawing;
    const std::function<void()> changes[] = {
        [] {},
        [&] { GrModelSetAlpha(models[0], 100); },
        [&] { GrModelSetPartVisible(models[1], 0, false); },
        [&] { GrModelSetVisible(models[1], true); },
        [&] { GrModelSetMaterial(models[0], clear); },
        [&] {
            GrTransPush(kGrStackWorld);
            GrTransTranslate(kGrStackWorld, {0, 0, -1000});  // behind the camera
            GrModelSetTransform(models[1], 0);
            GrTransPop(kGrStackWorld);
        },
        [&] { models[1] = third, drawing.hasSameList = false; },
        [&] { models.pop_back(), drawing.hasSameList = false; },
    };
    auto draws = [&](auto render) {
        Forget();
        render();
        GrDeviceFlush(device);
        std::vector<std::array<uint32_t, 3>> sent;
        for (const GrCmdBatchDrawGeoset* command : Recorded<GrCmdBatchDrawGeoset>())
            sent.push_back({command->draw.model.value, command->draw.color, command->draw.materialFlags});
        sent.push_back({GrPerfGetCounter(kGrPerfTriangles, GrPerfStatistic::kThisFrame)});
        GrDeviceEndFrame(device);
        return sent;
    };
    for (size_t i = 0; i < std::size(changes); ++i) {
        changes[i]();
        const auto plain = draws([&] { GrDeviceRenderModels(device, models); });
        for (int frame = 0; frame < 4; ++frame)
            EXPECT_EQ(draws([&] { GrDeviceRenderOrRepeat(device, models, drawing); }), plain) << i << " " << frame;
        EXPECT_TRUE(drawing.IsKept()) << i;
    }
    GrDeviceRenderOrRepeat(device, models, drawing);
    EXPECT_EXIT(GrModelBindView(models[0]), testing::ExitedWithCode(1), "");
    GrModelSetAlpha(models[0], 50);  // the model is still waiting to be drawn
    EXPECT_EXIT(GrModelBindView(models[0]), testing::ExitedWithCode(1), "");
    GrDeviceEndFrame(device);
    GrModelBindView(models[0]);
}

TEST_F(GrModels, AreMergedAsFarAsIndicesReach) {
    std::vector<Vec3> vertices(10000);
    const uint16_t indices[] = {0, 1, 2};
    HGrGeoset geoset = Keep(GrGeosetCreate(kGrFvfPosition, 10000, vertices.data(), indices));
    const GrModelMergedPart part = {geoset, {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}, {{1, 0, 0}, {0, 1, 0}}};
    const std::vector<GrModelMergedPart> parts(7, part);
    HGrModel model = Keep(GrModelCreateMerged(parts, material, 0));
    EXPECT_EQ(GrModelGet(model).parts[0].geoset->vertexCount, 60000u);
}

TEST_F(GrModels, TellShadersWhereMergedGeosetsAre) {
    const Vec3 corners[] = {{-1, 0, 0}, {1, 0, 0}, {0, 0, -3}};  // the last one is the top
    const uint16_t indices[] = {0, 1, 2};
    HGrGeoset leaf = Keep(GrGeosetCreate(kGrFvfPosition, 3, corners, indices));
    constexpr bool kIsStiff = true;
    const GrModelMergedPart parts[] = {
        {leaf, {{1, 0, 0, 5}, {0, 1, 0, 6}, {0, 0, 1, 7}}, {{1, 0, 0}, {0, 1, 0}}, kIsStiff},
        {leaf, {{2, 0, 0, 50}, {0, 2, 0, 60}, {0, 0, 2, 70}}, {{1, 0, 0}, {0, 1, 0}}}};
    HGrModel model = Keep(GrModelCreateMerged(parts, material, 0x120));
    const GrVertexBuffer& buffer = *GrModelGet(model).parts[0].geoset->vertices;
    struct Vertex {
        Vec3 position, normal;
        Vec2 own, height, place;
    } vertices[6];
    ASSERT_EQ(buffer.bytes.Count(), sizeof vertices);
    std::memcpy(vertices, buffer.bytes.Data(), sizeof vertices);
    const Vertex &stiffTop = vertices[2], &top = vertices[5];
    EXPECT_EQ(stiffTop.height, Vec2{});
    EXPECT_EQ(top.position, (Vec3{50, 60, 64}));
    EXPECT_EQ(top.height, (Vec2{6, 0}));
    EXPECT_EQ(top.place, (Vec2{50, 60}));
}

TEST_F(GrModels, TakeConstantsUntilTheyAreDrawn) {
    HGrModel model = MakeTriangle(100);
    GrDeviceRenderModels(device, {&model, 1});
    for (uint32_t i = 0; i < 20; ++i) GrModelSetPartConstant(model, 0, i, {float(i), 0, 0, 0});
    GrDeviceFlush(device);
    ASSERT_EQ(Recorded<GrCmdBatchDrawGeoset>().size(), 1u);
    const GrDraw& draw = Recorded<GrCmdBatchDrawGeoset>()[0]->draw;
    const auto constants = GrDdiGetCallbacks().modelGetPartConstants(draw.model, draw.part);
    ASSERT_EQ(constants.size(), 20u);
    EXPECT_EQ(constants[19].value.x, 19);
}

TEST_F(GrModels, LightIsSentWhenItIsFirstNeededAndAfterAChange) {
    HGrLight light = Keep(GrLightCreate(GrLightKind::kPoint, {255, 0, 0}, 1));
    GrLightSetRange(light, 10, 100);
    uint32_t lights, taken;
    const GrBounds near = {{{5, 0, 0}, 1}, {1, 1, 1}}, far = {{{500, 0, 0}, 1}, {1, 1, 1}};
    auto sends = [&](const GrBounds& bounds) {
        Forget();
        taken = 0;
        EXPECT_TRUE(GrLightSelect(GrDeviceGetCurrentId(), {}, {}, bounds, lights, taken));
        GrDeviceFlush(device);
        return Recorded<GrCmdSetLight>().size();
    };
    GrLightZoneSetGrid(nullptr, {-1000, -1000, 1000, 1000}, 4);
    GrLightZoneSetGrid(nullptr, {-1000, -1000, 1000, 1000}, 2);  // every map sets its own grid
    EXPECT_EQ(sends(far), 0u);
    EXPECT_EQ(lights, 0u);
    EXPECT_EQ(sends(near), 1u);
    EXPECT_NE(lights, 0u);

    HandleClose(light);
    handles.pop_back();
    // The new light may get the address of the closed one, but must be sent all the same.
    HGrLight next = Keep(GrLightCreate(GrLightKind::kPoint, {0, 255, 0}, 1));
    static_cast<void>(next);
    EXPECT_EQ(sends(near), 1u);
}

TEST_F(GrModels, TakeTheirOwnLightsAlongWhenTheyAreCloned) {
    HGrModel model = MakeTriangle(100);
    {
        const Owned zone(GrLightZoneCreate(0));
        GrLightZoneSetGrid(zone, {-1000, -1000, 1000, 1000}, 4);
        const Owned sun(GrLightCreateInZone(zone, GrLightKind::kDirectional, {255, 0, 0}, 1));
        const Owned lamp(GrLightCreateInZone(zone, GrLightKind::kPoint, {255, 0, 0}, 1));
        GrLightSetRange(lamp, 10, 100);
        GrModelGet(model).secondLightZone = GrLightZoneFromHandle(zone);
        model = Keep(GrModelClone(model));
    }
    uint32_t lights, taken = 0;
    const CIGrModel& clone = GrModelGet(model);
    EXPECT_TRUE(
        GrLightSelect(GrDeviceGetCurrentId(), {}, clone.secondLightZone, {{{5, 0, 0}, 1}, {1, 1, 1}}, lights, taken));
    EXPECT_EQ(std::popcount(lights), 2);
}

}  // namespace
