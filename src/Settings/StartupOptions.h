// What the interface must know from the very start. It comes from the command line, or else from the preferences.
#pragma once

#include "Base/rtl/Types.h"

struct StartupOptionsBlock {
    uint32_t options;  // always 0
    uint32_t soundEax;
    uint32_t soundOptimizeStereo;
    char16_t email[256];
    uint32_t isSafeMode;  // Alt, Ctrl and Shift were held down
    uint32_t postProcess;
    uint32_t soundGlobalFocus;
    uint32_t soundHardware3d;
    char16_t password[256];
    char16_t characterName[20];
    uint32_t reflections;
    uint32_t shadowQuality;
    uint32_t terrainQuality;
    uint32_t textureLod;
    uint32_t noLod;
    uint32_t volMusic;
    uint32_t volBackground;
    uint32_t volDialog;
    uint32_t volEffect;
    uint32_t volUi;
    uint32_t soundQuality;
};
static_assert(sizeof(StartupOptionsBlock) == 1136);  // must not change, because event recordings contain this record

void StartupOptions(StartupOptionsBlock& block);
