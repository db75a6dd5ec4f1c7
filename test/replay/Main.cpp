// Runs the sample's game server and the game state, without a window or a network, and prints what windows would show.
// The arguments are a map and then chat commands, each of which gets half a minute:
//
//     Replay 55 "scene mission" "give staff"

#include <cstdio>

#include "Base/rtl/Log.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Text/TextExpand.h"
#include "Engine/Text/TextFixup.h"
#include "Engine/Text/TextRecord.h"
#include "View/Cinematic/CiCli.h"
#include "sample/pack/Texts.h"
#include "test/Client/LocalGame.h"

namespace {

std::u16string Wording(TextId id, uint64_t key) {
    static std::map<uint32_t, std::string> s_files;
    std::string& file = s_files[id / kTextsPerFile];
    if (file.empty()) file = TextsCompile(SampleFolder() / "content/texts/1000000-english.texts", id / kTextsPerFile);
    ByteCursor rest = {reinterpret_cast<const uint8_t*>(file.data()), file.size()}, record;
    for (uint32_t left = id % kTextsPerFile + 1; left--;) ByteCursorTakeBytes(rest, rest[0] | rest[1] << 8, record);
    return TextRecordDecode(record, key);
}

void Print(const std::u16string& text) { std::puts(std::filesystem::path(text).c_str()); }

void Show(CodedString coded) {
    std::u16string expanded, text;
    if (!coded || !TextExpandIfValid(coded, Wording, expanded)) return;
    TextFixupApply(text, expanded, 0, 0);
    Print(text);
}

void ShowItem(uint32_t item) {
    const ItTexts texts = ItCliItemGetTextsDefault(item, kItTextsAll & ~kItTextsColored);
    Show(texts.name);
    Show(texts.description);
}

}  // namespace

int main(int count, char** words) {
    constexpr uint32_t kFirstNotice = 0x10000001, kLastNotice = 0x10000164, kTicks = 300;
    if (count < 2) return std::puts("Replay MAP [COMMAND...]"), 2;
    LogAddCallback([](int, const char16_t* text) { Print(u"log: " + std::u16string(text)); });
    CiCliRegister();
    LocalGame game(StrToUIntA(words[1]));

    NoticeListener codes, texts;
    for (uint32_t code = kFirstNotice; code <= kLastNotice; ++code)
        codes.ListenToCode(code, [code](const void*, void*) { std::printf("[0x%X]\n", code); });
    texts.Listen(kItemPlaced, [](const ItSlot& placed) { ShowItem(placed.item); });
    texts.Listen(kItemEquipped, [](const ItEquipped& equipped) { ShowItem(equipped.item); });
    texts.Listen(kMsBanner, [](const MsBanner& banner) {
        Show(banner.title);
        Show(banner.subtitle);
    });
    texts.Listen(kMsClockShown, [](const MsClockShown& clock) { Show(clock.caption); });
    texts.Listen(kMsReminder, [](const MsReminder& reminder) { Show(reminder.text); });
    texts.Listen(kMsNotifyText, Show);
    texts.Listen(kMsMessageBox, Show);

    game.Tick();
    for (const char* command : std::span(words + 2, words + count)) {
        std::printf("> %s\n", command);
        game.Command(std::filesystem::path(command).u16string());
        for (uint32_t tick = 0; tick < kTicks; ++tick) {
            game.Tick();
            CiCliUpdate(0.1f);  // a tick lasts 0.1 seconds
        }
    }
}
