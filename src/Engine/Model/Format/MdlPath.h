// Paths to the files that a model file names.
#pragma once

#include <string>

// Returns the full name of a file that `modelFile` refers to as `name`. A relative path starts in the folder of the
// model file. A number stays as it is.
std::u16string MdlPathFrom(const std::u16string& modelFile, const std::u16string& name);
