// The map on the compass, and the bezel around it.
#pragma once

#include <functional>
#include <set>

#include "Const/ConstMission.h"
#include "Engine/Image/Image.h"
#include "Ui/Game/Compass/CompassView.h"

// The map's texels around the player, in a texture that wraps around: texel (x, y) of the map is stored at (x, y)
// modulo kTextureSide. So when the player walks, only newly visible texels have to be copied. All pictures are DXT1,
// and are copied block by block.
class CompassTerrain {
public:
    static constexpr int32_t kTextureSide = 128;

    struct Source {
        Vec4 bounds;                   // the map's rectangle in the world
        uint32_t minimap = 0;          // a picture of the map; 0: none
        uint32_t world = 0;            // the world map that is used for a map without a minimap
        MapRecord::Rect onWorld = {};  // the map's rectangle on the world map
    };
    using Loader = std::function<ImgPicture(const char16_t* fileName)>;  // may return any format; empty: no such file
    CompassTerrain(const Source& source, Loader load);

    struct MapTexelRect {  // in texels from the map's upper left corner
        bool Contains(int32_t x, int32_t y) const { return x >= x0 && x < x1 && y >= y0 && y < y1; }
        bool operator==(const MapTexelRect&) const = default;
        int32_t x0, y0, x1, y1;
    };
    bool Update(Vec2 center);  // true: the picture has changed
    MapTexelRect GetLoadedPartOfMap() const { return m_loadedPart; }
    const ImgView& GetPicture() const { return m_picture; }
    Vec2 ToTexture(Vec2 world) const;

private:
    struct Tile {
        int32_t column = -1, row = -1;
        uint32_t lastUse = 0;
        ImgPicture picture;
    };
    void LoadAll();
    ImgPicture Load(const char16_t* fileName, bool logsConversion = false);
    const ImgPicture& GetWorldMapTile(int32_t column, int32_t row);  // a part of the world map
    uint64_t GetBlockOfTexel(int32_t x, int32_t y);                  // the DXT1 block that holds a texel of the map

    Source m_source;
    Loader m_load;
    MapTexelRect m_wholeMap, m_loadedPart = {};
    ImgPicture m_picture, m_pattern, m_minimap;
    std::array<Tile, 4> m_tiles;
    uint32_t m_updates = 0;
    std::set<uint32_t> m_missingFiles;  // pictures that haven't arrived yet
};

class CompassMap {
public:
    CompassMap();
    void Update(const CompassView& view);
    void Paint(HFrame frame, const FrPaint& paint) const;

private:
    CompassTerrain m_terrain;
    CompassMesh m_disc, m_rose, m_rim, m_gloss;
};

MapRecord::Rect CompassGetWorldMapRect();  // the current map's
