// Writes the records of a model as the file from which the game reads them.
#pragma once

#include "Engine/Model/Format/MdlFileGeometry.h"

struct ModelRecords {
    ModelFileAnim anim;
    ModelFileGeometry geometry;

    // Only the compact form of a file has these fields.
    float reduction[2] = {};  // how much each coarser level of detail may differ from the mesh
    std::vector<std::u16string> mergedNames;
    std::vector<MdlSoundKey> sequenceSounds;  // `sequence` is the sequence's id, because it may be in a merged file
    std::vector<ModelOutlinePoint> outline;
    struct SightHull {
        uint32_t type;
        std::vector<GrPlane> planes;
    };
    std::vector<SightHull> sightHulls;
    std::string image, mask;  // picture files
};
std::string ModelWriteCompactFile(const ModelRecords& model);   // the compact form that servers deliver
std::string ModelWriteExpandedFile(const ModelRecords& model);  // the expanded form, for tests

// These return the codes that files have for the operations and flags of texture stages.
uint32_t ModelWriteStageOp(uint32_t op);
uint32_t ModelWriteStageFlags(uint32_t flags);
