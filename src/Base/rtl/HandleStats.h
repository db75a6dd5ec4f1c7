// The number of open handles, for finding leaks.
#pragma once

#include "Base/rtl/Types.h"

uint32_t HandleCountOpen();  // in the whole program
