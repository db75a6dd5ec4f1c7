#include "Ui/Characters/UiCardModels.h"

#include <cmath>
#include <vector>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

constexpr uint32_t kFrameFile = 164307, kGlowFile = 164397;
constexpr uint32_t kFlags = kGrMaterialTwoSided | kGrMaterialIgnoresHaze;
// Where the frame's corners are until UiCardPlaceFrame moves them. Any other size would do.
constexpr float kFrameHalf = 0.18036f;
constexpr Vec2 kCorners[] = {{-1, 1}, {1, 1}, {1, -1}, {-1, -1}};  // clockwise from the upper left

struct FlatVertex {
    Vec3 place;
    Vec2 texture;
};
void AddQuad(std::vector<uint16_t>& indices, uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
    for (uint32_t corner : {a, b, c, a, c, d}) indices.push_back(uint16_t(corner));
}
Owned<HGrGeoset> MakeFlat(std::span<const FlatVertex> vertices, std::span<const uint16_t> indices) {
    return Owned(GrGeosetCreate(kGrFvfPosition | kGrFvfTexture0, uint32_t(vertices.size()), vertices.data(), indices));
}

// Makes a band along the card's edge, with the texture wrapped around the card once. `top` chooses the upper half of
// the texture (0) or the lower (0.5).
Owned<HGrGeoset> MakeBand(Vec2 half, float top) {
    constexpr float kWidth = 3.0f / 128, kDepth = -0.015f;
    constexpr float kSeam = 1.0f / 32;  // left out, so that the texture's halves don't run into each other
    std::vector<FlatVertex> vertices;
    std::vector<uint16_t> indices;
    for (uint32_t i = 0; i <= 4; ++i) {  // ends at the first corner again, with the texture's other end
        const Vec2 side = kCorners[i % 4];
        vertices.push_back({{side.x * half.x, side.y * half.y, kDepth}, {float(i) / 4, top + kSeam}});
        vertices.push_back(
            {{side.x * (half.x - kWidth), side.y * (half.y - kWidth), kDepth}, {float(i) / 4, top + 0.5f - kSeam}});
        if (i < 4) AddQuad(indices, 2 * i, 2 * i + 2, 2 * i + 3, 2 * i + 1);
    }
    return MakeFlat(vertices, indices);
}

// Makes the texture that the metal frame reflects: a light directly behind the viewer.
Owned<HGrTexture> MakeShine() {
    constexpr uint32_t kSide = 32;
    ImgPicture picture(kImgArgb8888, {kSide, kSide}, 1);
    auto* texel = reinterpret_cast<uint32_t*>(picture.levels[0]);
    for (uint32_t y = 0; y < kSide; ++y) {
        for (uint32_t x = 0; x < kSide; ++x) {
            const float fromMiddle = std::hypot(2.0f * float(x) / kSide - 1, 2.0f * float(y) / kSide - 1);
            const float light = std::max(0.0f, 1 - fromMiddle);
            const auto grey = uint32_t(200 * light * light);
            *texel++ = 0xFF000000 | grey * 0x010101;
        }
    }
    return Owned(GrTextureCreate(std::move(picture), kGrTextureHasFullDetail | kGrTextureHasOneLevel));
}

// A rounded moulding, mitred at the corners. Each corner has a transform of its own, and two rows of vertices: one for
// the side that ends there, and one for the side that begins there, clockwise.
Owned<HGrGeoset> MakeMoulding() {
    struct Vertex {
        Vec3 place;
        uint32_t corner;
        Vec3 normal;
        Vec2 texture;
    };
    struct Step {
        float out, depth;
        float slope;  // how far the normal leans outwards
    };
    constexpr Step kProfile[] = {{-0.001f, -0.006f, -0.9f},
                                 {0.002f, -0.016f, -0.7f},
                                 {0.006f, -0.019f, 0.3f},
                                 {0.010f, -0.014f, 0.8f},
                                 {0.012f, 0.010f, 0.99f}};
    constexpr uint32_t kSteps = std::size(kProfile);
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    for (uint32_t corner = 0; corner < 4; ++corner) {
        const Vec2 side = kCorners[corner];
        Vec2 ending = {side.x, 0}, beginning = {0, side.y};  // the directions in which these sides face
        if (corner % 2 == 1) std::swap(ending, beginning);   // the top or the bottom ends there
        for (const Vec2 outwards : {ending, beginning}) {
            for (uint32_t i = 0; i < kSteps; ++i) {
                const auto [out, depth, slope] = kProfile[i];
                vertices.push_back({{side.x * (kFrameHalf + out), side.y * (kFrameHalf + out), depth},
                                    corner,
                                    {outwards.x * slope, outwards.y * slope, -std::sqrt(1 - slope * slope)},
                                    {0.5f, (float(i) + 0.5f) / kSteps}});
            }
        }
        // The side from this corner's second row of vertices to the next corner's first row.
        const uint32_t from = (2 * corner + 1) * kSteps, to = (2 * corner + 2) % 8 * kSteps;
        for (uint32_t i = 0; i + 1 < kSteps; ++i) AddQuad(indices, from + i + 1, to + i + 1, to + i, from + i);
    }
    constexpr uint32_t kCounts[] = {1, 1, 1, 1}, kSlots[] = {0, 1, 2, 3};  // one transform for each corner
    return Owned(GrGeosetCreate(kGrFvfPosition | kGrFvfBone | kGrFvfNormal | kGrFvfTexture0, uint32_t(vertices.size()),
                                vertices.data(), indices, {kCounts, kSlots}));
}

}  // namespace

