#include "Engine/Map/Layers/Shore.h"

#include <numbers>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Services/MapSortOrder.h"
#include "Engine/Services/MsChunk.h"

namespace {

constexpr int32_t kChunksAround = 5;  // west and south of the camera's chunk; one less in the east and the north
constexpr float kUnitsPerTexel = 6.0f / 7;

int32_t ChunkAt(float fromMapEdge) { return MathFloorInt(fromMapEdge / kMapChunkSize); }

// Returns the direction across the shore, averaged over a few segments, so that the strip doesn't follow every kink.
Vec2 NormalAt(const ShoreChain& chain, size_t point) {
    const auto count = ptrdiff_t(chain.points.size());
    const ptrdiff_t around = chain.isClosed && count < 8 ? 1 : 2;  // segments on each side; fewer on a small loop
    Vec2 along = {};
    for (ptrdiff_t i = ptrdiff_t(point) - around; i < ptrdiff_t(point) + around; ++i)
        if (chain.isClosed || (i >= 0 && i + 1 < count))
            along += chain.points[(i + 1 + count) % count] - chain.points[(i + count) % count];
    return MathVec2Normalize({-along.y, along.x});
}

// Swaps outer corners that have crossed over, as they do in narrow bays.
void Untangle(ShoreStrip& strip) {
    for (size_t quad = 0; quad < strip.indices.size(); quad += 6) {
        ShoreVertex* vertices = &strip.vertices[strip.indices[quad]];
        const Vec3 outer = vertices[0].position, nextOuter = vertices[2].position, nextInner = vertices[3].position;
        const bool isCrossed = Vec3Cross(nextInner - nextOuter, outer - nextOuter).z >= 0;
        if (isCrossed) std::swap(vertices[0], vertices[2]);
    }
}

ImgSize ReadTextureSize(const std::u16string& name) {
    ImgFileInfo info;
    if (GrImageProbeMemory(FileLoad(name.c_str()), info) && info.size.width) return info.size;
    LogPrintf(kLogProblem, "Could not get texture dimensions for shore texture.\n");
    return {128, 128};
}

// Creates the material for one part of a shore model. Each part has its own texture transform.
Owned<HGrMaterial> CreateMaterial(ShoreLayer& layer, const std::u16string& name, int32_t part) {
    constexpr uint32_t kFoam = kGrStageAnisotropic | kGrStageHasTransform | kGrStageClampV;
    Owned texture(GrTextureLoad(name.c_str()));
    const bool mayDrawTwoStages = layer.canDrawTwoStages.value_or(true);
    if (mayDrawTwoStages) {
        constexpr uint32_t kSecondIsLight = GrAsSecondArgument(kGrInputLightColor | kGrInputLightAlpha);
        const GrDeviceStage states[] = {
            {texture, kGrInputTextureColor | kGrInputTextureAlpha | kSecondIsLight, kGrBlendModulate, kGrBlendModulate,
             kFoam, 0, part},
            {nullptr, kGrInputTintColor | kGrInputTintAlpha, kGrBlendModulate, kGrBlendModulate},
        };
        const GrMaterialPass pass = {kGrBlendByAlpha, states};
        Owned material(GrMaterialCreateWithStates({&pass, 1}, kGrMaterialKeepsDepth, kMapSortFoam));
        if (!layer.canDrawTwoStages.has_value()) layer.canDrawTwoStages = GrDevicePrepareMaterial(nullptr, material);
        if (*layer.canDrawTwoStages) return material;
    }
    constexpr uint32_t kByVertex = kGrStageModulates | kGrStageColorFromLight | kGrStageAlphaFromLight;
    const GrMaterialStage stage = {texture, kGrBlendByAlpha, kFoam | kByVertex, 0, part};
    return Owned(GrMaterialCreate({&stage, 1}, kGrMaterialKeepsDepth, kMapSortFoam));
}

ShoreChunk BuildChunk(ShoreLayer& layer, ShoreLayer::Place place) {
    const float left = layer.rect.x + kMapChunkSize * float(place.column);
    const float bottom = layer.rect.y + kMapChunkSize * float(place.row);
    const Vec4 rect = {left, bottom, left + kMapChunkSize, bottom + kMapChunkSize};

    ShoreChunk chunk;
    std::vector<std::pair<Owned<HGrGeoset>, Owned<HGrMaterial>>> held;
    std::vector<GrModelPartDesc> parts;
    for (ShoreChain& chain : layer.chains) {
        const Vec4& box = chain.bounds;
        if (box.x >= rect.z || box.z < rect.x || box.y >= rect.w || box.w < rect.y) continue;
        if (!chain.textureSize.width) chain.textureSize = ReadTextureSize(chain.texture);
        const ShoreStrip strip = ShoreBuildStrip(chain, rect);
        if (strip.indices.empty()) continue;
        held.emplace_back(GrGeosetCreate(kGrFvfPosition | kGrFvfColor | kGrFvfTexture0, uint32_t(strip.vertices.size()),
                                         strip.vertices.data(), strip.indices),
                          CreateMaterial(layer, chain.texture, int32_t(parts.size())));
        parts.push_back({held.back().first, held.back().second});
        chunk.frequencies.push_back(chain.frequency);
    }
    if (parts.empty()) return chunk;
    chunk.waves[0].Reset(GrModelCreate(parts));
    chunk.waves[1].Reset(GrModelClone(chunk.waves[0]));
    return chunk;
}

void MoveWindow(ShoreLayer& layer, const Vec3& camera) {
    const float width = layer.rect.z - layer.rect.x, height = layer.rect.w - layer.rect.y;
    const ShoreLayer::Place at = {ChunkAt(std::fmin(std::fmax(camera.y - layer.rect.y, 0.0f), height)),
                                  ChunkAt(std::fmin(std::fmax(camera.x - layer.rect.x, 0.0f), width))};
    if (!Assign(layer.cameraChunk, at)) return;

    const int32_t endRow = std::min(at.row + kChunksAround, ChunkAt(height));
    const int32_t endColumn = std::min(at.column + kChunksAround, ChunkAt(width));
    std::map<ShoreLayer::Place, ShoreChunk> chunks;
    for (int32_t row = std::max(at.row - kChunksAround, 0); row < endRow; ++row)
        for (int32_t column = std::max(at.column - kChunksAround, 0); column < endColumn; ++column) {
            auto kept = layer.chunks.find({row, column});
            chunks[{row, column}] =
                kept != layer.chunks.end() ? std::move(kept->second) : BuildChunk(layer, {row, column});
        }
    layer.chunks = std::move(chunks);
}

void Animate(const ShoreLayer& layer, const ShoreChunk& chunk, HGrModel model, bool isSecond) {
    if (!model) return;
    GrModelSetTransform(model, 0);
    for (uint32_t part = 0; part < chunk.frequencies.size(); ++part) {
        const ShoreWave wave = ShoreWaveAt(layer.clock, chunk.frequencies[part], isSecond);
        GrTransLoadIdentity(kGrStackTexture);
        const float alongShore = isSecond ? -0.65f : 0;  // so that the two waves look different
        GrTransTranslate(kGrStackTexture, {alongShore, wave.offset, 0});
        GrModelCaptureTransform(model, part);
        GrModelSetPartColor(
            model, part, GrArgb(wave.alpha) << 24 | layer.color.red << 16 | layer.color.green << 8 | layer.color.blue);
    }
}

}  // namespace

