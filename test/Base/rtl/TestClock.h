// A clock that only TimeOverrideAdvance moves on, and that soon wraps around.
#pragma once

#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"

class TestClock {
public:
    explicit TestClock(uint32_t contextFlags = 0) : m_context(PropContextCreate(contextFlags)) {
        PropContextSetCurrent(m_context);
        TimeSetModeOverride();
        TimeOverrideSet(0xFFFFFF00, 1);
    }
    ~TestClock() {
        TimeSetModeReal();
        PropContextSetCurrent(nullptr);
        PropContextDestroy(m_context);
    }

private:
    PropContext* m_context;
};
