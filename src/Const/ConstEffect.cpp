#include "Const/ConstEffect.h"

#include "Const/ConstTable.h"

namespace {

ConstTable<ConstEffect> s_effects(ConstFile::kEffects, kConstEffects,
                                  {{"file", &ConstEffect::file}, {"secondFile", &ConstEffect::secondFile}});
ConstTable<ConstAura> s_auras(ConstFile::kAuras, kConstAuras, {{"file", &ConstAura::file}});
ConstTable<ConstNpcBang> s_bangs(ConstFile::kNpcBangs, kConstNpcBangs, {{"files", &ConstNpcBang::files}});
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
const ConstNpcBang& ConstNpcBangGet(uint32_t marker) { return s_bangs[marker]; }
const ConstStreak& ConstStreakGet(uint32_t streak) { return s_streaks[streak]; }

ConstGlow ConstGlowGet(uint32_t glow) {
    static constexpr uint32_t kColors[kConstGlows] = {0x005E94, 0x409400, 0xC00000, 0x008000, 0x800080, 0x0000C0,
                                                      0xE987A7, 0xC8C800, 0x848EB5, 0x8CF7F7, 0x606000};
    const uint32_t color = ConstAt(kColors, glow);
    return {uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)};
}

ConstMusic ConstMusicTheme(uint32_t index) {
    constexpr int32_t kThemeMode = 4;
    static constexpr uint32_t kThemes[kConstMusicThemes] = {
        0x3060A72D, 0x30000644, 0xDEC204ED, 0x301455B5, 0x8F9F524F, 0x38971ACC, 0x38AD32DA, 0x746F4345,
        0x8F7126FE, 0x9CF5CEBB, 0x30028B4E, 0xF87CE8BA, 0x36E8942E, 0x30034C44, 0x30079165, 0x300BD686,
        0x36F128D3, 0x3FC40204, 0x4896DB35, 0x5169B466, 0x5A3C8D97, 0x5443E1CD, 0x3000074B};
    return {index == kConstUsualMusic ? 0 : kThemeMode, ConstAt(kThemes, index)};
}
