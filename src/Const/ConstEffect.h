// What the world shows and plays when the server names a number: effects, auras, markers, glows, streaks and music.
// File 0 is nothing to show.
#pragma once

#include <array>

#include "Base/rtl/Types.h"

constexpr uint32_t kConstEffects = 2077, kEffectNone = kConstEffects;
struct ConstEffect {
    uint32_t id = 0;
    uint32_t file = 0;
    uint32_t secondFile = 0;
};
const ConstEffect& ConstEffectGet(uint32_t effect);

constexpr uint32_t kConstAuras = 44;
struct ConstAura {
    uint32_t id = 0;
    uint32_t file = 0;
};
const ConstAura& ConstAuraGet(uint32_t aura);

// The marker over somebody who has something to say.
constexpr uint32_t kConstNpcBangs = 8;
struct ConstNpcBang {
    uint32_t id = 0;
    std::array<uint32_t, 3> files = {};  // the bearer's flags choose
};
const ConstNpcBang& ConstNpcBangGet(uint32_t marker);

constexpr uint32_t kConstGlows = 11;
struct ConstGlow {
    uint8_t red, green, blue;
};
ConstGlow ConstGlowGet(uint32_t glow);

// The trail of a weapon.
constexpr uint32_t kConstStreaks = 12;  // 0 is none
struct ConstStreak {
    uint32_t segmentCap = 0;
    float fadeSeconds = 0;
    uint32_t file = 0;                          // of its texture; 0: a plain one
    int8_t hue = 0, saturation = 0, value = 0;  // for ConstColorToHsvAdjust
    uint8_t alpha = 0;
};
const ConstStreak& ConstStreakGet(uint32_t streak);

// What the music's scripts are told when a server asks for a theme.
constexpr uint32_t kConstMusicThemes = 23, kConstUsualMusic = 22;  // the last one gives the map its own music back
struct ConstMusic {
    int32_t mode;
    uint32_t theme;
};
ConstMusic ConstMusicTheme(uint32_t index);
