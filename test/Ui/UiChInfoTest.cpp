#include <cstring>

#include "Engine/Controls/CtlText.h"
#include "Ui/Characters/UiChSelect.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Ui/CodedText.h"

namespace {

using UiChInfo = ControlTest;

// A character as the servers store it.
GcCharacterInfo Character(uint32_t appearance, uint32_t bits) {
    GcCharacterInfo info = {.summarySize = 37, .name = u"Ada"};
    const uint16_t version = 6;
    std::memcpy(&info.summary[0], &version, sizeof version);
    std::memcpy(&info.summary[8], &appearance, sizeof appearance);
    std::memcpy(&info.summary[28], &bits, sizeof bits);
    return info;
}

TEST_F(UiChInfo, ShowsWhatIsKnown) {
    constexpr uint32_t kWoman = 1, kHunter = 2 << 20, kNobody = 12 << 20, kLevel20 = 20 << 4, kArena = 1 << 9;
    GcCharacterInfo broken = Character(kWoman, 1);
    broken.summary[0] = 7;
    GcCharacterInfo neverPlayed = {.name = u"Ada"};
    const struct {
        GcCharacterInfo character;
        const char* texts;
    } cases[] = {
        {Character(kHunter, kLevel20 | 1), "(2042)(11) (456)(11) (40923)(11) (458 20)(11) "},
        {Character(kHunter | kWoman, kLevel20 | 2 | 9 << 10),
         "(767 (2042) (31548))(10) (456)(10) (40925)(10) (458 20)(10) "},
        {Character(kWoman, kArena | 1), "(3)(10) (457)(10) (458 0)(10) "},
        {Character(kWoman, 15), "(3)(10) (456)(10) (458 0)(10) "},
        {Character(kNobody | kWoman, 1), "(460)(11) "},
        {broken, "(460)(11) "},
        {neverPlayed, "(460)(11) "},
    };
    HFrame info = Make(UiChInfoProc, 0, {0, 0, 300, 300});
    for (const auto& [character, texts] : cases) {
        UiChInfoShow(info, character);
        std::string shown;
        for (int32_t child : {4, 6, 0, 1, 5})
            if (HFrame text = FrameGetChild(info, child); FrameIsVisible(text))
                shown += ReadCoded(CtlTextGetCodedText(text).c_str()) + ' ';
        EXPECT_EQ(shown, texts);
    }
}

}  // namespace
