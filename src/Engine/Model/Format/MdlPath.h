// Paths to the files that a model file names.
#pragma once

#include <string>

// Returns the full name of the file that `modelFile` calls `name`. If this is a path, it is relative to the folder of
// the model file. If it is a number, it stays as it is.
std::u16string MdlPathFrom(const std::u16string& modelFile, const std::u16string& name);
