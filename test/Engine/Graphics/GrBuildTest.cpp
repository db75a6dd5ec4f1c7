#include <gtest/gtest.h>

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrGeosetData.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModelData.h"

namespace {

TEST(GrBuild, ShapesFaceTheWayTheirNormalsPoint) {
    const GrDeviceStage state = {nullptr, kGrInputLightColor, kGrBlendReplace, kGrStageKeep};
    const GrMaterialPass pass = {kGrBlendReplace, {&state, 1}};
    HGrMaterial material = GrMaterialCreateWithStates({&pass, 1});
    HGrModel disc = GrModelCreateDisc({1, 2, 3}, 5, 4, GrMapping::kWhole, material);
    HGrGeoset box = GrGeosetCreateBox({-1, -2, -3}, {4, 5, 6});
    HGrGeoset quad = GrGeosetCreateQuad({-1, -2, 3, 4}, GrMapping::kWhole, 5);
    HGrGeoset cylinder = GrGeosetCreateCylinder({1, 2}, -3, 4, 5, 3);
    const struct {
        const char* name;
        const CIGrGeoset* geoset;
        uint32_t vertices, triangles;
    } shapes[] = {{"box", &GrGeosetGet(box), 26, 16},
                  {"quad", &GrGeosetGet(quad), 4, 2},
                  {"cylinder", &GrGeosetGet(cylinder), 18, 12},
                  {"disc", GrModelGet(disc).parts[0].geoset.get(), 6, 5}};
    for (const auto& shape : shapes) {
        SCOPED_TRACE(shape.name);
        EXPECT_EQ(shape.geoset->vertexCount, shape.vertices);
        ASSERT_EQ(shape.geoset->indices.Count(), 3 * shape.triangles);
        struct Vertex {
            Vec3 position, normal;
            Vec2 texture;
        };
        auto* vertices = reinterpret_cast<const Vertex*>(shape.geoset->vertices->bytes.Data());
        for (uint32_t i = 0; i < 3 * shape.triangles; i += 3) {
            const Vertex* corners[3];
            Vec3 normal = {};
            for (uint32_t k = 0; k < 3; ++k) {
                corners[k] = &vertices[shape.geoset->indices[i + k]];
                normal += corners[k]->normal;
            }
            Vec3 facing = GrTransTriangleNormal(corners[0]->position, corners[1]->position, corners[2]->position);
            EXPECT_GT(Vec3Dot(facing, normal), 1) << i / 3;
        }
    }
    for (HandleRec* handle : {(HandleRec*)disc, (HandleRec*)box, (HandleRec*)quad, (HandleRec*)cylinder})
        HandleClose(handle);
    HandleClose(material);
}

}  // namespace
