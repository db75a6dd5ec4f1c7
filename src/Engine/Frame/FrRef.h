// Remembers a frame that may be destroyed meanwhile. The frame's handle isn't enough, because a new frame can get the
// same handle later.
#pragma once

#include "Engine/Frame/FrTypes.h"

class FrameRef {
public:
    explicit FrameRef(HFrame frame = 0);
    HFrame Get() const;  // 0: the frame no longer exists

private:
    HFrame m_frame;
    uint32_t m_use;  // tells apart the frames that have had this handle
};
