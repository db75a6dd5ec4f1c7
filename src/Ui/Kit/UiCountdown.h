// A countdown. It counts the seconds since its end, which are negative until then.
#pragma once

#include <cmath>

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Text/Text.h"

class UiCountdown {
public:
    void SetSecondsPastEnd(int32_t seconds) { m_seconds = float(seconds); }
    int32_t GetSecondsPastEnd() const { return int32_t(std::floor(m_seconds)); }
    // Returns true if GetSecondsPastEnd has changed.
    bool AdvanceAndReportNewSecond(float seconds) {
        const int32_t before = GetSecondsPastEnd();
        m_seconds += seconds;
        return GetSecondsPastEnd() != before;
    }
    CodedString Text() const {  // "01:16", without a sign
        constexpr TextId kTextTime = 1130;
        const int32_t all = std::abs(GetSecondsPastEnd());
        return TextEncodeFormat(kTextTime, {{kStr1, CtlFormatShort(u"%02i", all / 60).c_str()},
                                            {kStr2, CtlFormatShort(u"%02i", all % 60).c_str()}});
    }

private:
    float m_seconds = 0;
};
