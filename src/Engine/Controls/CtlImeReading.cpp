// The window that shows how a composed text is read (CtlIme.h).

#include "Engine/Controls/CtlIme.h"
#include "Engine/Controls/CtlImeTexts.h"
#include "Engine/Controls/CtlInstance.h"

namespace {

constexpr uint32_t kMaxTexts = 20;
constexpr size_t kLeastLines = 4;
constexpr float kColumnGap = 3, kLineGap = 2, kNoLimit = 1e6f;
constexpr uint32_t kBackground = 0, kError = 1;  // values of FrDrawElement::kind

struct Reading {
    bool isHorizontal = false;
    int32_t firstError = -1;
    std::vector<std::u16string> texts;
};

Vec2 MeasureText(HFrame frame, const std::u16string& text) {
    return FrameMeasureText(frame, {.text = text, .rect = {0, 0, kNoLimit, kNoLimit}, .flags = kFrTextOneLine});
}

void Draw(HFrame frame, const Reading& reading, const FrPaint& paint) {
    uint32_t flags = kFrTextOneLine;
    if (reading.isHorizontal) flags |= kFrTextMiddle;
    FrRect rest = paint.Client();  // the space for the remaining texts
    for (size_t i = 0; i < reading.texts.size(); ++i) {
        const std::u16string& text = reading.texts[i];
        const Vec2 size = MeasureText(frame, text);
        FrRect rect = rest;
        if (reading.isHorizontal) {
            rect.x1 = rect.x0 + size.x;
            rest.x0 = rect.x1 + kColumnGap;
        } else {
            rect.y0 = rect.y1 - size.y;
            rest.y1 = rect.y0 - kLineGap;
        }
        if (int32_t(i) == reading.firstError && paint.Wants(kFrLayerFill))
            FrameSendPaint(frame, kError, 0, rect, kFrLayerFill);
        if (paint.Wants(kFrLayerText) && !text.empty())
            CtlImeReadingDrawText(frame, {.text = text, .rect = rect, .flags = flags});
    }
}

// A vertical reading has room for a few lines from the start, so that the window doesn't grow with each letter.
Vec2 Measure(HFrame frame, const Reading& reading) {
    const float line = FrameGetFontHeight(frame);
    const size_t count = reading.texts.size();
    Vec2 sum{}, most = {line, line};
    for (const std::u16string& text : reading.texts) {
        const Vec2 size = MeasureText(frame, text);
        sum += size;
        most = {std::max(most.x, size.x), std::max(most.y, size.y)};
    }
    if (reading.isHorizontal) return {count ? sum.x + kColumnGap * float(count - 1) : 0, most.y};
    const size_t lines = std::max(count, kLeastLines);
    return {most.x, sum.y + line * float(lines - count) + kLineGap * float(lines - 1)};
}

}  // namespace

UserWord CtlImeReadingProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> Reading& { return CtlInstance<Reading>(msg); };
    switch (msg.code) {
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind == kBackground) CtlDrawSolid(msg.frame, part, 0x80000000);
            if (part.kind == kError) CtlDrawSolid(msg.frame, part, 0xC8C83232);
            return 0;
        }
        case kFrQueryBase: CtlSetBase(data, CtlDefProc); break;
        case kFrCreate: CtlInstanceCreate<Reading>(msg); break;
        case kFrDetached: CtlInstanceDelete<Reading>(msg); break;
        case kFrPaint: Draw(msg.frame, self(), FrameData<FrPaint>(data)); break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {3, 2, 3, 2}; break;
        case kFrMeasure: *FrameData<FrMeasure>(data).wanted = Measure(msg.frame, self()); break;
        case kCtlImeUpdate: {
            const auto& reading = FrameData<EvtReading>(data);
            self() = {reading.isHorizontal != 0, reading.firstError,
                      CtlImeGetTexts(reading, std::min(reading.count, kMaxTexts))};
            [[fallthrough]];
        }
        case kFrFontChanged: CtlRefresh(msg.frame); break;
        case CtlImeReadingDrawText: FrameContentAddText(msg.frame, CtlImeReadingDrawText.Read(data)); break;
    }
    return FrameDefaultProc(msg, data, result);
}
