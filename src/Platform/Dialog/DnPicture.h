// Draws the pictures of the program's own windows. The pictures are made of shapes, and their sizes are in units.
#pragma once

#include "Platform/Dialog/DnDialog.h"

void DnPictureLogo(const DnPainter& painter, const OsRect& place);        // the size of the logo is 460 x 136
void DnPictureConnection(const DnPainter& painter, const OsRect& place);  // the size of this picture is 80 x 64
void DnPictureFolder(const DnPainter& painter, const OsRect& place);      // the size of this picture is 16 x 16

constexpr int32_t kDnIconSize = 64;
void DnPictureIcon(uint32_t (&pixels)[kDnIconSize * kDnIconSize]);  // draws the icon of the program's windows
