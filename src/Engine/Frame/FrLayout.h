// Frames that are placed by rules: by the forms of a file, which name the children of a window, or in cells of their
// parent. FrameSetRect and its like take a frame out of its form.
#pragma once

#include <span>

#include "Engine/Frame/FrTypes.h"

// A form file has a section for each form, and in it a line for each named child:
//
//     [Login]
//     DefSize=400,300             ; of the window as it was designed
//     BtnOk=310,260,80,24,RB,60   ; left, top, width, height, the edges that it keeps to, least width and height
//
// The edges are L, T, R and B; a child without one keeps its place from the middle. With S they are the screen's.
void FrameFormLoad(const char16_t* fileName);
void FrameSetForm(HFrame frame, const char16_t* form);  // places the children that there are now

// Where a child is about to stand: its parent is told to arrange the others before any of them has moved.
FrRect FrameGetTarget(HFrame child);

enum FrFormEdge : uint32_t {
    kFrFormBottom = 1,
    kFrFormLeft = 2,
    kFrFormRight = 4,
    kFrFormTop = 8,
    kFrFormScreen = 16,
};
struct FrFormControl {
    int32_t childId;
    int32_t x, y;  // of its top left corner, y downwards
    uint32_t width, height;
    uint32_t edges;
    uint32_t minWidth = 0, minHeight = 0;
};
// Makes the form unless there is one of this name, and sets it.
void FrameFormDefine(HFrame frame, const char16_t* form, uint32_t width, uint32_t height,
                     std::span<const FrFormControl> controls);

// Cells: a child stands in one of nine places of its parent, or beside another child.
enum FrCellFlags : uint32_t {
    kFrCellAbove = 0x1,  // the other child; these four exclude each other
    kFrCellRightOf = 0x2,
    kFrCellLeftOf = 0x4,
    kFrCellBelow = 0x8,
    kFrCellWholeBand = 0x10,  // beside all that stands in the other's column or row
    kFrCellGap = 0x20,        // a line's height away
    kFrCellBottom = 0x40,     // in its parent, or in line with the other child
    kFrCellCentered = 0x80,
    kFrCellLeft = 0x100,
    kFrCellRight = 0x200,
    kFrCellTop = 0x400,
    kFrCellInParent = 0x800,
    kFrCellFullWidth = 0x10000,
    kFrCellFullHeight = 0x20000,
    kFrCellNoHeight = 0x40000,  // these two: it doesn't count for the parent's wanted size
    kFrCellNoWidth = 0x80000,
    kFrCellSameSize = 0x100000,  // as the other child, across the direction in which they stand
    kFrCellNotLarger = 0x200000,
    kFrCellNotSmaller = 0x400000,
    kFrCellHiddenIsEmpty = 0x4000000,
};
constexpr int32_t kFrCellPrevious = -1;
void FrameSetLayout(HFrame frame, int32_t childId, uint32_t flags, int32_t otherId = kFrCellPrevious);
