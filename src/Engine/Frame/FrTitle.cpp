// The titles of windows, and the names of the keys that open them (FrApi.h).
#include <string>
#include <unordered_map>

#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Text/Text.h"

namespace {

struct Wording {
    HFrame frame = 0;
    std::u16string coded;
    std::u16string text;  // empty until it is decoded
};
struct Titles {
    Wording title, shortcut;
};
std::unordered_map<HFrame, Titles> s_titles;

void OnText(UserWord user, const char16_t* text) {
    constexpr uint32_t kTitleLayer = 3;  // where windows draw their titles, outside the client rectangle
    auto& wording = *reinterpret_cast<Wording*>(user);
    wording.text = text;
    FrameContentClearLayers(wording.frame, FrLayerBit(kTitleLayer));  // requests a new picture with the text
}

void Decode(Wording& wording) {
    wording.text.clear();
    TextDecodeCancel(OnText, UserWord(&wording));
    TextDecode(wording.coded.c_str(), OnText, UserWord(&wording));
}

void Set(HFrame frame, Wording Titles::*which, const char16_t* codedText) {
    EdCheck(FrameIsValid(frame) && codedText);
    Wording& wording = s_titles[frame].*which;
    wording.frame = frame;
    wording.coded = codedText;
    Decode(wording);
}

const char16_t* Get(HFrame frame, Wording Titles::*which) {
    EdCheck(FrameIsValid(frame));
    auto found = s_titles.find(frame);
    return found == s_titles.end() ? u"" : (found->second.*which).text.c_str();
}

}  // namespace

// Decodes the titles again. The names of keys stay in the old language.
void IFrameTitlesChangeLanguage() {
    for (auto& [frame, titles] : s_titles)
        if (!titles.title.coded.empty()) Decode(titles.title);
}

void IFrameTitlesRelease(FrameRecord& frame) {
    auto found = s_titles.find(frame.handle);
    if (found == s_titles.end()) return;
    TextDecodeCancel(OnText, UserWord(&found->second.title));
    TextDecodeCancel(OnText, UserWord(&found->second.shortcut));
    s_titles.erase(found);
}

void FrameSetTitle(HFrame frame, const char16_t* codedText) { Set(frame, &Titles::title, codedText); }
void FrameSetShortcutText(HFrame frame, const char16_t* codedText) { Set(frame, &Titles::shortcut, codedText); }
const char16_t* FrameGetTitle(HFrame frame) { return Get(frame, &Titles::title); }
const char16_t* FrameGetShortcutText(HFrame frame) { return Get(frame, &Titles::shortcut); }
