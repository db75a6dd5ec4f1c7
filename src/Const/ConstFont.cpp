#include "Const/ConstFont.h"

#include "Base/rtl/EdAssert.h"
#include "Engine/Graphics/GrFont.h"

namespace {

// Latin, Greek, Cyrillic, signs and kana, and the few ideographs and Hangul in the names of the languages.
constexpr ConstFontRange kRanges[] = {
    {33, 127},        {161, 256},       {256, 384},       {0x391, 0x460},   {0x2010, 0x266B}, {0x3001, 0x3100},
    {0x4E2D, 0x4E2E}, {0x4F53, 0x4F54}, {0x6587, 0x6588}, {0x65E5, 0x65E6}, {0x672C, 0x672D}, {0x7B80, 0x7B81},
    {0x7E41, 0x7E42}, {0x8A9E, 0x8A9F}, {0x9AD4, 0x9AD5}, {0xAD6D, 0xAD6E}, {0xC5B4, 0xC5B5}, {0xD55C, 0xD55D}};

constexpr ConstFont kFonts[] = {{14, 1010000}, {16, 1010100}, {18, 1010200}, {20, 1010300}, {23, 1010400},
                                {26, 1010500}, {30, 1010600}, {34, 1010700}, {39, 1010800}};

constexpr uint32_t kOutline = kGrTextOutline, kShadow = kGrTextShadow;
constexpr uint32_t kWhite = 0xFFFFFFFF, kPale = 0xFFF0EDE4, kGold = 0xFFFFEAB8, kGrey = 0xFFA0A0A0, kInk = 0xFF2B2118;
constexpr ConstTxtStyle kStyles[] = {
    {u"Text", 1, 0, kPale},
    {u"Button", 2, kShadow, kPale},
    {u"Detail", 0, 0, kGold},
    // The three small styles have the same size, so that a text doesn't move when the mouse is over it.
    {u"Small", 0, 0, kPale},
    {u"SmallOff", 0, 0, kGrey},
    {u"SmallHovered", 0, 0, kWhite},
    {u"TitleBar", 2, kShadow, kPale},
    {u"List", 1, kShadow, kPale},
    {u"Label", 2, kShadow, kGold},
    {u"Title", 4, kShadow, kGold},
    {u"Banner", 6, kShadow, kGold},
    {u"Subtitle", 3, kOutline, kWhite},
    {u"Book", 2, 0, kInk},
    {u"BookTitle", 5, 0, kInk},
    {u"BookHeading", 3, 0, kInk},
};

}  // namespace

std::span<const ConstFontRange> ConstFontGetRanges() { return kRanges; }
std::span<const ConstTxtStyle> ConstTxtStyleGetAll() { return kStyles; }

const ConstFont& ConstFontGet(uint32_t style, uint32_t size) {
    EdCheck(style < std::size(kStyles) && size < kConstFontSizes);
    return kFonts[kStyles[style].fontStep + size];
}
