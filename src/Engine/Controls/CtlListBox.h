// The state of a CtlListProc control, and its reactions to messages.
#pragma once

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlList.h"
#include "Engine/Controls/CtlRowWindow.h"

class CtlListBox {
public:
    static constexpr int32_t kBar = 0;  // the id of the scroll bar

    CtlListBox(HFrame frame, uint32_t style) : m_frame(frame), m_style(style) {}
    CtlListBox(const CtlListBox&) = delete;
    ~CtlListBox() { HandleCloseSafe(m_images); }
    void OnDetached();
    void SetUp(const CtlListColumns* columns);
    void OnCreated() const;

    // Rows.
    void Add(const CtlListNewRow& row);
    void Clear();
    void Delete(int32_t row);
    void Move(const CtlListRowMove& move);
    void Set(const CtlListCellChange& change);
    void SetImages(HFrameImageList images);
    int32_t Find(const CtlListQuery& query) const;
    CtlListCell Get(const CtlListSpot& spot) const;
    uint32_t Count() const { return uint32_t(m_rows.size()); }
    void OnText(const FrTextReady& ready);
    void OnLanguage();

    // Selection and scrolling.
    int32_t Selected() const { return m_selected; }
    void Select(int32_t row);
    void SelectAndNotify(int32_t row);  // notifies the parent even if the row was selected already
    uint32_t FirstVisible() const { return m_first; }
    void ScrollTo(int64_t first);

    // Layout.
    void Refresh();
    void Arrange(Vec2 size);
    Vec2 Measure(Vec2 available) const;
    void Draw(const FrPaint& paint) const;
    void DrawText(const CtlListText& text, GrArgb color) const;
    CtlListSpot HitTest(Vec2 place) const;

    // Input.
    void OnKey(uint32_t key);
    void OnWheel(int32_t amount) { ScrollTo(int64_t(m_first) + (amount > 0 ? -DownDirection() : DownDirection())); }
    void OnBar(const FrNotify& notify);
    void OnMouseDown(const FrameMouseMsg& mouse);
    void OnMouseMove(const FrameMouseMsg& mouse);
    void OnMouseUp(const FrameMouseMsg& mouse) const;
    void NotifyMouseUp(uint32_t code, const CtlListMouseUp& mouseUp) const;
    void OnMouseLeave();
    void OnDrag(uint32_t code, const FrameDragMsg& drag) const;

private:
    struct Cell {
        CtlTextStore text;
        uint32_t item = 0;  // finds the cell when its text arrives
        uint32_t flags = 0;
        UserWord data = 0;
        std::vector<uint32_t> images;
        std::optional<CtlListTextLook> textLook;
        std::vector<uint8_t> userBytes;
    };
    using Row = std::vector<Cell>;

    uint32_t HeaderRowCount() const { return m_style & kCtlListHasHeader ? 1 : 0; }
    int32_t DownDirection() const { return m_style & kCtlListIsReversed ? -1 : 1; }
    HFrame GetBar() const { return FrameGetChild(m_frame, kBar); }
    bool IsRow(int32_t row) const { return row >= 0 && row < int32_t(Count()); }
    bool IsSelectable(int32_t row) const { return !(m_rows[uint32_t(row)][0].flags & kCtlListCellDisabled); }
    int32_t FindSelectable(int32_t from, int32_t step) const;  // -1: none
    const Cell& At(const CtlListSpot& spot) const { return m_rows[uint32_t(spot.row)][uint32_t(spot.column)]; }
    void Apply(Cell& cell, const CtlListCellInfo& info);
    void SelectNextAndNotify(int32_t deletedRow);

    FrRect GetArea(const CtlListMetrics& metrics) const;
    const CtlRowWindow& GetWindow() const;
    FrRect GetRect(const CtlListSpot& spot) const;
    Vec2 MeasureCell(const CtlListSpot& spot, Vec2 available) const;
    void DrawCell(const CtlListSpot& spot, const FrRect& rect) const;
    void UpdateBar() const;
    void Notify(uint32_t code, const CtlListSpot& spot, Vec2 place, const FrameMouseMsg* mouse = nullptr,
                const FrameDragMsg* drag = nullptr) const;

    HFrame m_frame;
    uint32_t m_style;
    std::vector<float> m_columns;  // the columns' widths, as fractions of the list's width
    std::vector<Row> m_rows;
    HFrameImageList m_images = nullptr;
    uint32_t m_lastItem = 0;
    int32_t m_selected = -1;
    CtlListSpot m_hovered;  // forgotten without kCtlListCellLeft when rows move
    uint32_t m_first = 0;   // the first visible row below the header, counted without the header

    bool m_followsSelection = false;  // keeps the selected row in view, until the player scrolls
    Vec2 m_size{};
    float m_barWidth = 0;                          // 0: the bar is hidden
    mutable std::optional<CtlRowWindow> m_window;  // empty after a change, until it is needed again
};
