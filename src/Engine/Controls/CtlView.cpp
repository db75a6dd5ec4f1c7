#include "Engine/Controls/CtlView.h"

#include <cmath>

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlScroll.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Frame/Margins.h"

namespace {

enum ChildId : int32_t { kViewport = 0, kHeader = 1, kHorzBar = 2, kVertBar = 3 };
constexpr uint32_t kChildStyle = kFrArrangedByParent | kFrSizesParent;
constexpr uint32_t kHeaderPlaceFlags = kMarginsTop | kMarginsFillWidth | kMarginsSubtractHeight;
constexpr float kBarGap = 4;

// A side of the view that can have a scroll bar.
struct BarSide {
    uint32_t viewStyle;  // the style that asks for a bar here
    uint32_t margins;    // the side as a Margins flag
};
struct Direction {
    ChildId bar;
    uint32_t barStyle;
    BarSide sides[2];  // a view has a bar on at most one of them
    uint32_t place;    // Margins flags that apply on either side
};
constexpr Direction kHorz = {.bar = kHorzBar,
                             .barStyle = kFrArrangedByParent | uint32_t(kCtlScrollIsHorizontal),
                             .sides = {{kCtlViewHasBarAbove, kMarginsTop}, {kCtlViewHasBarBelow, kMarginsBottom}},
                             .place = kMarginsFillWidth | kMarginsSubtractHeight};
constexpr Direction kVert = {.bar = kVertBar,
                             .barStyle = kFrArrangedByParent,
                             .sides = {{kCtlViewHasBarRight, kMarginsRight}, {kCtlViewHasBarLeft, kMarginsLeft}},
                             .place = kMarginsFillHeight | kMarginsSubtractWidth};

UserWord CtlViewClipProc(const FrameMsg& msg, void* data, void*) {
    if (msg.code != kFrChildNotify) return 0;
    const auto& notify = FrameData<FrNotify>(data);
    if (notify.code >= kFrFirstOwnNotify) FrameNotifyParent(msg.frame, notify.code, notify.data, notify.answer);
    return 0;
}

class View {
public:
    View(HFrame frame, uint32_t style) : m_frame(frame), m_style(style) {}
    void Begin();

    HFrame GetContent() const { return FrameIsValid(m_viewport) ? FrameGetChild(m_viewport, 0) : 0; }
    HFrame GetHeader() const { return FrameGetChild(m_frame, kHeader); }
    CtlViewScrollState GetScrollState(const Direction& direction) const;
    void SetContent(const CtlViewChild& child);
    void SetHeader(const CtlViewChild& child);
    void ShowHeader(bool isShown) const;
    void ShowBars(bool areShown);
    void SetPosition(const Direction& direction, int32_t position) const;
    void EnsureVisible(const FrRect& rect) const;

    void Arrange(Vec2 size);
    void OnNotify(const FrNotify& notify) const;
    void OnWheel(int32_t amount) const;

    int32_t step = 32;

private:
    HFrame GetBar(const Direction& direction) const { return FrameGetChild(m_frame, direction.bar); }
    HFrame GetWheelBar() const {  // the bar that the mouse wheel moves
        const HFrame vertical = GetBar(kVert);
        return vertical ? vertical : GetBar(kHorz);
    }
    bool Scrolls(const Direction& d) const { return m_style & (d.sides[0].viewStyle | d.sides[1].viewStyle); }
    CtlViewExtent GetExtent() const { return {m_contentSize, GetScrollState(kHorz), GetScrollState(kVert)}; }
    void ArrangeBar(const Direction& direction, bool isNeeded, FrRect& rect) const;
    void SetRange(const Direction& direction, float page, float length) const;
    void ApplyPositions() const;

