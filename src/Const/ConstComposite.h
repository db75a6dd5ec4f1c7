// How characters are put together: where their components paint on the shared textures, and what costumes replace.
#pragma once

#include <vector>

#include "Const/ConstChar.h"
#include "Engine/Image/Image.h"

constexpr uint32_t kConstAtlases = 6, kConstCompositeClasses = 20;
constexpr uint32_t kConstComponents = 8, kComponentNone = kConstComponents;

uint32_t ConstCompositeGetComponent(uint32_t compositeClass);  // its component
ImgSize ConstCompositeGetRect(uint32_t atlas);
ImgFormat ConstCompositeGetFormat(uint32_t atlas);

struct ConstAtlasRect {
    uint32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};
std::vector<ConstAtlasRect> ConstCompositeGetRegions(uint32_t profession, uint32_t sex, uint32_t atlas,
                                                     uint32_t component);

struct ConstCompositeFont {
    static constexpr uint32_t kAnyLanguage = 18, kAnyPosition = 2;
    uint32_t key = 0, language = kAnyLanguage, position = kAnyPosition;
    uint32_t file = 0;
};
const ConstCompositeFont* ConstCompositeFindFont(uint32_t key, uint32_t language, uint32_t position);

// Costumes have a composite for each profession, in column profession - 1, and are found by any of them. Rows count
// from 1; 0: there is none. Those for the body have four variants, one for each piece of armour that they hide.
uint32_t ConstCostumeFindBodyRow(uint32_t key, uint32_t column);
uint32_t ConstCostumeGetBody(uint32_t row, uint32_t variant, uint32_t column);
uint32_t ConstCostumeGetBodyAura(uint32_t row);
// Those for the head.
uint32_t ConstCostumeFindHeadRow(uint32_t key, uint32_t column);
uint32_t ConstCostumeGetHead(uint32_t row, uint32_t column);
uint32_t ConstCostumeGetHeadAura(uint32_t row);
