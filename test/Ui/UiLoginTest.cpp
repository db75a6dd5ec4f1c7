// The login screen with the stand-in servers. Each account stands for something that servers can ask of a player.
#include <fstream>

#include "Base/rtl/Time.h"
#include "Client/Account/Friend.h"
#include "Client/Chat/Chat.h"
#include "Client/Game/GameState.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Net/Client/GcTransaction.h"
#include "Net/Msg/Msg.h"
#include "Platform/ExeIo.h"
#include "Settings/Param.h"
#include "Ui/Characters/UiChSelect.h"
#include "Ui/Characters/UiPregame.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Login/UiLogin.h"
#include "Ui/UiScreens.h"
#include "sample/servers/Common/SampleKey.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/QmServers.h"
#include "test/Settings/Preferences.h"

namespace {

namespace fs = std::filesystem;

constexpr const char* kAccounts = R"([Account ana@example.com]
password = abc
characters = Ada Lovelock, Jory Fenn
[Account all@example.com]
password = abc
licence = 16
unconfirmed = 1
card = 0, 80, 81
cardAnswer = 123
[Account closed@example.com]
password = abc
closed = 90, 12
[Account unnamed@example.com]
password = abc
characters = Ana Lee, Bo Wren
[Character Bo Wren]
pending = 107
)";

// The login client stores its data in the archive. The archive is opened before the game thread begins, and closed
// after the thread has ended.
struct Computer {
    Computer() {
        GameStateRegisterServices();
        MsgSetServerKey(kSamplePublicKey);
        fs::create_directories(folder);
        archive = FileArchiveOpen((folder / "Qm.dat").u16string().c_str(), kFileRead | kFileWrite);
        FileArchiveSetDefault(archive);
    }
    ~Computer() {
        PropContextSetCurrent(nullptr);
        HandleClose(archive);
        ExeFileWaitIo(1);
        fs::remove_all(folder);
    }
    const fs::path folder = fs::temp_directory_path() / ("login." + std::to_string(getpid()));
    HArchive archive;
};

class UiLogin : Computer, public ControlTest {
protected:
    // The ids of the login frame's dialogs, and of the controls in them that this test uses.
    enum Dialog : int32_t {
        kMailSent = 6,
        kEula = 10,
        kLogin = 11,
        kMatrixCard = 12,
        kChangeEmail = 13,
        kValidation = 14,
        kChooseAccount = 15,
        kEmailChanged = 17,
        kLost = 18,
    };
    enum Button : int32_t { kEulaAccept = 2, kEulaDecline = 3, kCardCancel = 1, kCardOk = 2, kCancelChange = 8 };
    enum CardChild : int32_t { kAnswer = 3, kCardWait = 7, kCardError = 8 };
    static constexpr int32_t kAccount = 1, kPassword = 4;  // fields of the credentials

    UiLogin() {
        UiReauthDialogSetProc(UiReauthScreenProc);

        LoadPreferences();
        std::ofstream(folder / "accounts.ini") << kAccounts;
        m_servers.emplace(std::vector{"Accounts.file=" + (folder / "accounts.ini").string()});
        SocketAddress address;
        ExeAddrParse(address, u"127.0.0.1", m_servers->port);
        GcSetAuthServer(address);
        GcNetworkStart(m_servers->port);
        m_screen = FrameCreate(window, kFrFillsParent, 7, UiLoginFrameProc);
        Step();
    }
    ~UiLogin() override {
        FrameDestroy(m_screen);
        PostProcShutdown();
        GcLogout();
        GcNetworkShutdown();
    }

    template <class Condition>
    bool WaitFor(Condition condition) {
        for (uint32_t start = ExeTimeMs(); !condition(); ExeSleep(1)) {
            if (ExeTimeMs() - start > 20000) return false;
            GcFlushSends();
            TakePosted();
            Step();
        }
        return true;
    }
    bool Sees(Dialog dialog) {
        return WaitFor([&] { return Get(dialog) && FrameIsVisible(Get(dialog)); });
    }
    HFrame Get(int32_t id) const { return FrameGetChild(m_screen, id); }
    HFrame Credentials() const { return FrameGetChild(Get(kLogin), 1); }
    static HFrame Field(HFrame credentials, int32_t id) {  // the fields are children of the dialog's only page
        return FrameGetChild(FrameGetChild(FrameGetChild(credentials, 0), 0), id);
    }
    HFrame Box(Dialog dialog, int32_t id) const { return FrameGetChild(Get(dialog), id); }

