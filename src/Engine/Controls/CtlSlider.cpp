#include "Engine/Controls/CtlSlider.h"

#include <algorithm>
#include <cmath>

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

constexpr uint32_t kRepeatTimer = 0;
constexpr float kRepeatDelaySeconds = 0.25f;

// Positions run from 0 to 1. A slider whose range or track is empty stays at 0.
class Slider {
public:
    Slider(HFrame frame, uint32_t style, CtlSliderRange range)
        : m_frame(frame), m_isVertical(style & kCtlSliderIsVertical), m_range(range) {}
    Slider(const Slider&) = delete;
    ~Slider() { HandleCloseSafe(m_thumb); }

    int32_t Value() const { return ValueOf(m_position); }
    void SetValue(int32_t value);
    void SetRange(CtlSliderRange range);

    void Draw(const FrPaint& paint);
    Vec2 Measure() const;

    void Step(int direction);  // by one value
    void Press(const FrameMouseMsg& mouse);
    void Move(const FrameMouseMsg& mouse);
    void Release(const FrameMouseMsg& mouse);
    void OnTimer();

private:
    int64_t Span() const { return int64_t(m_range.maximum) - m_range.minimum; }
    int32_t ValueOf(float position) const {
        return int32_t(m_range.minimum + std::llround(double(position) * double(Span())));
    }
    float PositionOf(int32_t value) const {
        return Span() > 0 ? float(double(int64_t(value) - m_range.minimum) / double(Span())) : 0;
    }
    float Along(float x, float y) const { return m_isVertical ? y : x; }
    float Across(float x, float y) const { return m_isVertical ? x : y; }
    float ThumbLength() const { return Along(m_parts.thumbWidth, m_parts.thumbHeight); }
    float ThumbThickness() const { return Across(m_parts.thumbWidth, m_parts.thumbHeight); }
    float PositionAt(float place) const {  // `place` is the middle of the thumb
        return m_travel > 0 && Span() > 0 ? std::clamp((place - ThumbLength() / 2) / m_travel, 0.0f, 1.0f) : 0;
    }
    FrRect Band(float start, float end, float thickness) const;
    void PlaceThumb();
    void SetPosition(float position);
    void SetPositionAndNotify(float position);  // only notifies the parent if the value changes
    bool StepToTarget();                        // false: the thumb is there already, or the frame is gone

    HFrame m_frame;
    bool m_isVertical;
    CtlSliderRange m_range;
    float m_position = 0;
    float m_target = 0;  // where the track is pressed; the thumb moves there step by step
    bool m_isDragging = false;
    float m_grabOffset = 0;   // from the thumb's middle to the pointer
    CtlSliderSize m_parts{};  // the sizes of the thumb and the track
    Vec2 m_size{};
    float m_travel = 0;  // how far the thumb can move: the track's length without the thumb's
    HGrModel m_thumb = nullptr;
};

void Slider::SetValue(int32_t value) {
    EdCheck(value >= m_range.minimum && value <= m_range.maximum);
    SetPosition(PositionOf(value));
}

void Slider::SetRange(CtlSliderRange range) {
    m_range = range;
    if (Span() <= 0) m_position = 0;
    FrameContentClearLayers(m_frame, FrLayerBit(kFrLayerImage));
    FrameInvalidate(m_frame);
}

FrRect Slider::Band(float start, float end, float thickness) const {
    const float middle = Across(m_size.x, m_size.y) / 2;
    const float low = middle - thickness / 2, high = middle + thickness / 2;
    return m_isVertical ? FrRect{low, start, high, end} : FrRect{start, low, end, high};
}

void Slider::Draw(const FrPaint& paint) {
    m_parts = CtlSliderGetSize(m_frame);
    m_size = {paint.width, paint.height};
    const float length = Along(paint.width, paint.height);
    m_travel = length - ThumbLength();
    if (paint.Wants(kFrLayerImage)) {
        HGrModel model = nullptr;
        FrameSendPaint(m_frame, kCtlSliderThumb, 0, Band(0, ThumbLength(), ThumbThickness()), kFrLayerImage, &model);
        HandleCloseSafe(std::exchange(m_thumb, HandleDuplicate(model)));
        PlaceThumb();
    }
    if (paint.Wants(kFrLayerFill))
        FrameSendPaint(m_frame, kCtlSliderTrack, 0, Band(0, length, m_parts.trackThickness), kFrLayerFill);
}

// Moves the thumb to the nearest whole value.
void Slider::PlaceThumb() {
    if (!m_thumb) return;
    const float offset = PositionOf(Value()) * m_travel;
    GrTransPush(kGrStackWorld);
    GrTransLoadIdentity(kGrStackWorld);
    GrTransTranslate(kGrStackWorld, m_isVertical ? Vec3{0, offset, 0} : Vec3{offset, 0, 0});
    GrModelSetTransform(m_thumb, 0);
    GrTransPop(kGrStackWorld);
}

Vec2 Slider::Measure() const {
    const CtlSliderSize size = CtlSliderGetSize(m_frame);
    const float thickness = std::max(size.trackThickness, Across(size.thumbWidth, size.thumbHeight));
    const float length = thickness * float(Span()) / 2;  // half the thickness for each value
    return m_isVertical ? Vec2{thickness, length} : Vec2{length, thickness};
}

