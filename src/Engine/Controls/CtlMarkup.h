// Marked-up text: "<b>bold</b>, <c=@Warning>red</c>, <a=7>a link</a>, <img=0 size=(32,32)>". One walk over a text
// serves drawing, measuring and the search for links; what becomes of a run of letters or of a picture is up to the
// caller. Broken markup is logged and skipped.
//
//     <br> <brx> <p>                     the next line, one and a half, two lines further
//     <b> <u> <s> <c=#FF8000> <font=$Name> <a=1 color=#80C0FF>    until </b> and so on
//     <indent> <li>                      a step to the right, the second with a bullet
//     <img fileId=4711 size=(64,64) halign=right>                the text flows around it
//     <quote> <quote=12>                 what follows is no markup
#pragma once

#include <functional>
#include <span>
#include <string>

#include "Engine/Frame/FrTypes.h"

struct CtlTextMlStyle {
    static constexpr uint32_t kNoLink = 0xFFFFFFFF;

    uint32_t link = 0;
    GrArgb linkColor = 0;
    uint32_t linkGlyphFlags = 0;
    GrArgb linkHoverColor = 0;
    GrArgb color = 0;         // alpha 0: that of the text style
    uint32_t glyphFlags = 0;  // GrTextFlags
    int32_t font = -1;        // a text style; -1: the frame's
    uint32_t indent = 0;
    bool isInLink = false;
};

// Letters to be placed from the pen on, which counts from the rectangle's upper left corner, y downwards below 0. The
// result is how many there was room for; the pen and the bounds tell where they are.
struct CtlTextMlRun {
    const CtlTextMlStyle& style;
    FrRect rect;
    std::u16string_view text;
    Vec2& pen;
    FrRect& bounds;  // all 0 when nothing was placed
};
using CtlTextMlRunFn = std::function<uint32_t(const CtlTextMlRun& run)>;

struct CtlTextMlImage {
    const CtlTextMlStyle& style;
    HGrMaterial material;
    Vec2 place;  // its lower left corner
    Vec2 size;
    Vec2 artSize;              // of the whole picture, of which
    Vec2 viewPlace, viewSize;  // this part is shown
};
using CtlTextMlImageFn = std::function<void(const CtlTextMlImage& image)>;

struct CtlTextMlWalk {
    CtlTextMlStyle style;
    FrRect rect;
    float lineHeight;                     // of the frame's font
    std::span<const HGrMaterial> images;  // for <img=0>
    CtlTextMlRunFn onRun;
    CtlTextMlImageFn onImage;  // may be empty: then there are no images
};
FrRect CtlTextMlMarkup(const char16_t* text, const CtlTextMlWalk& walk);  // the bounds of all that was placed

HGrMaterial CtlTextMlLoadImage(const char16_t* texture);

// The picture before list items; null: none.
void CtlTextMlSetBullet(const char16_t* texture, Vec2 artSize, Vec2 viewPlace, Vec2 viewSize, Vec2 offset);

// What other players write goes through this on its way into a marked-up text.
std::u16string CtlTextMlQuote(std::u16string_view words);