    void LogIn(const char16_t* account, const char16_t* password = u"abc") {
        CtlEditSetText(Field(Credentials(), kAccount), account);
        CtlEditSetText(Field(Credentials(), kPassword), password);
        Press(kLogin, 2);
    }
    bool AwaitLogin() {
        return WaitFor([] { return TakeNotices() == "7:6"; });  // kUiLoginFrameLoggedIn
    }
    void Press(Dialog dialog, int32_t button) {
        // Enables the button, because the dialog doesn't notice what CtlEditSetText has done.
        FrameEnable(Box(dialog, button), true);
        CtlBtnActivate(Box(dialog, button));
    }
    void AnswerCard() {
        LogIn(u"all@example.com");
        ASSERT_TRUE(Sees(kValidation));
        FollowLink(kValidation, 3);
        ASSERT_TRUE(WaitFor([&] { return Get(kEula) || Get(kMatrixCard); }));
        if (Get(kEula)) Press(kEula, kEulaAccept);
        ASSERT_TRUE(Sees(kMatrixCard));
        CtlEditSetText(Box(kMatrixCard, kAnswer), u"123");
        Press(kMatrixCard, kCardOk);
        EXPECT_EQ(CtlEditGetTextLength(Box(kMatrixCard, kAnswer)), 0u);
    }
    void FollowLink(Dialog dialog, int32_t text) const { CtlNotify(Box(dialog, text), kCtlTextMlLinkActivated, 1); }
    void Close(Dialog box) { CtlNotify(FrameGetChild(Get(box), 0), kDlgMsgOk); }

    std::optional<QmServers> m_servers;
    HFrame m_screen;
};

TEST_F(UiLogin, TakesEveryStepThatTheServerAsksFor) {
    LogIn(u"All@Example.com");
    ASSERT_TRUE(Sees(kValidation));
    EXPECT_FALSE(FrameIsVisible(Get(kLogin)));
    FollowLink(kValidation, 3);
    ASSERT_TRUE(Sees(kEula));
    Press(kEula, kEulaAccept);
    ASSERT_TRUE(Sees(kMatrixCard));
    CtlEditSetText(Box(kMatrixCard, kAnswer), u"124");
    Press(kMatrixCard, kCardOk);
    ASSERT_TRUE(WaitFor([&] { return Box(kMatrixCard, kCardError) != 0; }));
    CtlNotify(FrameGetChild(Box(kMatrixCard, kCardError), 0), kDlgMsgOk);
    ASSERT_TRUE(Sees(kLogin));
    EXPECT_FALSE(Get(kMatrixCard));
    EXPECT_FALSE(GcAuthLoggedIn());

    // The licence was accepted at the first login, so it doesn't appear again.
    LogIn(u"all@example.com");
    ASSERT_TRUE(Sees(kValidation));
    FollowLink(kValidation, 2);
    ASSERT_TRUE(Sees(kMailSent));
    Close(kMailSent);
    ASSERT_TRUE(Sees(kMatrixCard));
    CtlEditSetText(Box(kMatrixCard, kAnswer), u"123");
    EXPECT_EQ(TakeNotices(), "");
    Press(kMatrixCard, kCardOk);
    EXPECT_TRUE(AwaitLogin());
}

TEST_F(UiLogin, CanBeLeftAtEveryStep) {
    auto leave = [&](Dialog dialog, int32_t button) {
        ASSERT_TRUE(Sees(dialog));
        Press(dialog, button);
        EXPECT_FALSE(Get(dialog));
        ASSERT_TRUE(Sees(kLogin));
        EXPECT_FALSE(GcAuthLoggedIn());
        EXPECT_FALSE(UiCredentialsAreComplete(Credentials())) << "the password is still there";
    };
    LogIn(u"all@example.com");
    leave(kValidation, 4);
    for (const auto& [dialog, button] : {std::pair{kEula, kEulaDecline}, {kMatrixCard, kCardCancel}}) {
        LogIn(u"all@example.com");
        ASSERT_TRUE(Sees(kValidation));
        FollowLink(kValidation, 3);
        if (dialog == kMatrixCard) {
            ASSERT_TRUE(Sees(kEula));
            Press(kEula, kEulaAccept);
        }
        leave(dialog, button);
    }
    LogIn(u"all@example.com");
    ASSERT_TRUE(Sees(kValidation));
    FollowLink(kValidation, 1);
    leave(kChangeEmail, kCancelChange);

    CtlEditSetText(Field(Credentials(), kPassword), u"abc");
    FrameShow(m_screen, false);  // as when another screen appears
    EXPECT_FALSE(UiCredentialsAreComplete(Credentials())) << "the password is still there";
}

