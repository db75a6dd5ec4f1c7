// The current preferences and their defaults (Pref.h).
#include <cmath>

#include "Base/rtl/Log.h"
#include "Base/rtl/RtlMath.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrProgram.h"
#include "Platform/Install/InInstall.h"
#include "Platform/OsLocale.h"
#include "Settings/PrefData.h"

namespace {

bool s_isLoaded;
uint32_t s_flags[kPrefFlagCount];
uint32_t s_values[kPrefValueCount];
uint32_t s_enums[kPrefEnumCount];  // indexes into PrefEnumDef::values
char16_t s_strings[kPrefStringCount][kPrefStringSize];
CommandsByKey s_keyBindings;
PrefWindowRecord s_windows[kPrefWindowCount];
PrefCallbacks s_callbacks;

uint32_t AssertBelow(uint32_t index, uint32_t count) {
    EdCheck(s_isLoaded && index < count);
    return index;
}

// Returns the number of values if this one isn't allowed.
uint32_t PositionOf(uint32_t index, int32_t value) {
    std::span<const int8_t> values = PrefEnumGetDef(index).values;
    return uint32_t(std::ranges::find(values, value) - values.begin());
}

void SetDefaults(PrefScope scope) {
    for (uint32_t i = 0; i < kPrefFlagCount; ++i)
        if (PrefFlagGetDef(i).scope == scope) PrefAssignFlag(i, PrefFlagGetDef(i).isOn);
    for (uint32_t i = 0; i < kPrefValueCount; ++i)
        if (PrefValueGetDef(i).scope == scope) PrefAssignValue(i, PrefValueGetDef(i).start);
    for (uint32_t i = 0; i < kPrefStringCount; ++i)
        if (PrefStringGetDef(i).scope == scope) PrefAssignString(i, u"");
}

void SetRemoteDefaults() {
    for (uint32_t i = 0; i < kPrefWindowCount; ++i) PrefAssignWindow(i, PrefWindowGetDefault(i));
    SetDefaults(PrefScope::kAccount);
    PrefAssignKeyBindings(ConstKeyGetTable());
    SetDefaults(PrefScope::kCharacter);
}

void SetGraphicsDefaults() {
    PrefGraphics graphics = PrefDetectGraphics(PrefAdapter::kFirst);
    PrefAssignEnum(kPrefReflections, PositionOf(kPrefReflections, graphics.reflections));
    PrefAssignEnum(kPrefTerrainQuality, PositionOf(kPrefTerrainQuality, graphics.terrainQuality));
    PrefAssignEnum(kPrefShadowQuality, PositionOf(kPrefShadowQuality, graphics.shadowQuality));
    PrefAssignFlag(kPrefPostProcess, graphics.postProcess);
    PrefAssignValue(kPrefTextureLod, graphics.textureLod);
}

void SetLocalDefaults() {
    SetDefaults(PrefScope::kLocal);
    PrefAssignValue(kPrefLanguage, uint32_t(OsLocaleLanguage()));
    PrefAssignValue(kPrefLanguageAudio, uint32_t(OsLocaleLanguage()));
    for (uint32_t i = 0; i < kPrefEnumCount; ++i) PrefAssignEnum(i, PositionOf(i, PrefEnumGetDef(i).start));
    SetGraphicsDefaults();
}

}  // namespace

void PrefsInit() {
    EdCheck(!s_isLoaded);
    s_isLoaded = true;
    SetRemoteDefaults();
    SetLocalDefaults();
    PrefLoadLocal();
}

void PrefsFillUnsetGraphics() {
    SetGraphicsDefaults();
    PrefLoadLocal();  // puts back what the player has chosen
}

void PrefsResetRemote() {
    PrefCancelSave(PrefScope::kAccount);
    PrefCancelSave(PrefScope::kCharacter);
    SetRemoteDefaults();
}

void PrefSetCallbacks(const PrefCallbacks& callbacks) {
    s_callbacks = callbacks;
    if (s_isLoaded && callbacks.setKeyBindings) callbacks.setKeyBindings(s_keyBindings);
}
const PrefCallbacks& PrefGetCallbacks() { return s_callbacks; }

uint32_t PrefGetFlag(uint32_t flag) { return s_flags[AssertBelow(flag, kPrefFlagCount)]; }

void PrefSetFlag(uint32_t flag, uint32_t value) {
    if (PrefAssignFlag(flag, value)) PrefScheduleSave(PrefFlagGetDef(flag).scope, PrefUrgency::kChoice);
}

bool PrefAssignFlag(uint32_t flag, uint32_t value) {
    if (bool(PrefGetFlag(flag)) == bool(value)) return false;  // any number except 0 means that the flag is set
    s_flags[flag] = value;
    FrameBroadcast(kPrefFlagChanged, PrefChange{flag, value});
    return true;
}

