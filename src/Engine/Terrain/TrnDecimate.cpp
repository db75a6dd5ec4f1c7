// Turns a chunk's boxes into triangles without cracks.

#include "Engine/Terrain/TrnLod.h"

namespace {

void QueueDecimation(TrnChunk* chunk, TrnLodWork& work) {
    if (chunk && !std::exchange(chunk->isDecimationQueued, true)) work.decimations.push_back(chunk->place);
}

void QueueRequests(TrnChunk& from, TrnSide side, TrnLodWork& work) {
    if (!std::exchange(from.isRequestQueued[side], true)) work.requests.push_back({from.place, side});
}

// Cuts the triangles of one chunk.
class Decimator {
public:
    Decimator(TrnChunk& chunk, const TrnChunkTable& table, TrnLodWork& work)
        : m_chunk(chunk), m_splits(chunk.splits), m_table(table), m_work(work) {}

    void TriangulateBox(uint32_t number) {
        const TrnBox& leaf = g_trnTables.boxes[number];
        constexpr uint32_t kNorthWestern = 0, kSouthEastern = 1;  // the leaf's two largest triangles
        MatchSide(leaf, kNorthWestern, number, kTrnWest);
        MatchSide(leaf, kNorthWestern, number, kTrnNorth);
        MatchSide(leaf, kSouthEastern, number, kTrnEast);
        MatchSide(leaf, kSouthEastern, number, kTrnSouth);
    }

    // Splits the triangles of the leaf that contains `box`, until those along `side` of `box` are no longer than `box`.
    void ForceSplit(uint32_t box, TrnSide side) {
        const uint32_t leafNumber = m_splits.FindEnclosingLeaf(box);
        if (leafNumber == box) return;
        const TrnBox& leaf = g_trnTables.boxes[leafNumber];
        const uint32_t parent = TrnBoxParent(box), inLeaf = RelativeTo(leafNumber, parent);
        // The diagonal between the two triangles of `parent` runs from south-west to north-east if `parent` is the leaf
        // itself, or the north-east or south-west quarter of a box. Otherwise it runs from north-west to south-east.
        const bool rises = inLeaf == 0 || TrnBoxQuarter(parent) == 1 || TrnBoxQuarter(parent) == 2;
        const bool isWestern = side == kTrnWest || side == (rises ? kTrnNorth : kTrnSouth);
        const auto [western, eastern] = g_trnTables.boxes[inLeaf].roots;
        const uint32_t triangle = isWestern ? western : eastern;

        // SplitWithBase can add one missing level of triangles. If more are missing, the coarser ones are cut first.
        if (inLeaf > 0 && !m_splits.HasTriangle(leaf, TrnTriangleParent(triangle))) ForceSplit(parent, side);
        SplitWithBase(leaf, triangle, parent);
        const uint32_t firstHalf = TrnTriangleChild(triangle);
        const bool isSecondAlong = TrnIsRowSide(side) == rises;  // whether the second half is the one along `side`
        Split(leaf, isSecondAlong ? firstHalf + 1 : firstHalf);
    }

    // Carries out the forced splits. Each of them may force more.
    void Finish() {
        for (; !m_forced.empty(); m_forced.pop_front()) ForceSplit(m_forced.front().box, m_forced.front().side);
    }

private:
    struct Forced {
        uint32_t box;
        TrnSide side;
    };

    // Returns the number that `box` would have if `ancestor` were the whole chunk.
    static uint32_t RelativeTo(uint32_t ancestor, uint32_t box) {
        return box == ancestor ? 0 : TrnBoxChild(RelativeTo(ancestor, TrnBoxParent(box)), TrnBoxQuarter(box));
    }

    bool IsNeighbourSplit(uint32_t number, TrnSide side) const {
        const TrnBox& box = g_trnTables.boxes[number];
        const TrnChunk* owner = box.IsOnChunkBorder(side) ? m_table.BuiltNeighbour(m_chunk, side) : &m_chunk;
        return owner && owner->splits.IsSplit(box.neighbours[side]);
    }

    // Splits the triangles on one side of `box` until they match the neighbour there. `box` is the leaf or a part of
    // it. `triangle` has a leg on that side.
    void MatchSide(const TrnBox& leaf, uint32_t triangle, uint32_t box, TrnSide side) {
        // For each side of a box (west, east, north, south), the two quarters along it, in the order of the triangles.
        constexpr uint32_t kAlong[4][2] = {{2, 0}, {1, 3}, {0, 1}, {3, 2}};
        if (!IsNeighbourSplit(box, side)) return;
        SplitWithBase(leaf, triangle, box);
        // Splits the half along `side`. If both halves lie on the leaf's border, the second one is along a row.
        const uint32_t first = TrnTriangleChild(triangle), second = first + 1;
        const bool isFirstOut = g_trnTables.triangles[first].isOnBorder,
                   isSecondOut = g_trnTables.triangles[second].isOnBorder;
        const bool isSecondAlong = isFirstOut && isSecondOut ? TrnIsRowSide(side) : isSecondOut;
        const uint32_t along = isSecondAlong ? second : first;
        Split(leaf, along);
        for (uint32_t half = 0; half < 2; ++half)
            MatchSide(leaf, TrnTriangleChild(along) + half, TrnBoxChild(box, kAlong[side][half]), side);
    }