Owned<HGrModel> UiCardMakeFace(Vec2 half, HGrMaterial material, const GrRect& texture) {
    constexpr float kDepth = -0.005f;
    constexpr uint16_t kIndices[] = {0, 1, 2, 0, 2, 3};
    const auto [left, top, right, bottom] = texture;
    std::vector<FlatVertex> vertices;
    for (const Vec2 side : kCorners)
        vertices.push_back(
            {{side.x * half.x, side.y * half.y, kDepth}, {side.x < 0 ? left : right, side.y > 0 ? top : bottom}});
    const Owned quad = MakeFlat(vertices, kIndices);
    const GrModelPartDesc part = {quad, material};
    return Owned(GrModelCreate({&part, 1}));
}

Owned<HGrModel> UiCardMakeGlow(Vec2 half) {
    const Owned texture(GrTextureLoad(FileIdToName(kGlowFile), kGrTextureHasOneLevel));
    const GrMaterialStage fixedStage = {texture, kGrBlendAdd, kGrStageClampV},
                          movingStage = {texture, kGrBlendAdd, kGrStageClampV | kGrStageHasTransform};
    const Owned fixed(GrMaterialCreate({&fixedStage, 1}, kFlags | kGrMaterialKeepsDepth, kGrSortLate)),
        moving(GrMaterialCreate({&movingStage, 1}, kFlags | kGrMaterialKeepsDepth, kGrSortLate));
    const Owned lower = MakeBand(half, 0.5f), upper = MakeBand(half, 0);
    const GrModelPartDesc parts[] = {{lower, fixed}, {upper, moving}};
    return Owned(GrModelCreate(parts));
}

Owned<HGrModel> UiCardMakeFrame() {
    constexpr int32_t kMirrored = -3;  // texture coordinates are generated from the reflection
    const Owned metal(GrTextureLoad(FileIdToName(kFrameFile))), shine = MakeShine();
    const GrMaterialStage stages[] = {
        {.texture = metal},
        {.texture = shine, .op = kGrBlendAdd, .flags = kGrStageHasTransform, .coordSet = kMirrored}};
    const Owned material(GrMaterialCreate(stages, kFlags));
    const Owned moulding = MakeMoulding();
    const GrModelPartDesc part = {moulding, material};
    return Owned(GrModelCreate({&part, 1}));
}

void UiCardPlaceFrame(HGrModel frame, Vec2 half) {
    // Turns the directions of reflections, from -1 to 1, into texture coordinates.
    GrTransPush(kGrStackTexture);
    GrTransLoadIdentity(kGrStackTexture);
    GrTransTranslate(kGrStackTexture, {0.5f, 0.5f, 0});
    GrTransScale(kGrStackTexture, {0.5f, -0.5f, 1});
    GrModelCaptureTransform(frame, 0);
    GrTransPop(kGrStackTexture);
    for (uint32_t corner = 0; corner < 4; ++corner) {
        const Vec2 side = kCorners[corner];
        GrTransPush(kGrStackWorld);
        GrTransTranslate(kGrStackWorld, {side.x * (half.x - kFrameHalf), side.y * (half.y - kFrameHalf), 0});
        GrModelSetTransform(frame, corner);
        GrTransPop(kGrStackWorld);
    }
}

Owned<HGrMaterial> UiCardMakeMaterial(HGrTexture picture) {
    const GrMaterialStage stage = {picture, kGrBlendReplace, kGrStageClampU | kGrStageClampV};
    return Owned(GrMaterialCreate({&stage, 1}, kFlags));
}

Owned<HGrMaterial> UiCardLoadMaterial(uint32_t file) {
    return UiCardMakeMaterial(Owned(GrTextureLoad(FileIdToName(file), kGrTextureHasFullDetail)));
}
