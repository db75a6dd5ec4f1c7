// The parts of a dialog's controls.
#pragma once

#include "Platform/Dialog/DnDialog.h"

void DnControlDraw(const DnPainter& painter, const DnControl& control);
void DnPaintField(const DnPainter& painter, const DnControl& control);  // the ground of edit boxes and lists

// Edit boxes and lists have input of their own. False: it is none of theirs.
bool DnEditInput(const OsWindowOwner& owner, const uint32_t* fonts, DnControl& edit, const OsInputRecord& record);
void DnEditDraw(const DnPainter& painter, const DnControl& edit);
bool DnListInput(DnDialog& dialog, DnControl& list, const OsInputRecord& record);
void DnListDraw(const DnPainter& painter, const DnControl& list);
