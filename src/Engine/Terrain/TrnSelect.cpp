// Decides how finely each chunk is drawn.

#include <cmath>

#include "Base/rtl/Assign.h"
#include "Engine/Terrain/TrnLod.h"
#include "Engine/Terrain/TrnTerrain.h"

namespace {

// Errors are in quarters of a unit.
constexpr uint32_t kNoticeableGain = 6;  // a box is split if that lowers the error by more than this
constexpr uint32_t kWorstError = 40;     // a box with a larger error is split at any distance
// The size of the boxes depends on the measure: the distance in units of kUnitsPerMeasure, with far ground counting as
// even farther. Beyond kFarthestMeasure, chunks don't get coarser, because a whole chunk can then be one box.
constexpr float kUnitsPerMeasure = 5000;
constexpr float kFarthestMeasure = 48;
constexpr uint32_t kCoarsestTextureLevel = 3;
constexpr int32_t kFirstHighDetail = 2;  // from this TrnPref::kDetail on, near chunks are drawn in high detail

float s_inverseScale = 1;  // distances from the viewer are multiplied by this

float HeightAt(const TrnMap& map, TrnChunkPlace place, uint32_t x, uint32_t y) {
    return map.heights.At(place.FirstColumn() + x, place.FirstRow() + y);
}

uint8_t ComputeError(const TrnBox& box, const TrnMap& map, TrnChunkPlace place) {
    const uint32_t side = box.side;
    auto z = [&](uint32_t i, uint32_t j) { return HeightAt(map, place, box.x + i, box.y + j); };
    // A plane, given by its height at the north-west corner and its rise per cell.
    struct Plane {
        float start, east, south;
        // Divides the square of a vertical distance to get the square of the distance from the plane.
        float Tilt() const { return 1 + (east * east + south * south) / (kTrnCellSize * kTrnCellSize); }
    };
    const float z00 = z(0, 0), z10 = z(side, 0), z01 = z(0, side), z11 = z(side, side), cells = float(side);
    const Plane planes[] = {{z00, (z10 - z00) / cells, (z01 - z00) / cells},
                            {z10 + z01 - z11, (z11 - z01) / cells, (z11 - z10) / cells}};
    float squares[2] = {};
    for (uint32_t j = 0; j <= side; ++j)
        for (uint32_t i = 0; i <= side; ++i) {
            const uint32_t triangle = i + j > side ? 1 : 0;  // 0: the north-western half of the box
            const Plane& plane = planes[triangle];
            const float off = z(i, j) - (plane.start + plane.east * float(i) + plane.south * float(j));
            squares[triangle] += off * off;
        }
    const float root = std::sqrt(squares[0] / planes[0].Tilt() + squares[1] / planes[1].Tilt());
    // The number of samples isn't under the root, so the same roughness counts less in larger boxes.
    const float errorInQuarters = 4 * root / ((cells + 1) * (cells + 1));
    return uint8_t(MathRoundUInt(std::min(errorInQuarters, 255.0f)));
}

class Selector {
public:
    Selector(const TrnChunk& chunk, const TrnMap& map, const Vec3& viewer) : m_errors(chunk.errors) {
        for (uint32_t corner = 0; corner < 4; ++corner) {
            const Vec3 point = map.Point(chunk.place.FirstColumn() + corner % 2 * kTrnChunkCells,
                                         chunk.place.FirstRow() + corner / 2 * kTrnChunkCells);
            // Grows faster than the distance, so far ground gets coarser more quickly.
            const float square = Vec3LengthSquared(point - viewer);
            m_measures[corner] = (std::sqrt(square) + 1e-13f * square * square) * s_inverseScale / kUnitsPerMeasure;
        }
    }

    void Visit(uint32_t number) {
        if (number >= kTrnSplittableBoxes || IsFineEnough(number)) return;
        boxes.set(number);
        for (uint32_t quarter = 0; quarter < 4; ++quarter) Visit(TrnBoxChild(number, quarter));
    }

