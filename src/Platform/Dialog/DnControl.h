// Draws the controls of dialogs, and handles their input.
#pragma once

#include "Platform/Dialog/DnDialog.h"

void DnControlDraw(const DnPainter& painter, const DnControl& control);
void DnPaintFieldBackground(const DnPainter& painter, const DnControl& control);  // for edit boxes and lists

constexpr int32_t kDnWheelPerLine = 40;  // a notch of the wheel is 120, so it scrolls by three lines

// Edit boxes and lists handle their own input. Return false if the input isn't meant for them.
bool DnEditHandleInput(const OsWindowOwner& owner, const uint32_t* fonts, DnControl& edit, const OsInputRecord& record);
void DnEditDraw(const DnPainter& painter, const DnControl& edit);
bool DnListHandleInput(DnDialog& dialog, DnControl& list, const OsInputRecord& record);
void DnListDraw(const DnPainter& painter, const DnControl& list);
