#include "Engine/Sound/SndCategory.h"

#include <algorithm>
#include <map>

#include "Base/rtl/Log.h"
#include "Engine/Archive/Profile.h"
#include "Engine/Sound/SndMain.h"

namespace {

constexpr size_t kLongestName = 7;  // a NameKey ignores further letters
constexpr int32_t kMostSounds = 1 << 16;
// The default category, if no file of categories could be loaded.
constexpr SndCategory kWithoutProfile = {.minSounds = 4, .maxSounds = 12, .cap = 8};

std::map<uint32_t, SndCategory> s_categories;
bool s_hasProfile, s_hasSolo;

SndCategory& SndCategoryGetOrCreate(uint32_t key) {
    return s_categories.try_emplace(key, s_hasProfile ? SndCategory() : kWithoutProfile).first->second;
}

void LoadCategory(HProfile profile, const char16_t* name) {
    if (StrLenW(name) > kLongestName)
        return LogPrintf(kLogProblem, "Sound: Category name '%S' is longer than seven characters", name);
    auto read = [&](const char16_t* key, int32_t fallback) { return ProfileGetInt(profile, name, key, fallback); };
    SndCategory loaded = {.volume = read(u"Volume", 0),
                          .effects = read(u"Effects", kSndSilence),
                          .minSounds = uint32_t(std::clamp(read(u"MinSounds", 4), 0, kMostSounds)),
                          .maxSounds = uint32_t(std::clamp(read(u"MaxSounds", 8), 0, kMostSounds)),
                          .channel = uint32_t(read(u"SoundType", 0)),
                          .mode3d = uint32_t(read(u"3DMode", 0)),
                          .isSolo = read(u"Solo", 0) != 0,
                          .isMute = read(u"Mute", 0) != 0};
    if (loaded.channel >= kSndChannels || loaded.mode3d >= std::size(kSnd3dModes))
        return LogPrintf(kLogProblem, "Sound: Category '%S' has an invalid SoundType or 3DMode", name);

    char narrow[kLongestName + 1];
    StrToAnsi(narrow, name, sizeof narrow);
    SndCategory& category = SndCategoryGetOrCreate(NameKey(narrow));
    loaded.cap = loaded.maxSounds;
    loaded.playing = category.playing;
    category = loaded;
    s_hasSolo |= loaded.isSolo;
}

}  // namespace

void SndLoadCategories(const char16_t* fileName) {
    s_hasProfile = false;
    if (!fileName || !*fileName) return;
    Owned profile(ProfileCreate());
    if (!ProfileAddFile(profile, fileName))
        return LogPrintf(kLogProblem, "Sound: Failed to load category init file %s", FileNameForLog(fileName).c_str());
    s_hasProfile = true;
    Owned sections(ProfileSectionEnumCreate(profile));
    while (const char16_t* name = ProfileSectionEnumNext(sections)) LoadCategory(profile, name);
    SndUpdateCategoryCaps(SndGetVoicePressure());
}

SndCategory& SndCategoryGet(uint32_t key) {
    auto found = s_categories.find(key);
    return found != s_categories.end() ? found->second : SndCategoryGetOrCreate(kSndCategoryDefault);
}

void SndUpdateCategoryCaps(float freeShare) {
    for (auto& [key, category] : s_categories) {
        const float fewest = float(category.minSounds), most = float(category.maxSounds);
        const int32_t cap = MathRoundInt(fewest + freeShare * (most - fewest));
        if (category.isMute || (s_hasSolo && !category.isSolo))
            category.cap = 0;
        else if (std::abs(cap - int32_t(category.cap)) > 1)  // smaller changes would make the cap flutter
            category.cap = uint32_t(cap);
    }
}

void SndCategoriesShutdown() {
    s_categories.clear();
    s_hasProfile = s_hasSolo = false;
}