    HFrame m_frame;
    uint32_t m_style;
    HFrame m_viewport = 0;
    Vec2 m_contentSize{};
    bool m_showsBars = true;
};

void View::Begin() {
    for (const Direction& d : {kHorz, kVert})
        EdCheck(!(m_style & d.sides[0].viewStyle) || !(m_style & d.sides[1].viewStyle));
    m_viewport = FrameCreate(m_frame, kChildStyle, kViewport, CtlViewClipProc);
    FrameSetScrollOffset(m_viewport, {0, 0});  // cuts off the content at the edges, even with an offset of 0
    FrameIgnoreMouse(m_viewport);
}

CtlViewScrollState View::GetScrollState(const Direction& direction) const {
    const HFrame bar = GetBar(direction);
    if (!bar) return {};
    const CtlScrollSpan range = CtlScrollGetRange(bar);
    return {int32_t(CtlScrollGetPage(bar)), range.first, range.last, CtlScrollGetPosition(bar)};
}

void View::SetContent(const CtlViewChild& child) {
    FrameDestroyChildren(m_viewport);
    m_contentSize = {};
    FrameCreate(m_viewport, child.style | kChildStyle, 0, child.proc, child.createParam);
}

void View::SetHeader(const CtlViewChild& child) {
    if (HFrame header = GetHeader()) FrameDestroy(header);
    FrameCreate(m_frame, child.style | kChildStyle, kHeader, child.proc, child.createParam);
}

void View::ShowHeader(bool isShown) const {
    const HFrame header = GetHeader();
    EdCheck(header);
    FrameShow(header, isShown);
    FrameInvalidateLayout(m_frame);
}

void View::ShowBars(bool areShown) {
    m_showsBars = areShown;
    FrameInvalidateLayout(m_frame);
}

void View::SetPosition(const Direction& direction, int32_t position) const {
    const HFrame bar = GetBar(direction);
    if (!bar || CtlScrollGetPosition(bar) == position) return;
    CtlScrollSetPosition(bar, position);
    ApplyPositions();
}

// Positions count downward, but the coordinates of frames upward.
void View::ApplyPositions() const {
    FrameSetScrollOffset(m_viewport, {-float(GetScrollState(kHorz).position), float(GetScrollState(kVert).position)});
}

void View::EnsureVisible(const FrRect& rect) const {
    EdCheck(rect.x0 <= rect.x1 && rect.y0 <= rect.y1);
    if (HFrame bar = GetBar(kHorz)) CtlScrollShow(bar, {int32_t(std::floor(rect.x0)), int32_t(std::ceil(rect.x1))});
    if (HFrame bar = GetBar(kVert)) {  // positions count from the top, y from the bottom
        const int32_t height = CtlScrollGetRange(bar).last;
        CtlScrollShow(bar, {height - int32_t(std::ceil(rect.y1)), height - int32_t(std::floor(rect.y0))});
    }
}

void View::ArrangeBar(const Direction& direction, bool isNeeded, FrRect& rect) const {
    HFrame bar = GetBar(direction);
    if (!isNeeded) {
        if (bar) FrameDestroy(bar);
        return;
    }
    if (!bar) {
        bar = FrameCreate(m_frame, direction.barStyle, direction.bar, CtlScrollProc);
        if (FrameProc skin = CtlViewGetBarSkin(m_frame)) FrameHandlerPush(bar, skin, 0);
    }
    FrameShow(bar, m_showsBars);
    const auto& [one, other] = direction.sides;
    const uint32_t side = m_style & one.viewStyle ? one.margins : other.margins;
    MarginsPlaceFrame(bar, side | direction.place, rect);
    MarginsInsetRect(side, rect, kBarGap);
}

void View::SetRange(const Direction& direction, float page, float length) const {
    const HFrame bar = GetBar(direction);
    if (!bar) return;
    const int32_t position = CtlScrollGetPosition(bar);
    CtlScrollSetPage(bar, uint32_t(std::lrint(page)));
    constexpr float kLongest = 2e9f;  // fits an int32_t; pictures in texts can be larger
    CtlScrollSetRange(bar, {0, int32_t(std::ceil(std::min(length, kLongest)))});
    CtlScrollSetPosition(bar, position);  // restores the position, which a new page or range may have changed
}

void View::Arrange(Vec2 size) {
    const HFrame content = GetContent();
    if (!content) return;
    HFrame header = GetHeader();
    if (header && !FrameIsVisible(header)) header = 0;
    const CtlViewExtent before = GetExtent();

    // The view's size without bars decides whether it needs any.
    FrRect rect = {0, 0, size.x, size.y};
    Vec2 unused{};
    if (header) MarginsMeasureFrame(header, kHeaderPlaceFlags, rect, unused);
    Vec2 seen = {rect.Width(), rect.Height()};
    // Where the view scrolls, the content may be of any size (0).
    m_contentSize = FrameMeasure(content, {Scrolls(kHorz) ? 0 : seen.x, Scrolls(kVert) ? 0 : seen.y});
    auto needsBar = [&](const Direction& d, float room, float length) {
        constexpr float kTolerance = 0.1f;  // content that is larger only by a rounding error needs no bar
        return Scrolls(d) && (m_style & kCtlViewKeepsBars || room + kTolerance < length);
    };
    rect = {0, 0, size.x, size.y};
    ArrangeBar(kVert, needsBar(kVert, seen.y, m_contentSize.y), rect);
    ArrangeBar(kHorz, needsBar(kHorz, seen.x, m_contentSize.x), rect);
    if (header) MarginsPlaceFrame(header, kHeaderPlaceFlags, rect);

    if (const Vec2 besideBars = {rect.Width(), rect.Height()}; besideBars != seen) {
        seen = besideBars;
        // Now the content has to fit in each direction without a bar, even if the view could scroll there.
        m_contentSize = FrameMeasure(content, {GetBar(kHorz) ? 0 : seen.x, GetBar(kVert) ? 0 : seen.y});
    }
    SetRange(kHorz, seen.x, m_contentSize.x);
    SetRange(kVert, seen.y, m_contentSize.y);
    MarginsPlaceFrame(m_viewport, kMarginsFill, rect);
    const Vec2 spare = {seen.x - m_contentSize.x, seen.y - m_contentSize.y};
    const bool isRight = m_style & kCtlViewAlignsToRight && spare.x > 0;
    const bool isBottom = m_style & kCtlViewAlignsToBottom && spare.y > 0;
    // As y counts upward, 0 is the lower edge.
    FrameSetRect(content, {isRight ? spare.x : 0, isBottom ? 0 : spare.y}, m_contentSize);
    ApplyPositions();

    // Without a visible bar, the wheel is left to the frames below, such as a larger view around this one.
    const HFrame bar = GetWheelBar();
    if (bar && FrameIsVisible(bar))
        FrameSetMouseFlags(m_frame, kFrTakesWheel, 0);
    else
        FrameSetMouseFlags(m_frame, 0, kFrTakesWheel);
    if (m_contentSize == before.content) return;
    CtlViewResize resize = {before, GetExtent()};
    FrameNotifyParent(m_frame, kCtlViewContentResized, &resize);
}

void View::OnNotify(const FrNotify& notify) const {
    if (notify.code < kFrFirstOwnNotify || notify.childId == kHeader) return;
    if (notify.childId == kViewport) return FrameNotifyParent(m_frame, notify.code, notify.data, notify.answer);
    if (notify.childId != kHorz.bar && notify.childId != kVert.bar) return;
    const Direction& direction = notify.childId == kHorzBar ? kHorz : kVert;
    // Scrolling by a page leaves one step of the old page in view.
    const int32_t page = GetScrollState(direction).page, pageStep = page > step ? page - step : page;
    switch (notify.code) {
        case kCtlScrollStepForward: return CtlScrollBy(notify.child, step);
        case kCtlScrollStepBack: return CtlScrollBy(notify.child, -step);
        case kCtlScrollPageForward: return CtlScrollBy(notify.child, pageStep);
        case kCtlScrollPageBack: return CtlScrollBy(notify.child, -pageStep);
        case kCtlScrollMoved: return SetPosition(direction, int32_t(FrameValue(notify.data)));
    }
}

void View::OnWheel(int32_t amount) const {
    const bool isUp = amount > 0;
    if (HFrame bar = GetWheelBar()) CtlScrollBy(bar, isUp ? -step : step);
}

}  // namespace

