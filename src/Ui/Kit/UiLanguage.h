// The languages of the game: what the player reads, and what is spoken. Not every one can be chosen everywhere.
//
// A preview shows all texts in another language for a while, such as those of a store; nothing is changed by it.
#pragma once

#include "Base/rtl/Types.h"
#include "Engine/Text/Text.h"

enum class UiLanguageKind : uint32_t { kText, kAudio };

uint32_t UiLanguageGet(UiLanguageKind kind);
uint32_t UiLanguageGetEffective(UiLanguageKind kind);  // that of the preview, if there is one

enum UiLanguageRefusal : uint32_t {  // what to tell the player
    kUiLanguageUnexplained = 0,
    kUiLanguageOfAnotherRegion = 1,
    kUiLanguageMissing = 2,
    kUiLanguageNotInStore = 3,
    kUiLanguageOfThisRegionOnly = 4,
};
bool UiLanguageCheckAvailable(uint32_t language, UiLanguageKind kind, UiLanguageRefusal* reason = nullptr);
void UiLanguageSet(uint32_t language, UiLanguageKind kind);
bool UiLanguageTrySet(uint32_t language, UiLanguageKind kind, UiLanguageRefusal* reason = nullptr);

// What suits the system.
uint32_t UiLanguageDefaultText();
uint32_t UiLanguageDefaultAudio();
void UiLanguageResetDefaults();

// The second language is shown where the first is what the player reads already. False: neither can be.
bool UiLanguagePreview(uint32_t language, uint32_t another, UiLanguageKind kind);
bool UiLanguagePreviewEnglish();
bool UiLanguagePreviewDefault();
void UiLanguageEndPreview(UiLanguageKind kind);
void UiLanguageEndPreviews();

// The start: both as the player has chosen them, and the string files of all.
struct UiLanguageGame {  // what the game server has to say about them, and is told
    bool (*allowsAll)() = [] { return false; };
    void (*setText)(uint32_t language) = [](uint32_t) {};
    void (*setAudio)(uint32_t language) = [](uint32_t) {};
};
void UiLanguageStart(const UiLanguageGame& game = {});
void UiLanguageRegisterStringFiles();

TextId UiRegionTextId(int32_t region);  // its name; kTextNone: there is no such region
