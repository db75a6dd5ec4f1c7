#include "Settings/StartupOptions.h"

#include <algorithm>
#include <iterator>

#include "Base/rtl/Str.h"
#include "Platform/OsInput.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"

namespace {

// Returns the value from the command line, or the preference if there is none.
const char16_t* Choose(ParamString parameter, PrefString preference) {
    const char16_t* given = ParamGetString(parameter);
    return *given ? given : PrefGetString(preference);
}

}  // namespace

void StartupOptions(StartupOptionsBlock& block) {
    block = {
        .soundEax = PrefGetFlag(kPrefSoundEax),
        .soundOptimizeStereo = PrefGetFlag(kPrefSoundOptimizeStereo),
        .isSafeMode =
            std::ranges::all_of(std::initializer_list<OsKeyCode>{kKeyAlt, kKeyCtrl, kKeyShift}, OsInputIsKeyDownAsync),
        .postProcess = PrefGetFlag(kPrefPostProcess),
        .soundGlobalFocus = PrefGetFlag(kPrefSoundGlobalFocus),
        .soundHardware3d = PrefGetFlag(kPrefSoundHardware3d),
        .reflections = uint32_t(PrefGetEnum(kPrefReflections)),
        .shadowQuality = uint32_t(PrefGetEnum(kPrefShadowQuality)),
        .terrainQuality = uint32_t(PrefGetEnum(kPrefTerrainQuality)),
        .textureLod = PrefGetValue(kPrefTextureLod),
        .noLod = PrefGetFlag(kPrefNoLod),
        .volMusic = PrefGetValue(kPrefVolMusic),
        .volBackground = PrefGetValue(kPrefVolBackground),
        .volDialog = PrefGetValue(kPrefVolDialog),
        .volEffect = PrefGetValue(kPrefVolEffect),
        .volUi = PrefGetValue(kPrefVolUi),
        .soundQuality = PrefGetValue(kPrefSoundQuality),
    };
    StrCopyW(block.email, Choose(kParamEmail, kPrefEmail), std::size(block.email));
    StrCopyW(block.password, ParamGetString(kParamPassword), std::size(block.password));
    StrCopyW(block.characterName, Choose(kParamCharacter, kPrefSecurityCharacterName), std::size(block.characterName));
}
