#include "Engine/Map/Sight/MapVis.h"

#include <cfloat>
#include <cmath>

#include "Base/rtl/Assign.h"
#include "Engine/Services/MapParams.h"

namespace {

constexpr float kUsualObjectHeight = 240;
constexpr int32_t kTileSamplesASide = kTileSide;  // signed, because the window may begin outside the map
constexpr int32_t kWindowTiles = MapVis::kWindowCells / MapVis::kTileCells;
// No line of sight gets past a cell with one of these heights. The cells outside the map and those on the window's rim
// differ, because MarkSeenAndFindNearHill takes only the former for sea.
constexpr MapVis::Cell kOutsideMap = {-FLT_MAX, -FLT_MAX}, kRim = {-INFINITY, -INFINITY};

constexpr size_t RowsAt(uint32_t level) { return MapVis::kWindowCells >> level; }
constexpr size_t WordsAt(uint32_t level) { return (RowsAt(level) + 31) / 32; }  // per row

// Joins each pair of neighbouring bits into one. The 16 results are in the lower half.
uint32_t Halve(uint32_t bits) {
    bits = (bits | bits >> 1) & 0x55555555;
    // Closes the gaps between the results.
    bits = (bits | bits >> 1) & 0x33333333;
    bits = (bits | bits >> 2) & 0x0F0F0F0F;
    bits = (bits | bits >> 4) & 0x00FF00FF;
    return (bits | bits >> 8) & 0xFFFF;
}

void BuildLevel(std::span<const uint32_t> finer, uint32_t level, std::span<uint32_t> coarse) {
    const size_t finerWords = WordsAt(level - 1), coarseWords = WordsAt(level);
    std::ranges::fill(coarse, 0);
    for (size_t row = 0; row < RowsAt(level); ++row)
        for (size_t word = 0; word < finerWords; ++word) {
            const size_t upper = 2 * row * finerWords + word, lower = upper + finerWords;
            const uint32_t halved = Halve(finer[upper] | finer[lower]);
            const bool isSecondHalf = word % 2;  // two words of the finer level become one
            coarse[row * coarseWords + word / 2] |= isSecondHalf ? halved << 16 : halved;
        }
}

uint32_t BitsBelow(int64_t count) { return uint32_t((uint64_t(1) << std::clamp<int64_t>(count, 0, 32)) - 1); }

// A camera outside the map is treated as if it stood at the map's edge, because the cells outside stop every ray.
int32_t SampleAt(float distance, uint32_t cells) {
    const float sample = std::floor(distance * (1 / kTrnCellSize));
    return sample > 0 ? int32_t(std::min(sample, float(cells - 1))) : 0;
}

int32_t Sign(int32_t value) { return value > 0 ? 1 : value < 0 ? -1 : 0; }

}  // namespace

MapVis::MapVis() : m_grid(kWindowCells * kWindowCells) {
    for (CellSet set : {kVisible, kMirrored}) {
        m_reached[set].resize(RowsAt(0) * WordsAt(0));
        for (uint32_t level = 0; level < kLevels; ++level) m_levels[set][level].resize(RowsAt(level) * WordsAt(level));
    }
    Reset();
}

void MapVis::Reset() {
    m_tiles.assign(kCachedTiles * kCachedTiles, {});
    m_objectHeight = kUsualObjectHeight;
    m_eye = m_highest = INFINITY;
}

void MapVis::ToggleVisDataUse() {
    m_usesVisData = !m_usesVisData;
    Reset();
}

const MapVis::Tile& MapVis::GetTile(const TiledGrid<float>& heights, Point place) {
    Tile& tile = m_tiles[size_t(place.row % kCachedTiles * kCachedTiles + place.column % kCachedTiles)];
    if (!Assign(tile.place, place)) return tile;  // still in the cache
    // A cell has 3 x 3 samples, and shares those at its edges with its neighbours.
    for (uint32_t i = 0; i < tile.cells.size(); ++i) {
        const uint32_t x = uint32_t(place.column) * kTileSide + i % kTileCells * 2;
        const uint32_t y = uint32_t(place.row) * kTileSide + i / kTileCells * 2;
        Cell cell = {INFINITY, -INFINITY};
        GridRect{x, y, x + 3, y + 3}.ForEach([&](uint32_t column, uint32_t row) {
            const float z = std::min(heights.At(column, row), 0.0f);  // flattens the sea floor
            cell = {std::min(cell.top, z), std::max(cell.bottom, z)};
        });
        tile.cells[i] = {cell.top - m_objectHeight, cell.bottom};
    }
    if (m_raise && m_usesVisData) m_raise(uint32_t(place.column), uint32_t(place.row), tile.cells);
    // Only now is the highest top known, because `m_raise` can raise it. Rays aren't followed above it.
    tile.top = std::ranges::min(tile.cells, {}, &Cell::top).top;
    return tile;
}

