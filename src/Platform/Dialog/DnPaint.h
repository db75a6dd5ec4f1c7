// Shapes and text of the program's own windows, in units, with soft edges at every scale. All colors come from here.
#pragma once

#include "Platform/OsWindow.h"

// 0xAARRGGBB
constexpr uint32_t kDnBackground = 0xFF1A1D23;
constexpr uint32_t kDnPanel = 0xFF23272F;
constexpr uint32_t kDnField = 0xFF14161B;  // where text goes in
constexpr uint32_t kDnRaised = 0xFF313742;
constexpr uint32_t kDnLine = 0xFF3C434F;
constexpr uint32_t kDnText = 0xFFE7E9ED;
constexpr uint32_t kDnQuietText = 0xFF9DA5B2;
constexpr uint32_t kDnAccent = 0xFFD8AE5E;
constexpr uint32_t kDnAccentText = 0xFF1E1A12;
constexpr uint32_t kDnAlarm = 0xFFD9705F;

constexpr uint32_t DnMix(uint32_t color, uint32_t with, uint32_t opacity) { return HostBlend(color, with, opacity); }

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

void DnPaintText(const DnPainter& painter, const OsRect& place, uint32_t color, uint32_t flags, std::string_view text);
