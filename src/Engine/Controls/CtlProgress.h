// Progress bars, with or without a label. A bar with a speed moves by itself. One that is higher than wide fills from
// the bottom, and has no label.
#pragma once

#include <string_view>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrText.h"

FrameProcedure CtlProgressProc;

enum CtlProgressStyle : uint32_t { kCtlProgressShowsPercent = 0x800, kCtlProgressShowsValue = 0x1000 };
enum CtlProgressNotify : uint32_t { kCtlProgressDone = 6 };  // a bar with a speed has reached its end
constexpr uint32_t kCtlProgressFill = 1;                     // a value of FrDrawElement::kind

constexpr CtlMessage<uint32_t()> CtlProgressGetValue{64};
constexpr CtlMessage<uint32_t()> CtlProgressGetMaximum{65};  // 100 by default
constexpr CtlMessage<void(uint32_t)> CtlProgressSetValue{66};
constexpr CtlMessage<void(float)> CtlProgressSetSpeed{67};  // per second; below 0, the bar empties
constexpr CtlMessage<void(uint32_t)> CtlProgressSetMaximum{68};
constexpr CtlMessage<void(uint32_t)> CtlProgressSetPercent{69};
constexpr CtlMessage<void(CodedString)> CtlProgressSetText{70};  // null: none

// Messages that a skin can answer instead of the bar.
struct CtlProgressBar {
    const FrPaint& paint;
    uint32_t value, maximum;
    std::u16string_view text;
};
constexpr CtlMessage<void(FrText)> CtlProgressDrawText{71};
constexpr CtlMessage<void(CtlProgressBar)> CtlProgressDraw{72};
enum CtlProgressPart : uint32_t {
    kCtlProgressBarChanged = 1 | 2,  // each of the two bits redraws the whole bar
    kCtlProgressTextChanged = 4,
};
constexpr CtlMessage<void(uint32_t)> CtlProgressRedraw{73};  // CtlProgressPart bits
