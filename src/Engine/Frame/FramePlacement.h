// Where a frame of the interface is in its parent.
#pragma once

#include "Base/rtl/Types.h"

enum FramePlacementFlags : uint32_t {
    kFrameByForm = 0x01,  // its parent's form says where
    kFrameLeft = 0x02,    // the edges of the parent that it keeps its distance to
    kFrameBottom = 0x04,
    kFrameRight = 0x08,
    kFrameTop = 0x10,
};
struct FramePlacement {
    uint32_t flags = kFrameByForm;
    float a = 0, b = 0, c = 0, d = 0;
};
