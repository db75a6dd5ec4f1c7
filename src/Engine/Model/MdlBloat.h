// Expands a model file from the compact form that content tools write to the one that is loaded.
#pragma once

#include "Base/rtl/ByteCursor.h"

// `source` is what the archive has under the number; the other streams of the number are made from it. False: a part of
// it couldn't be expanded.
bool MdlBloat(uint32_t id, ByteCursor source);
