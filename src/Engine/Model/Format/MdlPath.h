// Paths to the files that a model file names.
#pragma once

#include <string>

// Returns the full name of the file that `modelFile` calls `name`. Numbers stay as they are; paths are relative to the
// folder of the model file.
std::u16string MdlPathFrom(const std::u16string& modelFile, const std::u16string& name);
