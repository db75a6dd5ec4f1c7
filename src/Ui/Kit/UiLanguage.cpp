#include "Ui/Kit/UiLanguage.h"

#include <optional>

#include "Const/ConstText.h"
#include "Download/DnApi.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Text/Text.h"
#include "Net/Client/GcLogin.h"
#include "Net/Client/GcTravel.h"
#include "Platform/Install/InInstall.h"
#include "Platform/OsLocale.h"
#include "Platform/OsUrl.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiEvents.h"

namespace {

using enum UiLanguageKind;
constexpr uint32_t kNone = 0xFFFFFFFF;
constexpr auto kEnglish = uint32_t(OsLanguage::kEnglish), kTaiwan = uint32_t(OsLanguage::kTraditionalChinese),
               kChina = uint32_t(OsLanguage::kSimplifiedChinese),
               kServerLanguageCount = uint32_t(OsLanguage::kCount);  // all except kLanguageLast

struct Choice {
    uint32_t current = kNone, preview = kNone;
};
Choice s_choices[2];
UiLanguageCallbacks s_callbacks;
Choice& Get(UiLanguageKind kind) {
    EdCheck(uint32_t(kind) < std::size(s_choices));
    return s_choices[uint32_t(kind)];
}

bool HasContent(uint32_t language, UiLanguageKind kind) {
    return kind == kAudio ? LangIsValid(language) : ConstTextGetFirstFile(language) != 0;
}

// In China, the game has texts in simplified Chinese only, and voices in Chinese or English.
bool IsForChina(uint32_t language, UiLanguageKind kind) {
    return language == kChina || (kind == kAudio && language == kEnglish);
}

std::optional<UiLanguageRefusal> FindRefusal(uint32_t language, UiLanguageKind kind) {
    if (!HasContent(language, kind)) return kUiLanguageMissing;
    const UiState state = UiGetState();
    // Until the player has logged in, only the installation tells which region's rules apply.
    if (state == UiState::kLogin || state == UiState::kNothing) {
        if (InIsInChina(InInstallGetTerritory()) && !IsForChina(language, kind)) return kUiLanguageUnexplained;
        return {};
    }
    if (s_callbacks.allowsAll()) return {};
    if (state == UiState::kStore && (language == kTaiwan || language >= kServerLanguageCount))
        return kUiLanguageNotInStore;
    if (InIsInChina(GcGetHomeRegion())) {
        if (!IsForChina(language, kind)) return kUiLanguageNotForChina;
    } else if (language == kChina) {
        return kUiLanguageOnlyForChina;
    }
    return {};
}

// Returns the wanted language if the player can choose it, otherwise the first one that can be chosen. If there is
// none, returns the wanted one all the same.
uint32_t FirstAvailable(uint32_t wanted, UiLanguageKind kind) {
    if (UiLanguageCheckAvailable(wanted, kind)) return wanted;
    for (uint32_t language = 0; language < kServerLanguageCount; ++language)
        if (UiLanguageCheckAvailable(language, kind)) return language;
    return wanted;
}

void ShowTexts(uint32_t language, uint32_t flags) {
    TextSetLanguage(language);
    FrameSetLanguage(language, flags);
}

}  // namespace

uint32_t UiLanguageGet(UiLanguageKind kind) { return Get(kind).current; }
uint32_t UiLanguageGetEffective(UiLanguageKind kind) {
    const Choice& choice = Get(kind);
    return choice.preview == kNone ? choice.current : choice.preview;
}

bool UiLanguageCheckAvailable(uint32_t language, UiLanguageKind kind, UiLanguageRefusal* reason) {
    const auto refusal = FindRefusal(language, kind);
    if (refusal && reason) *reason = *refusal;
    return !refusal;
}