// During each step after the login, the player can open the options. They save all preferences of the account.
TEST_F(UiLogin, KnowsThePreferencesDuringTheSteps) {
    PrefSetCallbacks({.saveAccount = [](std::span<const uint8_t> blob) { GcUploadPreferences(blob); }});
    for (bool isStored : {false, true}) {
        PrefsResetRemote();  // as at the start of the game
        LogIn(u"all@example.com");
        ASSERT_TRUE(Sees(kValidation));
        EXPECT_EQ(PrefGetFlag(kPrefHideEffectTips) != 0, isStored);
        PrefSetFlag(kPrefHideEffectTips, true);
        Press(kValidation, 4);
        ASSERT_TRUE(Sees(kLogin));
    }
    PrefSetCallbacks({});
}

TEST_F(UiLogin, CanBeLeftWhenLoggedOut) {
    constexpr int32_t kAgain = 5, kGiveUp = 3;
    LogIn(u"all@example.com");
    ASSERT_TRUE(Sees(kValidation));
    FollowLink(kValidation, 2);
    GcPostEvent(GcPosted::kValidation, GcResult{14});  // logged out
    ASSERT_TRUE(WaitFor([&] { return Box(kValidation, kAgain) != 0; }));
    CtlBtnActivate(FrameGetChild(FrameGetChild(Box(kValidation, kAgain), 0), kGiveUp));
    ASSERT_TRUE(Sees(kLogin));
    EXPECT_FALSE(Get(kValidation));
}

TEST_F(UiLogin, CanBeLeftWhileTheCardIsChecked) {
    AnswerCard();
    CtlNotify(Box(kMatrixCard, kCardWait), kDlgMsgCancel);
    ASSERT_TRUE(Sees(kLogin));
    EXPECT_FALSE(Get(kMatrixCard));

    AnswerCard();
    GcPostEvent(GcPosted::kCodeSubmitted, GcResult{14});  // after this result, the game asks whether to try again
    ASSERT_TRUE(WaitFor([&] { return Box(kMatrixCard, kCardError) != 0; }));
    CtlNotify(Box(kMatrixCard, kCardError), kUiDialogAgreed);
    ASSERT_TRUE(Sees(kLogin));
    EXPECT_FALSE(Get(kMatrixCard));
}

TEST_F(UiLogin, ChangesTheAddressOfAnAccount) {
    constexpr int32_t kAddress = 1, kRepeated = 2, kCurrentPassword = 3, kSubmit = 7, kMessage = 10;
    // This test has no forms to place the fields. Without a size, they couldn't have the focus.
    for (HFrame frame : {Get(kLogin), Credentials(), Field(Credentials(), kAccount), Field(Credentials(), kPassword)})
        FrameSetRect(frame, {}, {300, 30});
    LogIn(u"all@example.com");
    ASSERT_TRUE(Sees(kValidation));
    FollowLink(kValidation, 1);
    ASSERT_TRUE(Sees(kChangeEmail));
    auto submit = [&](const char16_t* address, const char16_t* repeated, const char16_t* password) {
        CtlEditSetText(Box(kChangeEmail, kAddress), address);
        CtlEditSetText(Box(kChangeEmail, kRepeated), repeated);
        CtlEditSetText(Box(kChangeEmail, kCurrentPassword), password);
        Press(kChangeEmail, kSubmit);
    };
    for (const auto& [address, repeated, password] : {std::tuple{u"new@example", u"new@example", u"abc"},
                                                      {u"ALL@example.com", u"ALL@example.com", u"abc"},
                                                      {u"new@example.com", u"now@example.com", u"abc"},
                                                      {u"new@example.com", u"new@example.com", u"wrong"}}) {
        submit(address, repeated, password);
        ASSERT_TRUE(WaitFor([&] { return Box(kChangeEmail, kMessage) != 0; }));
        CtlNotify(FrameGetChild(Box(kChangeEmail, kMessage), 0), kDlgMsgOk);
        EXPECT_EQ(CtlEditGetTextLength(Box(kChangeEmail, kCurrentPassword)), 0u);
    }
    submit(u"new@example.com", u"new@example.com", u"abc");
    ASSERT_TRUE(Sees(kEmailChanged));
    Close(kEmailChanged);
    EXPECT_TRUE(FrameHasFocus(Field(Credentials(), kAccount))) << "the new address would be typed as a password";
    LogIn(u"new@example.com");
    EXPECT_TRUE(Sees(kValidation));
}

