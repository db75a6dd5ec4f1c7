#include "Engine/Controls/CtlScroll.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrMouse.h"

namespace {

constexpr uint32_t kRepeatTimer = 0;
constexpr float kRepeatDelaySeconds = 0.5f, kRepeatIntervalSeconds = 0.1f;
constexpr float kSmoothSeconds = 0.25f;
constexpr float kMinThumb = 32;
constexpr float kUsualThickness = 12;
constexpr float kUsualLength = 2 * kUsualThickness;  // two arrows

uint32_t Opposite(uint32_t notification) {
    switch (notification) {
        case kCtlScrollStepForward: return kCtlScrollStepBack;
        case kCtlScrollStepBack: return kCtlScrollStepForward;
        case kCtlScrollPageForward: return kCtlScrollPageBack;
        case kCtlScrollPageBack: return kCtlScrollPageForward;
        default: EdAssert("This notification has no direction.");
    }
}

// Lengths along the bar, measured from the top if it is vertical, and from the left if it is horizontal.
struct Geometry {
    float start, end;  // of the track, between the arrows
    float thumb;       // the thumb's length
    float unit;        // how far the thumb moves for one position
    float thumbStart;
};

class ScrollBar {
public:
    ScrollBar(HFrame frame, uint32_t style)
        : m_frame(frame),
          m_isHorizontal(style & kCtlScrollIsHorizontal),
          m_isReversed(style & kCtlScrollIsReversed),
          m_hasTrack(!(style & kCtlScrollHasOnlyArrows)) {}

    int32_t Clamp(int64_t position) const {  // std::clamp can't be used, because Last() may be less than range.first
        return int32_t(std::max<int64_t>(std::min(position, Last()), range.first));
    }
    void SetPage(uint32_t value);
    void SetPosition(int32_t value);
    void SetRange(CtlScrollSpan value);
    void Show(CtlScrollSpan span) const;
    void ScrollBy(int32_t amount);

    void Draw(const FrPaint& paint);
    Vec2 Measure(Vec2 available) const;

    void OnKey(uint32_t key) const;
    void OnMouseDown(const FrameMouseMsg& mouse);
    void OnMouseMove(const FrameMouseMsg& mouse);
    void OnMouseUp();
    void OnRepeat();
    void OnTick(float seconds);

    uint32_t pressedPart = kCtlScrollNone;
    uint32_t page = 1;
    int32_t position = 0;
    CtlScrollSpan range{};

private:
    // The greatest position. It is less than range.first if everything can be seen at once.
    int64_t Last() const { return int64_t(range.last) - page + 1; }
    float Along(float x, float y) const { return m_isHorizontal ? x : m_size.y - y; }
    float Length() const { return m_isHorizontal ? m_size.x : m_size.y; }
    FrRect Band(float start, float end) const;
    Geometry GetGeometry() const;
    CtlScrollPart HitTest(float place) const;
    int32_t PositionAt(float place) const;
    void Notify(uint32_t code) const;
    void NotifyPressed() const;
    void ClearThumb() const { FrameContentClearLayers(m_frame, FrLayerBit(kFrLayerImage)); }

    struct SmoothScroll {
        int32_t amount;
        float elapsed;