uint32_t PrefGetValue(uint32_t index) { return s_values[AssertBelow(index, kPrefValueCount)]; }

void PrefSetValue(uint32_t index, uint32_t value) {
    const PrefValueDef& def = PrefValueGetDef(index);
    uint32_t checked = PrefValueCheck(index, value);
    if (def.isOutOfRangeFatal && checked != value) {
        LogPrintfW(kLogProblem, u"Pref: Client value out of range (pref: %u, value: %u, clamped: %u)", index, value,
                   checked);
        EdAssert("");
    }
    if (PrefAssignValue(index, value)) PrefScheduleSave(def.scope, PrefUrgency::kChoice);
    FrameBroadcast(kPrefValueChanged, PrefChange{index, s_values[index]});  // even if the value is the same as before
}

bool PrefAssignValue(uint32_t index, uint32_t value) {
    value = PrefValueCheck(index, value);
    if (PrefGetValue(index) == value) return false;
    s_values[index] = value;
    return true;
}

int32_t PrefGetEnum(uint32_t index) { return PrefEnumGetDef(index).values[PrefGetEnumPosition(index)]; }
uint32_t PrefGetEnumPosition(uint32_t index) { return s_enums[AssertBelow(index, kPrefEnumCount)]; }

void PrefSetEnum(uint32_t index, int32_t value) {
    if (PrefAssignEnum(index, PositionOf(index, value))) PrefScheduleSave(PrefScope::kLocal, PrefUrgency::kChoice);
}

bool PrefAssignEnum(uint32_t index, uint32_t position) {
    if (position >= PrefEnumGetDef(index).values.size()) position = 0;
    if (PrefGetEnumPosition(index) == position) return false;
    s_enums[index] = position;
    return true;
}

const char16_t* PrefGetString(uint32_t index) { return s_strings[AssertBelow(index, kPrefStringCount)]; }

void PrefSetString(uint32_t index, const char16_t* text) {
    if (PrefAssignString(index, text)) PrefScheduleSave(PrefStringGetDef(index).scope, PrefUrgency::kChoice);
}

bool PrefAssignString(uint32_t index, const char16_t* text) {
    EdCheck(text);
    auto compare = PrefStringGetDef(index).isCaseSensitive ? StrCmpW : StrCmpIW;
    if (compare(PrefGetString(index), text, kPrefStringSize) == 0) return false;
    StrCopyW(s_strings[index], text, kPrefStringSize);
    return true;
}

const CommandsByKey& PrefGetKeyBindings() {
    EdCheck(s_isLoaded);
    return s_keyBindings;
}

void PrefSetKeyBindings(const CommandsByKey& bindings) {
    if (PrefAssignKeyBindings(bindings)) PrefScheduleSave(PrefScope::kAccount, PrefUrgency::kChoice);
}

bool PrefAssignKeyBindings(const CommandsByKey& bindings) {
    if (PrefGetKeyBindings() == bindings) return false;
    s_keyBindings = bindings;
    if (s_callbacks.setKeyBindings) s_callbacks.setKeyBindings(s_keyBindings);
    return true;
}

uint32_t PrefGetChatFilterLevel() {
    int32_t region = s_callbacks.getHomeRegion ? s_callbacks.getHomeRegion() : 0;
    if (InIsInChina(region)) return 3;
    if (PrefGetFlag(kPrefFilterStrictly)) return 2;
    return PrefGetFlag(kPrefFilterNothing) ? 0 : 1;
}

void PrefSetChatFilterLevel(uint32_t level) {
    PrefSetFlag(kPrefFilterStrictly, level == 2);
    PrefSetFlag(kPrefFilterNothing, level == 0);
}

PrefWindowRecord PrefGetWindow(uint32_t window) { return s_windows[AssertBelow(window, kPrefWindowCount)]; }

void PrefSetWindow(uint32_t window, const PrefWindowRecord& record) {
    if (PrefAssignWindow(window, record)) PrefScheduleSave(PrefWindowGetScope(window), PrefUrgency::kWindow);
}

bool PrefAssignWindow(uint32_t window, const PrefWindowRecord& record) {
    if (PrefWindowRecordsEqual(PrefGetWindow(window), record)) return false;
    s_windows[window] = record;
    FrameBroadcast(kPrefWindowChanged, PrefWindowChange{window, &s_windows[window]});
    return true;
}

bool PrefGetWindowOpen(uint32_t window) { return PrefGetWindow(window).flags & kPrefWindowOpen; }

void PrefSetWindowOpen(uint32_t window, bool isOpen) {
    PrefWindowRecord record = PrefGetWindow(window);
    record.flags = isOpen ? record.flags | kPrefWindowOpen : record.flags & ~kPrefWindowOpen;
    PrefSetWindow(window, record);
}

void PrefResetWindow(uint32_t window) { PrefSetWindow(window, PrefWindowGetDefault(window)); }

