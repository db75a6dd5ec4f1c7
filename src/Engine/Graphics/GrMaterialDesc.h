// The part of a material that the back-end turns into device state.
#pragma once

#include <vector>

#include "Engine/Graphics/GrIntern.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrMaterialData.h"

class GrMaterialDesc : public GrIdObject, public GrInterned<GrMaterialDesc> {
public:
    explicit GrMaterialDesc(uint32_t descFlags) : GrIdObject(GrIdType::kMaterialDesc), flags(descFlags) {}

    // Writes the records of a pass, at most counts[pass]; see GrStagePlan. Returns false if the pass can't be made.
    virtual bool GetPass(uint32_t pass, uint32_t* counts, GrStageRecord* records, bool& isLast) = 0;
    virtual class GrMaterialFile* File() const { return nullptr; }
    // For each texture transform of the file, the index of the model's transform.
    virtual std::span<const uint32_t> FileToModelTransforms() const { return {}; }

    uint32_t flags;
    uint32_t coordSets = 0;       // how many sets of texture coordinates the material needs
    uint32_t transformCount = 0;  // how many texture transforms it needs
};

struct GrFlagPair {
    uint32_t from, to;
};
inline uint32_t GrMapFlags(uint32_t flags, std::span<const GrFlagPair> pairs) {
    uint32_t mapped = 0;
    for (const auto& [from, to] : pairs)
        if (flags & from) mapped |= to;
    return mapped;
}

// Convert GrMaterialFlags to GrMaterialDescFlags. Materials from files have rules of their own.
uint32_t GrDescFlagsOf(uint32_t materialFlags);
uint32_t GrDescFlagsOfFileMaterial(uint32_t materialFlags);

struct GrOpsStages {  // each array has an entry for each layer
    std::vector<uint32_t> ops, flags;
    std::vector<int32_t> coordSets, transforms;
};
GrRef<GrMaterialDesc> GrDescFromOps(GrOpsStages stages, uint32_t descFlags);

// The records of each pass. The last one ends the pass (kGrStagePassEnd).
using GrPassRecords = std::vector<std::vector<GrStageRecord>>;
GrRef<GrMaterialDesc> GrDescFromPassRecords(GrPassRecords passes, uint32_t descFlags);
GrRef<GrMaterialDesc> GrDescFromPrograms(GrPassRecords passes, uint32_t descFlags,
                                         std::vector<GrRef<GrIdObject>> programs);

GrRef<GrMaterialDesc> GrDescFromFile(GrRef<GrMaterialFile> file, uint32_t descFlags,
                                     std::span<const uint32_t> transformMap);
