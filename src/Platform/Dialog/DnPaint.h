// Draws the shapes and texts of the program's own windows. Positions are in units, so that the windows look right at
// every scale. All colours that several windows share are here.
#pragma once

#include "Platform/OsWindow.h"

// 0xAARRGGBB
constexpr uint32_t kDnBlack = 0xFF000000;
constexpr uint32_t kDnPaper = 0xFFECE9D8;       // the background of windows without a picture
constexpr uint32_t kDnFace = 0xFFD4D0C8;        // buttons
constexpr uint32_t kDnFieldColor = 0xFFFFFFFF;  // the background of edit boxes and lists
constexpr uint32_t kDnEdgeColor = 0xFF404040;
constexpr uint32_t kDnDim = 0xFF464646;   // texts and bars on a background of stripes
constexpr uint32_t kDnPale = 0xFFE0E0E0;  // brighter texts on the same background
constexpr uint32_t kDnLinkColor = 0xFF003399;
constexpr uint32_t kDnLitLinkColor = 0xFFFF3300;
constexpr uint32_t kDnSelectionColor = 0xFFC3D0E8;  // the background of a selection

// Used together with OsTextFlags. Text is small and regular by default.
enum DnTextFlags : uint32_t {
    kTextBold = 0x20,
    kTextMedium = 0x80,
    kTextLarge = 0x100,  // wins over kTextMedium
    kTextMono = 0x200,   // always small and regular
    kTextLogo = 0x400,
};

struct DnPainter {
    const OsWindowOwner* owner;  // null: can't draw text
    HostSurface surface;
    float scale;
    const uint32_t* fonts;  // from DnAddFonts
};
constexpr int kDnFontCount = 8;
void DnAddFonts(OsWindowOwner& owner, uint32_t (&fonts)[kDnFontCount]);
uint32_t DnFontOf(const uint32_t* fonts, uint32_t textFlags);

// A box with round corners. With a `thickness`, only its border is drawn, inside the box.
struct DnRoundBox {
    float left, top, right, bottom;
    float radius = 0;
    float thickness = 0;
};
void DnPaintRoundBox(const DnPainter& painter, const DnRoundBox& box, uint32_t color);
// Boxes and frames with sharp corners, rounded to whole pixels. A frame lies inside `place`.
void DnFillBox(const DnPainter& painter, const OsRect& place, uint32_t color);
void DnPaintFrame(const DnPainter& painter, const OsRect& place, uint32_t color, float thickness);
// Draws dots along the edges of `place`, to show the focus.
void DnPaintDottedFrame(const DnPainter& painter, const OsRect& place, uint32_t color);

// The edges of a raised or sunken box: how thick they are, and how much lighter or darker than the box's face.
struct DnBevel {
    int32_t topLeftWidth, bottomRightWidth;
    int32_t topLeftShade, bottomRightShade;
};
void DnPaintBevel(const DnPainter& painter, const OsRect& place, uint32_t face, const DnBevel& bevel);

void DnPaintText(const DnPainter& painter, const OsRect& place, uint32_t color, uint32_t flags, std::string_view text);
