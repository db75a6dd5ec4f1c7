// The parts of the login that need no server.
#include "Client/Mission/MsCliContext.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlList.h"
#include "Host/HostText.h"
#include "Platform/OsLocale.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Login/UiLogin.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

TEST(UiAccountName, IsAnAddress) {
    using enum UiAccountNameFault;
    constexpr uint32_t kShort = kUiAccountNameIsShort, kPortal = kShort | kUiAccountNameIsPortals;
    const struct {
        std::u16string name;
        uint32_t flags;
        UiAccountNameFault fault;
        std::u16string shown;
    } cases[] = {
        {u"Ana+1@Example.com", 0, kNone, u"ana+1@example.com"},
        {u"ana.lys@example.co.uk", 0, kNone, u"ana.lys@example.co.uk"},
        {u"ana@example", 0, kIncomplete, u"ana@example"},
        {u"ana@example", kShort, kNone, u"ana@example"},
        {u"ana", kShort, kIncomplete, u"ana"},
        {u"", kShort, kIncomplete, u""},
        {u"@example.com", 0, kIncomplete, u"@example.com"},
        {u"ana@ex+1.com", 0, kWrongLetter, u"ana@ex#1.com"},
        {u"a..b@example.com", 0, kWrongLetter, u"a.#b@example.com"},
        {u"a@b@example.com", 0, kWrongLetter, u"a@b#example.com"},
        {u"ana@example.com.", 0, kWrongLetter, u"ana@example.com#"},
        {u"än a@example.com", 0, kWrongLetter, u"#n#a@example.com"},
        {u"ana\\example", kShort, kIncomplete, u"ana#example"},
        {u"ana\\example", kPortal, kNone, u"ana\\example"},
        {std::u16string(60, u'a') + u"@b.c", 0, kTooLong, std::u16string(60, u'a') + u"@b#"},
    };
    for (const auto& c : cases) {
        const UiAccountNameCheck check = UiAccountNameTest(c.name, c.flags);
        EXPECT_EQ(check.fault, c.fault) << TextToHost(c.name.c_str());
        EXPECT_EQ(check.shown, c.shown);
    }
}

struct Mission {  // registers the service before the test's context is created
    Mission() { MsCliRegister(); }
};

class UiLoginParts : Mission, public ControlTest {
protected:
    HFrame Part(HFrame dialog, int32_t id) const { return FrameGetChild(dialog, id); }
};

TEST_F(UiLoginParts, NamesAreCompletedWithTheServiceOfTheCountry) {
    HFrame box = Make(UiAccountNameBoxProc);
    CtlEditSetText(box, u"ana");
    auto nameIn = [&](OsLanguage language) {
        TextSetLanguage(uint32_t(language));
        return UiAccountNameBoxGet(box);
    };
    EXPECT_EQ(nameIn(OsLanguage::kKorean), u"ana@korea");
    EXPECT_EQ(nameIn(OsLanguage::kEnglish), u"ana");
    UiAccountNameBoxSetTerritory(box, UiTerritory::kChina2);
    EXPECT_EQ(UiAccountNameBoxGet(box), u"ana@china2");
    CtlEditSetText(box, u"ana@example.com");
    EXPECT_EQ(UiAccountNameBoxGet(box), u"ana@example.com");
}

TEST_F(UiLoginParts, SecurityCardsAreAnsweredWithKeysOrMouse) {
    constexpr int32_t kOk = 2, kAnswer = 3, kKeypad = 6, kClear = 10;
    const uint32_t cells[] = {0, 80, 0xFFFFFFFF};  // the last cell doesn't exist
    HFrame card = Make(UiMatrixCardProc, 0, {0, 0, 540, 446}, 7, UserWord(cells));
    auto press = [&](int32_t key) { CtlBtnActivate(Part(Part(card, kKeypad), key)); };
    auto answer = [&] { return CtlEditGetText(Part(card, kAnswer)); };
    for (int32_t key : {4, 0, 7}) press(key);
    EXPECT_EQ(answer(), u"407");
    EXPECT_TRUE(FrameIsEnabled(Part(card, kOk)));
    press(kClear);
    EXPECT_EQ(answer(), u"");
    EXPECT_FALSE(FrameIsEnabled(Part(card, kOk)));
    for (int i = 0; i < 40; ++i) press(1);
    EXPECT_EQ(answer(), std::u16string(31, u'1'));
}

TEST_F(UiLoginParts, AccountsToChooseFromAreSortedAndTheOneInPlayIsRefused) {
    constexpr int32_t kList = 1, kLogin = 3;
    static std::u16string s_chosen;
    const char16_t* const names[] = {u"second", u"first"};
    const std::span<const char16_t* const> accounts = names;
    HFrame parent = Make([](const FrameMsg& msg, void* data, void* result) {
        if (msg.code == kFrChildNotify && FrameData<FrNotify>(data).code == kUiChooseAccountDone)
            s_chosen = static_cast<const char16_t*>(FrameData<FrNotify>(data).data);
        return FrameDefaultProc(msg, data, result);
    });
    HFrame choice = FrameCreate(parent, 0, 7, UiChooseAccountProc, UserWord(&accounts));
    EXPECT_EQ(CtlListGetSelectedRow(Part(choice, kList)), 0);
    CtlBtnActivate(Part(choice, kLogin));
    EXPECT_EQ(s_chosen, u"first");

    MsCliVisit().travel.hasJoined = true;
    MsCliSetCharacterName(u"second");
    FrameSetFocus(Part(choice, kList));
    Key(kKeyDown);
    EXPECT_FALSE(FrameIsEnabled(Part(choice, kLogin)));
    Key(kKeyUp);
    EXPECT_TRUE(FrameIsEnabled(Part(choice, kLogin)));
}

TEST_F(UiLoginParts, TheInterfaceHidesWhileNobodyPlays) {
    HFrame button = Make(UiHideUiWhenIdleCheckBoxProc);
    CtlBtnSetChecked(button, true);
    auto wait = [&](uint32_t seconds) {
        for (uint32_t i = 0; i < seconds * 10; ++i) Step(100);
    };
    wait(8);
    KeyDown(kKeyTab);
    wait(10);
    EXPECT_TRUE(FrameRenderCacheIsActive()) << "a key restarts the time";
    wait(2);
    EXPECT_FALSE(FrameRenderCacheIsActive());
    KeyUp(kKeyTab);
    KeyDown(kKeyTab);
    EXPECT_TRUE(FrameRenderCacheIsActive());
    wait(12);
    EXPECT_FALSE(FrameRenderCacheIsActive());
    FrameDestroy(button);
    EXPECT_TRUE(FrameRenderCacheIsActive());
}

}  // namespace
