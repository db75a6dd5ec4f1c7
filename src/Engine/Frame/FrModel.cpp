#include "Engine/Frame/FrModel.h"

#include <array>
#include <cmath>
#include <string>
#include <unordered_map>
#include <vector>

#include "Engine/Frame/FrApi.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

std::unordered_map<std::u16string, HGrTexture> s_textures;  // by name

struct Vertex {
    Vec3 place;
    Vec2 texture;
};

struct Mesh {
    void AddQuad(uint32_t lowerLeft, uint32_t lowerRight, uint32_t upperLeft, uint32_t upperRight) {
        for (uint32_t corner : {lowerLeft, upperLeft, lowerRight, lowerRight, upperLeft, upperRight})
            indices.push_back(uint16_t(corner));
    }
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
};

HGrModel MakeModel(const Mesh& mesh, HGrMaterial material) {
    constexpr uint32_t kInterfaceLayer = 6;  // for statistics; not an FrLayer
    HGrGeoset geoset = GrGeosetCreate(kGrFvfPosition | kGrFvfTexture0, uint32_t(mesh.vertices.size()),
                                      mesh.vertices.data(), mesh.indices);
    const GrModelPartDesc part = {geoset, material};
    HGrModel model = GrModelCreate({&part, 1});
    HandleClose(geoset);
    GrModelSetTag(model, HandleKey("frme"));
    GrModelSetLayer(model, kInterfaceLayer);
    GrTransPush(kGrStackWorld);
    GrTransLoadIdentity(kGrStackWorld);
    GrModelSetTransform(model, 0);
    GrTransPop(kGrStackWorld);
    return model;
}

// A line of a grid: its position, and its texture coordinate. MakeQuads fills the space between neighbouring lines with
// quads.
struct Line {
    float place, texture;
};
HGrModel MakeQuads(std::span<const Line> columns, std::span<const Line> rows, HGrMaterial material) {
    Mesh mesh;
    const uint32_t width = uint32_t(columns.size());
    for (uint32_t y = 0; y < rows.size(); ++y)
        for (uint32_t x = 0; x < width; ++x) {
            const uint32_t at = y * width + x;
            mesh.vertices.push_back({{columns[x].place, rows[y].place, 0}, {columns[x].texture, rows[y].texture}});
            if (x && y) mesh.AddQuad(at - width - 1, at - width, at - 1, at);  // the quad to the lower left of `at`
        }
    return MakeModel(mesh, material);
}

HGrMaterial MakeMaterial(const FrPicture& picture) {
    constexpr uint32_t kAboveOthers = kGrSortTranslucent + 1;
    HGrTexture& texture = s_textures[picture.name];
    if (!texture) texture = GrTextureLoad(picture.name, kGrTextureHasFullDetail | kGrTextureHasOneLevel);
    const bool fades = !(picture.flags & kGrStageOverBlack);  // the tint fades pictures, but these go without
    const GrMaterialStage stage = {
        .texture = texture, .op = picture.op, .flags = picture.flags | kFrStageClamps | (fades ? kFrStageFades : 0)};
    const uint32_t sortOrder = picture.op < kGrBlendModulate ? uint32_t(kGrSortByMaterial) : kAboveOthers;
    return GrMaterialCreate({&stage, 1}, kFrMaterialFlags, sortOrder);
}

// Cuts a nine-patch in one direction. Borders keep their thickness; if there isn't room for both, they share the space.
// If `end` is less than `start`, the picture is mirrored.
std::array<Line, 4> Cut(float start, float end, float startBorder, float endBorder, float textureSize) {
    const float inward = end < start ? -1.0f : 1.0f;
    const float half = 0.5f / textureSize, span = 1 - 2 * half;  // from the first pixel's centre to the last one's
    if (std::abs(end - start) >= startBorder + endBorder) {
        return {{{start, half},
                 {start + inward * startBorder, half + span * startBorder / textureSize},
                 {end - inward * endBorder, half + span * (1 - endBorder / textureSize)},
                 {end, 1 - half}}};
    }
    const float split = start + (end - start) * startBorder / (startBorder + endBorder);
    // Here, the texture coordinates in the middle are those of the pixels' edges, not of their centres.
    return {{{start, half},
             {split, std::abs(split - start) / textureSize},
             {split, 1 - std::abs(end - split) / textureSize},
             {end, 1 - half}}};
}

}  // namespace

