// The windows with the game's options, opened in a map, and the controls that depend on the game's state.
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlList.h"
#include "Engine/Controls/CtlPage.h"
#include "Net/Client/GcTransaction.h"
#include "Net/Client/GcTravel.h"
#include "Settings/PrefData.h"
#include "Ui/Controls/UiCtlDistrict.h"
#include "Ui/Controls/UiCtlWebLink.h"
#include "Ui/Controls/UiDistrictCounts.h"
#include "Ui/Controls/UiNameCreator.h"
#include "Ui/Options/DlgDev.h"
#include "Ui/Options/UiDevice.h"
#include "Ui/Options/UiOptions.h"
#include "Ui/Options/UiOptionsPage.h"
#include "Ui/Options/UiQuality.h"
#include "Ui/Widgets/UiCtlInput.h"
#include "Ui/Widgets/UiInterfaceState.h"
#include "test/Ui/Game/InGame.h"

namespace {

class Options : public InGame {
protected:
    Options() {
        UiDistrictCountsCreate();
        GrBackEndRegister(GrBackEndKind::kDx9, OfferModes);
    }
    static inline int resets = 0;
    static GrDdiResult OfferModes(GrDeviceId, std::span<const uint8_t> bytes) {
        constexpr GrDisplayMode kModes[] = {{{1280, 720}, 32, 75},
                                            {{640, 480}, 32, 60},
                                            {{1024, 768}, 16, 60},
                                            {{1280, 720}, 32, 60},
                                            {{800, 600}, 32, 60}};
        for (size_t at = 0; at < bytes.size();) {
            const auto& command = *reinterpret_cast<const GrCommand*>(&bytes[at]);
            at += command.size;
            resets += command.op == GrOp::kApplySettings;
            if (command.op != GrCmdEnumMode::kOp) continue;
            const auto& asked = GrAs<GrCmdEnumMode>(command);
            if (asked.index >= std::size(kModes)) return GrDdiResult::kFailed;
            *asked.mode = kModes[asked.index];
        }
        return GrDdiResult::kOk;
    }
    HFrame Open(FrameProc proc, uint32_t style = 0, UserWord param = 0) {
        page = FrameCreate(kFrRoot, style | kFrTopLevel, 9, proc, param);
        FrameSetRect(page, {200, 50}, {560, 660});
        Live(40);
        return page;
    }
    HFrame Get(int32_t id) const { return FrameGetChild(page, id); }
    // Chooses an entry as the player does.
    void Choose(int32_t list, int32_t index) {
        CtlDropListSelect(Get(list), index);
        FrameNotifyParent(Get(list), kCtlDropListChosen, FrameDataFromValue(UserWord(index)));
    }
    ~Options() override {
        if (page) FrameDestroy(page);
        UiDistrictCountsDestroy();
    }
    HFrame page = 0;
};

TEST_F(Options, AKeyMovesToAnotherActionAndBack) {
    enum { kActions = 2, kKeys = 5, kCapture = 8, kBind, kUnbind, kDefaults, kUndo };
    constexpr uint32_t kF12 = kKeyF1 + 11;
    Open(DlgKeyProc);
    CtlFrameListSelect(Get(kActions), kCmdHero4);
    FrameSetFocus(Get(kCapture));
    Press(kF12);
    CtlEditSetText(Get(kCapture), u"F12");  // here, the key's name never arrives
    Press(kKeyEscape);
    EXPECT_FALSE(FrameGetFocus());
    CtlBtnActivate(Get(kBind));
    EXPECT_EQ(PrefGetKeyBindings()[kF12], kCmdHero4);
    EXPECT_FALSE(FrameIsEnabled(Get(kBind)));

    // The preferences only store the low byte of a key's command, but loading them restores the whole command.
    Array<uint8_t> blob;
    PrefWriteBlob(PrefScope::kAccount, blob);
    CtlListSelectRow(Get(kKeys), 0);
    FrameNotifyParent(Get(kKeys), kCtlListRowSelected);
    CtlBtnActivate(Get(kUnbind));
    EXPECT_EQ(PrefGetKeyBindings()[kF12], kF12);
    PrefLoadAccount(blob);
    EXPECT_EQ(PrefGetKeyBindings()[kF12], kCmdHero4);

    CtlBtnActivate(Get(kUndo));
    EXPECT_EQ(PrefGetKeyBindings(), ConstKeyGetTable());
    EXPECT_FALSE(FrameIsEnabled(Get(kDefaults)));
}

TEST_F(Options, TheKeysOfAnActionStaySelectedWhileAnotherIsPressed) {
    enum { kActions = 2, kKeys = 5, kCapture = 8, kUnbind = 10 };
    Open(DlgKeyProc);
    CtlListSelectRow(Get(kKeys), 0);
    FrameNotifyParent(Get(kKeys), kCtlListRowSelected);
    ASSERT_TRUE(FrameIsEnabled(Get(kUnbind)));
    FrameSetFocus(Get(kCapture));
    Press(kKeyF1 + 11);
    EXPECT_TRUE(FrameIsEnabled(Get(kUnbind)));
}

TEST_F(Options, AHandleMovesItsWindowForGood) {
    enum { kReset, kUndo };
    Enter(kTown);
    const Vec2 before = FrameGetPlacement(GmViewGet(kGmMissionProgress)).position;
    Open(DlgCustomizeProc);
    FrameMove(page, {460, 0});
    EXPECT_FALSE(FrameIsEnabled(Get(kReset)));
    const Vec2 grab = {(before.x + 100) / 1024, (before.y + 100) / 768};
    PointAt(grab);
    Hold(kLeft);
    PointAt({grab.x + 64 / 1024.0f, grab.y});
    Live(40);
    Release(kLeft);
    Press(kKeyRight);
    auto moved = [&] { return FrameGetPlacement(GmViewGet(kGmMissionProgress)).position.x - before.x; };
    EXPECT_NEAR(moved(), 65, 0.5f);
    EXPECT_TRUE(FrameIsEnabled(Get(kUndo)));

    FrameDestroy(page);
    Enter(kTown);
    EXPECT_NEAR(moved(), 65, 0.5f);
    Open(DlgCustomizeProc);
    CtlBtnActivate(Get(kReset));
    Live(40);
    EXPECT_NEAR(moved(), 0, 0.5f);
    CtlBtnActivate(Get(kUndo));
    Live(40);
    EXPECT_NEAR(moved(), 65, 0.5f);
}

// When a window is dragged quickly, the mouse's last movement and the release of the button may come in the same step.
TEST_F(Options, ADraggedWindowStaysWhereItWasLastSeen) {
    Enter(kTown);
    auto flick = [&](Vec2 from) {
        PointAt(from);
        Hold(kLeft);
        PointAt({from.x + 32 / 1024.0f, from.y});
        Live(40);
        PointAt({from.x + 64 / 1024.0f, from.y});
        Release(kLeft);
        Live(100);
    };
    Open(UiOptionsProc);
    FrameHandlerPush(page, UiCtlDlgProc, kUiDlgHasTitle);
    FrameInvalidateLayout(page);
    Live(40);
    flick({400 / 1024.0f, 700 / 768.0f});
    EXPECT_NEAR(PrefGetWindow(68).x1, 264, 0.5f);
    FrameDestroy(page);

    const float before = FrameGetPlacement(GmViewGet(kGmMissionProgress)).position.x;
    Open(DlgCustomizeProc);
    FrameMove(page, {460, 0});
    flick({100 / 1024.0f, 500 / 768.0f});
    EXPECT_NEAR(FrameGetPlacement(GmViewGet(kGmMissionProgress)).position.x, before + 64, 0.5f);
}

TEST_F(Options, HandlesLieBehindThePageThatArrangesThem) {
    Enter(kTown);
    Open(DlgCustomizeProc);
    const Vec2 beside = {100 / 1024.0f, 500 / 768.0f}, covered = {230 / 1024.0f, 500 / 768.0f};
    auto isPageAt = [&](Vec2 place) {
        PointAt(place);
        Live(40);
        return FrameContains(page, FrameGetMouseOver());
    };
    EXPECT_TRUE(isPageAt(covered));
    Click(beside);
    EXPECT_FALSE(isPageAt(beside));
    EXPECT_TRUE(isPageAt(covered));
}

TEST_F(Options, PagesSurviveHavingNoRoom) {
    Enter(kTown);
    for (const FrameProc proc : {DlgKeyProc, DlgCustomizeProc, DlgOptAudioProc}) {
        Open(proc);
        for (const Vec2 size : {Vec2{20, 660}, {560, 10}, {1, 1}}) {
            FrameSetSize(page, size);
            Live(40);
        }
        FrameDestroy(page);
    }
    page = 0;
}

TEST_F(Options, AnInvertedBoxClearsItsFlag) {
    Open(DlgOptGeneralProc);
    CtlBtnActivate(Get(8));
    EXPECT_FALSE(PrefGetFlag(kPrefMouseWalks));
    Choose(6, 2);
    EXPECT_EQ(PrefGetChatFilterLevel(), 2u);
}

// A login replaces what is kept with the account.
TEST_F(Options, TheAccountsSwitchesNeedALogin) {
    UiState state = UiState::kLogin;
    NoticeListener listener;
    listener.Listen(kUiQueryState, [&](UiState& answer) { answer = state; });
    Open(DlgOptGeneralProc);
    EXPECT_FALSE(FrameIsEnabled(Get(8)));
    PrefAssignFlag(kPrefMouseWalks, false);
    state = UiState::kCharacters;
    GcNotifyLoginState();
    Live(40);
    EXPECT_TRUE(FrameIsEnabled(Get(8)));
    EXPECT_TRUE(CtlBtnIsChecked(Get(8)));
}

TEST_F(Options, BeforeTheGameTwoPagesAreDisabled) {
    Open(UiOptionsProc, kUiOptionsBeforeGame);
    for (int32_t id = 0; id < 5; ++id) EXPECT_EQ(CtlPageIsPageEnabled(Get(1), id), id < 3);
}

TEST_F(Options, EachLevelOfQualityIsRecognised) {
    for (uint32_t level = 0; level < kUiQualityLevels; ++level)
        EXPECT_EQ(UiQualityNearestLevel(UiQualityOfLevel(level)), level);
    EXPECT_EQ(UiGammaOfSlider(166), 65404u);
    EXPECT_EQ(UiGammaOfSlider(1000), 229376u);
    EXPECT_EQ(UiSliderOfGamma(0), 166);

    MapSetPref(MapPref::kTerrainDetail, 4);  // more than the page offers
    Open(DlgOptGrProc);
    EXPECT_EQ(CtlSliderGetValue(Get(13)), 2);
    FrameNotifyParent(Get(13), kCtlSliderChanged);
    EXPECT_EQ(PrefGetEnum(kPrefTerrainQuality), 1);
    EXPECT_EQ(CtlDropListGetSelection(FrameGetChild(Get(2), 2)), 0);
}

// In a window that fills the screen, Alt+Enter changes the mode, but not the size.
TEST_F(Options, ShowAnotherModeOfTheSameSize) {
    Open(DlgOptGrProc);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kBorderless, 1);
    Event(EvtType::kWindowSize, EvtWindowSize{1024, 768});
    Live(40);
    EXPECT_EQ(CtlDropListGetSelection(Get(5)), 1);
}

