#include <gtest/gtest.h>

#include <cstring>

#include "Engine/Graphics/GrFvf.h"
#include "Engine/Graphics/GrMatrix.h"

namespace {

TEST(GrFvf, KnowsTheSizeOfAVertex) {
    struct {
        GrFvf format;
        uint32_t size;
    } cases[] = {{0x1, 12}, {0x105, 32}, {0x109, 24}, {0x305, 40}, {0x307, 44}, {0x141, 32}, {0xFF7F, 132}};
    for (const auto& [format, size] : cases) EXPECT_EQ(GetFvfVertexSize(format), size) << format;
    EXPECT_EQ(MakeFvf(true, 2, 1), 0x305u);
    EXPECT_EQ(MakeFvf(true, 2, 2), 0x307u);
}

TEST(GrFvf, PacksDirectionsWithoutTurningThemRound) {
    EXPECT_EQ(GrFvfPackVector({0, 0, 1}), 0x8080FFu);
    EXPECT_EQ(GrFvfPackVector({1.0005f, -1.5f, 0}), 0xFF0080u);  // the matrix may have stretched the vector a little
}

TEST(GrFvf, AppliesTheBoneIfTheNewFormatHasNone) {
    struct Skinned {
        Vec3 position;
        uint32_t bone;
        Vec3 normal;
    } from = {{1, 0, 0}, 1, {0, 0, 1}};
    struct Plain {
        Vec3 position, normal;
    } to;
    GrMatrix palette[2];
    GrMatrixIdentity(palette[0]);
    GrMatrixSetRows(palette[1], {{0, 1, 0, 5}, {-1, 0, 0, 0}, {0, 0, 1, 0}});
    ConvertFvf(&to, 0, kGrFvfPosition | kGrFvfNormal, &from, kGrFvfPosition | kGrFvfBone | kGrFvfNormal, 1, palette,
               false);
    EXPECT_EQ(to.position, (Vec3{5, -1, 0}));
    EXPECT_EQ(to.normal, (Vec3{0, 0, 1}));
}

TEST(GrFvf, BuildsTheFrameFromItsThreeDirections) {
    const struct {
        Vec3 position, normal, tangent, binormal;
        Vec2 uv;
    } from = {{}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}, {0.25f, 0.5f}};
    struct {
        Vec3 position;
        uint32_t frame[3];
        Vec2 uv;
    } to;
    ConvertFvf(&to, 0, 0x141, &from, 0x135, 1, nullptr);
    EXPECT_EQ(to.frame[0], 0x8080FFu);
    EXPECT_EQ(to.frame[1], 0xFF8080u);
    EXPECT_EQ(to.frame[2], 0x80FF80u);
    EXPECT_EQ(to.uv, (Vec2{0.25f, 0.5f}));
}

}  // namespace
