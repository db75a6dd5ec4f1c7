#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "Engine/Model/Format/MdlVertex.h"

namespace {

TEST(MdlVertex, LaysFieldsOutAsTheirFormatSays) {
    const std::vector<Vec3> positions(5, {1, 2, 3}), normals(5, {0, 0, 1});
    const std::vector<Vec2> coords(5, {0.25f, 0.75f});
    const uint32_t groups[] = {3, 2};
    MdlVertexFields fields = {.positions = positions, .normals = normals};
    EXPECT_EQ(MdlVertexFileFormat(fields), 0x5u);
    EXPECT_EQ(MdlVertexInterleave(fields).size(), 5u * 24);

    fields.tangents = fields.binormals = normals;
    fields.textures = {coords, coords};
    fields.groups = groups;
    EXPECT_EQ(MdlVertexFileFormat(fields), 0x3037u);
    EXPECT_EQ(MdlVertexFormat(0x3037), 0x337u);
    const std::vector<uint8_t> vertices = MdlVertexInterleave(fields);
    ASSERT_EQ(vertices.size(), 5u * 68);
    for (uint32_t i = 0; i < 5; ++i) {
        uint32_t group;
        float v;
        std::memcpy(&group, &vertices[68 * i + 12], 4);
        std::memcpy(&v, &vertices[68 * i + 64], 4);
        EXPECT_EQ(group, i / 3);
        EXPECT_EQ(v, 0.75f);
    }
}

TEST(MdlVertex, ComparesPlacesInTheirTexture) {
    struct {
        Vec3 position;
        Vec2 texture;
    } a = {{}, {0, 0.5f}}, b = {{9, 9, 9}, {1.0f / 256, 0.5f}};
    constexpr GrFvf kFormat = kGrFvfPosition | kGrFvfTexture0;
    EXPECT_TRUE(MdlVertexHasSameTexture(kFormat, &a, &b));
    b.texture.x = std::nextafter(b.texture.x, 1.0f);
    EXPECT_FALSE(MdlVertexHasSameTexture(kFormat, &a, &b));
}

}  // namespace
