// Zones for tests, in the text format of sample/pack/Zones.h, on level ground 100 above the sea.
#pragma once

#include <memory>

#include "Engine/Archive/File.h"
#include "Engine/Map/Zones/ZnLayer.h"
#include "Engine/Terrain/Terrain.h"
#include "sample/pack/Zones.h"

// Posts and grass. The files of both models are missing.
constexpr char kSmallestZones[] = R"(
    growth meadow
        group 40 clear 10 density 0.9 vary 0.25 fade 0
        plant 30021
        group 5 fade 0
        plant 30022 picture 32 32
    zone meadow 7 0  300 300  300 2700  2700 2700  2700 300
)";

inline ByteCursor BytesOf(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

struct TestZones {
    explicit TestZones(const ZonesLayer& source, const Vec4& rect = {0, 0, 3072, 3072}) : params{rect} {
        for (uint32_t model : source.models) files.emplace_back(FileIdToName(model));
        if (ZnBloat(params, BytesOf(source.bytes), expanded)) Import();
    }
    explicit TestZones(const std::string& text, const Vec4& rect = {0, 0, 3072, 3072})
        : TestZones(ZonesCompile(text), rect) {}

    bool Import() {
        layer.reset(ZnImport(params, expanded, files));
        if (layer) ZnSetTerrain(layer.get(), terrain.get());
        return layer != nullptr;
    }
    // As on a map, the visibility bits begin twelve chunks before the eye.
    void Update(const Vec3& eye, const Vec3& target = {}) {
        ZnVisibility visibility;
        auto origin = [](float distance) { return (int32_t(std::clamp(distance, 0.0f, 1e6f) / 3072) - 12) * 32; };
        for (PartitionVisibleBits& level : visibility.levels)
            level = {{seen, mirrored}, origin(eye.x - params.rect.x), origin(params.rect.w - eye.y)};
        ZnUpdate(layer.get(), eye, target, visibility);
    }
    std::vector<const IZones::Instance*> Plants(uint32_t level) const {
        std::vector<const IZones::Instance*> plants;
        const IZones::CellRect& rect = layer->grids[level].Rect();
        for (int32_t y = rect.y0; y < rect.y1; ++y)
            for (int32_t x = rect.x0; x < rect.x1; ++x)
                for (const IZones::Instance& plant : layer->grids[level].Find(x, y)->instances)
                    plants.push_back(&plant);
        return plants;
    }

    MapParams params;
    std::vector<std::u16string> files;
    Array<uint8_t> expanded;
    TrnTerrainPtr terrain = TrnCreate(params);
    std::unique_ptr<ZnLayer> layer;
    std::vector<uint32_t> seen = std::vector<uint32_t>(400 * 13, ~0u), mirrored = seen;
};