TEST_F(UiLogin, SaysWhyItHasFailed) {
    for (const auto& [account, password] :
         {std::pair{u"ana", u"abc"}, {u"ana@example.com", u"abd"}, {u"closed@example.com", u"abc"}}) {
        LogIn(account, password);
        ASSERT_TRUE(WaitFor([&] { return Box(kLogin, 11) != 0; }));
        EXPECT_FALSE(FrameIsEnabled(Get(kLogin)));
        CtlNotify(FrameGetChild(Box(kLogin, 11), 0), kDlgMsgOk);
        EXPECT_TRUE(FrameIsEnabled(Get(kLogin)));
        EXPECT_FALSE(UiCredentialsAreComplete(Credentials()));
    }
    LogIn(u"ana@example.com");
    EXPECT_TRUE(AwaitLogin());
}

TEST_F(UiLogin, BeginsWithTheCommandLinesAccountAndComesBackToTheLast) {
    auto firstSeen = [&] {
        FrameDestroy(m_screen);
        m_screen = FrameCreate(window, kFrFillsParent, 7, UiLoginFrameProc);
        Step();
        return CtlEditGetText(Field(Credentials(), kAccount));
    };
    PrefSetFlag(kPrefRememberAccount, true);
    ParamSetString(kParamEmail, u"all@example.com");
    EXPECT_EQ(firstSeen(), u"all@example.com");
    LogIn(u"ana@example.com");
    ASSERT_TRUE(AwaitLogin());
    EXPECT_EQ(firstSeen(), u"ana@example.com");
}

TEST_F(UiLogin, AsksWhichAccountOfThePortalIsMeant) {
    constexpr int32_t kCancel = 2;
    LogIn(u"ana@example.com");
    GcPostEvent(GcPosted::kLogin, GcLoginResult{.result = kGcChooseAccount, .isPortalError = 1});
    ASSERT_TRUE(Sees(kChooseAccount));
    Press(kChooseAccount, kCancel);
    EXPECT_TRUE(Sees(kLogin));
    TakePosted();  // the first login has ended
    LogIn(u"ana@example.com");
    EXPECT_TRUE(AwaitLogin());
}

TEST_F(UiLogin, LetsPlayersLogInAgainAfterTheyWereLoggedOut) {
    constexpr int32_t kCredentials = 1, kAgain = 2;
    LogIn(u"ana@example.com");
    ASSERT_TRUE(AwaitLogin());
    HFrame dialog = FrameGetChild(UiErrorDialogCreate(window, 8, {GcPosted::kCharacterSelected, 14}), 0);
    HFrame password = Field(FrameGetChild(dialog, kCredentials), kPassword);
    EXPECT_TRUE(FrameHasFocus(password));
    Type(u"abc");
    CtlBtnActivate(FrameGetChild(dialog, kAgain));
    EXPECT_TRUE(WaitFor([] { return TakeNotices() == "8:7"; }));
}

TEST_F(UiLogin, TakesAnotherPasswordWhileCharactersAreChosen) {
    constexpr int32_t kError = 26, kCredentials = 1, kAgain = 2, kReauthError = 5;
    LogIn(u"ana@example.com");
    ASSERT_TRUE(AwaitLogin());
    HFrame characters = FrameCreate(window, kFrFillsParent, 8, FrameDefaultProc);
    UiErrorDialogCreate(characters, kError, UiErrorOf(GcSelectResult{.result = 14}));
    ASSERT_TRUE(WaitFor([&] { return FrameGetChild(characters, kError) != 0; }));
    HFrame dialog = FrameGetChild(FrameGetChild(characters, kError), 0);
    auto logIn = [&](const char16_t* password) {
        CtlEditSetText(Field(FrameGetChild(dialog, kCredentials), kPassword), password);
        FrameEnable(FrameGetChild(dialog, kAgain), true);
        CtlBtnActivate(FrameGetChild(dialog, kAgain));
    };
    FriendSetStatus(FriendStatus::kBusy);
    CtChatEditHistoryAdd(u"hello");
    logIn(u"wrong");
    ASSERT_TRUE(WaitFor([&] { return !FrameIsValid(dialog) || FrameGetChild(dialog, kReauthError); }));
    ASSERT_TRUE(FrameIsValid(dialog)) << "a wrong password is no lost connection";
    CtlNotify(FrameGetChild(FrameGetChild(dialog, kReauthError), 0), kDlgMsgOk);
    EXPECT_FALSE(FrameIsEnabled(Field(FrameGetChild(dialog, kCredentials), kAccount)));
    EXPECT_TRUE(FrameIsEnabled(FrameGetChild(dialog, kAgain))) << "the password stays, for another attempt";
    logIn(u"abc");
    EXPECT_TRUE(WaitFor([&] { return !FrameGetChild(characters, kError); }));
    EXPECT_TRUE(GcAuthLoggedIn());
    EXPECT_EQ(FriendGetStatus(), FriendStatus::kBusy) << "the player's choice";
    EXPECT_TRUE(CtChatEditHistoryOlder()) << "the account is the same";
    CtChatEditClear();
}

