// Two ways to place frames by rules: forms, which list the named children of a window and usually come from a file, and
// cells in the parent. FrameSetRect and similar functions take a frame out of its form.
#pragma once

#include <span>

#include "Engine/Frame/FrTypes.h"

// A form file has a section for each form, and in it a line for each named child:
//
//     [Login]
//     DefSize=400,300             ; the size for which the form was designed
//     BtnOk=310,260,80,24,RB,60   ; left, top, width, height, edges, minimum width and height
//
// The edges are L, T, R and B: the child keeps its distance to these edges of its parent, or with S, of the screen.
// Without an edge in one direction, it keeps its distance to the middle.
void FrameFormLoad(const char16_t* fileName);
void FrameSetForm(HFrame frame, const char16_t* form);  // places only the children that exist now

// The rectangle that a child is about to get. When a parent gets kFrArrange, its children still have their old places.
FrRect FrameGetRectAfterNextLayout(HFrame child);

enum FrFormEdge : uint32_t {  // not the same bits as in FrAnchor
    kFrFormBottom = 1,
    kFrFormLeft = 2,
    kFrFormRight = 4,
    kFrFormTop = 8,
    kFrFormScreen = 16,
};
struct FrFormControl {
    int32_t childId;
    int32_t x, y;  // the top left corner, y downwards
    uint32_t width, height;
    uint32_t edges;
    uint32_t minWidth = 0, minHeight = 0;
};
// Creates the form, unless one with this name exists, and sets it for the frame.
void FrameFormDefine(HFrame frame, const char16_t* form, uint32_t width, uint32_t height,
                     std::span<const FrFormControl> controls);

// Cells: a child is in one of nine cells of its parent, or next to another child.
enum FrCellFlags : uint32_t {
    // Next to another child (`otherId`). Only one of these four can be used.
    kFrCellAbove = 0x1,
    kFrCellRightOf = 0x2,
    kFrCellLeftOf = 0x4,
    kFrCellBelow = 0x8,
    kFrCellWholeBand = 0x10,  // next to everything in the other child's row or column, not just to that child
    kFrCellGap = 0x20,        // leaves a gap, as high as a line of text
    // Alignment: in the parent, or with an edge of the other child.
    kFrCellBottom = 0x40,
    kFrCellCentered = 0x80,
    kFrCellLeft = 0x100,
    kFrCellRight = 0x200,
    kFrCellTop = 0x400,
    kFrCellInParent = 0x800,  // in a cell of the parent, even if the child `otherId` exists
    kFrCellFullWidth = 0x10000,
    kFrCellFullHeight = 0x20000,
    // With these, the child counts as 0 high or wide when the parent's size is measured.
    kFrCellNoHeight = 0x40000,
    kFrCellNoWidth = 0x80000,
    // Size rules that refer to the other child: for the height if the two are side by side, for the width if one is
    // above the other.
    kFrCellSameSize = 0x100000,
    kFrCellNotLarger = 0x200000,
    kFrCellNotSmaller = 0x400000,
    kFrCellHiddenIsEmpty = 0x4000000,  // a hidden child takes no space
};
constexpr int32_t kFrCellPrevious = -1;
// Adds a rule for a child. `otherId` is the other child, to which the flags refer.
void FrameSetLayout(HFrame frame, int32_t childId, uint32_t flags, int32_t otherId = kFrCellPrevious);
