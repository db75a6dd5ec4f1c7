#include "View/Composite/CpsLooks.h"

#include "Base/rtl/Log.h"
#include "Const/ConstLooks.h"

namespace {

CpsList FacesOf(uint32_t sex) { return sex ? kCpsWomenFaces : kCpsMenFaces; }
CpsList HairOf(uint32_t sex) { return sex ? kCpsWomenHair : kCpsMenHair; }

// Picks from the choices that `choicesOf` returns for a race: the one whose number is `choice.set` or, if it has none,
// the body's own.
template <class ChoicesOf>
auto Pick(const CpsBuild& build, LooksSetAndIndex choice, ChoicesOf choicesOf) {
    auto choices = choicesOf(choice.set);
    if (choices.empty()) choices = choicesOf(build.race);
    return choices[choice.index % choices.size()];
}
CompositeId PickFromList(const CpsBuild& build, LooksSetAndIndex choice, CpsList list) {
    return Pick(build, choice, [&](uint32_t race) { return CpsGetCompositeList(list, race, build.profession); });
}
GrColorChange PickColor(const CpsBuild& build, uint32_t number, decltype(ConstCharHairColorChoice)* split,
                        decltype(ConstColorSkinGetPalette)* palette) {
    // Only the professions from 1 on number their looks across all sets. The same goes for faces and hair below.
    const LooksSetAndIndex choice =
        build.profession ? split(number, build.profession) : LooksSetAndIndex{number, build.race};
    return ConstColorDecode(
        Pick(build, choice, [&](uint32_t race) { return palette(race, build.sex, build.profession); }).color);
}

// Returns what is missing for this build, or null.
const char* CpsPlayerValidateAssets(const CpsBuild& build, CpsList skeletons) {
    if (!build.Skeleton(skeletons)) return "Missing skeleton";
    if (!build.First(FacesOf(build.sex))) return "Missing face";
    if (!build.First(HairOf(build.sex))) return "Missing hair";
    if (ConstColorSkinGetPalette(build.race, build.sex, build.profession).empty()) return "Missing skin color";
    if (ConstColorHairGetPalette(build.race, build.sex, build.profession).empty()) return "Missing hair color";
    for (CpsList list : {kCpsBodyChests, kCpsBodyLegs, kCpsBodyFeet, kCpsBodyHands}) {
        const CompositeRecord* part = CpsDataGetRecord(build.First(list));
        if (!part) return "Missing base composite";
        if (!part->File(build.sex, kCpsSlotGeometry)) return "Missing base geometry";
    }
    return nullptr;
}

void LogBuild(const char* what, const CpsBuild& build) {
    LogPrintf(kLogNotice, "Composite: %s [race %u, sex %u, profession %u]", what, build.race, build.sex,
              build.profession);
}

}  // namespace

CompositeId CpsBuild::First(CpsList list) const {
    const std::span<const uint16_t> ids = CpsGetCompositeList(list, race, profession);
    return ids.empty() ? 0 : ids[0];
}

uint32_t CpsBuild::Skeleton(CpsList list) const {
    const CompositeRecord* record = CpsDataGetRecord(First(list));
    return record ? record->File(sex, kCpsSlotGeometry) : 0;
}

CompositeId CpsBuild::Face(AppearanceWord word) const {
    const uint32_t number = CharDataUnpackField(kAppearanceFace, word);
    if (profession) {  // unlike ConstCharFaceChoice, goes on below if no set has this number
        uint32_t rest = number;
        for (uint32_t set = 0; set < kConstLooksSets; ++set) {
            const uint32_t count = ConstCharAppearanceRule(kLooksFace, set, profession, sex);
            if (rest < count) return PickFromList(*this, {rest, set}, FacesOf(sex));
            rest -= count;
        }
    }
    return PickFromList(*this, {number, race}, FacesOf(sex));
}

CompositeId CpsBuild::Hair(AppearanceWord word) const {
    const uint32_t number = CharDataUnpackField(kAppearanceHairStyle, word);
    return PickFromList(*this,
                        profession ? ConstCharHairStyleChoice(number, profession, sex) : LooksSetAndIndex{number, race},
                        HairOf(sex));
}

GrColorChange CpsBuild::SkinColor(AppearanceWord word) const {
    return PickColor(*this, CharDataUnpackField(kAppearanceSkinColor, word), ConstCharSkinChoice,
                     ConstColorSkinGetPalette);
}

GrColorChange CpsBuild::HairColor(AppearanceWord word) const {
    return PickColor(*this, CharDataUnpackField(kAppearanceHairColor, word), ConstCharHairColorChoice,
                     ConstColorHairGetPalette);
}

float CpsBuild::Scale(AppearanceWord word) const {
    constexpr float kByProfession[kConstProfessions] = {1, 1.05f, 1, 0.95f, 1.03f, 1.05f, 1.05f, 1, 1.03f, 1, 1};
    constexpr float kRange = 0.16f, kWomenSmaller = 0.06f;
    const float lowest = kByProfession[profession] - kRange / 2 - (sex ? kWomenSmaller : 0);
    return lowest + float(CharDataBodyScaleStep(word) + 8) * kRange / 15;  // the body scale is -8 to 7
}

// If this body lacks a part, tries other races first, then the other sex, and other professions last.
std::optional<CpsBuild> CpsPlayerFindAssets(AppearanceWord word, CpsList skeletons) {
    for (uint32_t step = 0; step < kCpsRaces * kCpsSexes * kConstProfessions; ++step) {
        const CpsBuild build = {
            (CharDataUnpackField(kAppearanceCampaign, word) + step) % kCpsRaces,
            (CharDataUnpackField(kAppearanceBodyType, word) + step / kCpsRaces) % kCpsSexes,
            (CharDataUnpackField(kAppearanceProfession, word) + step / (kCpsRaces * kCpsSexes)) % kConstProfessions};
        const char* missing = CpsPlayerValidateAssets(build, skeletons);
        if (missing) {
            if (step == 0) LogBuild(missing, build);
            continue;
        }
        if (step) LogBuild("Substituting", build);
        return build;
    }
    LogPrintf(kLogProblem, "Failed to find any composite assets");
    return {};
}
