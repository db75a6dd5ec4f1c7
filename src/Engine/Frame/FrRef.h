// A frame to come back to later. Its handle isn't enough for that: once the frame has gone, a new one gets it.
#pragma once

#include "Engine/Frame/FrTypes.h"

class FrameRef {
public:
    explicit FrameRef(HFrame frame = 0);
    HFrame Get() const;  // 0: it has gone

private:
    HFrame m_frame;
    uint32_t m_use;  // which frame of this handle it is
};