bool ShoreImport(ShoreLayer& layer, const Vec4& rect, ByteCursor data, MapFileList files) {
    layer.rect = rect;
    MsReader in(data, MsForm::kBloated);  // fits delivered maps, too: their end record has a length
    in.Require(in.U32() == kShoreMagic && in.U32() == kShoreVersion);
    for (uint32_t count = in.U32(); count-- && in.Ok();) {
        ShoreChain chain = {bool(in.U32() & 1), in.F32(), in.F32(), in.F32(), in.Many<Vec2>(in.U32())};
        uint32_t file = in.U32();
        if (!in.Require(MapIsInRange(chain.z) && chain.opacity >= 0 && chain.opacity <= 1 && chain.points.size() >= 2 &&
                        file < files.size()))
            break;
        chain.texture = files[file];
        Vec4& box = chain.bounds;
        box = {INFINITY, INFINITY, -INFINITY, -INFINITY};
        for (Vec2 at : chain.points) {
            in.Require(MapIsInRange(at));
            box = {std::min(box.x, at.x), std::min(box.y, at.y), std::max(box.z, at.x), std::max(box.w, at.y)};
        }
        layer.chains.push_back(std::move(chain));
    }
    return in.ExpectTag(kMsTagEnd);
}

ShoreStrip ShoreBuildStrip(const ShoreChain& chain, const Vec4& chunkRect) {
    constexpr GrArgb kClear = 0x00FFFFFF;
    const std::vector<Vec2>& points = chain.points;
    const size_t segments = chain.isClosed ? points.size() : points.size() - 1;
    auto isInside = [&](Vec2 at) {
        return at.x >= chunkRect.x && at.x < chunkRect.z && at.y >= chunkRect.y && at.y < chunkRect.w;
    };

    ShoreStrip strip;
    float u = 0;
    auto addPair = [&](size_t point) {
        bool isEnd = !chain.isClosed && (point == 0 || point == segments);
        Vec2 inner = points[point];
        Vec2 outer = inner + NormalAt(chain, point) * (float(chain.textureSize.height) * kUnitsPerTexel);
        GrArgb color = isEnd ? kClear : kClear | GrArgb(chain.opacity * 255) << 24;
        const float innerZ = chain.z - 1, outerZ = innerZ / 2;  // a little above the shore, and half as high
        strip.vertices.push_back({{outer.x, outer.y, outerZ}, kClear, {u, 1}});
        strip.vertices.push_back({{inner.x, inner.y, innerZ}, color, {u, 0}});
    };
    for (size_t i = 0; i < segments; ++i) {
        if (!isInside(points[i])) continue;
        const size_t next = (i + 1) % points.size(), first = strip.vertices.size();
        const bool isFull = first + 8 > UINT16_MAX;  // the next segment might need indices above 16 bits
        addPair(i);
        Vec2 way = points[next] - points[i];
        u += MathFastSqrt(Vec2Dot(way, way)) / kUnitsPerTexel / float(chain.textureSize.width);
        for (size_t corner : {0, 3, 1, 0, 2, 3}) strip.indices.push_back(uint16_t(first + corner));
        const bool nextAddsPair = i + 1 < segments && isInside(points[next]) && !isFull;
        if (!nextAddsPair) addPair(next);
        if (isFull) break;
    }
    Untangle(strip);
    return strip;
}

