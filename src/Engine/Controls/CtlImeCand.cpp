// The window that lists an input method's candidates (CtlIme.h).

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlIme.h"
#include "Engine/Controls/CtlImeTexts.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlScroll.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "Engine/Graphics/GrDevice.h"

namespace {

void SendIme(GrImeOperation operation, int32_t candidate = 0) {
    GrDeviceSetImeState(nullptr, operation, 0, UserWord(candidate));
}

class Candidates {
public:
    explicit Candidates(HFrame frame) : m_frame(frame) {}
    void Begin() const;
    void Update(const EvtCandidates& event);
    void Arrange(Vec2 size) const;
    Vec2 Measure(Vec2 available) const;
    void OnNotify(const FrNotify& notify) const;

private:
    HFrame Child(int32_t id) const { return FrameGetChild(m_frame, id); }
    HFrame Row(uint32_t row) const { return Child(kCtlImeFirstRow + int32_t(row)); }
    void UpdateRows(const EvtCandidates& event) const;
    void GoTo(int64_t start) const;
    // Call `visit` for each visible row, or for each visible control beside the rows, from right to left.
    template <class Visit>
    void ForEachRow(Visit visit) const;
    template <class Visit>
    void ForEachControl(Visit visit) const;

    HFrame m_frame;
    bool m_isVertical = false;
    int32_t m_highlighted = -1;
    uint32_t m_pageStart = 0, m_pageSize = 0;
};

template <class Visit>
void Candidates::ForEachControl(Visit visit) const {
    const CtlImeCandParts parts = CtlImeCandGetParts(m_frame);
    const std::pair<int32_t, float> controls[] = {{kCtlImeCounter, parts.counterGap},
                                                  {kCtlImeNextPage, 0.0f},
                                                  {kCtlImePreviousPage, parts.previousPageGap},
                                                  {kCtlImeScrollBar, parts.scrollBarGap}};
    for (const auto& [id, gap] : controls)
        if (FrameIsVisible(Child(id))) visit(Child(id), gap);
}

template <class Visit>
void Candidates::ForEachRow(Visit visit) const {
    for (uint32_t row = 0; row < kCtlImeMaxRows; ++row)
        if (FrameIsVisible(Row(row))) visit(Row(row));
}

void Candidates::Begin() const {
    const CtlImeCandParts parts = CtlImeCandGetParts(m_frame);
    FrameCreate(m_frame, kCtlBtnHasNoIndicator, kCtlImeNextPage, parts.nextPage);
    FrameCreate(m_frame, kCtlBtnHasNoIndicator, kCtlImePreviousPage, parts.previousPage);
    for (uint32_t row = 0; row < kCtlImeMaxRows; ++row)
        FrameCreate(m_frame, kFrArrangedByParent | kFrSizesParent | uint32_t(kCtlSelectableIsOneLine),
                    kCtlImeFirstRow + int32_t(row), parts.row);
    FrameCreate(m_frame, 0, kCtlImeScrollBar, parts.scrollBar);
    FrameCreate(m_frame, kCtlTextIsBottom | kCtlTextIsOneLine, kCtlImeCounter, parts.counter);
}

void Candidates::UpdateRows(const EvtCandidates& event) const {
    const CtlImeCandParts parts = CtlImeCandGetParts(m_frame);
    const std::vector<std::u16string> texts = CtlImeGetTexts(event, event.count);
    for (uint32_t i = 0; i < kCtlImeMaxRows; ++i) {
        const HFrame row = Row(i);
        const bool isUsed = i < texts.size();
        FrameShow(row, i < event.pageSize);
        FrameEnable(row, isUsed);
        CtlTextSelectableSetSelectable(row, event.selected != -1);
        CtlTextSelectableSetNumber(row, {int32_t((event.firstLabel + i) % 10),  // like the keys: 1 to 9, then 0
                                         event.isVertical ? parts.listNumberWidth : parts.numberWidth});
        CtlTextSelectableSetBaseText(row, isUsed ? texts[i].c_str() : nullptr);
    }
}

void Candidates::Update(const EvtCandidates& event) {
    EdCheck(event.count <= kCtlImeMaxRows && event.pageSize <= kCtlImeMaxRows);
    if (m_highlighted != -1) CtlTextSelectableDeselect(Row(uint32_t(m_highlighted)));
    m_highlighted = -1;
    m_isVertical = event.isVertical;
    m_pageStart = event.pageStart;
    m_pageSize = event.pageSize;
    UpdateRows(event);

    // Without a selection, players can only read the candidates, and can't turn the pages.
    const bool hasSelection = event.selected != -1, hasButtons = hasSelection && !m_isVertical;
    FrameShow(Child(kCtlImeNextPage), hasButtons);
    FrameShow(Child(kCtlImePreviousPage), hasButtons);
    FrameEnable(Child(kCtlImeNextPage), event.pageStart + event.count < event.total);
    FrameEnable(Child(kCtlImePreviousPage), event.pageStart != 0);

    const HFrame bar = Child(kCtlImeScrollBar);
    FrameShow(bar, hasSelection && m_isVertical);
    CtlScrollSetRange(bar, {0, std::max(int32_t(event.total) - 1, 0)});
    CtlScrollSetPage(bar, event.pageSize);
    CtlScrollSetPosition(bar, int32_t(event.pageStart));

    uint32_t place = 1, count = 1;
    if (hasSelection) {
        place = uint32_t(event.selected) + 1;
        count = event.total;
    } else if (const uint32_t size = event.pageSize) {  // the counter then shows pages instead of candidates
        place = event.pageStart / size + 1;
        count = (event.total + size - 1) / size;
    }
    FrameShow(Child(kCtlImeCounter), !m_isVertical);
    CtlTextSetBaseText(Child(kCtlImeCounter), CtlFormatShort(u"%u/%u", place, count).c_str());

    const int64_t row = int64_t(event.selected) - event.pageStart;
    if (hasSelection && row >= 0 && row < event.count) {
        m_highlighted = int32_t(row);
        CtlTextSelectableSelect(Row(uint32_t(row)));
    }
    FrameInvalidate(m_frame);
    FrameInvalidateLayout(m_frame);
}

Vec2 Candidates::Measure(Vec2 available) const {
    Vec2 wanted = {m_isVertical ? CtlImeCandGetParts(m_frame).leastWidth : 0, 0};
    ForEachRow([&](HFrame row) {
        const Vec2 size = FrameMeasure(row, {available.x, 0});
        wanted = m_isVertical ? Vec2{std::max(wanted.x, size.x), wanted.y + size.y}
                              : Vec2{wanted.x + size.x, std::max(wanted.y, size.y)};
    });
    ForEachControl([&](HFrame control, float gap) {
        wanted.x += gap + FrameMeasure(control, {available.x - wanted.x, available.y}).x;
    });
    return wanted;
}

void Candidates::Arrange(Vec2 size) const {
    float right = size.x;
    ForEachControl([&](HFrame control, float gap) {
        const float width = FrameMeasure(control, {right, size.y}).x;
        FrameSetRect(control, {right - width, 0}, {width, size.y});
        right -= width + gap;
    });
    Vec2 place = {0, size.y};
    ForEachRow([&](HFrame row) {
        const Vec2 wanted = FrameMeasure(row, {right, 0});
        if (m_isVertical) {
            place.y -= wanted.y;
            FrameSetRect(row, place, {right, wanted.y});
        } else {
            FrameSetRect(row, {place.x, 0}, {wanted.x, size.y});
            place.x += wanted.x;
        }
    });
}

void Candidates::GoTo(int64_t start) const {
    const HFrame bar = Child(kCtlImeScrollBar);
    CtlScrollSetPosition(bar, int32_t(start));  // the bar keeps the position within its range
    SendIme(kGrImeGoToPage, CtlScrollGetPosition(bar));
}

void Candidates::OnNotify(const FrNotify& notify) const {
    const int64_t start = m_pageStart, page = m_pageSize;
    const int32_t id = notify.childId;
    const bool isRow = id >= kCtlImeFirstRow && id < kCtlImeFirstRow + int32_t(kCtlImeMaxRows);
    // Scrolling by a page leaves one candidate of the old page in view.
    if (id == kCtlImeScrollBar) {
        switch (notify.code) {
            case kCtlScrollStepForward: return GoTo(start + 1);
            case kCtlScrollStepBack: return GoTo(start - 1);
            case kCtlScrollPageForward: return GoTo(start + page - 1);
            case kCtlScrollPageBack: return GoTo(start - page + 1);
            case kCtlScrollMoved: return GoTo(int32_t(FrameValue(notify.data)));
        }
    } else if (id == kCtlImeNextPage || id == kCtlImePreviousPage) {
        if (notify.code != kCtlBtnActivated) return;
        if (id == kCtlImeNextPage)
            ImeCandidateNextPage();
        else
            ImeCandidatePrevPage();
    } else if (isRow && notify.code == kCtlSelectableActivated) {
        SendIme(kGrImeChoose, id - kCtlImeFirstRow + int32_t(m_pageStart));
        SendIme(kGrImeCloseCandidates);
    }
}

template <char16_t Arrow>
UserWord PageBtnProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlBtnProc);
    if (msg.code == kFrCreated) CtlBtnSetBaseText(msg.frame, std::u16string(1, Arrow).c_str());
    return FrameDefaultProc(msg, data, result);
}

}  // namespace