        int32_t Remaining() const {  // how far the bar still has to scroll; it starts fast and slows down
            const float rest = 1 - elapsed / kSmoothSeconds;
            return int32_t(std::lround(rest * rest * float(amount)));
        }
    };
    HFrame m_frame;
    bool m_isHorizontal, m_isReversed, m_hasTrack;
    Vec2 m_size{};
    float m_pointer = 0;
    float m_grabOffset = 0;  // from the thumb's start to the pointer
    std::optional<SmoothScroll> m_smooth;
};

FrRect ScrollBar::Band(float start, float end) const {
    return m_isHorizontal ? FrRect{start, 0, end, m_size.y} : FrRect{0, m_size.y - end, m_size.x, m_size.y - start};
}

Geometry ScrollBar::GetGeometry() const {
    float arrow = CtlScrollGetSize(m_frame).arrowLength;
    if (!arrow) arrow = m_isHorizontal ? m_size.y : m_size.x;
    Geometry g;
    g.start = std::min(Length() / 2, arrow);
    g.end = Length() - g.start;
    const float track = g.end - g.start;
    g.thumb = track;
    g.unit = 0;
    const int64_t count = int64_t(range.last) - range.first + 1;
    if (page < count) {
        g.thumb = float(double(page) / double(count) * track);
        if (g.thumb < kMinThumb) g.thumb = std::min(track / 2, kMinThumb);
        g.unit = (track - g.thumb) / float(count - page);
    }
    if (pressedPart == kCtlScrollThumb)
        g.thumbStart = std::max(g.start, std::min(m_pointer - m_grabOffset, g.end - g.thumb));
    else
        g.thumbStart = g.start + g.unit * float(m_isReversed ? Last() - position : int64_t(position) - range.first);
    return g;
}

CtlScrollPart ScrollBar::HitTest(float place) const {
    if (place < 0 || place > Length()) return kCtlScrollNone;
    const Geometry g = GetGeometry();
    if (place < g.start) return kCtlScrollBackArrow;
    if (place > g.end) return kCtlScrollForwardArrow;
    if (place < g.thumbStart) return kCtlScrollBackTrack;
    if (place > g.thumbStart + g.thumb) return kCtlScrollForwardTrack;
    return kCtlScrollThumb;
}

int32_t ScrollBar::PositionAt(float place) const {
    const Geometry g = GetGeometry();
    const int64_t moved = g.unit > 0 ? std::llround((place - g.start - m_grabOffset) / g.unit) : 0;
    return Clamp(m_isReversed ? Last() - moved : range.first + moved);
}

void ScrollBar::SetPage(uint32_t value) {
    page = std::max(value, 1u);
    SetPosition(position);
}

void ScrollBar::SetPosition(int32_t value) {
    position = Clamp(value);
    ClearThumb();
}

void ScrollBar::SetRange(CtlScrollSpan value) {
    EdCheck(value.last >= value.first);
    range = value;
    SetPosition(position);
}

// Scrolls as little as possible, until the span is in view or, if it is too long, fills the view.
void ScrollBar::Show(CtlScrollSpan span) const {
    EdCheck(span.last >= span.first);
    const bool isBefore = position > span.first;
    const bool isAfter = span.last > int64_t(position) + page;
    if (isBefore == isAfter) return;  // in view already, or fills the view
    // The positions at which the view and the span start together, and end together. Chooses the nearer one.
    const int64_t atStart = span.first, atEnd = int64_t(span.last) - page;
    const int64_t nearest = isBefore ? std::max(atStart, atEnd) : std::min(atStart, atEnd);
    CtlNotify(m_frame, kCtlScrollMoved, UserWord(Clamp(nearest)));
}

// Begins to scroll smoothly. If an earlier movement in the same direction isn't over yet, the rest of it is added. If
// it went in the other direction, the rest is dropped.
void ScrollBar::ScrollBy(int32_t amount) {
    const int32_t remaining = m_smooth ? m_smooth->Remaining() : 0;
    const bool isSameDirection = (remaining > 0) == (amount > 0);
    m_smooth = {isSameDirection ? remaining + amount : amount, 0};
    FrameSubscribe(m_frame, kFrTick);
}

// Scrolls smoothly, a step in each frame. The steps always add up to exactly the whole amount.
void ScrollBar::OnTick(float seconds) {
    if (!m_smooth) return FrameUnsubscribe(m_frame, kFrTick);
    const int64_t before = m_smooth->Remaining();
    m_smooth->elapsed = std::min(m_smooth->elapsed + seconds, kSmoothSeconds);
    const int64_t step = before - m_smooth->Remaining();
    if (m_smooth->elapsed == kSmoothSeconds) m_smooth.reset();
    CtlNotify(m_frame, kCtlScrollMoved, UserWord(Clamp(position + step)));
}

void ScrollBar::Notify(uint32_t code) const { CtlNotify(m_frame, m_isReversed ? Opposite(code) : code); }

void ScrollBar::NotifyPressed() const {
    switch (pressedPart) {
        case kCtlScrollForwardArrow: return Notify(kCtlScrollStepForward);
        case kCtlScrollBackArrow: return Notify(kCtlScrollStepBack);
        case kCtlScrollForwardTrack: return Notify(kCtlScrollPageForward);
        case kCtlScrollBackTrack: return Notify(kCtlScrollPageBack);
        default: EdAssert("No arrow or track is pressed.");
    }
}

void ScrollBar::OnKey(uint32_t key) const {
    switch (key) {
        case kKeyPageDown: return Notify(kCtlScrollPageForward);
        case kKeyPageUp: return Notify(kCtlScrollPageBack);
        case kKeyDown:
        case kKeyRight: return Notify(kCtlScrollStepForward);
        case kKeyUp:
        case kKeyLeft: return Notify(kCtlScrollStepBack);
    }
}

void ScrollBar::OnMouseDown(const FrameMouseMsg& mouse) {
    if (mouse.heldButtons != kEvtLeftHeld) return;
    m_smooth.reset();
    pressedPart = kCtlScrollNone;
    m_pointer = Along(mouse.x, mouse.y);
    const CtlScrollPart part = HitTest(m_pointer);
    if (part == kCtlScrollThumb) m_grabOffset = m_pointer - GetGeometry().thumbStart;
    pressedPart = part;  // not earlier: GetGeometry places a pressed thumb by m_grabOffset
    FrameContentClear(m_frame);
    if (part == kCtlScrollNone || part == kCtlScrollThumb) return;
    FrameSetTimer(m_frame, kRepeatTimer, kRepeatDelaySeconds);
    NotifyPressed();
}

void ScrollBar::OnRepeat() {
    FrameSetTimer(m_frame, kRepeatTimer, kRepeatIntervalSeconds);
    if (pressedPart && HitTest(m_pointer) == pressedPart) NotifyPressed();
}

void ScrollBar::OnMouseMove(const FrameMouseMsg& mouse) {
    if (!(mouse.heldButtons & kEvtLeftHeld)) return;
    const float before = std::exchange(m_pointer, Along(mouse.x, mouse.y));
    if (pressedPart != kCtlScrollThumb) return;
    ClearThumb();
    const int32_t now = PositionAt(m_pointer);
    if (now != PositionAt(before)) CtlNotify(m_frame, kCtlScrollMoved, UserWord(now));
}

void ScrollBar::OnMouseUp() {
    pressedPart = kCtlScrollNone;
    FrameContentClear(m_frame);
    FrameKillTimer(m_frame, kRepeatTimer);
}

void ScrollBar::Draw(const FrPaint& paint) {
    m_size = {paint.width, paint.height};
    const Geometry g = GetGeometry();
    auto paintBand = [&](uint32_t kind, float start, float end, uint32_t layer) {
        const FrRect rect = Band(start, end);
        if (paint.Wants(layer) && rect.Width() > 0 && rect.Height() > 0) FrameSendPaint(m_frame, kind, 0, rect, layer);
    };
    if (m_hasTrack) {
        paintBand(kCtlScrollPaintThumb, g.thumbStart, g.thumbStart + g.thumb, kFrLayerImage);
        paintBand(kCtlScrollPaintTrack, g.start, g.end, kFrLayerFill);
    }
    paintBand(kCtlScrollPaintBackArrow, 0, g.start, kFrLayerFill);
    paintBand(kCtlScrollPaintForwardArrow, g.end, Length(), kFrLayerFill);
}

Vec2 ScrollBar::Measure(Vec2 available) const {
    const CtlScrollSize size = CtlScrollGetSize(m_frame);
    const float thickness = size.thickness ? size.thickness : kUsualThickness;
    float length = size.arrowLength ? 2 * size.arrowLength : kUsualLength;
    if (m_hasTrack) length = std::max(length, m_isHorizontal ? available.x : available.y);
    return m_isHorizontal ? Vec2{length, thickness} : Vec2{thickness, length};
}

bool DrawElement(const FrameMsg& msg, const FrDrawElement& part) {
    static constexpr uint32_t kLevels[] = {0, 96, 96, 200, 128};  // none, two arrows, track, thumb
    if (!part.kind || part.kind >= std::size(kLevels)) return false;
    CtlDrawSolid(msg.frame, part, CtlGrey(kLevels[part.kind]));
    return true;
}

}  // namespace

