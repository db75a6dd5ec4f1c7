#include "Ui/Creation/CrLooks.h"

#include "Base/rtl/Random.h"
#include "Const/ConstLooks.h"
#include "Platform/OsInput.h"
#include "View/Composite/Cps.h"

namespace {

struct Kind {
    explicit Kind(AppearanceWord word)
        : campaign(CharDataUnpackField(kAppearanceCampaign, word)),
          sex(CharDataUnpackField(kAppearanceBodyType, word)),
          profession(CharDataUnpackField(kAppearanceProfession, word)) {}

    ConstPalette Palette(AppearanceField field) const {
        if (field == kAppearanceHairColor) return ConstColorHairGetPalette(campaign, sex, profession);
        return field == kAppearanceSkinColor ? ConstColorSkinGetPalette(campaign, sex, profession) : ConstPalette();
    }

    // Returns the number that stands for a choice in the appearance word. The choices of all campaigns are numbered
    // together.
    uint32_t Value(AppearanceField field, uint32_t index) const {
        if (!campaign) return index;  // the first campaign's choices have the first numbers
        const uint32_t count = ConstCharAppearanceRule(field, campaign, profession, sex);
        if (index >= count) return index;
        switch (field) {
            case kAppearanceFace: return ConstCharFaceNumber(index, campaign, profession, sex);
            case kAppearanceHairColor: return ConstCharHairColorNumber(index, campaign, profession);
            case kAppearanceHairStyle: return ConstCharHairStyleNumber(index, campaign, profession, sex);
            case kAppearanceSkinColor: return ConstCharSkinNumber(index, campaign, profession);
            default: return index;
        }
    }

    uint32_t campaign, sex, profession;
};

// Returns a random choice. Some colours are left out: characters only have them if the player picks them.
uint32_t RandomChoice(AppearanceWord word, AppearanceField field) {
    const ConstPalette palette = Kind(word).Palette(field);
    std::vector<uint32_t> choices;
    for (uint32_t i = 0; i < CrChoiceCount(word, field); ++i)
        if (palette.empty() || palette[i].flags & ConstPaletteEntry::kForRandomLooks) choices.push_back(i);
    return choices.empty() ? 0 : choices[RandomGetU32() % choices.size()];
}

}  // namespace

uint32_t CrChoiceCount(AppearanceWord word, AppearanceField field) {
    const Kind kind(word);
    if (field != kAppearanceFace && field != kAppearanceHairStyle) return uint32_t(kind.Palette(field).size());
    const CpsList faces = kind.sex ? kCpsWomenFaces : kCpsMenFaces, hair = kind.sex ? kCpsWomenHair : kCpsMenHair;
    const CpsList list = field == kAppearanceFace ? faces : hair;
    return uint32_t(CpsGetCompositeList(list, kind.campaign, kind.profession).size());
}

AppearanceWord CrWithChoice(AppearanceWord word, AppearanceField field, uint32_t index) {
    return CharDataWithField(word, field, field == kAppearanceBodyScale ? index : Kind(word).Value(field, index));
}

uint32_t CrGetChoiceIndex(AppearanceWord word, AppearanceField field) {
    for (uint32_t index = 0; index < CrChoiceCount(word, field); ++index)
        if (CrWithChoice(word, field, index) == word) return index;
    return CharDataUnpackField(field, word);
}

AppearanceWord CrRandomLooks(uint32_t campaign, uint32_t sex, uint32_t profession) {
    AppearanceWord word = CharDataPackField(kAppearanceCampaign, campaign) |
                          CharDataPackField(kAppearanceBodyType, sex) |
                          CharDataPackField(kAppearanceProfession, profession);
    for (AppearanceField field : {kAppearanceFace, kAppearanceHairStyle, kAppearanceHairColor, kAppearanceSkinColor})
        word = CrWithChoice(word, field, RandomChoice(word, field));
    const int32_t height = int32_t(RandomGetU32() % 16) - 8;
    return CrWithChoice(word, kAppearanceBodyScale, uint32_t(height));  // may be below 0
}

uint32_t CrMoveInChoiceGrid(uint32_t index, uint32_t count, uint32_t arrowKey) {
    const uint32_t column = index % kCrColumns;
    uint32_t lastInColumn = column;
    while (lastInColumn + kCrColumns < count) lastInColumn += kCrColumns;
    switch (arrowKey) {
        case kKeyLeft: return (index + count - 1) % count;
        case kKeyRight: return (index + 1) % count;
        case kKeyDown: return index + kCrColumns < count ? index + kCrColumns : column;
        default: return index >= kCrColumns ? index - kCrColumns : lastInColumn;  // up
    }
}