TEST_F(UiLogin, ChoosesACharacterOnlyIfItWasPlayedLast) {
    constexpr int32_t kPlay = 7;
    LogIn(u"ana@example.com");
    ASSERT_TRUE(AwaitLogin());
    auto isAnybodyChosen = [this] {
        const HFrame characters = FrameCreate(window, kFrFillsParent, 8, UiChSelectProc);
        const bool isChosen = FrameIsEnabled(FrameGetChild(characters, kPlay));
        FrameDestroy(characters);
        return isChosen;
    };
    EXPECT_TRUE(isAnybodyChosen()) << "the character that was played last";
    GcDeleteCharacter(u"Ada Lovelock");
    ASSERT_TRUE(WaitFor([] {
        GcCharacterInfo last;
        return GcFindCharacter(u"Ada Lovelock", last) && last.status == kGcCharacterDeleted;
    }));
    EXPECT_FALSE(isAnybodyChosen());
}

TEST_F(UiLogin, LeadsToCharactersThatTheArrowKeysChoose) {
    constexpr int32_t kCharacters = 1, kSelector = 21;
    LogIn(u"ana@example.com");
    ASSERT_TRUE(AwaitLogin());
    const HFrame pregame = FrameCreate(window, kFrFillsParent, 8, UiPregameProc, UserWord(UiPregamePage::kCharacters));
    const HFrame characters = FrameGetChild(pregame, kCharacters);
    FrameSetRect(FrameGetChild(characters, kSelector), {}, {1024, 256});  // no form places the selector in this test
    ASSERT_TRUE(WaitFor([&] { return FrameGetAlpha(characters) == 1; }));
    EXPECT_EQ(UiChSelectGetCard(characters), 0);
    Key(kKeyRight);
    EXPECT_EQ(UiChSelectGetCard(characters), 1);
    // Another screen appears and closes again.
    for (const bool isShown : {false, true}) UiPregameSetPageShown(pregame, isShown);
    Key(kKeyLeft);
    EXPECT_EQ(UiChSelectGetCard(characters), 0);
    FrameDestroy(pregame);
}

TEST_F(UiLogin, LetsANewCharacterWithADeletedOnesNamePlay) {
    constexpr int32_t kWaitForPlay = 25;
    LogIn(u"unnamed@example.com");
    ASSERT_TRUE(AwaitLogin());
    GcDeleteCharacter(u"Ana Lee");
    GcRenameCharacter(u"Bo Wren", u"Ana Lee");
    GcCharacterInfo info;
    ASSERT_TRUE(WaitFor([&] { return !GcFindCharacter(u"Bo Wren", info); }));
    const HFrame characters = FrameCreate(window, kFrFillsParent, 8, UiChSelectProc);
    UiChSelectPlay(characters, u"Ana Lee");
    EXPECT_TRUE(FrameGetChild(characters, kWaitForPlay)) << "the login server wasn't asked";
    FrameDestroy(characters);
}

