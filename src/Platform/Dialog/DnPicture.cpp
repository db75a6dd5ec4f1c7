#include "Platform/Dialog/DnPicture.h"

#include <algorithm>

namespace {

constexpr uint32_t kGold = 0xFFD8AE5E, kNight = 0xFF1A1D23;

void PaintRing(const DnPainter& painter, float x, float y, float radius, float thickness, uint32_t color) {
    DnPaintRoundBox(painter, {x - radius, y - radius, x + radius, y + radius, radius, thickness}, color);
}

void PaintDisc(const DnPainter& painter, float x, float y, float radius, uint32_t color) {
    PaintRing(painter, x, y, radius, 0, color);
}

constexpr uint32_t WithOpacity(uint32_t color, uint32_t opacity) { return (color & 0xFFFFFF) | opacity << 24; }

// Draws the game's emblem: half a disc above the horizon, with rings around it. `size` scales the radii, and `line` the
// thickness of the rings.
void PaintEmblem(DnPainter painter, float x, float horizon, float size, float line) {
    painter.surface.height = int32_t(horizon * painter.scale);  // cuts off everything below the horizon
    PaintDisc(painter, x, horizon, 9 * size, kGold);
    PaintRing(painter, x, horizon, 22 * size, 2.5f * line, WithOpacity(kGold, 220));
    PaintRing(painter, x, horizon, 36 * size, 1.75f * line, WithOpacity(kGold, 130));
    PaintRing(painter, x, horizon, 51 * size, 1.25f * line, WithOpacity(kGold, 60));
}

}  // namespace

void DnPictureLogo(const DnPainter& painter, const OsRect& place) {
    constexpr std::string_view kName = "QUELLMARK";
    constexpr float kSpace = 9;
    float x = float(place.left + place.right) / 2, horizon = float(place.top) + 54;
    PaintEmblem(painter, x, horizon, 1, 1);

    uint32_t font = DnFontOf(painter.fonts, kTextLogo);
    float width = OsWindowTextWidth(*painter.owner, font, kName) + kSpace * float(kName.size() - 1);
    float left = x - width / 2;
    DnPaintRoundBox(painter, {left, horizon, left + width, horizon + 1}, WithOpacity(kDnPale, 120));
    for (size_t i = 0; i < kName.size(); ++i) {
        std::string_view letter = kName.substr(i, 1);
        HostFontDraw(OsWindowFont(*painter.owner, font), painter.surface,
                     {0, 0, painter.surface.width, painter.surface.height}, left * painter.scale,
                     int32_t(float(place.top + 66) * painter.scale), kDnPale, letter);
        left += OsWindowTextWidth(*painter.owner, font, letter) + kSpace;
    }
}

// Two rings for the ends of the connection, and dots for the data between them.
void DnPictureConnection(const DnPainter& painter, const OsRect& place) {
    auto x = float(place.left), y = float(place.top + place.bottom) / 2;
    PaintRing(painter, x + 12, y, 9, 3, kDnDim);
    PaintRing(painter, x + 68, y, 9, 3, kDnDim);
    for (int i = 0; i < 4; ++i) PaintDisc(painter, x + 28 + float(8 * i), y, 2, kDnDim);
}

void DnPictureFolder(const DnPainter& painter, const OsRect& place) {
    auto x = float(place.left), y = float(place.top);
    DnPaintRoundBox(painter, {x + 1, y + 2, x + 8, y + 8, 1.5f}, kGold);
    DnPaintRoundBox(painter, {x + 1, y + 4, x + 15, y + 14, 1.5f}, kGold);
}

void DnPictureIcon(uint32_t (&pixels)[kDnIconSize * kDnIconSize]) {
    std::ranges::fill(pixels, kNight);
    const HostSurface surface{.pixels = pixels, .width = kDnIconSize, .height = kDnIconSize, .stride = kDnIconSize};
    PaintEmblem({.owner = nullptr, .surface = surface, .scale = 1, .fonts = nullptr}, kDnIconSize / 2, 46, 0.58f, 1.4f);
}
