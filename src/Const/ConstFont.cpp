#include "Const/ConstFont.h"

#include "Base/rtl/EdAssert.h"

namespace {

constexpr ConstFontRange kRanges[] = {{33, 127}, {161, 256}, {256, 384}};

constexpr ConstFont kFonts[] = {{14, 1010000}, {16, 1010003}, {18, 1010006}, {20, 1010009}, {23, 1010012},
                                {26, 1010015}, {30, 1010018}, {34, 1010021}, {39, 1010024}};

constexpr uint32_t kOutline = 0x8, kShadow = 0x10;
constexpr uint32_t kWhite = 0xFFFFFFFF, kPale = 0xFFF0EDE4, kGold = 0xFFFFEAB8, kInk = 0xFF2B2118;
constexpr ConstTxtStyle kStyles[] = {
    {u"Text", 1, 0, kPale},
    {u"Button", 2, kShadow, kPale},
    {u"Heading", 3, kShadow, kGold},
    {u"Small", 0, 0, kPale},
    {u"SmallNumber", 0, kOutline, kWhite},
    {u"Number", 3, kOutline, kWhite},
    {u"LargeNumber", 5, kOutline, kWhite},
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
