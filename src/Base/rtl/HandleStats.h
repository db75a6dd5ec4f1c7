// For those who look for leaks.
#pragma once

#include "Base/rtl/Types.h"

uint32_t HandleCountOpen();  // in the whole program
