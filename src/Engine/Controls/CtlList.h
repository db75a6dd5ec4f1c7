// Lists of rows, with cells in columns. A cell has a text, and can have small images in front of it. One row can be
// selected. If each row should be a frame of its own, see CtlFrameList.h.
//
//     const CtlListCellInfo cells[] = {{.text = name, .data = 7}, {.text = level}};
//     CtlListAddRow(list, {cells});
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Frame/FrText.h"

FrameProcedure CtlListProc;

enum CtlListStyle : uint32_t {
    // The first row is a header, which stays in place and can't be selected, moved or deleted.
    kCtlListHasHeader = 0x800,
    kCtlListHasBarLeft = 0x1000,
    kCtlListSelectsNothing = 0x2000,
    kCtlListIsReversed = 0x4000,     // the first row is at the bottom; can't be combined with a header
    kCtlListDrawnByParent = 0x8000,  // see kCtlListDrawsCell
    kCtlListKeepsBar = 0x10000,      // shows the scroll bar even if all rows can be seen
};
enum CtlListCellFlags : uint32_t {  // the caller can use the other bits
    // The cell can't be clicked. If it is a row's first cell, the row can't be selected, either.
    kCtlListCellDisabled = 1,
    kCtlListCellIsOneLine = 2,
};

struct CtlListTextLook {  // for a cell's text, instead of the list's colours
    GrArgb color;
    uint32_t glyphFlags;  // GrTextFlags
    bool operator==(const CtlListTextLook&) const = default;
};
struct CtlListCellInfo {  // each member can be left out
    CodedString text = nullptr;
    std::optional<uint32_t> flags;
    std::optional<UserWord> data;
    std::optional<std::span<const uint32_t>> images;  // indices in the list's image list
    std::optional<CtlListTextLook> textLook;
    std::optional<std::span<const uint8_t>> userBytes;  // data of the caller, which is copied
};
// The creation parameter, a CtlListColumns*. Without it there is one column.
struct CtlListColumns {
    uint32_t count;
    const float* widths;  // fractions of the list's width; the last column gets the rest
    std::span<const CtlListCellInfo> headers = {};
};

// A cell. Row -1 is the selected row if you pass it to the list, and no row if the list returns it.
struct CtlListSpot {
    int32_t row = -1;
    int32_t column = 0;
    bool operator==(const CtlListSpot&) const = default;
};
struct CtlListNewRow {
    std::span<const CtlListCellInfo> cells;
    int32_t row = -1;  // -1: at the end
};
struct CtlListCell {
    int32_t row = -1;
    std::u16string text;  // the text as it is shown
    uint32_t flags = 0;
    UserWord data = 0;
    std::vector<uint32_t> images;
    std::optional<CtlListTextLook> textLook;
    std::vector<uint8_t> userBytes;
};
struct CtlListCellChange {
    CtlListSpot spot;
    CtlListCellInfo info;  // members that are left out don't change
};
struct CtlListQuery {
    int32_t column;
    // Members that are left out match anything. Images and userBytes only have to match at the beginning.
    CtlListCellInfo info;
};
struct CtlListMouseUp {
    int32_t row;  // -1: the selected row
    Vec2 place;   // in the list's coordinates
    const FrameMouseMsg* mouse = nullptr;
};
struct CtlListRowMove {
    int32_t from, to;
};

constexpr CtlMessage<void(CtlListNewRow)> CtlListAddRow{64};
constexpr CtlMessage<void()> CtlListClear{65};  // keeps the header
constexpr CtlMessage<void(int32_t)> CtlListDeleteRow{66};
constexpr CtlMessage<void()> CtlListRedraw{67};
constexpr CtlMessage<int32_t(CtlListQuery)> CtlListFindRow{68};
constexpr CtlMessage<CtlListSpot(Vec2)> CtlListHitTest{69};
constexpr CtlMessage<CtlListCell(CtlListSpot)> CtlListGetCell{70};
constexpr CtlMessage<uint32_t()> CtlListGetRowCount{71};  // including the header
constexpr CtlMessage<uint32_t()> CtlListGetFirstRow{73};  // the first visible row; the header doesn't count
constexpr CtlMessage<int32_t()> CtlListGetSelectedRow{74};
// When a mouse button is released, the list sends itself CtlListRelease or CtlListReleaseRight, and then notifies its
// parent.
constexpr CtlMessage<void(CtlListMouseUp)> CtlListRelease{75};
constexpr CtlMessage<void(CtlListMouseUp)> CtlListReleaseRight{77};
constexpr CtlMessage<void(CtlListRowMove)> CtlListMoveRow{76};
constexpr CtlMessage<void(HFrameImageList)> CtlListSetImages{78};
constexpr CtlMessage<void(CtlListCellChange)> CtlListSetCell{79};
constexpr CtlMessage<void(int32_t)> CtlListSetFirstRow{80};
constexpr CtlMessage<void(FrameProc)> CtlListPushBarSkin{81};
constexpr CtlMessage<void(int32_t)> CtlListSelectRow{82};  // doesn't notify the parent; -1: none

// Where nothing else is said, the data is a CtlListEvent.
enum CtlListNotify : uint32_t {
    kCtlListDoubleClicked = 6,
    kCtlListRowDeleted = 7,  // data: the row, which is about to be deleted
    kCtlListPressed = 8,
    kCtlListDrawsCell = 9,      // data: CtlListCellDrawing; the parent draws into the list
    kCtlListReleased = 10,      // the left button was released; `spot` is the selected row, wherever the pointer is
    kCtlListMeasuresCell = 11,  // data: CtlListCellMeasure
    kCtlListDragEnd = 12,
    kCtlListDragMove = 13,
    kCtlListDrop = 14,
    kCtlListQueryDrop = 15,
    kCtlListRightReleased = 16,
    kCtlListRowSelected = 17,  // data: the row, or -1; also sent if the player selects the same row again
    kCtlListCellEntered = 18,
    kCtlListCellLeft = 19,
};
struct CtlListEvent {
    CtlListSpot spot;
    UserWord data;     // CtlListCellInfo::data of this cell or, for drag events, of the row's first cell
    Vec2 place;        // in the parent's coordinates
    Vec2 placeInCell;  // `place`, measured from the cell's lower left corner
    Vec2 cellSize;
    uint32_t heldButtons, modifiers;
    const FrameDragMsg* drag;
};
struct CtlListCellDrawing {
    CtlListSpot spot;
    FrRect rect;
    uint32_t layer;
};
struct CtlListCellMeasure {
    CtlListSpot spot;
    Vec2 available;
    Vec2* wanted;
};

// Messages that a skin can answer.
constexpr uint32_t kCtlListPaintSelection = 1;  // a value of FrDrawElement::kind
struct CtlListMetrics {
    FrameProc barSkin;
    float left, bottom, right, top;  // margins
    float rowGap, columnGap;
};
constexpr CtlMessage<CtlListMetrics()> CtlListGetMetrics{72};
struct CtlListText {
    FrText text;
    float indent;  // of the first line, which begins after the images
};
constexpr CtlMessage<void(CtlListText)> CtlListDrawText{83};
constexpr CtlMessage<void(CtlListText)> CtlListDrawDisabledText{84};
constexpr CtlMessage<void(CtlListText)> CtlListDrawSelectedText{85};