// Some servers also ask for the name of a character, and refuse names that the account no longer has.
TEST_F(UiLogin, OffersTheNameOfACharacterUntilThatIsDeleted) {
    constexpr int32_t kDelete = 12, kDeleteDialog = 15, kRenameDialog = 20, kSelector = 21;
    LogIn(u"unnamed@example.com");
    ASSERT_TRUE(AwaitLogin());
    PrefSetString(kPrefSecurityCharacterName, u"bo wren");  // as the player typed it
    ParamSetString(kParamCharacter, u"Bo Wren");
    const auto expectOffered = [](std::u16string_view name) {
        EXPECT_EQ(PrefGetString(kPrefSecurityCharacterName), name);
        EXPECT_EQ(ParamGetString(kParamCharacter), name);
    };
    const HFrame characters = FrameCreate(window, kFrFillsParent, 8, UiChSelectProc);
    FrameSetRect(FrameGetChild(characters, kSelector), {}, {1024, 256});  // no form places the selector in this test
    const auto finish = [&](int32_t dialog, GcRenameResult* rename) {
        FrameNotifyParent(FrameGetChild(characters, dialog), kUiChDialogDone, rename);
        FrameDestroy(FrameGetChild(characters, dialog));
    };

    UiChSelectPlay(characters, u"Bo Wren");  // this character needs a new name first
    GcRenameCharacter(u"Bo Wren", u"Cy Wren");
    GcCharacterInfo character;
    ASSERT_TRUE(WaitFor([&] { return GcFindCharacter(u"Cy Wren", character); }));
    GcRenameResult rename = {.newName = u"Cy Wren", .oldName = u"Bo Wren"};
    finish(kRenameDialog, &rename);
    for (const char16_t* deleted : {u"Ana Lee", u"Cy Wren"}) {
        expectOffered(u"Cy Wren");
        UiChSelectChoose(characters, deleted);
        CtlBtnActivate(FrameGetChild(characters, kDelete));
        finish(kDeleteDialog, nullptr);
        ASSERT_TRUE(WaitFor([&] { return FrameIsEnabled(characters); }));
    }
    expectOffered(u"");
    FrameDestroy(characters);
}

TEST_F(UiLogin, FullServersEndTheLoginButNotTheGame) {
    constexpr uint32_t kFull = 8;
    constexpr int32_t kCredentials = 1, kAgain = 2, kError = 6;
    LogIn(u"ana@example.com");
    ASSERT_TRUE(AwaitLogin());
    MsCliStart();
    MsCliRequestReturn(false);
    ASSERT_TRUE(WaitFor(MsCliHasJoinedGame));
    const HFrame dialog = FrameGetChild(UiReauthDialogCreate(window, 8), 0);
    CtlEditSetText(Field(FrameGetChild(dialog, kCredentials), kPassword), u"wrong");
    FrameEnable(FrameGetChild(dialog, kAgain), true);
    CtlBtnActivate(FrameGetChild(dialog, kAgain));
    GcPostEvent(GcPosted::kLogin, GcLoginResult{.result = kFull});  // before the server can refuse the password
    ASSERT_TRUE(WaitFor([&] { return FrameGetChild(dialog, kError) != 0; }));
    EXPECT_FALSE(GcAuthLoggedIn());
    for (uint32_t start = ExeTimeMs(); ExeTimeMs() - start < 200; ExeSleep(1)) TakePosted();
    EXPECT_TRUE(MsCliHasJoinedGame());
    GcCharacterInfo info;
    EXPECT_TRUE(GcFindCharacter(u"Ada Lovelock", info)) << "the cards couldn't be played any more";
    MsCliStop();
}

// After some errors, the game asks the player whether to try again.
TEST_F(UiLogin, CanBeRetriedAfterEveryQuestion) {
    for (uint32_t code : {14u, 104u}) {
        LogIn(u"ana@example.com");
        GcPostEvent(GcPosted::kLogin, GcLoginResult{.result = code});
        ASSERT_TRUE(WaitFor([&] { return Box(kLogin, 11) != 0; })) << code;
        GcCancelPending(GcRequest::kLogin);
        TakePosted();
        CtlNotify(Box(kLogin, 11), kUiDialogAgreed);
        EXPECT_TRUE(FrameIsEnabled(Get(kLogin))) << code;
        FrameDestroy(Box(kLogin, 11));
    }
}

TEST_F(UiLogin, SaysWhenTheServerIsLostBetweenTwoSteps) {
    LogIn(u"all@example.com");
    ASSERT_TRUE(Sees(kValidation));
    m_servers.reset();
    ASSERT_TRUE(Sees(kLost));
    EXPECT_FALSE(Get(kValidation));
    EXPECT_TRUE(FrameIsVisible(Get(kLogin)));
}

}  // namespace