bool PrefIsWindowDefault(uint32_t window) {
    return PrefWindowRecordsEqual(PrefGetWindow(window), PrefWindowGetDefault(window));
}

bool PrefWindowRecordsEqual(const PrefWindowRecord& a, const PrefWindowRecord& b) {
    auto isSame = [](float x, float y) { return MathRoundInt(x) == MathRoundInt(y); };
    return a.flags == b.flags && isSame(a.x1, b.x1) && isSame(a.y1, b.y1) && isSame(a.x2, b.x2) && isSame(a.y2, b.y2);
}

namespace {

constexpr struct {
    uint32_t window, frame;
} kPlacementFlags[] = {
    {kPrefWindowByForm, kFrPlacedByForm}, {kPrefWindowLeft, kFrAnchorLeft},     {kPrefWindowTop, kFrAnchorTop},
    {kPrefWindowRight, kFrAnchorRight},   {kPrefWindowBottom, kFrAnchorBottom},
};

}  // namespace

FramePlacement PrefWindowToFrame(const PrefWindowRecord& record) {
    FramePlacement placement{.flags = 0, .left = record.x1, .bottom = record.y2, .right = record.x2, .top = record.y1};
    for (const auto& flag : kPlacementFlags)
        if (record.flags & flag.window) placement.flags |= flag.frame;
    return placement;
}

PrefWindowRecord PrefGetWindowMerged(uint32_t window, const FramePlacement& placement) {
    PrefWindowRecord record{PrefGetWindow(window).flags, placement.left, placement.top, placement.right,
                            placement.bottom};
    for (const auto& flag : kPlacementFlags)
        record.flags = placement.flags & flag.frame ? record.flags | flag.window : record.flags & ~flag.window;
    return record;
}

uint32_t PrefWindowAnchor(PrefPoint place, PrefPoint size, PrefPoint parentSize) {
    auto anchor = [](float place, float size, float parentSize, uint32_t nearFlag, uint32_t farFlag) {
        float near = std::abs(place), far = std::abs(place + size - parentSize);
        // A frame that is nearer to the middle than to either edge isn't anchored.
        if (std::abs(place + size / 2 - parentSize / 2) < std::min(near, far)) return 0u;
        return far >= near ? nearFlag : farFlag;
    };
    return anchor(place.x, size.x, parentSize.x, kFrAnchorLeft, kFrAnchorRight) |
           anchor(place.y, size.y, parentSize.y, kFrAnchorBottom, kFrAnchorTop);  // y counts from the bottom
}

PrefGraphics PrefDetectGraphics(PrefAdapter adapter) {
    uint32_t caps, memory;
    // 0 (weak) to 2 (strong), see DxCompat. shadowRating counts for reflections, too.
    uint32_t effectRating = 1, shadowRating = 1;
    if (adapter == PrefAdapter::kInUse) {
        caps = GrDeviceGetSetting(nullptr, GrDevSetting::kCaps);
        memory = GrDeviceGetSetting(nullptr, GrDevSetting::kVideoMemory);
        effectRating = GrDeviceGetSetting(nullptr, GrDevSetting::kEffectRating);
        shadowRating = GrDeviceGetSetting(nullptr, GrDevSetting::kShadowRating);
    } else if (GrAdapterInfo info; GrDeviceQueryAdapter(GrBackEndKind::kChoose, 0, info)) {
        caps = info.caps;
        memory = info.videoMemory;
    } else {  // the adapter isn't known yet: assume what any adapter that runs the game can do
        caps = kGrCapsHardwareTransform | kGrCapsPixelShaders | kGrCapsVertexShaders;
        memory = 256 << 20;
    }
    auto has = [caps](uint32_t bits) { return (caps & bits) == bits; };
    uint32_t megabytes = (memory >> 20) + (memory >> 19 & 1);  // rounded

    PrefGraphics result{};
    if (has(kGrCapsHardwareTransform) && megabytes >= 32)
        result.reflections = shadowRating < 1 ? 1 : shadowRating < 2 ? 2 : 3;
    result.terrainQuality = 1;
    if (has(kGrCapsHardwareTransform) && megabytes >= 16 && (effectRating || shadowRating))
        result.terrainQuality = megabytes > 32 && has(kGrCapsPixelShaders) ? 3 : 2;
    result.shadowQuality = megabytes > 32 && shadowRating >= 1 ? 2 : 1;
    result.textureLod = megabytes <= 8 ? 2 : megabytes <= 16 ? 1 : 0;
    result.postProcess = has(kGrCapsPixelShaders | kGrCapsVertexShaders) && megabytes >= 64 && effectRating >= 1;
    result.forcedFiltering = has(kGrCapsPixelShaders | kGrCapsVertexShaders) && effectRating >= 2;
    return result;
}
