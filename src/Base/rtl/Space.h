// Scratch buffers for code that often needs one, so that it doesn't allocate each time. Buffers of up to 64 KiB are
// kept for the next caller. All threads can use them.
#pragma once

#include "Base/rtl/Types.h"

enum class SpaceFill { kNone, kZero };

void* SpaceAlloc(uint32_t size, SpaceFill fill = SpaceFill::kNone);  // kNone: may still hold old data
void SpaceFree(void* buffer);
