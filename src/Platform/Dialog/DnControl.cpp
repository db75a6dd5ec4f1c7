#include "Platform/Dialog/DnControl.h"

#include <algorithm>
#include <cmath>

#include "Base/rtl/Str.h"

namespace {

uint32_t ColorOf(const DnControl& control, uint32_t usual) { return control.color ? control.color : usual; }
uint32_t OtherColorOf(const DnControl& control, uint32_t usual) {
    return control.otherColor ? control.otherColor : usual;
}

constexpr OsRect Shrink(const OsRect& place, int32_t by) {
    return {place.left + by, place.top + by, place.right - by, place.bottom - by};
}

// Calls paint(pixel, x, y) for each pixel of `place`. `x` and `y` are in units, from the upper left corner.
template <class Paint>
void ForEachPixel(const DnPainter& painter, const OsRect& place, Paint paint) {
    const HostSurface& surface = painter.surface;
    auto toPixels = [&](int32_t units, int32_t end) {
        return std::clamp(int32_t(std::lround(float(units) * painter.scale)), 0, end);
    };
    for (int32_t y = toPixels(place.top, surface.height); y < toPixels(place.bottom, surface.height); ++y)
        for (int32_t x = toPixels(place.left, surface.width); x < toPixels(place.right, surface.width); ++x)
            paint(surface.Row(y)[x], int32_t(float(x) / painter.scale) - place.left,
                  int32_t(float(y) / painter.scale) - place.top);
}

void DrawFill(const DnPainter& painter, const DnControl& control) {
    DnFillBox(painter, control.place, ColorOf(control, kDnFace));
}
void DrawFrame(const DnPainter& painter, const DnControl& control) {
    DnPaintFrame(painter, control.place, ColorOf(control, kDnEdgeColor), 2);
}
void DrawStripes(const DnPainter& painter, const DnControl& control) {
    ForEachPixel(painter, control.place,
                 [&](uint32_t& pixel, int32_t x, int32_t) { pixel = x & 2 ? control.otherColor : control.color; });
}
// Darkens what is behind the control, most of all along the middle.
void DrawShade(const DnPainter& painter, const DnControl& control) {
    const auto height = float(control.place.bottom - control.place.top);
    ForEachPixel(painter, control.place, [&](uint32_t& pixel, int32_t, int32_t y) {
        constexpr int kOpacity = 90;  // of 255; the outer quarters get less
        const float toEdge = std::min(float(y) + 0.5f, height - float(y) - 0.5f) / height;
        pixel = HostBlend(pixel, 0, uint32_t(kOpacity * std::min(4 * toEdge, 1.0f)));
    });
}
void DrawPicture(const DnPainter& painter, const DnControl& control) { control.picture(painter, control.place); }

// A slanted band of light, which only shows on dark grey pixels, such as those of texts in kDnDim.
void DrawShine(const DnPainter& painter, const DnControl& control) {
    if (!control.value) return;  // the light hasn't begun to move

    constexpr int32_t kHalf = 64;                 // half the band's width
    constexpr int32_t kLower = 64, kUpper = 106;  // the channels of the pixels that are lit
    constexpr int32_t kPeak = 224;                // the brightest that a channel gets
    ForEachPixel(painter, control.place, [&](uint32_t& pixel, int32_t x, int32_t y) {
        const int32_t across = x + y - control.value;  // 0 at the front of the band, negative behind it
        if (across <= -2 * kHalf || across >= 0) return;
        const int32_t fromMiddle = std::abs(across + kHalf);
        const int32_t gain = (kPeak - kUpper) * (kHalf - 1 - fromMiddle) / kHalf;
        uint32_t lit = pixel;
        for (int shift = 0; shift < 24; shift += 8) {
            const int32_t channel = int32_t(pixel >> shift & 0xFF);
            if (channel < kLower || channel > kUpper) return;
            lit += uint32_t(gain) << shift;
        }
        pixel = lit;
    });
}

void DrawText(const DnPainter& painter, const DnControl& control) {
    DnPaintText(painter, control.place, ColorOf(control, kDnBlack), control.textFlags, control.text);
}

void DrawLink(const DnPainter& painter, const DnControl& control) {
    const bool isWeb = control.flags & kDnWebLink, isHovered = control.flags & kDnIsHovered;
    const bool isFocused = control.flags & kDnIsFocused;
    const bool isLit = isWeb ? isHovered : isFocused;
    const uint32_t color = isLit ? OtherColorOf(control, kDnPale) : ColorOf(control, kDnDim);
    const uint32_t underline = isWeb || isHovered ? uint32_t(kTextUnderline) : 0;
    DnPaintText(painter, control.place, color, control.textFlags | underline, control.text);
    if (!isWeb || !isFocused) return;
    const uint32_t font = DnFontOf(painter.fonts, control.textFlags);
    const auto width = int32_t(std::ceil(OsWindowTextWidth(*painter.owner, font, control.text)));
    const OsRect& place = control.place;
    DnPaintDottedFrame(
        painter, {place.left, place.top, place.left + width, place.top + OsWindowFontHeight(*painter.owner, font)},
        kDnBlack);
}

void DrawButton(const DnPainter& painter, const DnControl& control) {
    const OsRect& place = control.place;
    const int32_t width = place.right - place.left, height = place.bottom - place.top;
    if (width < 2 || height < 2) return;
    const bool isMarked = control.flags & kDnIsDefault, isPressed = control.flags & kDnIsPressed;
    DnBevel bevel{.topLeftWidth = 1, .bottomRightWidth = 2, .topLeftShade = 64, .bottomRightShade = -64};
    if (isPressed) {
        const int32_t edge = isMarked ? 1 : 2;  // a marked button also has a frame
        bevel = {.topLeftWidth = edge, .bottomRightWidth = edge, .topLeftShade = -64, .bottomRightShade = -64};
    }
    DnPaintBevel(painter, isMarked ? Shrink(place, 1) : place, ColorOf(control, kDnFace), bevel);
    if (isMarked) DnPaintFrame(painter, place, kDnBlack, 1);
    // While the button is pressed, its text is one unit further down and to the right.
    const OsRect inside = isPressed ? OsRect{place.left + 1, place.top + 1, place.right, place.bottom}
                                    : OsRect{place.left, place.top, place.right - 1, place.bottom - 1};
    DnPaintText(painter, inside, OtherColorOf(control, kDnBlack), kTextCenter | kTextMiddle | control.textFlags,
                control.text);
    if ((control.flags & kDnIsFocused) && width > 8 && height > 8)
        DnPaintDottedFrame(painter, Shrink(place, 4), kDnBlack);
}

void DrawCheckBox(const DnPainter& painter, const DnControl& control) {
    constexpr int32_t kBoxSize = 14, kSpace = 8;
    const int32_t left = control.place.left;
    const int32_t top = (control.place.top + control.place.bottom) / 2 - kBoxSize / 2;
    const OsRect box{left, top, left + kBoxSize, top + kBoxSize};
    DnFillBox(painter, box, kDnFieldColor);
    DnPaintFrame(painter, box, kDnEdgeColor, 1);
    if (control.value) DnPaintText(painter, box, kDnBlack, kTextCenter | kTextMiddle | kTextBold, "\u2713");
    OsRect label = control.place;
    label.left = box.right + kSpace;
    DnPaintText(painter, label, ColorOf(control, kDnBlack), kTextMiddle | control.textFlags, control.text);
    if (control.flags & kDnIsFocused) DnPaintDottedFrame(painter, Shrink(box, -3), kDnBlack);  // around the box
}

void DrawBar(const DnPainter& painter, const DnControl& control) {
    constexpr int kFullBits = 12;  // the value of a full bar is 1 << 12, or 4096
    OsRect bar = control.place;
    bar.right = bar.left + ((bar.right - bar.left) * std::clamp(control.value, 0, 1 << kFullBits) >> kFullBits);
    DnFillBox(painter, bar, ColorOf(control, kDnDim));
}

void DrawPercentBar(const DnPainter& painter, const DnControl& control) {
    const int32_t percent = std::clamp(control.value, 0, 100);
    const uint32_t color = ColorOf(control, kDnDim);
    DnPaintFrame(painter, control.place, color, 2);
    OsRect bar = Shrink(control.place, 2);
    bar.right = bar.left + ((bar.right - bar.left) * percent + 50) / 100;
    if (bar.right > bar.left) DnFillBox(painter, bar, color);
    char text[8];
    StrPrintfA(text, sizeof text, "%u%%", percent);
    DnPaintText(painter, control.place, OtherColorOf(control, kDnPale), kTextCenter | kTextMiddle | kTextBold, text);
}

// Indexed by DnKind.
constexpr void (*kDraw[])(const DnPainter&, const DnControl&) = {
    DrawFill, DrawFrame,  DrawStripes,  DrawShade, DrawPicture,    DrawShine,  DrawText,
    DrawLink, DrawButton, DrawCheckBox, DrawBar,   DrawPercentBar, DnEditDraw, DnListDraw};

}  // namespace

void DnControlDraw(const DnPainter& painter, const DnControl& control) { kDraw[int(control.kind)](painter, control); }

void DnPaintFieldBackground(const DnPainter& painter, const DnControl& control) {
    DnFillBox(painter, control.place, kDnFieldColor);
    DnPaintFrame(painter, control.place, control.flags & kDnIsFocused ? kDnBlack : kDnEdgeColor, 1);
}
