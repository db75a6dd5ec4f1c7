#include "Const/ConstEffect.h"

#include "Base/rtl/NameKey.h"
#include "Const/ConstTable.h"

namespace {

ConstTable<ConstEffect> s_effects(ConstFile::kEffects, kConstEffects,
                                  {{"file", &ConstEffect::file}, {"secondFile", &ConstEffect::chineseFile}});
ConstTable<ConstAura> s_auras(ConstFile::kAuras, kConstAuras, {{"file", &ConstAura::file}});
ConstTable<ConstNpcBang> s_npcMarkers(ConstFile::kNpcMarkers, kConstNpcMarkers, {{"files", &ConstNpcBang::files}});
ConstTable<ConstStreak> s_streaks(ConstFile::kStreaks, kConstStreaks,
                                  {{"segments", &ConstStreak::segmentCap},
                                   {"fade", &ConstStreak::fadeSeconds},
                                   {"file", &ConstStreak::file},
                                   {"hue", &ConstStreak::hue},
                                   {"saturation", &ConstStreak::saturation},
                                   {"value", &ConstStreak::value},
                                   {"alpha", &ConstStreak::alpha}});

}  // namespace

const ConstEffect& ConstEffectGet(uint32_t effect) { return s_effects[effect]; }
const ConstAura& ConstAuraGet(uint32_t aura) { return s_auras[aura]; }
const ConstNpcBang& ConstNpcMarkerGet(uint32_t marker) { return s_npcMarkers[marker]; }
const ConstStreak& ConstStreakGet(uint32_t streak) { return s_streaks[streak]; }

ConstGlow ConstGlowGet(uint32_t glow) {
    static constexpr uint32_t kColors[kConstGlows] = {0x005E94, 0x409400, 0xC00000, 0x008000, 0x800080, 0x0000C0,
                                                      0xE987A7, 0xC8C800, 0x848EB5, 0x8CF7F7, 0x606000};
    const uint32_t color = ConstCheckedAt(kColors, glow);
    return {uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)};
}

ConstMusic ConstMusicTheme(uint32_t index) {
    constexpr int32_t kUsualMode = 0, kThemeMode = 4;
    static constexpr std::array<uint32_t, kConstMusicThemes> kThemes =
        NameKeys({"happy",   "sad",     "adventu", "tense",   "wistful", "sneaky",  "creepy", "anguish",
                  "spbattl", "villain", "hero",    "victory", "defeat",  "boss",    "bossb",  "bossc",
                  "select",  "selectb", "selectc", "selectd", "selecte", "silence", "end"});
    return {index == kConstUsualMusic ? kUsualMode : kThemeMode, ConstCheckedAt(kThemes, index)};
}
