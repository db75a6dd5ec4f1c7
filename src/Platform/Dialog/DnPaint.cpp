#include "Platform/Dialog/DnPaint.h"

#include <algorithm>
#include <cmath>

namespace {

// Returns the distance of a point from the edge of a box with round corners. It is negative inside the box.
float DistanceTo(const DnRoundBox& box, float x, float y) {
    float halfWidth = (box.right - box.left) / 2, halfHeight = (box.bottom - box.top) / 2;
    float radius = std::min({box.radius, halfWidth, halfHeight});
    // How far the point is outside the smaller box whose corners are the centres of the round corners.
    float dx = std::abs(x - box.left - halfWidth) - halfWidth + radius;
    float dy = std::abs(y - box.top - halfHeight) - halfHeight + radius;
    return std::hypot(std::max(dx, 0.0f), std::max(dy, 0.0f)) + std::min(std::max(dx, dy), 0.0f) - radius;
}

// The order of the fonts from DnAddFonts. Each of the first three is followed by its bold version.
enum Font { kSmallFont = 0, kMediumFont = 2, kLargeFont = 4, kMonoFont = 6, kLogoFont };

// Draws a box whose sizes are in pixels.
void Paint(const HostSurface& surface, const DnRoundBox& box, uint32_t color) {
    auto clamp = [](float at, int32_t size) { return std::clamp(int32_t(at), 0, size); };
    int32_t left = clamp(std::floor(box.left), surface.width), right = clamp(std::ceil(box.right), surface.width);
    int32_t top = clamp(std::floor(box.top), surface.height);
    int32_t bottom = clamp(std::ceil(box.bottom), surface.height);
    float opacity = float(color >> 24);
    for (int32_t y = top; y < bottom; ++y) {
        uint32_t* pixels = surface.Row(y);
        for (int32_t x = left; x < right; ++x) {
            float distance = DistanceTo(box, float(x) + 0.5f, float(y) + 0.5f);
            float covered = std::clamp(0.5f - distance, 0.0f, 1.0f);
            // A border leaves out the inside.
            if (box.thickness > 0) covered -= std::clamp(0.5f - distance - box.thickness, 0.0f, 1.0f);
            if (covered > 0) pixels[x] = HostBlend(pixels[x], color, uint32_t(std::lround(covered * opacity)));
        }
    }
}

// A `thickness` of 0 fills the box.
void PaintSharpBox(const DnPainter& painter, const OsRect& place, uint32_t color, float thickness) {
    auto snap = [&](int32_t units) { return std::round(float(units) * painter.scale); };
    Paint(painter.surface,
          {.left = snap(place.left),
           .top = snap(place.top),
           .right = snap(place.right),
           .bottom = snap(place.bottom),
           .thickness = thickness},
          color);
}

int32_t ToPixels(const DnPainter& painter, int32_t units) { return int32_t(std::lround(float(units) * painter.scale)); }
HostRect ToPixels(const DnPainter& painter, const OsRect& place) {
    const int32_t x = ToPixels(painter, place.left), y = ToPixels(painter, place.top);
    return {x, y, ToPixels(painter, place.right) - x, ToPixels(painter, place.bottom) - y};
}

uint32_t Shade(uint32_t color, int32_t by) {
    uint32_t shaded = color & 0xFF000000;
    for (int shift = 0; shift < 24; shift += 8)
        shaded |= uint32_t(std::clamp(int32_t(color >> shift & 0xFF) + by, 0, 255)) << shift;
    return shaded;
}

}  // namespace

void DnPaintDottedFrame(const DnPainter& painter, const OsRect& place, uint32_t color) {
    const int32_t dot = std::max(int32_t(painter.scale), 1);
    const HostRect box = ToPixels(painter, place);
    for (int32_t x = dot; x + 2 * dot <= box.width; x += 2 * dot)
        for (int32_t y : {box.y, box.y + box.height - dot})
            HostBlendRect(painter.surface, {box.x + x, y, dot, dot}, color);
    for (int32_t y = dot; y + 2 * dot <= box.height; y += 2 * dot)
        for (int32_t x : {box.x, box.x + box.width - dot})
            HostBlendRect(painter.surface, {x, box.y + y, dot, dot}, color);
}

