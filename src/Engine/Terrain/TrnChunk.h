// The chunks around the viewer, with everything that was computed and built for each. Chunks farther away have no
// TrnChunk.
#pragma once

#include "Engine/Terrain/TrnChunkBox.h"
#include "Engine/Terrain/TrnMap.h"

enum class TrnDetail : uint8_t {
    kByDistance,  // boxes chosen by distance and roughness, under one painted texture
    kFull,        // all boxes split down to single cells
    kHigh,        // like kFull, but without a painted texture: the device blends the grounds in each cell
};

// A geoset or a material that is ready, but is only shown together with the changes of the other chunks.
template <class H>
struct TrnPending {
    Owned<H> handle;
    bool isHighDetail = false;
};

struct TrnChunk {
    const TrnChunkBox& Drawn() const { return previousSplits ? *previousSplits : splits; }

    TrnChunkPlace place;
    bool isBuilt = false;  // until then the neighbouring chunks ignore it
    TrnDetail detail = TrnDetail::kByDistance;
    uint32_t textureLevel = 0;  // how many times its textures are halved

    // Computed from the heights, for each box that can be split.
    bool isMeasured = false;
    std::array<uint8_t, kTrnSplittableBoxes> errors{};  // how badly two triangles would fit the ground in the box
    std::array<float, kTrnSplittableBoxes> summits{};   // the highest ground in the box: its smallest z

    // Level of detail.
    TrnChunkBox splits;                         // which boxes and triangles are split
    std::optional<TrnChunkBox> previousSplits;  // drawn until the triangles for the new `splits` are chosen
    bool wasDecimated = false;                  // has had its triangles chosen at least once
    bool needsIndices = false;  // the vertices are new, so new indices are needed even for the same splits
    // Boxes of the neighbour on each side. The neighbour has to cut its triangles there at least as small as these
    // boxes, or there would be a crack at the common edge.
    std::array<std::vector<uint16_t>, 4> requestsToNeighbours;
    std::array<bool, 4> isRequestQueued{};

    // In which of the work lists the chunk is.
    bool isBuildQueued = false, isPredecimateQueued = false, isTextureQueued = false;
    bool isDecimationQueued = false, isEmissionQueued = false, isCommitQueued = false;

    // What is drawn, and what will replace it.
    TrnPending<HGrGeoset> pendingGeometry;
    TrnPending<HGrMaterial> pendingMaterial;
    std::vector<uint16_t> pendingIndices;
    Owned<HGrGeoset> geometry;
    Owned<HGrModel> model, outline;
    bool showsHighDetail = false;
    Owned<HGrTexture> lightTexture;
    uint32_t lightLevel = 0;  // the textureLevel for which lightTexture was made
};

class TrnChunkTable {
public:
    explicit TrnChunkTable(TrnSize size) : m_size(size), m_slots(size.columns * size.rows) {}

    // Returns null if there is no such chunk, or if the place is outside the table.
    TrnChunk* Find(TrnChunkPlace place) const { return IsInside(place) ? m_slots[Index(place)].get() : nullptr; }
    TrnChunk* FindBuilt(TrnChunkPlace place) const {
        TrnChunk* chunk = Find(place);
        return chunk && chunk->isBuilt ? chunk : nullptr;
    }
    TrnChunk* BuiltNeighbour(const TrnChunk& chunk, TrnSide side) const { return FindBuilt(Beside(chunk.place, side)); }
    // Returns whether the terrain goes on at this side, even if the chunk there isn't built.
    bool HasPlaceBeside(const TrnChunk& chunk, TrnSide side) const { return IsInside(Beside(chunk.place, side)); }

    TrnChunk& GetOrCreate(TrnChunkPlace place) {
        std::unique_ptr<TrnChunk>& slot = m_slots[Index(place)];
        if (!slot) slot.reset(new TrnChunk{place});
        return *slot;
    }
    void Release(TrnChunkPlace place) { m_slots[Index(place)].reset(); }

private:
    static TrnChunkPlace Beside(TrnChunkPlace place, TrnSide side) {
        switch (side) {  // below 0, the place wraps to a large number, which is outside the table, too
            case kTrnWest: --place.column; break;
            case kTrnEast: ++place.column; break;
            case kTrnNorth: --place.row; break;
            case kTrnSouth: ++place.row; break;
        }
        return place;
    }
    bool IsInside(TrnChunkPlace place) const { return place.column < m_size.columns && place.row < m_size.rows; }
    uint32_t Index(TrnChunkPlace place) const {
        EdCheck(IsInside(place));
        return place.row * m_size.columns + place.column;
    }

    TrnSize m_size;
    std::vector<std::unique_ptr<TrnChunk>> m_slots;
};