UserWord CtlViewProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> View& { return CtlInstance<View>(msg); };
    switch (msg.code) {
        case kFrCreate: {
            auto& view = CtlInstanceCreate<View>(msg, msg.frame, msg.style);
            view.Begin();
            if (auto* content = CtlCreateParam<const CtlViewChild*>(data)) view.SetContent(*content);
            break;
        }
        case kFrDetached: CtlInstanceDelete<View>(msg); break;
        case kFrMouseWheel: self().OnWheel(FrameData<FrameMouseMsg>(data).WheelTurn()); break;
        case kFrChildNotify: self().OnNotify(FrameData<FrNotify>(data)); break;
        case kFrArrange: self().Arrange(FrameData<FrArrange>(data).ClientSize()); break;
        case kFrMeasure: {
            // The wanted size includes neither the header nor the bars.
            const auto& offered = FrameData<FrMeasure>(data);
            if (HFrame content = self().GetContent()) {
                const Vec2 wanted = FrameMeasure(content, {offered.width, offered.height});
                *offered.wanted = {std::min(wanted.x, offered.width), std::min(wanted.y, offered.height)};
            }
            break;
        }

        case CtlViewShowHeader: self().ShowHeader(CtlViewShowHeader.Read(data)); break;
        case CtlViewSetVertPos: self().SetPosition(kVert, CtlViewSetVertPos.Read(data)); break;
        case CtlViewSetContent: self().SetContent(CtlViewSetContent.Read(data)); break;
        case CtlViewSetStep: self().step = CtlViewSetStep.Read(data); break;
        case CtlViewSetHorzPos: self().SetPosition(kHorz, CtlViewSetHorzPos.Read(data)); break;
        case CtlViewSetHeader: self().SetHeader(CtlViewSetHeader.Read(data)); break;
        case CtlViewEnsureVisible: self().EnsureVisible(CtlViewEnsureVisible.Read(data)); break;
        case CtlViewShowScrollBars: self().ShowBars(CtlViewShowScrollBars.Read(data)); break;
        case CtlViewGetVertScrollState: CtlViewGetVertScrollState.Answer(result) = self().GetScrollState(kVert); break;
        case CtlViewGetContent: CtlViewGetContent.Answer(result) = self().GetContent(); break;
        case CtlViewGetBarSkin: break;  // isn't passed on to the content
        case CtlViewGetHorzScrollState: CtlViewGetHorzScrollState.Answer(result) = self().GetScrollState(kHorz); break;
        case CtlViewGetHeader: CtlViewGetHeader.Answer(result) = self().GetHeader(); break;
        default:
            const bool isForContent = msg.code >= kFrFirstOwnCode || msg.code == kFrFocusChanged;
            if (!isForContent) break;
            if (HFrame content = self().GetContent()) FrameForward(msg, data, result, content);
    }
    return FrameDefaultProc(msg, data, result);
}
