// Marked-up text: "<b>bold</b>, <c=@Warning>red</c>, <a=7>a link</a>, <img=0 size=(32,32)>". CtlTextMlLayOut lays out a
// text, and calls back for each run of letters and each picture. So callers can use it to draw a text, to measure it or
// to find its links. Broken markup is logged and skipped.
//
//     <br> <brx> <p>                     moves down by 1, 1.5 or 2 lines
//     <b> <u> <s> <c=#FF8000> <font=$Name> <a=1 color=#80C0FF>    apply until </b> and so on
//     <indent> <li>                      indent the text; <li> adds a bullet
//     <img fileId=4711 size=(64,64) halign=right>                the text flows around it
//     <quote> <quote=12>                 the rest, or 12 characters, aren't markup
#pragma once

#include <functional>
#include <span>
#include <string>

#include "Engine/Frame/FrTypes.h"

struct CtlTextMlStyle {
    static constexpr uint32_t kUnnumberedLink = 0xFFFFFFFF;  // the number of a link that has none: "<a>"

    uint32_t link = 0;  // the link's number, if isInLink is set
    GrArgb linkColor = 0;
    uint32_t linkGlyphFlags = 0;
    GrArgb linkHoverColor = 0;
    GrArgb color = 0;         // alpha 0: the text style's colour
    uint32_t glyphFlags = 0;  // GrTextFlags
    int32_t font = -1;        // a text style; -1: the frame's
    uint32_t indent = 0;
    bool isInLink = false;
};

// A run of letters. The callback places them in `rect`, from `pen` on, and returns how many there was room for. It also
// moves `pen`, and sets `bounds` to the space that the letters take up. `pen` is relative to the upper left corner of
// `rect`, so y is negative below the first line.
struct CtlTextMlRun {
    const CtlTextMlStyle& style;
    FrRect rect;
    std::u16string_view text;
    Vec2& pen;
    FrRect& bounds;  // all 0 if nothing was placed
};
using CtlTextMlRunFn = std::function<uint32_t(const CtlTextMlRun& run)>;

struct CtlTextMlImage {
    const CtlTextMlStyle& style;
    HGrMaterial material;
    Vec2 place;  // the image's lower left corner
    Vec2 size;
    Vec2 artSize;              // the size of the whole picture
    Vec2 partPlace, partSize;  // the part of the picture to show
};
using CtlTextMlImageFn = std::function<void(const CtlTextMlImage& image)>;

struct CtlTextMlLayOutInput {
    CtlTextMlStyle style;
    FrRect rect;
    float frameFontHeight;
    std::span<const HGrMaterial> images;  // for <img=0> and so on
    CtlTextMlRunFn onRun;
    CtlTextMlImageFn onImage;  // may be empty: images are then left out
};
// Lays out a text, and returns the bounds of everything that was placed.
FrRect CtlTextMlLayOut(const char16_t* text, const CtlTextMlLayOutInput& input);

HGrMaterial CtlTextMlLoadImage(const char16_t* texture);

// Sets the bullet before list items, and how far it is moved from its usual place. Null: none.
void CtlTextMlSetBullet(const char16_t* texture, Vec2 artSize, Vec2 partPlace, Vec2 partSize, Vec2 offset);

// Quotes words that other players wrote, so that a marked-up text shows any tags in them as plain letters.
std::u16string CtlTextMlQuote(std::u16string_view words);
