// Foam along the coasts: strips on the left of a line of points. Two waves run up each strip in turn. The strips are
// built chunk by chunk around the camera.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Image/Image.h"
#include "Engine/Services/MapParams.h"
#include "Engine/Services/Partition.h"

struct ShoreChain {
    bool isClosed;
    float z;
    float opacity;
    float frequency;  // waves per second; 0: they stand still
    std::vector<Vec2> points;
    std::u16string texture;
    Vec4 bounds;          // the western, southern, eastern and northern edges
    ImgSize textureSize;  // 0 until it is needed
};

struct ShoreChunk {                  // the foam of one chunk of the map
    std::vector<float> frequencies;  // waves per second, for each part of the models
    Owned<HGrModel> waves[2];        // null: no foam here
};

struct ShoreLayer {
    Vec4 rect = {};
    std::vector<ShoreChain> chains;

    struct Place {
        auto operator<=>(const Place&) const = default;

        int32_t row, column;  // of a chunk, from the south and from the west
    };
    std::optional<Place> cameraChunk;
    std::map<Place, ShoreChunk> chunks;

    double clock = 0;
    GrColorBytes color = {255, 255, 255};
    std::optional<bool> canDrawTwoStages;  // unknown until the first material is made
};

constexpr uint32_t kShoreMagic = 0x53484F52, kShoreVersion = 3;
bool ShoreImport(ShoreLayer& layer, const Vec4& rect, ByteCursor data, MapFileList files);

void ShoreUpdate(ShoreLayer& layer, const Vec3& camera, float seconds, float waterZ);
void ShoreSetLight(ShoreLayer& layer, const Vec3& direction, GrColorBytes light, float intensity, GrColorBytes ambient,
                   float ambientIntensity);
constexpr uint32_t kShoreVisibilityLevel = 4;  // at this level, the cells of the visibility are as large as chunks
void ShoreDraw(const ShoreLayer& layer, const PartitionVisibleBits& visible, std::vector<HGrModel>& models);

// A wave comes in during the first half of its time, and ebbs away in the second.
struct ShoreWave {
    float offset;  // where its texture lies: at 0 on the strip, at -1 beside it
    uint8_t alpha;
};
ShoreWave ShoreWaveAt(double clock, float frequency, bool isSecond);

struct ShoreVertex {
    Vec3 position;
    GrArgb color;
    Vec2 coords;
};
struct ShoreStrip {
    std::vector<ShoreVertex> vertices;
    std::vector<uint16_t> indices;
};
ShoreStrip ShoreBuildStrip(const ShoreChain& chain, const Vec4& chunkRect);  // from the segments that begin there
