// What the world shows and plays when the server sends a number: effects, auras, markers, glows, weapon trails and
// music. File 0 means that there is nothing to show.
#pragma once

#include <array>

#include "Base/rtl/Types.h"

constexpr uint32_t kConstEffects = 2077, kEffectNone = kConstEffects;
struct ConstEffect {
    uint32_t id = 0;
    uint32_t file = 0;
    uint32_t chineseFile = 0;  // for Chinese players; 0: `file`
};
const ConstEffect& ConstEffectGet(uint32_t effect);

constexpr uint32_t kConstAuras = 44;
struct ConstAura {
    uint32_t id = 0;
    uint32_t file = 0;
};
const ConstAura& ConstAuraGet(uint32_t aura);

// The marker above an NPC who has something to say.
constexpr uint32_t kConstNpcMarkers = 8;
struct ConstNpcBang {
    uint32_t id = 0;
    std::array<uint32_t, 3> files = {};  // the NPC's flags choose one (kCharSecondMarker, kCharThirdMarker)
};
const ConstNpcBang& ConstNpcMarkerGet(uint32_t marker);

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
    uint32_t file = 0;                          // the texture; 0: a plain trail
    int8_t hue = 0, saturation = 0, value = 0;  // for ConstColorToHsvAdjust
    uint8_t alpha = 0;
};
const ConstStreak& ConstStreakGet(uint32_t streak);

// What SndSetMusicState tells the music scripts when the server asks for a theme.
constexpr uint32_t kConstMusicThemes = 23, kConstUsualMusic = 22;  // kConstUsualMusic: the map's own music again
struct ConstMusic {
    int32_t mode;
    uint32_t theme;
};
ConstMusic ConstMusicTheme(uint32_t index);
