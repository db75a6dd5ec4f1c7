// What the compass's layers share: the mapping between the world and the disc, and a mesh that is rebuilt in each
// update.
#pragma once

#include <vector>

#include "Base/rtl/Owned.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Graphics/GrMaterial.h"

constexpr float kCompassRange = 4500;       // from the middle to the rim, in world units
constexpr float kCompassRadius = 0.40625f;  // the same distance in the compass's square, whose width is 1
constexpr float kCompassGrid = 96;  // in world units: a texel of the map, and the unit in which strokes are sent
constexpr float kCompassHeightPerWidth = 1.1f;  // height / width of the frame: the buttons hang below the square
constexpr float kCompassIconSize = 0.125f;      // an icon's width in the compass's square

inline float CompassHypot(Vec2 v) { return std::hypot(v.x, v.y); }
inline bool CompassIsFinite(Vec2 v) { return std::isfinite(v.x) && std::isfinite(v.y); }

// Points "on the disc" are relative to its middle, with the square's width as the unit.
struct CompassView {
    void SetFrameSize(Vec2 frameSize) {
        size = std::min(frameSize.y / kCompassHeightPerWidth, frameSize.x);
        bottom = frameSize.y - size;
    }
    Vec2 WorldToDisc(Vec2 world) const {
        const Vec2 way = (world - center) * (kCompassRadius / kCompassRange);
        return {Vec2Cross(way, facing), Vec2Dot(way, facing)};
    }
    Vec2 DiscToWorld(Vec2 disc) const {
        const Vec2 way = {disc.x * facing.y + disc.y * facing.x, disc.y * facing.y - disc.x * facing.x};
        return center + way * (kCompassRange / kCompassRadius);
    }
    Vec2 DiscToFrame(Vec2 disc) const { return {(disc.x + 0.5f) * size, bottom + (disc.y + 0.5f) * size}; }
    Vec2 FrameToDisc(Vec2 point) const { return {point.x / size - 0.5f, (point.y - bottom) / size - 0.5f}; }
    Vec2 FrameToWorld(Vec2 point) const { return DiscToWorld(FrameToDisc(point)); }
    bool IsOnDisc(Vec2 point) const { return CompassHypot(FrameToDisc(point)) < kCompassRadius; }

    // Moves a point that is farther out than `mostRadius` back to that distance, in the same direction.
    static Vec2 Hold(Vec2 disc, float mostRadius) {
        const float length = CompassHypot(disc);
        return length > mostRadius ? disc * (mostRadius / length) : disc;
    }
    Vec2 WorldToFrame(Vec2 world, float mostRadius = kCompassRadius) const {
        return DiscToFrame(Hold(WorldToDisc(world), mostRadius));
    }

    float size = 1, bottom = 0;  // the square's width and height, and its lower edge within the frame
    Vec2 center = {};
    Vec2 facing = {1, 0};
};

constexpr uint32_t kCompassLayerSigns = 8;  // above the bezel
constexpr GrArgb kCompassWhite = 0xFFFFFFFF;
constexpr GrArgb CompassFade(GrArgb color, float opacity) {
    return uint32_t(float(color >> 24) * std::clamp(opacity, 0.0f, 1.0f)) << 24 | (color & 0xFFFFFF);
}

class CompassMesh {
public:
    struct Vertex {
        Vec3 place;
        GrArgb color;
        Vec2 texture;
    };
    struct Sprite {
        Vec2 middle;
        float size;
        GrArgb color = kCompassWhite;
        FrRect part = {0, 0, 1, 1};  // the part of the texture that the sprite shows
        float angle = 0;             // counterclockwise
    };

    CompassMesh(uint32_t file, GrBlend blend, uint32_t sortOrder = kGrSortTranslucent);
    CompassMesh(HGrTexture texture, GrBlend blend, uint32_t sortOrder, bool repeats = false);
    void SetTexture(HGrTexture texture);

    // Whether there is room for this many more vertices. If there isn't, Add and AddRibbonEdge do nothing.
    bool HasRoom(size_t vertices) const { return m_vertices.size() + vertices <= UINT16_MAX; }
    void Add(const Sprite& sprite);
    void AddRibbonEdge(const Vertex& left, const Vertex& right, bool isFirst);
    // Adds the whole disc. `texture` maps a point on the disc to texture coordinates, and must be linear.
    void AddDisc(const CompassView& view, GrArgb color, const std::function<Vec2(Vec2)>& texture);
    void Flush();  // from now on, the mesh shows what was added since the last call; if that is nothing, it is hidden

    void Paint(HFrame frame, const FrPaint& paint, uint32_t layer) const;

private:
    Owned<HGrMaterial> MakeMaterial(HGrTexture texture) const;
    void JoinLastFour();

    GrBlend m_blend;
    uint32_t m_sortOrder;
    bool m_repeats;
    Owned<HGrDynaset> m_geometry;
    Owned<HGrModel> m_model;
    std::vector<Vertex> m_vertices;
    std::vector<uint16_t> m_indices;
};
