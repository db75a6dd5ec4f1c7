// Shapes and text of the program's own windows, in units, so that they keep their places at every scale. All colours
// that several windows share come from here.
#pragma once

#include "Platform/OsWindow.h"

// 0xAARRGGBB
constexpr uint32_t kDnBlack = 0xFF000000;
constexpr uint32_t kDnPaper = 0xFFECE9D8;  // of windows without a picture
constexpr uint32_t kDnFace = 0xFFD4D0C8;   // of buttons
constexpr uint32_t kDnField = 0xFFFFFFFF;  // where text goes in
constexpr uint32_t kDnEdge = 0xFF404040;
constexpr uint32_t kDnDim = 0xFF464646;   // texts and bars on the stripes,
constexpr uint32_t kDnPale = 0xFFE0E0E0;  // and those that stand out from them
constexpr uint32_t kDnLink = 0xFF003399;
constexpr uint32_t kDnLitLink = 0xFFFF3300;
constexpr uint32_t kDnChosen = 0xFFC3D0E8;  // the ground of what is selected

// Beside OsTextFlags: the style, and the size where it isn't the small one.
enum DnTextFlags : uint32_t {
    kTextBold = 0x20,
    kTextMedium = 0x80,
    kTextLarge = 0x100,  // wins
    kTextMono = 0x200,   // small and plain
    kTextLogo = 0x400,
};

struct DnPainter {
    const OsWindowOwner* owner;  // null: no text
    HostSurface surface;
    float scale;
    const uint32_t* fonts;  // DnAddFonts
};
constexpr int kDnFontCount = 8;
void DnAddFonts(OsWindowOwner& owner, uint32_t (&fonts)[kDnFontCount]);
uint32_t DnFontOf(const uint32_t* fonts, uint32_t textFlags);

// A box with round corners; with a thickness only its edge, inside the box.
struct DnShape {
    float left, top, right, bottom;
    float radius = 0;
    float thickness = 0;
};
void DnPaintShape(const DnPainter& painter, const DnShape& shape, uint32_t color);
// The same on whole pixels.
void DnPaintBox(const DnPainter& painter, const OsRect& place, uint32_t color, float radius = 0, float thickness = 0);
// Dots along its edges, for the focus.
void DnPaintDots(const DnPainter& painter, const OsRect& place, uint32_t color);

// A raised or a sunken box: how thick its edges are, and how much lighter or darker than its face.
struct DnBevel {
    int32_t topLeft, bottomRight;
    int32_t topLeftShade, bottomRightShade;
};
void DnPaintBevel(const DnPainter& painter, const OsRect& place, uint32_t face, const DnBevel& bevel);

void DnPaintText(const DnPainter& painter, const OsRect& place, uint32_t color, uint32_t flags, std::string_view text);
