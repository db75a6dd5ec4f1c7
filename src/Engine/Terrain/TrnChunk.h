// The chunks around the viewer, and everything that was computed and built for each of them. Chunks farther away have
// no TrnChunk.
#pragma once

#include "Engine/Terrain/TrnChunkBox.h"
#include "Engine/Terrain/TrnMap.h"

enum class TrnDetail : uint8_t {
    kChosen,  // distance and roughness decide how large the boxes are; one painted texture covers the chunk
    kFull,    // all boxes are split down to single cells
    kHigh,    // like kFull, and the device blends the ground textures on each cell
};

// A geoset or a material that is ready, but is only shown together with the changes of the other chunks.
template <class H>
struct TrnPending {
    Owned<H> handle;
    bool isHighDetail = false;
};

struct TrnChunk {
    const TrnChunkBox& Drawn() const { return previous ? *previous : selection; }

    TrnChunkPlace place;
    bool isBuilt = false;  // neighbouring chunks ignore this chunk until it is built
    TrnDetail detail = TrnDetail::kChosen;
    uint32_t textureLevel = 0;  // how many times the size of the chunk's textures is halved

    // These values are computed from the heights. The arrays have an entry for each box that can be split.
    bool isMeasured = false;
    std::array<uint8_t, kTrnSplittableBoxes> errors{};  // how badly two triangles would fit the box
    std::array<float, kTrnSplittableBoxes> summits{};   // the highest ground in the box: its smallest z

    // How finely the chunk is drawn.
    TrnChunkBox selection;
    std::optional<TrnChunkBox> previous;  // drawn while the new selection has no triangles yet
    bool wasDecimated = false;
    bool needsIndices = false;  // the vertices are new, so new indices are needed even for the same selection
    // For each side, some boxes of the neighbouring chunk there. Along the common edge, the neighbour's triangles have
    // to be at least as small as these boxes, or there would be a crack.
    std::array<std::vector<uint16_t>, 4> requests;
    std::array<bool, 4> isRequestQueued{};

    // The work lists that contain the chunk.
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
    uint32_t lightLevel = 0;
};

class TrnChunkTable {
public:
    explicit TrnChunkTable(TrnSize size) : m_size(size), m_slots(size.columns * size.rows) {}

    // Returns null if there is no such chunk, and also for places outside the table.
    TrnChunk* Find(TrnChunkPlace place) const { return Has(place) ? m_slots[Index(place)].get() : nullptr; }
    TrnChunk* FindBuilt(TrnChunkPlace place) const {
        TrnChunk* chunk = Find(place);
        return chunk && chunk->isBuilt ? chunk : nullptr;
    }
    TrnChunk* Neighbour(const TrnChunk& chunk, TrnSide side) const { return FindBuilt(Beside(chunk.place, side)); }
    bool HasRoomBeside(const TrnChunk& chunk, TrnSide side) const { return Has(Beside(chunk.place, side)); }

    TrnChunk& GetOrCreate(TrnChunkPlace place) {
        std::unique_ptr<TrnChunk>& slot = m_slots[Index(place)];
        if (!slot) slot.reset(new TrnChunk{place});
        return *slot;
    }
    void Release(TrnChunkPlace place) { m_slots[Index(place)].reset(); }

private:
    static TrnChunkPlace Beside(TrnChunkPlace place, TrnSide side) {
        return {place.column + (side == kTrnEast) - (side == kTrnWest),
                place.row + (side == kTrnSouth) - (side == kTrnNorth)};
    }
    bool Has(TrnChunkPlace place) const { return place.column < m_size.columns && place.row < m_size.rows; }
    uint32_t Index(TrnChunkPlace place) const {
        EdCheck(Has(place));
        return place.row * m_size.columns + place.column;
    }

    TrnSize m_size;
    std::vector<std::unique_ptr<TrnChunk>> m_slots;
};
