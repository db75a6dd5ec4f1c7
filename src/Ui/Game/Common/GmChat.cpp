#include "Ui/Game/Common/GmChat.h"

#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Engine/Event/EvtInput.h"
#include "Engine/Frame/FrKey.h"
#include "Platform/OsLocale.h"
#include "Ui/Game/Common/GmAgentName.h"
#include "Ui/Game/Common/GmIds.h"

namespace {

enum : TextId { kTextSays = 1643, kTextObserverSays = 1644, kTextNameAndTag = 2067, kTextAllySays = 36304 };

struct ChannelColors {
    GrArgb words, speaker;
};

ChannelColors GetColors(uint32_t channel) {
    constexpr ChannelColors kColors[kChatChannels] = {
        {0xFFE0E0E0, 0xFFFFC060},  // alliance
        {0xFFE0E0E0, 0xFF60A0FF},  // allies
        {0xFFC0D0FF, 0xFFC0D0FF},  // channel 2
        {0xFFFFFFFF, 0xFFFFFF80},  // nearby
        {0xFFB0B0B0, 0xFFCCCCCC},  // channel 4
        {0xFF50FFDF, 0xFF50FFDF},  // channel 5
        {0xFFFFFFFF, 0xFFFFFFFF},  // emotes
        {0xFFCCCCCC, 0xFFCCCCCC},  // errors
        {0xFF50FFDF, 0xFFCCCCCC},  // channel 8
        {0xFFE0E0E0, 0xFF00FF60},  // guild
        {0xFF80FF80, 0xFF80FF80},  // system
        {0xFFE0E0E0, 0xFF80C0FF},  // team
        {0xFFFFC4C0, 0xFFFFC0C4},  // trade
        {0xFFFF9020, 0xFFFF9020},  // advice
        {0xFFE0E0E0, 0xFF80C0FF},  // whispers
    };
    return kColors[channel < kChatChannels ? channel : kChatError];
}

}  // namespace

bool GmIsReportKeyDown() {
    if (MsCliIsObserving()) return false;
    OsKeyCode key;
    for (uint32_t iterator = 0; FrameKeyFindBinding(kCmdShowFoes, iterator, key);)
        if (EvtOsIsKeyDown(key)) return true;
    return false;
}

GrArgb GmChatChannelColor(uint32_t channel) { return GetColors(channel).words; }
GrArgb GmChatChannelTextColor(uint32_t channel) { return GetColors(channel).speaker; }

float GmChatLineSpacing() {
    switch (OsLanguage(TextGetLanguage())) {
        case OsLanguage::kKorean:
        case OsLanguage::kTraditionalChinese:
        case OsLanguage::kSimplifiedChinese:
        case OsLanguage::kJapanese: return 6;
        default: return 2;
    }
}

CodedString GmChatTextOfLine(const ChCliAgentLine& line) {
    const CodedString name = line.tag && *line.tag ? line.tag : GmTextAgentName(line.sender);
    return TextEncodeFormat(kTextSays, {{kCoded1, name}, {kCoded2, line.text}});
}

CodedString GmChatTextOfLine(const ChCliNamedLine& line) {
    const std::u16string sender = CtlTextMlQuote(line.sender);
    if (!line.tag || !*line.tag) return TextEncodeFormat(kTextSays, {{kStr1, sender.c_str()}, {kCoded2, line.text}});
    const CodedString name =
        TextEncodeFormat(kTextNameAndTag, {{kStr1, sender.c_str()}, {kStr2, CtlTextMlQuote(line.tag).c_str()}});
    return TextEncodeFormat(kTextSays, {{kCoded1, name}, {kCoded2, line.text}});
}

CodedString GmChatTextOfLine(const ChCliPlayerLine& line) {
    const TextId form = line.channel == kChatTeam && MsCliIsObserving() ? kTextObserverSays
                        : line.channel == kChatAllies                   ? kTextAllySays
                                                                        : kTextSays;
    return TextEncodeFormat(form, {{kCoded1, GmTextPlayerNameEscaped(line.sender)}, {kCoded2, line.text}});
}
