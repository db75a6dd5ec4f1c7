#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "Base/rtl/Product.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Platform/OsUrl.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiWeb.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Settings/Preferences.h"
#include "test/Ui/CodedText.h"

namespace {

using UiDialogs = ControlTest;

TEST_F(UiDialogs, ReportWhenTheyWereRead) {
    HFrame dialog = UiMessageDialogCreate(window, 7, TextEncodeId(8));
    Step();
    CtlNotify(FrameGetChild(dialog, 0), kDlgMsgLink, 99);
    EXPECT_EQ(TakeNotices(), "");
    Key(kKeyEnter);
    EXPECT_EQ(TakeNotices(), "7:6");
    EXPECT_FALSE(FrameIsValid(dialog));
}

TEST_F(UiDialogs, AskWhereThereIsAChoice) {
    for (bool agrees : {true, false}) {
        HFrame dialog = UiErrorDialogCreate(window, 7, {GcPosted::kGameConnected, 104});
        Step();
        Key(agrees ? kKeyEnter : kKeyEscape);
        EXPECT_EQ(TakeNotices(), agrees ? "7:7" : "7:6");
        EXPECT_FALSE(FrameIsValid(dialog));
    }
}

TEST_F(UiDialogs, WaitOutOfSightForAQuickAnswer) {
    HFrame wait = FrameCreate(window, 0, 7, DlgNetCancel);
    Step(2900);
    EXPECT_FALSE(FrameIsVisible(wait));
    Step(200);
    EXPECT_TRUE(FrameIsVisible(wait));
    Key(kKeyEscape);
    EXPECT_EQ(TakeNotices(), "7:7");
    EXPECT_TRUE(FrameIsValid(wait));
}

TEST_F(UiDialogs, AnswerThemselvesWhenTheTimeIsOver) {
    HFrame box = FrameCreate(window, 0, 7, DlgTimeout, UserWord(TextEncodeId(8)));
    FrameSetTimer(box, 2, 0);
    for (uint32_t ms : {16, 1000, 900}) Step(ms);
    EXPECT_EQ(TakeNotices(), "");
    Step(200);
    EXPECT_EQ(TakeNotices(), "7:9");
    EXPECT_FALSE(FrameIsValid(box));
}

// A desktop whose browser tells the test what it opens.
class Browser {
public:
    Browser() {
        std::filesystem::create_directory(m_folder);
        mkfifo((m_folder / "opened").c_str(), 0600);
        std::ofstream(m_folder / "xdg-open") << "#!/bin/sh\necho \"$1\" > " << m_folder / "opened"
                                             << "\n";
        std::filesystem::permissions(m_folder / "xdg-open", std::filesystem::perms::owner_all);
        setenv("PATH", (m_folder.string() + ":" + getenv("PATH")).c_str(), 1);
    }
    ~Browser() { std::filesystem::remove_all(m_folder); }
    std::string Opened() const {
        std::string address;
        std::getline(std::ifstream(m_folder / "opened"), address);
        return address;
    }

private:
    const std::filesystem::path m_folder =
        std::filesystem::temp_directory_path() / ("browser." + std::to_string(getpid()));
};

TEST_F(UiDialogs, HaveLinksToTheWeb) {
    OsUrlSetLanguage(0);
    std::string asked;
    NoticeListener desktop;
    desktop.Listen(kUiOpenUrl, [&](const std::string& address) { asked = address; });
    HFrame link = Make(UiCtlUrlProc, 0, {100, 100, 300, 140}, 7, 13);
    CtlTextBtnActivate(link);
    EXPECT_EQ(asked, std::string(kGameSite) + "/support/support.html");
    UiCtlUrlSetLink(link, 25);
    CtlTextBtnActivate(link);
    EXPECT_EQ(asked, std::string(kGameSite) + "/herald/default.php?id=23&lang=en");
    EXPECT_EXIT(UiCtlUrlSetLink(link, 26), ::testing::ExitedWithCode(1), "");
}

TEST_F(UiDialogs, AskBeforeTheBrowserOpensUntilTheyAreToldNotTo) {
    constexpr int32_t kQuestion = 8;
    LoadPreferences();
    Browser browser;
    UiWebOpenOrAsk(window, "https://a.example/1");
    Step();
    Key(kKeyEscape);
    EXPECT_EQ(FrameGetChild(window, kQuestion), 0u);

    UiWebOpenOrAsk(window, "https://a.example/2");
    Step();
    DlgMsgSetChecked(FrameGetChild(window, kQuestion), true);
    Key(kKeyEnter);
    EXPECT_EQ(browser.Opened(), "https://a.example/2");

    UiWebOpenOrAsk(window, "https://a.example/3");
    EXPECT_EQ(browser.Opened(), "https://a.example/3");
    // Players write these pages, so the game asks about them separately.
    UiWebOpenOrAsk(window, "https://wiki.a.example");
    EXPECT_NE(FrameGetChild(window, kQuestion), 0u);
}

// Markup in an address isn't applied, because it could hide where a link leads.
TEST_F(UiDialogs, ShowAddressesAsTheyAre) {
    constexpr int32_t kQuestion = 8, kText = 1;
    LoadPreferences();
    PrefSetFlag(kPrefWarnOnUrlLaunchGeneric, 1);
    UiWebOpenOrAsk(window, "https://a.example/<s>");
    const HFrame text = FrameGetChild(FrameGetChild(window, kQuestion), kText);
    EXPECT_EQ(ReadCoded(CtlTextMlGetTextBeforeMark(text).c_str()), "(68604 <quote=21>https://a.example/<s>)");
}

}  // namespace
