// Scratch buffers, lent again and again: code that needs one often doesn't go to the heap each time. Buffers of up to
// 64 KiB are kept when they come back. Any thread may call.
#pragma once

#include "Base/rtl/Types.h"

enum class SpaceFill { kNone, kZero };

void* SpaceAlloc(uint32_t size, SpaceFill fill = SpaceFill::kNone);  // may still hold an earlier borrower's bytes
void SpaceFree(void* buffer);