    TrnBoxBits boxes;

private:
    bool IsFineEnough(uint32_t number) const {
        if (m_errors[number] > kWorstError) return false;
        // If the distance calls for smaller boxes, find out whether they would lower the error noticeably. Below the
        // box's own children, only those in the north-west corner are examined.
        const uint32_t allowed = AllowedSide(g_trnTables.boxes[number]);
        for (uint32_t parent = number; g_trnTables.boxes[parent].side > allowed; parent = TrnBoxChild(parent))
            for (uint32_t quarter = 0; quarter < 4; ++quarter)
                if (ErrorOf(parent) - ErrorOf(TrnBoxChild(parent, quarter)) > kNoticeableGain) return false;
        return true;
    }

    uint32_t AllowedSide(const TrnBox& box) const {
        const float u = float(box.x) / kTrnChunkCells, v = float(box.y) / kTrnChunkCells;
        const float north = m_measures[0] + (m_measures[1] - m_measures[0]) * u;
        const float south = m_measures[2] + (m_measures[3] - m_measures[2]) * u;
        const float measure = std::min(kFarthestMeasure, north + (south - north) * v);
        return std::bit_floor(std::max(uint32_t(4 * measure / 3), 1u));
    }

    // Unsigned: if a child has a larger error than its parent, the difference wraps around to a huge gain.
    uint32_t ErrorOf(uint32_t box) const { return box < kTrnSplittableBoxes ? m_errors[box] : 0; }

    const std::array<uint8_t, kTrnSplittableBoxes>& m_errors;
    float m_measures[4];  // of the distance, at the chunk's corners
};

}  // namespace

void TrnLodSetScale(TrnTerrain* terrain, float scale) {
    s_inverseScale = 1 / std::max(scale, 0.1f);
    if (terrain) terrain->update.needsEvaluation = true;
}

void TrnChunkComputeErrors(TrnChunk& chunk, const TrnMap& map) {
    for (uint32_t box = 0; box < kTrnSplittableBoxes; ++box)
        chunk.errors[box] = ComputeError(g_trnTables.boxes[box], map, chunk.place);
}

void TrnChunkComputeSummits(TrnChunk& chunk, const TrnMap& map) {
    for (uint32_t number = kTrnSplittableBoxes; number-- > 0;) {  // children before their parents
        const TrnBox& box = g_trnTables.boxes[number];
        float summit = INFINITY;
        if (box.side > 2)
            summit = std::ranges::min(std::span(chunk.summits).subspan(TrnBoxChild(number), 4));
        else  // 2 x 2 cells have 3 x 3 samples
            GridRect{box.x, box.y, box.x + 3u, box.y + 3u}.ForEach(
                [&](uint32_t x, uint32_t y) { summit = std::min(summit, HeightAt(map, chunk.place, x, y)); });
        chunk.summits[number] = summit;
    }
}

TrnNeed TrnChunkEvaluate(TrnChunk& chunk, const TrnMap& map, int32_t textureDetail, const Vec3& viewer) {
    const Vec4 rect = map.SquareRect(chunk.place.FirstColumn(), chunk.place.FirstRow(), kTrnChunkCells);
    const float distance =
        std::max({0.0f, rect.x - viewer.x, viewer.x - rect.z, rect.y - viewer.y, viewer.y - rect.w}) * s_inverseScale;
    // Slightly less than a half or a whole chunk, so that a chunk at exactly this distance doesn't count as near.
    const bool hasHighDetail = textureDetail >= kFirstHighDetail;
    const float near = hasHighDetail ? 3071.6929f : 1535.6929f;
    const uint32_t level =
        MathCeilUInt(std::clamp((distance - near) / kTrnChunkSize, 0.0f, float(kCoarsestTextureLevel)));
    const TrnDetail detail = level > 0 ? TrnDetail::kByDistance : hasHighDetail ? TrnDetail::kHigh : TrnDetail::kFull;

    const bool wasHigh = chunk.detail == TrnDetail::kHigh;
    chunk.detail = detail;
    const bool isNewLevel = Assign(chunk.textureLevel, level);
    const bool isHigh = detail == TrnDetail::kHigh;
    if (isHigh != wasHigh) return TrnNeed::kRebuild;  // the other two kinds of detail share their vertices
    return isNewLevel ? TrnNeed::kTextures : TrnNeed::kNothing;
}

TrnBoxBits TrnChunkChooseSplits(const TrnChunk& chunk, const TrnMap& map, const Vec3& viewer) {
    if (chunk.detail != TrnDetail::kByDistance) return TrnBoxBits().set();
    Selector selector(chunk, map, viewer);
    selector.Visit(0);
    return selector.boxes;
}
