// Paths to the files that a model file names.
#pragma once

#include <string>

// Returns where a file lies that `modelFile` calls `name`. Numbers stay as they are; paths are relative to the folder
// of the model file.
std::u16string MdlPathFrom(const std::u16string& modelFile, const std::u16string& name);
