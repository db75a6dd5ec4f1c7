#include <cmath>
#include <vector>

#include "Engine/Graphics/GrCloth.h"
#include "Engine/Graphics/GrDyn.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrModelData.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/Engine/Graphics/Recorder.h"

namespace {

constexpr uint32_t kSide = 5, kCoarse = 2 * kSide;
constexpr float kGap = 10;

struct Vertex {
    Vec3 position, normal;
    Vec2 texture;
};

// A flag of 5 x 5 particles, 10 apart, whose first row hangs on the model.
class GrCloth : public RecorderTest {
protected:
    GrCloth() {
        std::vector<float> particles;
        std::vector<uint16_t> indices, pairs;
        std::vector<float> lengths;
        for (uint32_t i = 0; i < kSide * kSide; ++i) {
            const uint32_t column = i % kSide, row = i / kSide;
            particles.insert(particles.end(), {kGap * float(column), 0, -kGap * float(row), 0, 0});
            auto add = [&](uint32_t to, float length) {
                pairs.insert(pairs.end(), {uint16_t(i), uint16_t(to)});
                lengths.push_back(length);
            };
            if (column + 1 < kSide) add(i + 1, kGap);
            if (row + 1 < kSide) add(i + kSide, kGap);
            if (column + 1 < kSide && row + 1 < kSide)
                for (uint32_t corner : {i, i + 1, i + kSide, i + kSide, i + 1, i + kSide + 1})
                    indices.push_back(uint16_t(corner));
        }
        const uint32_t groups[kSide] = {}, slotCount = 1, slot = 0;
        cloth = GrClothCreate({.particleCount = kSide * kSide,
                               .particles = particles.data(),
                               .indices = indices,
                               .pinnedCount = kSide,
                               .particleGroups = groups,
                               .groups = {{&slotCount, 1}, {&slot, 1}},
                               .flags = kGrClothTwoSided | kGrClothUnitNormals});
        GrClothSetConstraints(cloth, 0, pairs, lengths);

        const GrDeviceStage state = {nullptr, kGrInputLightColor, kGrBlendReplace, kGrStageKeep};
        const GrMaterialPass pass = {kGrBlendReplace, {&state, 1}};
        material = GrMaterialCreateWithStates({&pass, 1});
        const GrModelPartDesc part = {cloth, material};
        model = GrModelCreate({&part, 1});
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, 1.5f, 1000);
        MoveTo({0, 0, 0});
    }
    ~GrCloth() override {
        for (HandleRec* handle : {(HandleRec*)model, (HandleRec*)material, (HandleRec*)cloth}) HandleClose(handle);
    }

    void MoveTo(const Vec3& place) {
        GrTransLoadIdentity(kGrStackWorld);
        GrTransTranslate(kGrStackWorld, place);
        GrModelSetTransform(model, 0);
    }
    void Update(float seconds) {
        GrClothUpdate(cloth,
                      {.model = model, .seconds = seconds, .iterations = 20, .acceleration = {0, 0, -300}, .mass = 10});
    }
    void Run(int steps) {
        for (int i = 0; i < steps; ++i) Update(1.0f / 30);
    }
    // The coarse mesh has the first two rows of the flag. The other rows are found by extending the line through these.
    void AddCoarseLevel() {
        std::vector<float> weights;
        std::vector<uint16_t> triangles;
        for (uint32_t i = 0; i < kSide * kSide - kCoarse; ++i) {
            const float row = float(i / kSide + 2);
            weights.insert(weights.end(), {1 - row, row, 0});
            const uint16_t column = uint16_t(i % kSide);
            triangles.insert(triangles.end(), {column, uint16_t(column + kSide), 0});
        }
        std::vector<uint16_t> indices;
        for (uint16_t i = 0; i + 1u < kSide; ++i)
            for (uint32_t corner : {i + 0u, i + 1u, i + kSide, i + kSide, i + 1u, i + kSide + 1u})
                indices.push_back(uint16_t(corner));
        GrClothSetLowDetail(cloth, kCoarse, indices, weights, triangles);
    }
    std::vector<Vertex> Draw() {
        auto& geometry = GrObject<CIGrDynGeometry>(GrIdType::kDynGeometry, cloth);
        std::vector<Vertex> vertices(geometry.GetVertexCount());
        std::vector<uint16_t> indices(geometry.GetIndexCount());
        const GrRef<GrViewSnapshot> view = GrTransGetViewSnapshot();
        EXPECT_TRUE(geometry.OutputVertices({vertices.data(), geometry.GetFormat(), uint32_t(vertices.size()),
                                             indices.data(), uint32_t(indices.size()),
                                             GrModelGet(model).combiner.GroupMatrices(0).data(), view.get()}));
        return vertices;
    }

