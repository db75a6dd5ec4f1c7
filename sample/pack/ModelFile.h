// Writes the records of a model as the file from which the game reads them.
#pragma once

#include "Engine/Model/Format/MdlFileGeometry.h"

struct ModelRecords {
    ModelFileAnim anim;
    ModelFileGeometry geometry;
};
std::string ModelFileWrite(const ModelRecords& model);

// How files write the operations and flags of texture stages.
uint32_t ModelWriteStageOp(uint32_t op);
uint32_t ModelWriteStageFlags(uint32_t flags);
