#include "Platform/Dialog/DnControl.h"

#include <algorithm>

#include "Base/rtl/Str.h"

namespace {

constexpr float kRadius = 5;

uint32_t ColorOf(const DnControl& control, uint32_t usual) { return control.color ? control.color : usual; }

void DrawPanel(const DnPainter& painter, const DnControl& control) {
    DnPaintBox(painter, control.place, ColorOf(control, kDnPanel), kRadius);
    DnPaintBox(painter, control.place, kDnLine, kRadius, 1);
}

void DrawText(const DnPainter& painter, const DnControl& control) {
    DnPaintText(painter, control.place, ColorOf(control, kDnText), control.textFlags, control.text);
}

void DrawLink(const DnPainter& painter, const DnControl& control) {
    bool isLit = control.flags & (kDnIsFocused | kDnIsHovered);
    uint32_t flags = control.textFlags | (control.flags & kDnIsHovered ? kTextUnderline : 0u);
    DnPaintText(painter, control.place, isLit ? kDnAccent : ColorOf(control, kDnText), flags, control.text);
}

void DrawButton(const DnPainter& painter, const DnControl& control) {
    bool isMarked = control.flags & kDnIsDefault;
    uint32_t face = isMarked ? kDnAccent : kDnRaised;
    if (control.flags & kDnIsPressed)
        face = DnMix(face, 0, 50);
    else if (control.flags & kDnIsHovered)
        face = DnMix(face, 0xFFFFFF, isMarked ? 40 : 18);
    DnPaintBox(painter, control.place, face, kRadius);
    if (!isMarked) DnPaintBox(painter, control.place, kDnLine, kRadius, 1);
    OsRect inside = control.place;
    if (control.flags & kDnIsPressed) ++inside.top, ++inside.bottom;
    DnPaintText(painter, inside, isMarked ? kDnAccentText : kDnText, kTextCenter | kTextMiddle | control.textFlags,
                control.text);
}

void DrawCheckBox(const DnPainter& painter, const DnControl& control) {
    int32_t middle = (control.place.top + control.place.bottom) / 2;
    OsRect box{control.place.left, middle - 8, control.place.left + 16, middle + 8};
    DnPaintBox(painter, box, control.value ? kDnAccent : kDnField, 4);
    if (!control.value) DnPaintBox(painter, box, control.flags & kDnIsHovered ? kDnQuietText : kDnLine, 4, 1);
    if (control.flags & kDnIsFocused)
        DnPaintBox(painter, {box.left - 3, box.top - 3, box.right + 3, box.bottom + 3},
                   DnMix(kDnBackground, kDnAccent, 150), 7, 1);
    if (control.value) DnPaintText(painter, box, kDnAccentText, kTextCenter | kTextMiddle | kTextBold, "\u2713");
    OsRect label = control.place;
    label.left += 26;
    DnPaintText(painter, label, ColorOf(control, kDnText), kTextMiddle | control.textFlags, control.text);
}

void DrawFill(const DnPainter& painter, const OsRect& place, uint32_t color, float part) {
    auto height = float(place.bottom - place.top);
    DnPaintBox(painter, place, kDnField, height / 2);
    float width = float(place.right - place.left) * part;
    if (width <= 0) return;
    DnPaintShape(painter,
                 {float(place.left), float(place.top), float(place.left) + std::max(width, height), float(place.bottom),
                  height / 2},
                 color);
}

void DrawBar(const DnPainter& painter, const DnControl& control) {
    DrawFill(painter, control.place, ColorOf(control, kDnAccent), float(std::clamp(control.value, 0, 4096)) / 4096);
}

void DrawPercentBar(const DnPainter& painter, const DnControl& control) {
    int32_t percent = std::clamp(control.value, 0, 100);
    OsRect bar = control.place;
    bar.right -= 48;
    bar.top = (bar.top + bar.bottom) / 2 - 3;
    bar.bottom = bar.top + 6;
    DrawFill(painter, bar, ColorOf(control, kDnAccent), float(percent) / 100);
    char text[8];
    StrPrintfA(text, sizeof text, "%u%%", percent);
    DnPaintText(painter, control.place, kDnText, kTextRight | kTextMiddle | kTextBold, text);
}

void DrawPicture(const DnPainter& painter, const DnControl& control) { control.picture(painter, control.place); }

// A slanted band of light, as wide as it is bright in the middle.
void DrawShine(const DnPainter& painter, const DnControl& control) {
    constexpr float kHalf = 64;
    if (!control.value) return;
    const HostSurface& surface = painter.surface;
    auto pixel = [&](int32_t units) { return std::max(int32_t(float(units) * painter.scale), 0); };
    for (int32_t y = pixel(control.place.top); y < std::min(pixel(control.place.bottom), surface.height); ++y) {
        for (int32_t x = pixel(control.place.left); x < std::min(pixel(control.place.right), surface.width); ++x) {
            float across = float(x + y) / painter.scale - float(control.place.left + control.place.top);
            float light = 1 - std::abs(across + kHalf - float(control.value)) / kHalf;
            uint32_t& at = surface.Row(y)[x];
            bool isLine = (at & 0xFF) > 0x50;  // the background stays dark
            if (light > 0 && isLine) at = HostBlend(at, 0xFFFFFF, uint32_t(light * 160));
        }
    }
}

constexpr void (*kDraw[])(const DnPainter&, const DnControl&) = {DrawPanel,      DrawPicture, DrawShine,    DrawText,
                                                                 DrawLink,       DrawButton,  DrawCheckBox, DrawBar,
                                                                 DrawPercentBar, DnEditDraw,  DnListDraw};

}  // namespace

void DnControlDraw(const DnPainter& painter, const DnControl& control) { kDraw[int(control.kind)](painter, control); }
