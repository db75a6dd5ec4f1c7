// The chunks around the viewer: what is known and made of each. Those farther away have no record.
#pragma once

#include "Engine/Terrain/TrnChunkBox.h"
#include "Engine/Terrain/TrnMap.h"

enum class TrnDetail : uint8_t {
    kChosen,  // boxes as its distance asks for, under one painted texture
    kFull,    // all of them split
    kHigh,    // that, and the device lays the grounds' own textures on each cell
};

// What waits to be shown together with the changes of the other chunks.
template <class H>
struct TrnPending {
    Owned<H> handle;
    bool isHighDetail = false;
};

struct TrnChunk {
    const TrnChunkBox& Drawn() const { return previous ? *previous : selection; }

    TrnChunkPlace place;
    bool isBuilt = false;  // until then its neighbours don't see it
    TrnDetail detail = TrnDetail::kChosen;
    uint32_t textureLevel = 0;  // its textures are halved so many times

    // From its heights.
    bool isMeasured = false;
    std::array<uint8_t, kTrnSplittableBoxes> errors{};  // how badly two triangles fit a box
    std::array<float, kTrnSplittableBoxes> summits{};   // its least z

    // Its level of detail.
    TrnChunkBox selection;
    std::optional<TrnChunkBox> previous;  // while a new selection has no triangles yet
    bool wasDecimated = false;
    bool needsIndices = false;                      // for new vertices, even if the selection stays
    std::array<std::vector<uint16_t>, 4> requests;  // the boxes that the neighbour on each side must show at its edge
    std::array<bool, 4> isRequestQueued{};

    // The lists that it stands in.
    bool isBuildQueued = false, isPredecimateQueued = false, isTextureQueued = false;
    bool isDecimationQueued = false, isEmissionQueued = false, isCommitQueued = false;

    // What is drawn.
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

    // Outside of the table there is none.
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