void Slider::SetPosition(float position) {
    position = std::clamp(position, 0.0f, 1.0f);
    if (!Assign(m_position, position)) return;
    if (m_thumb)
        PlaceThumb();
    else
        FrameContentClearLayers(m_frame, FrLayerBit(kFrLayerImage));
}

void Slider::SetPositionAndNotify(float position) {
    const int32_t before = Value();
    SetPosition(position);
    const int32_t now = Value();
    if (now != before) CtlNotify(m_frame, kCtlSliderChanged, UserWord(now));
}

void Slider::Step(int direction) {
    if (Span() > 0) SetPositionAndNotify(m_position + float(direction) / float(Span()));
}

bool Slider::StepToTarget() {
    if (Span() <= 0) return false;
    const float step = 1 / float(Span());
    const float next = m_position + (m_target > m_position ? step : -step);
    const bool hasArrived = std::abs(next - m_target) >= std::abs(m_position - m_target);
    if (hasArrived) return false;
    SetPositionAndNotify(next);
    return FrameIsValid(m_frame);
}

void Slider::Press(const FrameMouseMsg& mouse) {
    if (mouse.button != kEvtLeftButton) return;
    CtlNotify(m_frame, kCtlSliderPressed);
    if (!FrameIsValid(m_frame)) return;
    const float place = Along(mouse.x, mouse.y), start = m_position * m_travel;
    const FrRect thumb = Band(start, start + ThumbLength(), ThumbThickness());
    if (mouse.x >= thumb.x0 && mouse.x <= thumb.x1 && mouse.y >= thumb.y0 && mouse.y <= thumb.y1) {
        m_grabOffset = place - (start + ThumbLength() / 2);
        m_isDragging = true;
        // This moves nothing, unless the track has no room for the thumb: then the position becomes 0.
        SetPositionAndNotify(PositionAt(place - m_grabOffset));
        return;
    }
    m_target = PositionAt(place);
    if (StepToTarget()) FrameSetTimer(m_frame, kRepeatTimer, kRepeatDelaySeconds);
}

void Slider::Move(const FrameMouseMsg& mouse) {
    const float place = Along(mouse.x, mouse.y);
    if (m_isDragging)
        SetPositionAndNotify(PositionAt(place - m_grabOffset));
    else if (mouse.heldButtons & kEvtLeftHeld)
        m_target = PositionAt(place);
}

void Slider::Release(const FrameMouseMsg& mouse) {
    if (mouse.button != kEvtLeftButton) return;
    if (std::exchange(m_isDragging, false)) {
        const float position = PositionAt(Along(mouse.x, mouse.y) - m_grabOffset);
        SetPosition(PositionOf(ValueOf(position)));  // a whole value
    } else {
        FrameKillTimer(m_frame, kRepeatTimer);
    }
    CtlNotify(m_frame, kCtlSliderReleased, UserWord(Value()));
}

void Slider::OnTimer() {
    if (StepToTarget()) FrameSetTimer(m_frame, kRepeatTimer, 1 / float(Span()));  // a second for the whole track
}

}  // namespace

UserWord CtlSliderProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> Slider& { return CtlInstance<Slider>(msg); };
    switch (msg.code) {
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind != kCtlSliderTrack && part.kind != kCtlSliderThumb) break;
            CtlDrawSolid(msg.frame, part,
                         CtlGrey(part.kind == kCtlSliderThumb && FrameIsEnabled(msg.frame) ? 128 : 200));
            return 0;
        }
        case kFrQueryBase: CtlSetBase(data, CtlDefProc); break;
        case kFrCreate: {
            auto* range = CtlCreateParam<const CtlSliderRange*>(data);
            CtlInstanceCreate<Slider>(msg, msg.frame, msg.style, range ? *range : CtlSliderRange{});
            break;
        }
        case kFrDetached: CtlInstanceDelete<Slider>(msg); break;
        case kFrPaint: self().Draw(FrameData<FrPaint>(data)); break;
        case kFrMeasure: *FrameData<FrMeasure>(data).wanted = self().Measure(); break;
        case kFrKeyDown:
            switch (FrameData<FrameKeyMsg>(data).code) {
                case kKeyDown:
                case kKeyRight: self().Step(1); break;
                case kKeyUp:
                case kKeyLeft: self().Step(-1); break;
            }
            break;
        case kFrMouseDown: self().Press(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseMove: self().Move(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseUp: self().Release(FrameData<FrameMouseMsg>(data)); break;
        case kFrFontChanged: FrameInvalidate(msg.frame); break;
        case kFrTimer:
            if (FrameData<FrTimer>(data).id == kRepeatTimer) self().OnTimer();
            break;

        case CtlSliderSetRange: self().SetRange(CtlSliderSetRange.Read(data)); break;
        case CtlSliderSetValue: self().SetValue(CtlSliderSetValue.Read(data)); break;
        case CtlSliderGetValue: CtlSliderGetValue.Answer(result) = self().Value(); break;
        case CtlSliderGetSize:
            CtlSliderGetSize.Answer(result) = {.trackThickness = 4, .thumbHeight = 16, .thumbWidth = 8};
            return 0;
    }
    return FrameDefaultProc(msg, data, result);
}