void DnPaintBevel(const DnPainter& painter, const OsRect& place, uint32_t face, const DnBevel& bevel) {
    const int32_t line = std::max(int32_t(painter.scale), 1);
    const int32_t upper = bevel.topLeftWidth * line, lower = bevel.bottomRightWidth * line;
    const HostRect box = ToPixels(painter, place);
    // Named as in a raised box. The edges of a pressed button are both dark.
    const uint32_t light = Shade(face, bevel.topLeftShade), dark = Shade(face, bevel.bottomRightShade);
    // The outermost line of a thick edge is half as bright.
    const uint32_t darkest = bevel.bottomRightWidth > 1 ? (dark >> 1 & 0x7F7F7F) | (dark & 0xFF000000) : dark;
    auto fill = [&](int32_t left, int32_t top, int32_t right, int32_t bottom, uint32_t color) {
        HostBlendRect(painter.surface, {box.x + left, box.y + top, right - left, bottom - top}, color);
    };
    const int32_t width = box.width, height = box.height;
    const int32_t faceRight = width - lower, faceBottom = height - lower;
    // Where a light edge meets a dark one, and either is thick, the outermost corner isn't painted.
    fill(0, 0, upper, faceBottom + line, light);  // the left edge
    fill(upper, 0, faceRight, upper, light);      // the top edge
    fill(upper, upper, faceRight, faceBottom, face);
    fill(upper, faceBottom, faceRight, height - line, dark);           // the bottom edge
    fill(faceRight, upper - line, width - line, height - line, dark);  // the right edge
    fill(upper, height - line, width, height, darkest);                // the outermost line at the bottom
    fill(width - line, upper - line, width, height - line, darkest);   // the outermost line on the right
}

void DnPaintRoundBox(const DnPainter& painter, const DnRoundBox& box, uint32_t color) {
    float scale = painter.scale;
    Paint(painter.surface,
          {box.left * scale, box.top * scale, box.right * scale, box.bottom * scale, box.radius * scale,
           box.thickness * scale},
          color);
}

void DnFillBox(const DnPainter& painter, const OsRect& place, uint32_t color) {
    PaintSharpBox(painter, place, color, 0);
}

void DnPaintFrame(const DnPainter& painter, const OsRect& place, uint32_t color, float thickness) {
    PaintSharpBox(painter, place, color, std::max(std::floor(thickness * painter.scale), 1.0f));
}

void DnAddFonts(OsWindowOwner& owner, uint32_t (&fonts)[kDnFontCount]) {
    uint32_t* font = fonts;
    for (float size : {13.0f, 15.0f, 20.0f})
        for (HostFontWeight weight : {HostFontWeight::kRegular, HostFontWeight::kBold})
            *font++ = OsWindowAddFont(owner, HostFontFamily::kSans, weight, size);
    *font++ = OsWindowAddFont(owner, HostFontFamily::kMono, HostFontWeight::kRegular, 11);
    *font++ = OsWindowAddFont(owner, HostFontFamily::kLogo, HostFontWeight::kRegular, 34);
}

uint32_t DnFontOf(const uint32_t* fonts, uint32_t textFlags) {
    if (textFlags & kTextMono) return fonts[kMonoFont];
    if (textFlags & kTextLogo) return fonts[kLogoFont];
    int font = textFlags & kTextLarge ? kLargeFont : textFlags & kTextMedium ? kMediumFont : kSmallFont;
    if (textFlags & kTextBold) ++font;
    return fonts[font];
}

void DnPaintText(const DnPainter& painter, const OsRect& place, uint32_t color, uint32_t flags, std::string_view text) {
    uint32_t font = DnFontOf(painter.fonts, flags);
    OsRect line = place;
    do {
        text = OsWindowDrawText(*painter.owner, font, color, line, flags, text);
        line.top += OsWindowFontHeight(*painter.owner, font);
    } while ((flags & kTextWrap) && !text.empty() && line.top < place.bottom);
}