UserWord CtlScrollProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> ScrollBar& { return CtlInstance<ScrollBar>(msg); };
    switch (msg.code) {
        case kFrDrawElement:
            if (DrawElement(msg, FrameData<FrDrawElement>(data))) return 0;
            break;
        case kFrQueryBase: CtlSetBase(data, CtlDefProc); break;
        case kFrCreate: CtlInstanceCreate<ScrollBar>(msg, msg.frame, msg.style); break;
        case kFrDetached: CtlInstanceDelete<ScrollBar>(msg); break;
        case kFrPaint: self().Draw(FrameData<FrPaint>(data)); break;
        case kFrMeasure: CtlMeasure(data, self()); break;
        case kFrKeyDown: self().OnKey(FrameData<FrameKeyMsg>(data).code); break;
        case kFrMouseDown: self().OnMouseDown(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseMove: self().OnMouseMove(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseUp:
            if (FrameData<FrameMouseMsg>(data).button == kEvtLeftButton) self().OnMouseUp();
            break;
        case kFrTimer:
            if (FrameData<FrTimer>(data).id == kRepeatTimer) self().OnRepeat();
            break;
        case kFrTick: self().OnTick(FrameData<FrUpdate>(data).smoothedTime); break;

        case CtlScrollGetPressedPart: CtlScrollGetPressedPart.Answer(result) = self().pressedPart; break;
        case CtlScrollGetPage: CtlScrollGetPage.Answer(result) = self().page; break;
        case CtlScrollGetPosition: CtlScrollGetPosition.Answer(result) = self().position; break;
        case CtlScrollGetRange: CtlScrollGetRange.Answer(result) = self().range; break;
        case CtlScrollBy: self().ScrollBy(CtlScrollBy.Read(data)); break;
        case CtlScrollShow: self().Show(CtlScrollShow.Read(data)); break;
        case CtlScrollSetPage: self().SetPage(CtlScrollSetPage.Read(data)); break;
        case CtlScrollSetPosition: self().SetPosition(CtlScrollSetPosition.Read(data)); break;
        case CtlScrollSetRange: self().SetRange(CtlScrollSetRange.Read(data)); break;
    }
    return FrameDefaultProc(msg, data, result);
}

bool CtlScrollCanScroll(HFrame bar) {
    const CtlScrollSpan range = CtlScrollGetRange(bar);
    return CtlScrollGetPage(bar) < int64_t(range.last) - range.first + 1;
}