HGrModel FrModelMakeQuad(const FrRect& rect, Vec2 textureStart, Vec2 textureEnd, HGrMaterial material) {
    const Line columns[] = {{rect.x0, textureStart.x}, {rect.x1, textureEnd.x}};
    const Line rows[] = {{rect.y0, textureEnd.y}, {rect.y1, textureStart.y}};
    return MakeQuads(columns, rows, material);
}

// The texture coordinates end at the centres of the outermost pixels, so that no pixels beyond them show.
HGrModel FrModelMakeTextured(const FrRect& rect, const FrPicture& picture, const ImgRect& source) {
    const float width = float(picture.size.width), height = float(picture.size.height);
    HGrMaterial material = MakeMaterial(picture);
    HGrModel model =
        FrModelMakeQuad(rect, {(float(source.left) + 0.5f) / width, (float(source.top) + 0.5f) / height},
                        {(float(source.right) - 0.5f) / width, (float(source.bottom) - 0.5f) / height}, material);
    HandleClose(material);
    return model;
}

HGrModel FrModelMakeNinePatch(const FrRect& rect, const FrPicture& picture, const FrInsets& borders) {
    const auto columns = Cut(rect.x0, rect.x1, borders.left, borders.right, float(picture.size.width));
    auto rows = Cut(rect.y0, rect.y1, borders.bottom, borders.top, float(picture.size.height));
    for (Line& row : rows) row.texture = 1 - row.texture;
    HGrMaterial material = MakeMaterial(picture);
    HGrModel model = MakeQuads(columns, rows, material);
    HandleClose(material);
    return model;
}

// Each edge is a thin quad with the pattern as its texture, one pixel for each frame unit.
HGrModel FrModelMakeOutline(const FrRect& rect, GrArgb color, uint32_t pattern) {
    constexpr uint32_t kBits = 32, kRows = 4;  // a texture needs four rows; they are all the same
    ImgPicture picture(kImgArgb8888, {kBits, kRows}, 1);
    auto* pixels = reinterpret_cast<GrArgb*>(picture.levels[0]);
    for (uint32_t i = 0; i < kBits * kRows; ++i) {
        const bool isVisible = pattern >> (i % kBits) & 1;
        pixels[i] = isVisible ? color : 0;
    }
    HGrTexture texture = GrTextureCreate(std::move(picture), kGrTextureHasFullDetail | kGrTextureHasOneLevel);
    const GrMaterialStage stage = {.texture = texture, .op = kGrBlendByAlpha, .flags = kFrStageFades};
    HGrMaterial material = GrMaterialCreate({&stage, 1}, kFrMaterialFlags);

    Mesh mesh;
    auto addEdge = [&](const FrRect& edge, bool isUpright) {
        const float length = (isUpright ? edge.Height() : edge.Width()) / kBits;
        const uint32_t first = uint32_t(mesh.vertices.size());
        for (uint32_t corner = 0; corner < 4; ++corner) {
            const bool isRight = corner & 1, isUpper = corner & 2, isAtEnd = isUpright ? isUpper : isRight;
            mesh.vertices.push_back(
                {{isRight ? edge.x1 : edge.x0, isUpper ? edge.y1 : edge.y0, 0}, {isAtEnd ? length : 0, 0.5f}});
        }
        mesh.AddQuad(first, first + 1, first + 2, first + 3);
    };
    const float thin = FrameGetPixelSize();
    addEdge({rect.x0, rect.y0, rect.x1, rect.y0 + thin}, false);
    addEdge({rect.x0, rect.y1 - thin, rect.x1, rect.y1}, false);
    addEdge({rect.x0, rect.y0, rect.x0 + thin, rect.y1}, true);
    addEdge({rect.x1 - thin, rect.y0, rect.x1, rect.y1}, true);
    HGrModel model = MakeModel(mesh, material);
    HandleClose(material);
    HandleClose(texture);
    return model;
}

void FrameModelCacheClear() {
    for (auto& [name, texture] : s_textures) HandleClose(texture);
    s_textures.clear();
}