void UiLanguageSet(uint32_t language, UiLanguageKind kind) {
    EdCheck(language < kLanguageCount);
    Choice& choice = Get(kind);
    if (choice.current == language) return;
    choice = {.current = language};  // this also ends a preview
    PrefSetValue(kind == kText ? kPrefLanguage : kPrefLanguageAudio, language);
    if (kind == kAudio) {
        if (language < kServerLanguageCount) s_callbacks.setAudio(language);
        return;
    }
    if (language < kServerLanguageCount) s_callbacks.setText(language);
    GcAuthSetLanguage(language);
    OsUrlSetLanguage(language);
    ShowTexts(language, 0);
}

bool UiLanguageTrySet(uint32_t language, UiLanguageKind kind, UiLanguageRefusal* reason) {
    if (!UiLanguageCheckAvailable(language, kind, reason)) return false;
    UiLanguageSet(language, kind);
    return true;
}

uint32_t UiLanguageDefaultText() { return FirstAvailable(uint32_t(OsLocaleLanguage()), kText); }
uint32_t UiLanguageDefaultAudio() { return LangPickValid(UiLanguageGet(kText)); }
void UiLanguageResetDefaults() {
    UiLanguageSet(UiLanguageDefaultText(), kText);
    UiLanguageSet(UiLanguageDefaultAudio(), kAudio);
}

bool UiLanguagePreview(uint32_t language, uint32_t another, UiLanguageKind kind) {
    EdCheck(language < kLanguageCount && another < kLanguageCount);
    const uint32_t shown = UiLanguageGetEffective(kind);
    const uint32_t wanted = language == shown ? another : language;
    if (wanted == shown || !UiLanguageCheckAvailable(wanted, kind)) return false;
    Get(kind).preview = wanted;
    // A preview of English keeps the current fonts: those of every language include the English letters.
    if (kind == kText) ShowTexts(wanted, kFrLanguagePreview | (wanted == kEnglish ? kFrLanguageKeepsFonts : 0u));
    return true;
}
bool UiLanguagePreviewEnglish() { return UiLanguagePreview(kEnglish, UiLanguageDefaultText(), kText); }
bool UiLanguagePreviewDefault() {
    const uint32_t language = UiLanguageDefaultText();
    return UiLanguagePreview(language, language, kText);  // the same twice: there is no alternative to it
}

void UiLanguageEndPreview(UiLanguageKind kind) {
    Choice& choice = Get(kind);
    // If the player's own language is no longer available, the preview stays until another one is chosen.
    if (choice.preview == kNone || !UiLanguageCheckAvailable(choice.current, kind)) return;
    choice.preview = kNone;
    if (kind == kText) ShowTexts(choice.current, kFrLanguagePreview);  // also marks the end of a preview
}
void UiLanguageEndPreviews() {
    for (UiLanguageKind kind : {kText, kAudio}) UiLanguageEndPreview(kind);
}

void UiLanguageStart(const UiLanguageCallbacks& callbacks) {
    s_callbacks = callbacks;
    UiLanguageSet(FirstAvailable(PrefGetValue(kPrefLanguage), kText), kText);  // may change kPrefLanguage
    const bool isMatched = PrefGetFlag(kPrefLanguageAudioMatchText);
    UiLanguageSet(FirstAvailable(PrefGetValue(isMatched ? kPrefLanguage : kPrefLanguageAudio), kAudio), kAudio);
}

// Missing string files are downloaded as soon as one of their texts is shown.
void UiLanguageRegisterStringFiles() {
    TextCacheSetCallback([](uint32_t file) { DnRequestFiles({&file, 1}, kDnFetchFirst); });
    for (uint32_t language = 0; language < kLanguageCount; ++language)
        if (uint32_t first = ConstTextGetFirstFile(language)) TextCacheSetFiles(language, first, kConstTextFiles);
}

TextId UiRegionTextId(int32_t region) {
    // America, Korea, Europe, Taiwan, Japan, and China, which has two regions.
    constexpr TextId kRegions[] = {2576, 2580, 2578, 2581, 2579, 2577, 2577}, kInternational = 2575;
    if (region == kGcAnyRegion) return kInternational;
    return region >= 0 && region < int32_t(std::size(kRegions)) ? kRegions[region] : kTextNone;
}
