// Writes the records of a model as a file, in one of two forms.
#pragma once

#include "Engine/Model/Format/MdlFileGeometry.h"

struct ModelRecords {
    ModelFileAnim anim;
    ModelFileGeometry geometry;

    // Only the compact form of a file has these fields.
    float reduction[2] = {};                  // how much each coarser level of detail may differ from the mesh
    std::vector<std::u16string> mergedNames;  // the files whose sequences are added
    std::vector<MdlSoundKey> sequenceSounds;  // `sequence` is the sequence's id, because it may be in a merged file
    std::vector<ModelOutlinePoint> outline;
    struct SightHull {
        uint32_t type;
        std::vector<GrPlane> planes;
    };
    std::vector<SightHull> sightHulls;
    std::string image, mask;  // picture files
};
std::string ModelWriteCompactFile(const ModelRecords& model);   // as servers deliver models
std::string ModelWriteExpandedFile(const ModelRecords& model);  // as the game loads models; for tests

// These return the codes that files have for the operations and flags of texture stages.
uint32_t ModelWriteStageOp(uint32_t op);
uint32_t ModelWriteStageFlags(uint32_t flags);
