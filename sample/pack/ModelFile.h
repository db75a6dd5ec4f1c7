// Writes the records of a model as the file from which the game reads them.
#pragma once

#include "Engine/Model/MdlFileGeometry.h"

struct ModelRecords {
    ModelFileAnim anim;
    ModelFileGeometry geometry;
};
std::string ModelFileWrite(const ModelRecords& model);
