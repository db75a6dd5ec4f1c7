// The files that a model file names.
#pragma once

#include <string>

// Where one of them lies: a number is what it is, a path is relative to the folder of the model file.
std::u16string MdlPathFrom(const std::u16string& modelFile, const std::u16string& name);