void MapVis::BuildWindow(const TiledGrid<float>& heights) {
    std::ranges::fill(m_grid, kOutsideMap);
    m_highest = INFINITY;
    const auto mapColumns = int32_t(heights.Width() / kTileSide), mapRows = int32_t(heights.Height() / kTileSide);
    for (int32_t y = 0; y < kWindowTiles; ++y)
        for (int32_t x = 0; x < kWindowTiles; ++x) {
            const Point place = {m_cornerSample.column / kTileSamplesASide + x,
                                 m_cornerSample.row / kTileSamplesASide + y};
            if (place.column < 0 || place.column >= mapColumns) continue;
            if (place.row < 0 || place.row >= mapRows) continue;
            const Tile& tile = GetTile(heights, place);
            m_highest = std::min(m_highest, tile.top);
            for (int32_t row = 0; row < kTileCells; ++row)
                std::copy_n(tile.cells.begin() + row * kTileCells, kTileCells,
                            m_grid.begin() + (y * kTileCells + row) * kWindowCells + x * kTileCells);
        }
    for (size_t i = 0; i < kWindowCells; ++i)  // one cell of each edge: north, south, west and east
        m_grid[i] = m_grid[(kWindowCells - 1) * kWindowCells + i] = m_grid[i * kWindowCells] =
            m_grid[i * kWindowCells + kWindowCells - 1] = kRim;
}

// Casts a ray between two corners of cells. If a whole cell rises above the line of sight, the line is lifted to the
// cell's lowest point. A cell is hidden only if even its highest point is below the line.
bool MapVis::MarkSeenAndFindNearHill(Point from, Point to, float nothingAboveZ) {
    const int32_t sx = Sign(to.column - from.column), sy = Sign(to.row - from.row);
    const int32_t dx = std::abs(to.column - from.column), dy = std::abs(to.row - from.row);
    const int32_t length = std::max(dx, dy), width = std::min(dx, dy);
    const bool isAlongX = dx >= dy;
    // Which of a corner's four cells the ray enters after a step along its main axis, and after a step to the side.
    struct Cells {
        Point along, aside;
    };
    struct Quadrant {
        Cells ifAlongY, ifAlongX;
    };
    static constexpr Quadrant kSouthEast = {{{0, -1}, {-1, 0}}, {{-1, 0}, {-1, 0}}};
    static constexpr Quadrant kSouthWest = {{{-1, -1}, {-1, -1}}, {{0, 0}, {-1, -1}}};
    static constexpr Quadrant kNorthEast = {{{0, 0}, {0, 0}}, {{-1, -1}, {0, 0}}};
    static constexpr Quadrant kNorthWest = {{{-1, 0}, {0, -1}}, {{0, -1}, {0, -1}}};
    // A ray along an axis belongs to the quadrant that follows clockwise.
    const Quadrant& quadrant = sx > 0 && sy >= 0   ? kSouthEast
                               : sx <= 0 && sy > 0 ? kSouthWest
                               : sx >= 0           ? kNorthEast
                                                   : kNorthWest;
    const Cells& cells = isAlongX ? quadrant.ifAlongX : quadrant.ifAlongY;

    constexpr float kNear = 10;  // in steps
    Point corner = from;
    // `line` is the z of the line of sight at `corner`. It is lifted at every cell with a higher bottom, and `slope` is
    // then computed again. The infinite slope makes sure that this happens at the first cell.
    float line = m_eye, slope = INFINITY, steps = 0;
    bool hidesNear = false, isOverWater = false;
    // Marks the cell if it is visible, and lifts the line if necessary. Returns false if the ray ends there.
    auto enter = [&](Point offset) {
        const Point at = {corner.column + offset.column, corner.row + offset.row};
        const Cell& cell = At(at);
        if (cell.top >= line) {
            hidesNear |= steps < kNear;
            return true;
        }
        const size_t word = size_t(at.row) * WordsAt(0) + size_t(at.column) / 32;
        const uint32_t bit = 1u << at.column % 32;
        if (cell.bottom < line) {
            line = cell.bottom;
            if (line <= nothingAboveZ) {
                // If the ray comes down on the sea around the map, the water may mirror this cell.
                if (line == kOutsideMap.bottom && slope > 0) m_reached[kMirrored][word] |= bit;
                return false;
            }
            slope = (line - m_eye) / steps;
        }
        isOverWater |= line >= m_water;
        m_reached[kVisible][word] |= bit;
        if (isOverWater) m_reached[kMirrored][word] |= bit;
        return true;
    };

    const Point along = isAlongX ? Point{sx, 0} : Point{0, sy}, aside = isAlongX ? Point{0, sy} : Point{sx, 0};
    for (int32_t error = 0;;) {  // Bresenham's algorithm
        corner = {corner.column + along.column, corner.row + along.row};
        line += slope;
        steps += 1;
        if (line <= nothingAboveZ || !enter(cells.along)) break;
        error += width;
        if (error < length) continue;
        error -= length;
        corner = {corner.column + aside.column, corner.row + aside.row};
        if (!enter(cells.aside)) break;
    }
    return hidesNear;
}