    HGrCloth cloth;
    HGrMaterial material;
    HGrModel model;
};

float Distance(const Vec3& a, const Vec3& b) { return Vec3Length(a - b); }

TEST_F(GrCloth, HangsOnItsPinsAndKeepsItsShape) {
    Run(1);
    MoveTo({30, 0, 0});
    Run(1);
    EXPECT_LT(Draw()[kSide * kSide - 1].position.x, 65);  // the lower edge lags behind
    Run(200);
    const std::vector<Vertex> vertices = Draw();
    ASSERT_EQ(vertices.size(), 2 * kSide * kSide);
    for (uint32_t i = 0; i < kSide; ++i) EXPECT_EQ(vertices[i].position, (Vec3{30 + kGap * float(i), 0, 0}));
    for (uint32_t i = kSide; i < kSide * kSide; ++i)
        EXPECT_NEAR(Distance(vertices[i].position, vertices[i - kSide].position), kGap, 1) << i;
    EXPECT_NEAR(std::abs(vertices[12].normal.y), 1, 0.05f);
    EXPECT_EQ(vertices[12].normal.y, -vertices[12 + kSide * kSide].normal.y);
}

TEST_F(GrCloth, FollowsAModelThatJumps) {
    Run(50);
    const Vec3 before = Draw().back().position;
    MoveTo({5000, 0, 0});
    Run(1);
    const Vec3 after = Draw().back().position;
    EXPECT_NEAR(after.x - before.x, 5000, 0.5f);
    EXPECT_NEAR(after.z, before.z, 0.5f);
}

TEST_F(GrCloth, IsPushedOutOfShapes) {
    const struct {
        GrClothCollider collider;
        float nearest;  // the least distance from the point; -1 for a plane
    } cases[] = {{{GrClothShape::kSphere, 0, {20, 3, -20}, {}, 12}, 12},
                 {{GrClothShape::kHalfCylinder, 0, {-50, 3, -20}, {1, 0, 0}, 12}, 12},
                 {{GrClothShape::kSphere, 99, {20, 0, -20}, {}, 12}, 0},  // the model has no such bone
                 {{GrClothShape::kPlane, 0, {0, 0, -30}, {0, 0, 1}, 0}, 0}};
    for (const auto& test : cases) {
        GrClothAddCollider(cloth, test.collider);
        Run(100);
        for (const Vertex& vertex : Draw()) {
            const Vec3 way = vertex.position - test.collider.point;
            if (test.collider.shape == GrClothShape::kPlane)
                EXPECT_GT(way.z, -1);
            else
                EXPECT_GT(Distance({test.collider.shape == GrClothShape::kSphere ? way.x : 0, way.y, way.z}, {}),
                          test.nearest - 1);
        }
    }
}

TEST_F(GrCloth, RestoresTheParticlesThatTheCoarseLevelLacks) {
    AddCoarseLevel();
    Run(1);
    GrClothSetDetail(cloth, 1);
    Run(10);
    EXPECT_EQ(Draw().size(), 2 * kCoarse);
    GrClothSetDetail(cloth, 0);
    const std::vector<Vertex> vertices = Draw();
    const Vec3 step = vertices[kSide].position - vertices[0].position;
    EXPECT_NEAR(Distance(vertices[4 * kSide].position, vertices[0].position + step * 4), 0, 0.1f);
}

TEST_F(GrCloth, AlwaysHasNormalsForTheLight) {
    AddCoarseLevel();
    auto expectLit = [&](const char* when) {
        for (const Vertex& vertex : Draw()) EXPECT_NEAR(std::abs(vertex.normal.y), 1, 0.1f) << when;
    };
    Update(0);
    expectLit("time stands still");
    for (uint32_t level : {1, 0}) {
        GrClothSetDetail(cloth, level);
        expectLit(level ? "coarse" : "fine again");
    }
}

TEST_F(GrCloth, DisappearsWhenSwitchedOff) {
    GrClothEnable(false);
    Run(1);
    EXPECT_EQ(Draw().size(), 0u);
    GrClothEnable(true);
    EXPECT_NE(Draw().size(), 0u);
}

TEST_F(GrCloth, KeepsItsLengthBetweenTwoStepsOfATurn) {
    Run(100);
    GrTransRotate(kGrStackWorld, {0, 0, 1}, 1.5707964f);
    GrModelSetTransform(model, 0);
    Update(1.5f / 30);
    EXPECT_NEAR(Draw()[kSide * (kSide - 1)].position.z, -kGap * (kSide - 1), 4);
}

}  // namespace
