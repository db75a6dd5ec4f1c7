#include "Engine/Controls/CtlProgress.h"

#include <cmath>

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

constexpr uint32_t kShowsNumbers = kCtlProgressShowsPercent | kCtlProgressShowsValue;

struct Progress {
    uint32_t ValueAt(uint32_t percent) const { return uint32_t(uint64_t(percent) * maximum / 100); }
    uint32_t Percent() const { return maximum ? uint32_t(uint64_t(value) * 100 / maximum) : 0; }

    uint32_t value = 0;
    uint32_t maximum = 100;
    float speed = 0;
    float elapsed = 0;  // seconds since the last step was due
    CtlTextStore text;
};

void ValueChanged(const FrameMsg& msg) {
    uint32_t parts = kCtlProgressBarChanged;
    if (msg.style & kShowsNumbers) parts |= kCtlProgressTextChanged;
    CtlProgressRedraw(msg.frame, parts);
}

void Run(const FrameMsg& msg, Progress& progress, float seconds) {
    if (!progress.speed) return FrameUnsubscribe(msg.frame, kFrTick);
    if (progress.value <= progress.maximum) {  // a greater value ends the movement at once
        progress.elapsed += seconds;
        const float speed = std::abs(progress.speed);
        const float steps = std::floor(progress.elapsed * speed);
        if (steps < 1) return;
        progress.elapsed -= steps / speed;
        const bool isFilling = progress.speed > 0;
        const uint32_t room = isFilling ? progress.maximum - progress.value : progress.value;
        const uint32_t moved = steps < float(room) ? uint32_t(steps) : room;
        if (isFilling)
            progress.value += moved;
        else
            progress.value -= moved;
        ValueChanged(msg);
        if (progress.value && progress.value != progress.maximum) return;
    }
    progress.speed = 0;
    CtlNotify(msg.frame, kCtlProgressDone);
}

void Paint(const FrameMsg& msg, const Progress& progress, const FrPaint& paint) {
    std::u16string text = progress.text.Shown();
    if (msg.style & kCtlProgressShowsPercent)
        text = CtlFormatShort(u"%u%%", progress.Percent());
    else if (msg.style & kCtlProgressShowsValue)
        text = CtlFormatShort(u"%u / %u", progress.value, progress.maximum);
    CtlProgressDraw(msg.frame, {paint, progress.value, progress.maximum, text});
}

// Draws a vertical bar horizontally and then turns it, so that a skin needs only one picture.
void DrawBar(HFrame frame, const CtlProgressBar& bar, const FrRect& rect, bool isVertical) {
    FrRect fill = isVertical ? FrRect{rect.y0, -rect.x1, rect.y1, -rect.x0} : rect;
    const float fraction = bar.maximum ? float(bar.value) / float(bar.maximum) : 0;
    fill.x1 = fill.x0 + fill.Width() * std::min(fraction, 1.0f);
    HGrModel model = nullptr;
    FrameSendPaint(frame, kCtlProgressFill, 0, fill, kFrLayerFill, &model);
    if (!model || !isVertical) return;
    static constexpr GrMatrixRows kQuarterTurn = {{0, -1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}};
    GrTransPush(kGrStackWorld);
    GrTransLoadIdentity(kGrStackWorld);
    GrTransMultiplyMatrix(kGrStackWorld, kQuarterTurn);
    GrModelSetTransform(model, 0);
    GrTransPop(kGrStackWorld);
}

void Draw(HFrame frame, const CtlProgressBar& bar) {
    const FrRect rect = bar.paint.Client();
    const bool isVertical = rect.Height() > rect.Width();
    if (bar.paint.Wants(kFrLayerFill)) DrawBar(frame, bar, rect, isVertical);
    if (!bar.paint.Wants(kFrLayerText) || bar.text.empty() || isVertical) return;
    if (0.85f * FrameGetFontHeight(frame) > rect.Height()) return;  // the bar is too low for a text
    CtlProgressDrawText(frame, {.text = bar.text,
                                .rect = rect,
                                .flags = kFrTextCenter | kFrTextMiddle | kFrTextOneLine,
                                .glyphFlags = kGrTextShadow});
}

void SetText(const FrameMsg& msg, Progress& progress, CodedString text) {
    EdCheck(!(msg.style & kShowsNumbers));
    if (text) {
        if (progress.text.Source() != text) progress.text.Set(msg.frame, text);
    } else if (!progress.text.IsUnset()) {
        progress.text.Clear();
        CtlProgressRedraw(msg.frame, kCtlProgressTextChanged);
    }
}

}  // namespace

UserWord CtlProgressProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> Progress& { return CtlInstance<Progress>(msg); };
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlDefProc); break;
        case kFrCreate:
            CtlInstanceCreate<Progress>(msg);
            FrameIgnoreMouse(msg.frame);
            FrameSubscribe(msg.frame, kFrLanguageChanged);
            break;
        case kFrDetached: CtlInstanceDelete<Progress>(msg); break;
        case kFrPaint: Paint(msg, self(), FrameData<FrPaint>(data)); break;
        case kFrMeasure: {
            auto& measure = FrameData<FrMeasure>(data);
            *measure.wanted = {measure.width, 1.5f * FrameGetFontHeight(msg.frame)};
            break;
        }
        case kFrFontChanged:
            CtlProgressRedraw(msg.frame, kCtlProgressBarChanged | kCtlProgressTextChanged);
            FrameInvalidate(msg.frame);
            break;
        case kFrTextReady:
            if (self().text.OnReady(FrameData<FrTextReady>(data)))
                CtlProgressRedraw(msg.frame, kCtlProgressTextChanged);
            break;
        case kFrLanguageChanged: self().text.DecodeAgain(msg.frame); break;
        case kFrTick: Run(msg, self(), FrameData<FrUpdate>(data).smoothedTime); break;

        case CtlProgressGetValue: CtlProgressGetValue.Answer(result) = self().value; break;
        case CtlProgressGetMaximum: CtlProgressGetMaximum.Answer(result) = self().maximum; break;
        case CtlProgressSetValue:
            if (Assign(self().value, CtlProgressSetValue.Read(data))) ValueChanged(msg);
            break;
        case CtlProgressSetSpeed:
            if (!Assign(self().speed, CtlProgressSetSpeed.Read(data))) break;
            self().elapsed = 0;
            FrameSubscribe(msg.frame, kFrTick);  // Run unsubscribes again if the speed is 0
            break;
        case CtlProgressSetMaximum:
            if (Assign(self().maximum, CtlProgressSetMaximum.Read(data))) ValueChanged(msg);
            break;
        case CtlProgressSetPercent:
            if (Assign(self().value, self().ValueAt(CtlProgressSetPercent.Read(data)))) ValueChanged(msg);
            break;
        case CtlProgressSetText: SetText(msg, self(), CtlProgressSetText.Read(data)); break;
        case CtlProgressDrawText: FrameContentAddText(msg.frame, CtlProgressDrawText.Read(data)); break;
        case CtlProgressDraw: Draw(msg.frame, CtlProgressDraw.Read(data)); break;
        case CtlProgressRedraw: {
            const uint32_t parts = CtlProgressRedraw.Read(data);
            uint32_t layers = 0;
            if (parts & kCtlProgressBarChanged) layers |= FrLayerBit(kFrLayerFill);
            if (parts & kCtlProgressTextChanged) layers |= FrLayerBit(kFrLayerText);
            FrameContentClearLayers(msg.frame, layers);
            break;
        }
    }
    return FrameDefaultProc(msg, data, result);
}