// Casts a ray to every cell of the window's rim. Where something near hides the view, a second ray passes it on the
// other side.
void MapVis::CastRays() {
    for (auto& bits : m_reached) std::ranges::fill(bits, 0);
    // A line of sight that is above the eye, and at least 1 unit above everything else, won't meet anything more.
    const float nothingAboveZ = std::min(m_eye, m_highest - 1);
    constexpr int32_t kLast = kWindowCells - 1;
    const Point eye = m_cameraCell, first = {kLast, eye.row};
    auto cornerOf = [](Point cell, Point offset) { return Point{cell.column + offset.column, cell.row + offset.row}; };
    Point at = first;
    bool wasNear = false;
    do {
        // As in MarkSeenAndFindNearHill, due north counts as north-east, and due west as north-west.
        const bool isEast = at.column > eye.column || (at.column == eye.column && at.row < eye.row);
        const bool isNorth = at.row < eye.row || (at.row == eye.row && at.column < eye.column);
        // The corners of a cell on the right and on the left, as seen from the eye.
        const Point right = {isNorth ? 1 : 0, isEast ? 1 : 0}, left = {isNorth ? 0 : 1, isEast ? 0 : 1};
        const bool isNear = MarkSeenAndFindNearHill(cornerOf(eye, left), cornerOf(at, right), nothingAboveZ);
        if (wasNear || isNear) MarkSeenAndFindNearHill(cornerOf(eye, right), cornerOf(at, left), nothingAboveZ);
        wasNear = isNear;

        // Goes clockwise around the rim.
        if (at.column == kLast && at.row < kLast)
            ++at.row;
        else if (at.row == kLast && at.column > 0)
            --at.column;
        else if (at.column == 0 && at.row > 0)
            --at.row;
        else
            ++at.column;
    } while (at != first);
}

void MapVis::CutToFrustum(const Vec4& mapRect) {
    // The window's corner, in cells from the origin of the world.
    const int32_t left = MathRoundInt(mapRect.x / kCellSize) + m_cornerSample.column / 2;
    const int32_t top = MathRoundInt(mapRect.w / kCellSize) - m_cornerSample.row / 2;
    std::array<GrCellSpan, kWindowCells> inView;
    GrCullFrustumToGrid({kCellSize, kCellSize}, top - kWindowCells, inView);
    if (m_isCut && inView == m_inView) return;  // the camera hasn't turned
    m_inView = inView;
    m_isCut = true;
    for (size_t row = 0; row < kWindowCells; ++row) {
        const GrCellSpan span = inView[kWindowCells - 1 - row];  // `inView` begins in the south
        for (size_t word = 0; word < WordsAt(0); ++word) {
            const int64_t start = left + int64_t(32 * word);
            const uint32_t visible = BitsBelow(span.end - start) & ~BitsBelow(span.first - start);
            const size_t i = row * WordsAt(0) + word;
            for (CellSet set : {kVisible, kMirrored}) m_levels[set][0][i] = m_reached[set][i] & visible;
        }
    }
    for (auto& levels : m_levels)
        for (uint32_t level = 1; level < kLevels; ++level) BuildLevel(levels[level - 1], level, levels[level]);
}

MapVis::Result MapVis::Update(const TiledGrid<float>& heights, const Vec4& rect, const Vec3& camera, float waterZ) {
    constexpr float kHeadroom = 50;  // so that the rays stay valid while the camera bobs up and down
    auto originOf = [](int32_t sample) { return (sample / kTileSamplesASide - kWindowTiles / 2) * kTileSamplesASide; };
    const Point sample = {SampleAt(camera.x - rect.x, heights.Width()), SampleAt(rect.w - camera.y, heights.Height())};
    const Point origin = {originOf(sample.column), originOf(sample.row)};
    const Point cell = {(sample.column - origin.column) / 2, (sample.row - origin.row) / 2};

    if (Assign(m_cornerSample, origin) || m_highest == INFINITY) {
        BuildWindow(heights);
        m_eye = INFINITY;
    }
    // A camera that sinks sees no more than before, so the rays stay valid.
    const bool hasChanged = cell != m_cameraCell || camera.z < m_eye || waterZ != m_water;
    if (hasChanged) {
        m_cameraCell = cell;
        m_water = waterZ;
        m_eye = camera.z - kHeadroom;
        CastRays();
        m_isCut = false;
    }
    CutToFrustum(rect);
    return {hasChanged, SeesWater()};
}

void MapVis::MarkAllVisible() {
    for (auto& levels : m_levels)
        for (auto& bits : levels) std::ranges::fill(bits, ~0u);
    m_isCut = false;
}

PartitionVisibleBits MapVis::GetBits(uint32_t level) const {
    return {{GetBitsOf(kVisible, level), GetBitsOf(kMirrored, level)}, m_cornerSample.column, m_cornerSample.row};
}

bool MapVis::IsVisible(CellSet set, uint32_t level, Point level0Cell) const {
    const size_t column = size_t(level0Cell.column) >> level, row = size_t(level0Cell.row) >> level;
    return m_levels[set][level][row * WordsAt(level) + column / 32] >> column % 32 & 1;
}

bool MapVis::SeesWater() const {
    return std::ranges::any_of(m_levels[kMirrored][kLevels - 1], [](uint32_t bits) { return bits != 0; });
}