ShoreWave ShoreWaveAt(double clock, float frequency, bool isSecond) {
    constexpr float kPi = std::numbers::pi_v<float>;
    const float t = frequency == 0 ? 0.5f : float(std::fmod(clock * frequency + (isSecond ? 0.5 : 0), 1));
    // The wave runs up a little beyond the strip's edge. Then it slips back by a third, while it fades away.
    float reach = t < 0.5f ? std::sin(t * kPi) : std::cos((t - 0.5f) * kPi / 2);
    float alpha = t < 0.5f ? 0.4f * std::pow(2 * t, 8.0f) + 0.5f : std::cos((t - 0.5f) * kPi) * 0.9f;
    return {reach * 1.0625f - 1, uint8_t(std::clamp(alpha * 255, 0.0f, 255.0f))};
}

void ShoreUpdate(ShoreLayer& layer, const Vec3& camera, float seconds, float waterZ) {
    if (layer.chains.empty() || !PropIsInteractive() || !GrDeviceExists()) return;
    MoveWindow(layer, camera);
    layer.clock += seconds;
    GrTransLoadIdentity(kGrStackWorld);
    GrTransTranslate(kGrStackWorld, {0, 0, std::min(waterZ, 0.0f)});  // rises with the water, but never sinks
    constexpr bool kIsSecond = true;
    for (const auto& [place, chunk] : layer.chunks) {
        Animate(layer, chunk, chunk.waves[0], !kIsSecond);
        Animate(layer, chunk, chunk.waves[1], kIsSecond);
    }
    GrTransLoadIdentity(kGrStackWorld);
}

void ShoreSetLight(ShoreLayer& layer, const Vec3& direction, GrColorBytes light, float intensity, GrColorBytes ambient,
                   float ambientIntensity) {
    for (uint8_t GrColorBytes::*channel : {&GrColorBytes::blue, &GrColorBytes::green, &GrColorBytes::red}) {
        float sum = float(ambient.*channel) * ambientIntensity + direction.z * float(light.*channel) * intensity;
        layer.color.*channel = uint8_t(std::clamp(sum, 0.0f, 255.0f));
    }
}

void ShoreDraw(const ShoreLayer& layer, const PartitionVisibleBits& visible, std::vector<HGrModel>& models) {
    constexpr int32_t kUnitsPerChunk = 2 << kShoreVisibilityLevel;  // world units; a cell of level 0 has two
    constexpr uint32_t kWindow = kPartitionWindowCells >> kShoreVisibilityLevel;  // one row fits into a word
    const int32_t lastRow = ChunkAt(layer.rect.w - layer.rect.y) - 1;
    for (const auto& [place, chunk] : layer.chunks) {
        // For a chunk north or west of the window, these wrap around to huge numbers.
        auto row = uint32_t(lastRow - place.row - visible.originRow / kUnitsPerChunk);
        auto column = uint32_t(place.column - visible.originColumn / kUnitsPerChunk);
        if (chunk.waves[0] && row < kWindow && column < kWindow && visible.sets[0][row] >> column & 1)
            models.insert(models.end(), std::begin(chunk.waves), std::end(chunk.waves));
    }
}
