// How characters are assembled: where their components paint on the shared textures, and what costumes replace.
#pragma once

#include <vector>

#include "Const/ConstChar.h"
#include "Engine/Image/Image.h"

constexpr uint32_t kConstAtlases = 6, kConstCompositeClasses = 20;
constexpr uint32_t kConstComponents = 8, kComponentNone = kConstComponents;

uint32_t ConstCompositeGetComponent(uint32_t compositeClass);  // the component that this class of composites fills
ImgSize ConstCompositeGetRect(uint32_t atlas);                 // the size of the shared texture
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

// Costumes. Each has a composite for each profession, in column `profession - 1`. The composite in column 0 is also the
// file of the costume's item. The Find functions return the row that has the composite `key` in that column, or 0. A
// costume for the body comes in four variants, one for each piece of armour that it hides.
uint32_t ConstCostumeFindBodyRow(uint32_t key, uint32_t column);
uint32_t ConstCostumeGetBody(uint32_t row, uint32_t variant, uint32_t column);
uint32_t ConstCostumeGetBodyAura(uint32_t row);
// Costumes for the head.
uint32_t ConstCostumeFindHeadRow(uint32_t key, uint32_t column);
uint32_t ConstCostumeGetHead(uint32_t row, uint32_t column);
uint32_t ConstCostumeGetHeadAura(uint32_t row);
