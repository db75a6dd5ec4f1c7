// What the frame core and the modules for text, forms and cells call in one another.
#pragma once

#include "Engine/Frame/FrTypes.h"

// Functions of the frame core.
HFrame FrFindChildByName(HFrame parent, uint32_t nameHash);  // `nameHash` is from StrHashIW; 0: there is none
void FrQueueToBePlaced(HFrame frame);                        // the frame's place will be computed again

// The modules keep their own records of frames. Call FrTextInheritStyle when a frame is created, and the other three
// when it is destroyed.
void FrTextInheritStyle(HFrame frame, HFrame parent);
void FrTextCancelRequests(HFrame frame);
void FrFormRelease(HFrame frame);
void FrCellsRelease(HFrame frame);

// Forms. The FrParentForm functions are about the form that places this frame among its siblings. Lengths are whole
// frame units, from the parent's top left corner, y downwards.
struct FrPoint {
    int32_t x, y;
};
bool FrFormPlacesFrame(HFrame frame);        // whether a form has a place for this frame in its parent
bool FrFormPlacesChildrenOf(HFrame parent);  // whether the frame has a form for its own children
FrPoint FrFormGetDesignSize(HFrame frame);
FrPoint FrParentFormGetMinSize(HFrame frame);
FrPoint FrParentFormGetSize(HFrame frame, FrPoint parentSize);  // a width or height of 0 is left to the frame
// `parentPlace` is on the screen, for children that keep their distance to its edges.
FrPoint FrParentFormGetPlace(HFrame frame, FrPoint parentPlace, FrPoint parentSize, FrPoint size);

// Cells of the parent's client rectangle.
void FrCellsArrange(HFrame parent, Vec2 clientSize);
Vec2 FrCellsMeasure(HFrame parent, Vec2 available);

// Fonts. FrameSetLanguage and FrameSetTextSize select them; FrameShutdown closes them.
void FrFontSelect(uint32_t set, int32_t size);
void FrFontShutdown();