    // Returns true if the triangle didn't exist, so that its parent had to be split as well.
    bool Split(const TrnBox& leaf, uint32_t triangle) {
        const bool isMissing = !m_splits.HasTriangle(leaf, triangle);
        if (isMissing) Split(leaf, TrnTriangleParent(triangle));
        m_splits.triangles.set(leaf.firstBit + triangle);
        return isMissing;
    }

    // Splits a triangle and the one across its hypotenuse: together they make up `box`. If the second one has to be
    // created first, another side of `box` is cut, and the box beyond that side has to match.
    void SplitWithBase(const TrnBox& leaf, uint32_t triangle, uint32_t box) {
        // By the quarter of its parent that `box` is, then by whether `triangle` is the first or the second half.
        constexpr TrnSide kCutSides[4][2] = {
            {kTrnWest, kTrnNorth}, {kTrnNorth, kTrnEast}, {kTrnSouth, kTrnWest}, {kTrnEast, kTrnSouth}};
        if (m_splits.IsTriangleSplit(leaf, triangle)) return;
        Split(leaf, triangle);
        const bool wasMissing = Split(leaf, g_trnTables.triangles[triangle].base);
        if (wasMissing) RequestSplit(box, kCutSides[TrnBoxQuarter(box)][triangle % 2]);
    }

    void RequestSplit(uint32_t number, TrnSide side) {
        const TrnBox& box = g_trnTables.boxes[number];
        const uint16_t across = box.neighbours[side];
        if (!box.IsOnChunkBorder(side)) return m_forced.push_back({across, TrnOpposite(side)});
        if (!m_table.HasPlaceBeside(m_chunk, side)) return;
        m_chunk.requestsToNeighbours[side].push_back(across);
        // A neighbour that isn't built yet gets the request later, from TrnChunkDecimate.
        if (m_table.BuiltNeighbour(m_chunk, side)) QueueRequests(m_chunk, side, m_work);
    }

    TrnChunk& m_chunk;
    TrnChunkBox& m_splits;
    const TrnChunkTable& m_table;
    TrnLodWork& m_work;
    std::deque<Forced> m_forced;
};

}  // namespace

void TrnChunkPredecimate(TrnChunk& chunk, const TrnBoxBits& boxes, const TrnChunkTable& table, TrnLodWork& work) {
    const TrnBoxBits changes = boxes ^ chunk.splits.boxes;
    const bool hasNewVertices = std::exchange(chunk.needsIndices, false);
    if (hasNewVertices || changes.any()) {
        if (!chunk.previousSplits) chunk.previousSplits = chunk.splits;
        chunk.splits.boxes = boxes;
        QueueDecimation(&chunk, work);
    }
    uint32_t sides = chunk.wasDecimated ? 0 : kTrnAllSides;  // where the neighbour has to match new boxes
    for (uint32_t box = 0; box < kTrnSplittableBoxes; ++box)
        if (changes[box]) sides |= g_trnTables.boxes[box].borders;
    for (TrnSide side : kTrnSides)
        if (sides >> side & 1) QueueDecimation(table.BuiltNeighbour(chunk, side), work);
}

void TrnChunkDecimate(TrnChunk& chunk, const TrnChunkTable& table, TrnLodWork& work) {
    const auto requestsBefore = std::exchange(chunk.requestsToNeighbours, {});
    chunk.splits.triangles.reset();
    Decimator decimator(chunk, table, work);
    chunk.splits.ForEachLeaf([&](uint32_t box) { decimator.TriangulateBox(box); });
    decimator.Finish();
    chunk.previousSplits.reset();
    chunk.isDecimationQueued = false;
    chunk.wasDecimated = true;

    for (TrnSide side : kTrnSides) {
        TrnChunk* neighbour = table.BuiltNeighbour(chunk, side);
        if (!neighbour) continue;
        // Requests can add cuts to a neighbour's triangles, but not remove them. If a request is withdrawn, the
        // neighbour has to start again.
        auto isWithdrawn = [&](uint16_t box) { return !std::ranges::count(chunk.requestsToNeighbours[side], box); };
        if (std::ranges::any_of(requestsBefore[side], isWithdrawn)) QueueDecimation(neighbour, work);
        if (!neighbour->requestsToNeighbours[TrnOpposite(side)].empty())
            QueueRequests(*neighbour, TrnOpposite(side), work);
    }
}

TrnChunk& TrnChunkApplyRequests(TrnLodWork::Request request, const TrnChunkTable& table, TrnLodWork& work) {
    TrnChunk& from = *table.Find(request.from);
    TrnChunk& to = *table.BuiltNeighbour(from, request.side);
    from.isRequestQueued[request.side] = false;
    Decimator decimator(to, table, work);
    for (uint16_t box : from.requestsToNeighbours[request.side]) decimator.ForceSplit(box, TrnOpposite(request.side));
    decimator.Finish();
    return to;
}

std::vector<uint16_t> TrnChunkEmitIndices(const TrnChunk& chunk) {
    std::vector<uint16_t> indices;
    chunk.splits.ForEachLeaf([&](uint32_t box) {
        chunk.splits.ForEachTriangle(g_trnTables.boxes[box], [&](const auto& corners, bool isSplit) {
            if (!isSplit)
                for (TrnVertex corner : corners) indices.push_back(g_trnTables.VertexNumber(corner));
            return true;
        });
    });
    return indices;
}
