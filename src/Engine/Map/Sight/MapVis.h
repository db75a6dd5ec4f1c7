// Which cells of the ground the camera can see over the terrain, so that nothing behind a ridge is drawn.
//
//     const MapVis::Result seen = vis.Update(heights, rect, eye, waterZ);     // every frame, once the camera is set
//     props.GatherVisible(eye, distance, vis.GetBits(props.VisibilityLevel()), inSight, mirrored);
//
// `MapVis` covers a window of 400 x 400 cells of 192 units around the camera. It may report a hidden cell as visible,
// but never a visible cell as hidden.
#pragma once

#include <functional>
#include <vector>

#include "Engine/Graphics/GrCull.h"
#include "Engine/Services/Partition.h"
#include "Engine/Terrain/TiledGrid.h"

class MapVis {
public:
    static constexpr int32_t kWindowCells = kPartitionWindowCells, kTileCells = 16, kLevels = 5;
    static constexpr float kCellSize = 192;
    enum CellSet : uint32_t {
        kVisible,   // all visible cells
        kMirrored,  // the cells that water may mirror: the line of sight has come down to the water's level before them
    };

    // The z axis points down, so `top` <= `bottom`.
    struct Cell {
        float top;     // the highest point of the ground, or of things that may stand there
        float bottom;  // the lowest point of the ground
    };
    struct Point {
        int32_t column, row;
        bool operator==(const Point&) const = default;
    };
    // Raises the tops of a tile's cells where the map has something tall. The cells are stored row by row.
    using TileRaiser = std::function<void(uint32_t column, uint32_t row, std::span<Cell, kTileCells * kTileCells>)>;

    MapVis();
    void Reset();
    // Sets how tall objects are assumed to be in tiles that are read from now on.
    void SetObjectHeight(float height) { m_objectHeight = height; }
    void SetTileRaiser(TileRaiser raise) { m_raise = std::move(raise); }
    // For developers: ignores the TileRaiser, or uses it again. Also resets the objects' height.
    void ToggleVisDataUse();

    struct Result {
        bool hasChanged;  // turning the camera doesn't count
        bool seesWater;
    };
    // `rect` has the map's western, southern, eastern and northern edges.
    Result Update(const TiledGrid<float>& heights, const Vec4& rect, const Vec3& camera, float waterZ);
    void MarkAllVisible();  // marks all cells as visible, until the next update

    // The cells of each level are twice as wide as those of the previous level.
    std::span<const uint32_t> GetBitsOf(CellSet set, uint32_t level) const { return m_levels[set][level]; }
    PartitionVisibleBits GetBits(uint32_t level) const;
    // `level0Cell` is a column and a row, counted from the window's corner in cells of level 0.
    bool IsVisible(CellSet set, uint32_t level, Point level0Cell) const;
    bool SeesWater() const;

    // For MapVisDebug, which shows the cells to developers.
    Point CornerSample() const { return m_cornerSample; }  // in the north-western corner of the window
    Point CameraCell() const { return m_cameraCell; }
    const Cell& At(Point cell) const { return m_grid[size_t(cell.row * kWindowCells + cell.column)]; }

private:
    struct Tile {
        Point place = {-1, -1};
        float top;
        std::array<Cell, kTileCells * kTileCells> cells;
    };
    static constexpr int32_t kCachedTiles = 26;  // per side, one more than the window has

    const Tile& GetTile(const TiledGrid<float>& heights, Point place);
    void BuildWindow(const TiledGrid<float>& heights);
    void CastRays();
    bool MarkSeenAndFindNearHill(Point from, Point to, float nothingAboveZ);  // casts a ray
    void CutToFrustum(const Vec4& mapRect);

    float m_objectHeight;
    TileRaiser m_raise;
    bool m_usesVisData = true;
    std::vector<Tile> m_tiles;

    Point m_cornerSample = {0, 0}, m_cameraCell = {0, 0};
    std::vector<Cell> m_grid;
    float m_highest;  // the highest top in the window; infinite: there is no window yet
    float m_eye;      // the z from which the rays were cast; infinite: they must be cast again
    float m_water = 0;
    std::vector<uint32_t> m_reached[2];             // by CellSet: the cells that rays have reached, in all directions
    std::array<GrCellSpan, kWindowCells> m_inView;  // the cells in the camera's frustum, row by row from the south
    bool m_isCut = false;                           // whether `m_levels` is limited to the frustum
    std::vector<uint32_t> m_levels[2][kLevels];     // by CellSet, and by level
};
