// Saves preferences some time after they have changed, and loads those of this computer.
#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Engine/Archive/File.h"
#include "Engine/Archive/Profile.h"
#include "Engine/Event/Evt.h"
#include "Platform/Install/InInstall.h"
#include "Platform/OsLocale.h"
#include "Settings/PrefData.h"

namespace {

constexpr uint32_t kDelayMs[] = {3000, 120'000};  // indexed by PrefUrgency
constexpr uint32_t kLocalFile = 3;                // its number in the data archive
constexpr char16_t kSection[] = u"Prefs";

struct SaveState {
    bool isPending;
    // Times in ms, from TimeGetMs.
    uint32_t firstChange;
    uint32_t due;
};
SaveState s_saves[3];

SaveState& SaveOf(PrefScope scope) { return s_saves[uint32_t(scope)]; }

void Save(PrefScope scope) {
    SaveOf(scope).isPending = false;
    if (scope == PrefScope::kLocal) return PrefSaveLocal();
    Array<uint8_t> blob(64);
    PrefWriteBlob(scope, blob);
    const PrefCallbacks& callbacks = PrefGetCallbacks();
    const auto save = scope == PrefScope::kAccount ? callbacks.saveAccount : callbacks.saveCharacter;
    if (save) save(blob);
}

void OnTimer(const EvtInfo&, const void* data) {
    auto scope = PrefScope(static_cast<const EvtTimerData*>(data)->user);
    if (SaveOf(scope).isPending) Save(scope);
}

}  // namespace

void PrefScheduleSave(PrefScope scope, PrefUrgency urgency) {
    if (EvtIsPlayback()) return;  // a replay must not change what the player has saved
    SaveState& save = SaveOf(scope);
    const uint32_t now = TimeGetMs(), delay = kDelayMs[uint32_t(urgency)];
    if (!save.isPending) save = {.isPending = true, .firstChange = now, .due = now + delay};
    // A moved window is saved after a long delay. If the player changes an option meanwhile, both are saved soon.
    const uint32_t latest = save.firstChange + delay;
    const bool isSooner = int32_t(latest - save.due) < 0;  // right even if the clock has wrapped
    if (isSooner) save.due = latest;
    EvtTimerRemove(OnTimer, UserWord(scope));
    EvtTimerAdd(OnTimer, UserWord(scope), float(std::max(int32_t(save.due - now), 0)) / 1000);
}

void PrefCancelSave(PrefScope scope) {
    if (!SaveOf(scope).isPending) return;
    SaveOf(scope).isPending = false;
    EvtTimerRemove(OnTimer, UserWord(scope));
}

void PrefsSavePending(PrefScope scope) {
    if (!SaveOf(scope).isPending) return;
    PrefCancelSave(scope);
    Save(scope);
}

void PrefsSavePending() {
    for (PrefScope scope : {PrefScope::kAccount, PrefScope::kCharacter, PrefScope::kLocal}) PrefsSavePending(scope);
}

void PrefSaveLocal() {
    HProfile profile = ProfileCreate();
    for (uint32_t i = 0; i < kPrefFlagCount; ++i)
        if (const PrefFlagDef& def = PrefFlagGetDef(i); def.scope == PrefScope::kLocal)
            ProfileSetUInt(profile, kSection, def.name, PrefGetFlag(i) != 0);
    for (uint32_t i = 0; i < kPrefEnumCount; ++i)  // all of these are local
        ProfileSetUInt(profile, kSection, PrefEnumGetDef(i).name, PrefGetEnumPosition(i));
    for (uint32_t i = 0; i < kPrefValueCount; ++i)
        if (const PrefValueDef& def = PrefValueGetDef(i); def.scope == PrefScope::kLocal)
            ProfileSetUInt(profile, kSection, def.name, PrefValueToStored(i, PrefGetValue(i)));
    for (uint32_t i = 0; i < kPrefStringCount; ++i)
        if (const PrefStringDef& def = PrefStringGetDef(i); def.scope == PrefScope::kLocal)
            ProfileSetString(profile, kSection, def.name, PrefGetString(i));
    if (!ProfileSaveFile(profile, FileIdToName(kLocalFile)))
        LogPrintfW(kLogProblem, u"Failed to write preferences file to archive.");
    HandleClose(profile);
}

void PrefLoadLocal() {
    HProfile profile = ProfileCreate();
    if (ProfileAddFile(profile, FileIdToName(kLocalFile))) {
        auto read = [&](const char16_t* name, uint32_t fallback) {
            return ProfileGetUInt(profile, kSection, name, fallback);
        };
        for (uint32_t i = 0; i < kPrefFlagCount; ++i)
            if (const PrefFlagDef& def = PrefFlagGetDef(i); def.scope == PrefScope::kLocal)
                PrefAssignFlag(i, read(def.name, PrefGetFlag(i)));
        for (uint32_t i = 0; i < kPrefEnumCount; ++i)
            PrefAssignEnum(i, read(PrefEnumGetDef(i).name, PrefGetEnumPosition(i)));
        for (uint32_t i = 0; i < kPrefValueCount; ++i) {
            const PrefValueDef& def = PrefValueGetDef(i);
            if (def.scope != PrefScope::kLocal) continue;
            const uint32_t stored = read(def.name, PrefValueToStored(i, PrefGetValue(i)));
            PrefAssignValue(i, PrefValueFromStored(i, stored));
        }
        for (uint32_t i = 0; i < kPrefStringCount; ++i)
            if (const PrefStringDef& def = PrefStringGetDef(i); def.scope == PrefScope::kLocal)
                PrefAssignString(i, ProfileGetString(profile, kSection, def.name, PrefGetString(i)));
    }
    HandleClose(profile);

    // Only players in China can have the game in Simplified Chinese, because the login then offers the services of
    // China.
    if (PrefGetValue(kPrefLanguage) == uint32_t(OsLanguage::kSimplifiedChinese) &&
        !InIsInChina(InInstallGetTerritory()))
        PrefAssignValue(kPrefLanguage, uint32_t(OsLanguage::kEnglish));
}
