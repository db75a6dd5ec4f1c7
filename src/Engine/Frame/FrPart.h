// What the frame core and the parts that label and place frames ask of each other.
#pragma once

#include "Engine/Frame/FrTypes.h"

// Of the core.
HFrame FrFindChildByName(HFrame parent, uint32_t nameHash);  // StrHashIW; 0: none
void FrQueueLayout(HFrame frame);                            // its place is to be worked out anew

// Of all parts: when a frame begins, and when it ends. They keep their records themselves.
void FrTextBegin(HFrame frame, HFrame parent);
void FrTextEnd(HFrame frame);
void FrFormBegin(HFrame frame);
void FrFormEnd(HFrame frame);
void FrCellsEnd(HFrame frame);

// Of forms. Whole frame units; places count from the parent's top left corner, y downwards.
struct FrPoint {
    int32_t x, y;
};
bool FrFormHasEntry(HFrame frame);  // its parent's form places it
bool FrFormIsBound(HFrame frame);   // some of its children are placed by one
FrPoint FrFormGetDesignSize(HFrame frame);
FrPoint FrFormGetMinSize(HFrame frame);
FrPoint FrFormGetSize(HFrame frame, FrPoint parentSize);  // a 0 is the frame's own to measure
FrPoint FrFormGetPlace(HFrame frame, FrPoint parentPlace, FrPoint parentSize, FrPoint size);

// Of cells, in the parent's client rectangle.
void FrCellsArrange(HFrame parent, Vec2 size);
Vec2 FrCellsMeasure(HFrame parent, Vec2 size);

// Of fonts: what FrameSetLanguage and FrameSetTextSize change, and the end of all frames.
void FrFontSelect(uint32_t set, int32_t size);
void FrFontShutdown();