// If the list lacked the current size, any choice on this page would switch to a window.
TEST_F(Options, ShowAFullScreenOfASizeThatTheScreenDoesNotList) {
    Open(DlgOptGrProc);
    GrDeviceSetModeSetting(device, GrDevMode::kFullScreen, GrDevSetting::kWidth, 960);
    GrDeviceSetModeSetting(device, GrDevMode::kFullScreen, GrDevSetting::kHeight, 540);
    GrDeviceSetMode(device, GrDevMode::kFullScreen);
    Event(EvtType::kWindowSize, EvtWindowSize{960, 540});
    Live(40);
    EXPECT_EQ(CtlDropListGetSelection(Get(5)), 3);  // between 800 x 600 and 1280 x 720
    FrameDestroy(page);
    Open(DlgOptGrProc);
    EXPECT_EQ(CtlDropListGetSelection(Get(5)), 3);
}

TEST_F(Options, AChoiceChangesNoOtherQuality) {
    constexpr int32_t kAdvanced = 2, kFineCharacters = 16;
    for (GrDevMode mode : {GrDevMode::kWindowed, GrDevMode::kFullScreen})
        GrDeviceSetModeSetting(device, mode, GrDevSetting::kShaderLevel, 0);  // less than the page offers
    PrefSetEnum(kPrefShaderQuality, 0);
    Open(DlgOptGrProc);
    CtlBtnActivate(FrameGetChild(Get(kAdvanced), kFineCharacters));
    EXPECT_TRUE(PrefGetFlag(kPrefPlayerResolution));
    EXPECT_EQ(PrefGetEnum(kPrefShaderQuality), 0);
    EXPECT_EQ(GrDeviceGetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kShaderLevel), 0u);
}

