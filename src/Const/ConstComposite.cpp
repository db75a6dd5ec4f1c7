#include "Const/ConstComposite.h"

#include <bit>

#include "Const/ConstTable.h"

static bool ConstRead(ConstCellReader& cell, ConstAtlasRect& r) {
    return cell.Read(r.x0, r.y0, r.x1, r.y1) && r.x0 <= r.x1 && r.y0 <= r.y1;
}

namespace {

constexpr uint32_t kBothSexes = 2, kMostRects = 4096, kFonts = 59, kBodyCostumes = 23, kHeadCostumes = 59;

struct Class {
    uint32_t component = kComponentNone;
};
ConstTable<Class> s_classes(ConstFile::kCompositeClasses, kConstCompositeClasses,
                            {{"component", &Class::component, kComponentNone + 1}});

// The width or height of an atlas: a power of two, because atlases are also drawn at half their size.
struct AtlasSide {
    uint16_t pixels = 256;
};
bool ConstRead(ConstCellReader& cell, AtlasSide& side) {
    return cell.Read(side.pixels) && std::has_single_bit(side.pixels) && side.pixels >= 8 && side.pixels <= 4096;
}
struct AtlasFormat {
    ImgFormat format = kImgDxt5;
};
bool ConstRead(ConstCellReader& cell, AtlasFormat& r) {
    return cell.Read(r.format) && r.format < kImgNoFormat && !(ImgFmtGetFlags(r.format) & kImgFmtPalette);
}
struct Atlas {
    AtlasSide width, height;
    AtlasFormat format;
};
ConstTable<Atlas> s_atlases(ConstFile::kAtlases, kConstAtlases,
                            {{"width", &Atlas::width}, {"height", &Atlas::height}, {"format", &Atlas::format}});

struct Region {
    uint32_t profession = kConstProfessions, sex = kBothSexes;  // by default, for all characters
    uint32_t atlas = 0, component = 0;
    ConstAtlasRect rect;
};
ConstTable<Region> s_regions(ConstFile::kAtlasRects, kMostRects,
                             {{"profession", &Region::profession, kConstProfessions},
                              {"sex", &Region::sex, kBothSexes},
                              {"atlas", &Region::atlas, kConstAtlases},
                              {"component", &Region::component, kConstComponents},
                              {"rect", &Region::rect}});

ConstTable<ConstCompositeFont> s_fonts(ConstFile::kCompositeFonts, kFonts,
                                       {{"key", &ConstCompositeFont::key},
                                        {"language", &ConstCompositeFont::language},
                                        {"position", &ConstCompositeFont::position},
                                        {"file", &ConstCompositeFont::file}});

struct Costume {
    using Columns = std::array<uint32_t, kConstProfessions>;
    uint32_t id = 0;
    std::array<Columns, 4> variants = {};  // costumes for the head have only the first
    uint32_t aura = 0;
};
using Costumes = ConstTable<Costume>;
// Row 0 of both tables stands for no costume.
Costumes s_bodies(ConstFile::kCostumes, kBodyCostumes + 1,
                  {{"composites", &Costume::variants}, {"value", &Costume::aura}});
Costumes s_heads(ConstFile::kCostumeHeads, kHeadCostumes + 1,
                 {{"composites", &Costume::variants}, {"value", &Costume::aura}});

const Costume& RowOf(const Costumes& costumes, uint32_t row) {
    EdCheck(row != 0);
    return costumes[row];
}

uint32_t FindRow(const Costumes& costumes, uint32_t key, uint32_t column) {
    EdCheck(column < kConstProfessions);
    const Costume* found = costumes.Find([&](const Costume& costume) { return costume.variants[0][column] == key; });
    return found ? found->id : 0;
}

}  // namespace

uint32_t ConstCompositeGetComponent(uint32_t compositeClass) { return s_classes[compositeClass].component; }
ImgSize ConstCompositeGetRect(uint32_t atlas) {
    return {s_atlases[atlas].width.pixels, s_atlases[atlas].height.pixels};
}
ImgFormat ConstCompositeGetFormat(uint32_t atlas) { return s_atlases[atlas].format.format; }

std::vector<ConstAtlasRect> ConstCompositeGetRegions(uint32_t profession, uint32_t sex, uint32_t atlas,
                                                     uint32_t component) {
    EdCheck(profession < kConstProfessions && sex < kBothSexes && atlas < kConstAtlases &&
            component < kConstComponents);
    std::vector<ConstAtlasRect> rects;
    s_regions.ForEachInFile([&](const Region& region) {
        if (region.atlas == atlas && region.component == component && (region.sex == sex || region.sex == kBothSexes) &&
            (region.profession == profession || region.profession == kConstProfessions))
            rects.push_back(region.rect);
    });
    return rects;
}

const ConstCompositeFont* ConstCompositeFindFont(uint32_t key, uint32_t language, uint32_t position) {
    auto agree = [](uint32_t a, uint32_t b, uint32_t any) { return a == b || a == any || b == any; };
    return s_fonts.Find([&](const ConstCompositeFont& font) {
        return font.key == key && agree(font.language, language, font.kAnyLanguage) &&
               agree(font.position, position, font.kAnyPosition);
    });
}

uint32_t ConstCostumeFindBodyRow(uint32_t key, uint32_t column) { return FindRow(s_bodies, key, column); }
uint32_t ConstCostumeGetBody(uint32_t row, uint32_t variant, uint32_t column) {
    return ConstCheckedAt(ConstCheckedAt(RowOf(s_bodies, row).variants, variant), column);
}
uint32_t ConstCostumeGetBodyAura(uint32_t row) { return RowOf(s_bodies, row).aura; }

uint32_t ConstCostumeFindHeadRow(uint32_t key, uint32_t column) { return FindRow(s_heads, key, column); }
uint32_t ConstCostumeGetHead(uint32_t row, uint32_t column) {
    return ConstCheckedAt(RowOf(s_heads, row).variants[0], column);
}
uint32_t ConstCostumeGetHeadAura(uint32_t row) { return RowOf(s_heads, row).aura; }