UserWord CtlImeRowProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlTextSelectableProc);
    if (msg.code != CtlTextSelectableDrawNumber) return FrameDefaultProc(msg, data, result);
    CtlCaption number = CtlTextSelectableDrawNumber.Read(data);
    number.text.flags |= kFrTextCenter;
    return FrameDefaultProc(msg, &number, result);
}

UserWord CtlImeCandProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> Candidates& { return CtlInstance<Candidates>(msg); };
    switch (msg.code) {
        case kFrCreate: CtlInstanceCreate<Candidates>(msg, msg.frame); break;
        case kFrCreated: self().Begin(); break;
        case kFrDetached: CtlInstanceDelete<Candidates>(msg); break;
        case kFrPaint: {
            const auto& paint = FrameData<FrPaint>(data);
            if (paint.Wants(kFrLayerFace)) CtlAddSolid(msg.frame, paint.outer, 0x80000000, kFrLayerFace);
            break;
        }
        case kFrChildNotify: self().OnNotify(FrameData<FrNotify>(data)); break;
        case kFrArrange: self().Arrange(FrameData<FrArrange>(data).ClientSize()); break;
        case kFrMeasure: CtlMeasure(data, self()); break;
        case kCtlImeUpdate: self().Update(FrameData<EvtCandidates>(data)); break;
        case CtlImeCandGetParts:
            CtlImeCandGetParts.Answer(result) = {.nextPage = PageBtnProc<u'>'>,
                                                 .previousPage = PageBtnProc<u'<'>,
                                                 .row = CtlImeRowProc,
                                                 .scrollBar = CtlScrollProc,
                                                 .counter = CtlTextProc,
                                                 .previousPageGap = 2,
                                                 .scrollBarGap = 0,
                                                 .counterGap = 6,
                                                 .numberWidth = 16,
                                                 .leastWidth = 60,
                                                 .listNumberWidth = 24};
            break;
    }
    return FrameDefaultProc(msg, data, result);
}