TEST_F(Options, AFullScreenThatIsNotConfirmedGoesBack) {
    enum { kQuestion, kScreens = 5, kRates = 7 };
    Open(DlgOptGrProc);
    ASSERT_EQ(CtlDropListGetCount(Get(kScreens)), 4u);  // two kinds of window, and two sizes
    resets = 0;
    Choose(kScreens, 3);
    EXPECT_EQ(resets, 1) << "a size that no screen has may have been asked for";
    EXPECT_EQ(GrDeviceGetModeSetting(device, GrDeviceGetMode(device), GrDevSetting::kWidth), 1280u);
    EXPECT_EQ(CtlDropListGetItemValue(Get(kRates), 2), 75u);
    Live(14'000);
    EXPECT_EQ(GrDeviceGetMode(device), GrDevMode::kFullScreen);
    Live(2000);
    EXPECT_EQ(GrDeviceGetMode(device), GrDevMode::kWindowed);
    EXPECT_EQ(CtlDropListGetSelection(Get(kScreens)), 0);
    EXPECT_FALSE(Get(kQuestion));
    EXPECT_NE(GrDeviceGetModeSetting(device, GrDevMode::kFullScreen, GrDevSetting::kWidth), 1280u)
        << "Alt+Enter would bring the refused size back";

    Choose(kScreens, 3);
    UiDeviceStoreWindowMode();
    EXPECT_NE(PrefGetValue(kPrefScreenSizeX), 1280u) << "the next start would use a size that may give a black screen";
    FrameDestroy(std::exchange(page, 0));
    EXPECT_EQ(GrDeviceGetMode(device), GrDevMode::kWindowed);
}

TEST_F(Options, TheDistrictListWaitsForCountsOnlyAsLongAsTheyMatter) {
    Open(UiCtlDistrictDropProc);
    UiDistrictSetChoice(page, {55, kGcAnyRegion, 0, 5});
    EXPECT_EQ(CtlDropListGetItemValue(Get(0), CtlDropListGetSelection(Get(0))), 0xFE003005u);
    UiDistrictSetChoice(page, {55, 2, 2, 1});
    std::vector<uint32_t> entries;
    for (int32_t i = 0; i < int32_t(CtlDropListGetCount(Get(0))); ++i)
        entries.push_back(CtlDropListGetItemValue(Get(0), i));
    EXPECT_EQ(entries, (std::vector<uint32_t>{0x02020000, 0x02023001, 0x02000000, 0xFE000000, 0x07122000}));

    FrameNotifyParent(Get(0), kCtlDropListOpened);
    EXPECT_FALSE(FrameIsEnabled(Get(0)));
    UiDistrictSetChoice(page, {1, 2, 2, 1});
    EXPECT_TRUE(FrameIsEnabled(Get(0)));
    UiDistrictSetChoice(page, {55, 2, 2, 1});
    FrameNotifyParent(Get(0), kCtlDropListOpened);
    EXPECT_FALSE(FrameIsEnabled(Get(0))) << "the first request still has no answer";
    FrameBroadcast(kUiMapDistrictCountArrived, {55, 2});
    EXPECT_TRUE(FrameIsEnabled(Get(0)));
    for (GcRequest unanswered : {GcRequest::kDistrictCounts, GcRequest::kLogin}) GcCancelPending(unanswered);
}

TEST_F(Options, AChosenDistrictStaysChosenUntilItsCountArrives) {
    static uint32_t s_number = 0;
    const HFrame window = Open([](const FrameMsg& msg, void* data, void* result) -> UserWord {
        if (msg.code == kFrChildNotify && FrameData<FrNotify>(data).code == kUiDistrictChosen)
            s_number = FrameData<UiDistrictChoice>(FrameData<FrNotify>(data).data).number;
        return FrameDefaultProc(msg, data, result);
    });
    page = FrameCreate(window, 0, 0, UiCtlDistrictDropProc);
    UiDistrictSetChoice(page, {55, 2, 2, 1});
    UiDistrictCountsRequest(55, 2);
    Choose(0, 1);
    EXPECT_EQ(s_number, 1u);
    page = window;
    for (GcRequest unanswered : {GcRequest::kDistrictCounts, GcRequest::kLogin}) GcCancelPending(unanswered);
}

TEST_F(Options, TheSelectorOfDistrictsSendsThePlayerOff) {
    UiDistrictChoice wanted = {};
    NoticeListener listener;
    listener.Listen(kUiTravelToDistrict, [&](const UiDistrictChoice& choice) { wanted = choice; });
    const HFrame drop = Open(UiCtlDistrictDropProc, kUiDistrictTravels);
    UiDistrictSetChoice(drop, {55, 0, 0, 1});
    Choose(0, int32_t(CtlDropListGetCount(Get(0))) - 1);
    page = Get(1);
    Choose(4, 2);  // Asia
    Choose(3, 2);  // Japanese
    CtlBtnActivate(Get(0));
    page = drop;
    EXPECT_EQ(std::tuple(wanted.map, wanted.region, wanted.language, wanted.number), std::tuple(55u, 4, 0u, 0u));
    EXPECT_FALSE(FrameIsEnabled(Get(0)));
    FrameBroadcast(kUiConnectCancelled);
    EXPECT_TRUE(FrameIsEnabled(Get(0)));
}

TEST_F(Options, LinksLeadToTheirArticles) {
    std::string opened;
    NoticeListener listener;
    listener.Listen(kUiOpenUrl, [&](const std::string& address) { opened = address; });
    auto address = [&] { return CtlTextBtnActivate(Get(0)), opened; };
    Open(UiCtlWebLinkProc);
    UiWebLinkSetMap(page, {2, true});
    EXPECT_TRUE(address().ends_with("Game_link:Explorable_2")) << opened;
    UiWebLinkSetGuild(page, (std::u16string(31, u'한') + u" %s").c_str());
    EXPECT_TRUE(address().ends_with("%ED%95%9C_%25s")) << opened;
    UiWebLinkSetQuest(page, 1440);
    EXPECT_EQ(address(), OsUrlBuild(4));
}

TEST_F(Options, ANameIsAcceptedWhenItKeepsAllRules) {
    Open(UiNameCreatorProc, 0, UserWord(GmNameKind::kCharacter));
    for (auto [name, isGood] : {std::pair{u"Ada", false}, {u"Ada Wren", true}, {u"Ada Wr3n", false}}) {
        CtlEditSetText(Get(1), name);
        FrameNotifyParent(Get(1), kCtlEditChanged);
        EXPECT_EQ(UiNameCreatorIsAcceptable(page), isGood);
    }
}

TEST_F(Options, AnEditBoxKeepsTheFocusOnlyAfterTheKeysInItsFlags) {
    FrameHandlerSetFlags(Open(UiCtlEditLoseFocusProc), UiCtlEditLoseFocusProc, kUiEditKeepsAfterEnter, 0);
    FrameSetFocus(page);
    Press(kKeyEnter);
    EXPECT_TRUE(FrameHasFocus(page));
    Press(kKeyEscape);
    EXPECT_FALSE(FrameHasFocus(page));
}

TEST_F(Options, TheDevelopersSlidersShowWhatTheySet) {
    Open(DlgDevSoundProc);
    CtlSliderSetValue(Get(10), 200);
    FrameNotifyParent(Get(10), kCtlSliderChanged);
    EXPECT_EQ(CtlTextGetText(Get(12)), u"DefMinDist: 60.00'");
    FrameDestroy(page);
    Open(DlgDevTextProc);
    EXPECT_TRUE(CtlFrameListGetItem(Get(0), 44));
}

TEST(InterfaceState, GoesBackTheWayItCame) {
    UiInterfaceState state(10, 2);
    state.SetNext(5);
    EXPECT_EQ(state.GoNext(), 5);
    EXPECT_FALSE(state.Replace(5));
    EXPECT_TRUE(state.Replace(7));
    EXPECT_EQ(state.GoBack(), 2);
    EXPECT_EQ(state.GetNext(), 7);
    EXPECT_EQ(state.GetBack(), UiInterfaceState::kNone);
}

}  // namespace
