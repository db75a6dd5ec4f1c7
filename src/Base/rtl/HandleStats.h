// Counts the open handles of the whole program, for finding leaks.
#pragma once

#include "Base/rtl/Types.h"

uint32_t HandleCountOpen();
