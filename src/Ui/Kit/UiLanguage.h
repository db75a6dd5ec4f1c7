// The game's languages: one for texts, one for voices. Which ones the player can choose depends on the region and the
// screen.
//
// A preview shows all texts in another language for a while, such as English while a key is held. The player's choice
// stays as it is.
#pragma once

#include "Base/rtl/Types.h"
#include "Engine/Text/Text.h"

enum class UiLanguageKind : uint32_t { kText, kAudio };

uint32_t UiLanguageGet(UiLanguageKind kind);
uint32_t UiLanguageGetEffective(UiLanguageKind kind);  // the language of the preview, otherwise the player's choice

enum UiLanguageRefusal : uint32_t {  // why a language can't be chosen
    kUiLanguageUnexplained = 0,
    kUiLanguageOnlyForChina = 1,
    kUiLanguageMissing = 2,
    kUiLanguageNotInStore = 3,
    kUiLanguageNotForChina = 4,
};
bool UiLanguageCheckAvailable(uint32_t language, UiLanguageKind kind, UiLanguageRefusal* reason = nullptr);
void UiLanguageSet(uint32_t language, UiLanguageKind kind);
bool UiLanguageTrySet(uint32_t language, UiLanguageKind kind, UiLanguageRefusal* reason = nullptr);

// Defaults that suit the system's language.
uint32_t UiLanguageDefaultText();
uint32_t UiLanguageDefaultAudio();
void UiLanguageResetDefaults();

// Previews `language`, or `another` if the player already sees `language`. Returns false if that would change nothing,
// or isn't possible.
bool UiLanguagePreview(uint32_t language, uint32_t another, UiLanguageKind kind);
bool UiLanguagePreviewEnglish();
bool UiLanguagePreviewDefault();
void UiLanguageEndPreview(UiLanguageKind kind);
void UiLanguageEndPreviews();

// At the start, UiLanguageStart applies the player's choices, and UiLanguageRegisterStringFiles registers the string
// files of all languages.
struct UiLanguageCallbacks {  // what the languages need from the connection to the game server
    bool (*allowsAll)() = [] { return false; };
    void (*setText)(uint32_t language) = [](uint32_t) {};
    void (*setAudio)(uint32_t language) = [](uint32_t) {};
};
void UiLanguageStart(const UiLanguageCallbacks& callbacks = {});
void UiLanguageRegisterStringFiles();

TextId UiRegionTextId(int32_t region);  // the region's name; kTextNone: there is no such region
