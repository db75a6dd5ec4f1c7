// The pictures of the program's own windows. They are made of shapes, and their sizes are in units.
#pragma once

#include "Platform/Dialog/DnDialog.h"

void DnPictureLogo(const DnPainter& painter, const OsRect& place);        // 460 x 136
void DnPictureConnection(const DnPainter& painter, const OsRect& place);  // 80 x 64
void DnPictureFolder(const DnPainter& painter, const OsRect& place);      // 16 x 16

constexpr int32_t kDnIconSize = 64;
void DnPictureIcon(uint32_t (&pixels)[kDnIconSize * kDnIconSize]);  // the icon of the program's windows
