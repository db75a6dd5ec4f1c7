// Writes the records of a model as the file from which the game reads them.
#pragma once

#include "Engine/Model/Format/MdlFileGeometry.h"

struct ModelRecords {
    ModelFileAnim anim;
    ModelFileGeometry geometry;

    // What only the compact form has.
    float reduction[2] = {};
    std::vector<std::u16string> mergedNames;
    std::vector<MdlSoundKey> soundKeysById;  // `sequence` is an id here, perhaps of a merged file's
    std::vector<ModelOutlinePoint> outline;
    struct Obstacle {
        uint32_t type;
        std::vector<GrPlane> planes;
    };
    std::vector<Obstacle> obstacles;
    std::string image, mask;  // picture files
};
std::string ModelSourceWrite(const ModelRecords& model);  // compact, as servers hand it out
std::string ModelFileWrite(const ModelRecords& model);    // as if it had been expanded: for tests

// How files write the operations and flags of texture stages.
uint32_t ModelWriteStageOp(uint32_t op);
uint32_t ModelWriteStageFlags(uint32_t flags);
