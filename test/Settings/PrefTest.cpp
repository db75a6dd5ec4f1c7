#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "Base/rtl/Str.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Event/EvtContext.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Graphics/GrBackEnd.h"
#include "Engine/Graphics/GrCommand.h"
#include "Platform/Install/InInstall.h"
#include "Settings/PrefData.h"

namespace {

std::string ToHex(std::span<const uint8_t> bytes) {
    std::string text;
    char two[3];
    for (uint8_t byte : bytes) {
        StrPrintfA(two, sizeof two, "%02x", byte);
        text += two;
    }
    return text;
}

std::vector<uint8_t> FromHex(std::string_view text) {
    std::vector<uint8_t> bytes;
    for (size_t i = 0; i + 1 < text.size(); ++i)
        if (text[i] != ' ') bytes.push_back(uint8_t(std::stoi(std::string(text.substr(i++, 2)), nullptr, 16)));
    return bytes;
}

// The changes that the preferences have announced, and the blobs that they have saved.
std::string s_told;
std::vector<std::string> s_saved[2];

template <class Change>
void KeepTold(NoticeListener& listener, UiEventCode<Change> notice) {
    listener.Listen(notice, [notice](const Change& change) {
        char text[64];
        StrPrintfA(text, sizeof text, "%x:%u ", notice.code & 0xFFF, change.index);
        s_told += text;
    });
}

constexpr PrefCallbacks kCallbacks = {
    .saveAccount = [](std::span<const uint8_t> blob) { s_saved[0].push_back(ToHex(blob)); },
    .saveCharacter = [](std::span<const uint8_t> blob) { s_saved[1].push_back(ToHex(blob)); },
    .getHomeRegion = [] { return 0; },
};

class Pref : public ::testing::Test {
protected:
    NoticeListener listener;

    Pref() {
        KeepTold(listener, kPrefFlagChanged);
        KeepTold(listener, kPrefValueChanged);
        KeepTold(listener, kPrefWindowChanged);
        std::filesystem::create_directory(m_folder);
        m_archive = FileArchiveOpen((m_folder / "Qm.dat").u16string().c_str(), kFileRead | kFileWrite);
        FileArchiveSetDefault(m_archive);
        EvtRegister();
        m_context = EvtContextCreate([](const EvtInfo&, const void*) {}, {});
        Step(0);
        PrefsInit();
        PrefSetCallbacks(kCallbacks);
    }
    ~Pref() {
        EvtContextEnd(*m_context);
        FileArchiveSetDefault(nullptr);
        HandleClose(m_archive);
        ExeFileWaitIo(1);
        std::filesystem::remove_all(m_folder);
    }
    void Step(uint32_t ms) { EvtContextStep(*m_context, m_context->lastStepMs + ms); }
    static Array<uint8_t> Write(PrefScope scope) {
        Array<uint8_t> blob;
        PrefWriteBlob(scope, blob);
        return blob;
    }

    std::filesystem::path m_folder = std::filesystem::temp_directory_path() / ("pref." + std::to_string(getpid()));
    HArchive m_archive;
    EvtContext* m_context;
};

TEST_F(Pref, KeepsWhatIsAllowed) {
    EXPECT_EQ(PrefGetValue(kPrefVolMusic), 75u);
    PrefSetValue(kPrefStorageBagPage, 10);
    EXPECT_EQ(PrefGetValue(kPrefStorageBagPage), 0u);
    PrefSetValue(kPrefScreenSizeX, 5);
    EXPECT_EQ(PrefGetValue(kPrefScreenSizeX), 640u);
    PrefSetEnum(kPrefUiScale, 2);
    EXPECT_EQ(PrefGetEnum(kPrefUiScale), 2);
    PrefSetEnum(kPrefUiScale, 7);
    EXPECT_EQ(PrefGetEnum(kPrefUiScale), -1);
    PrefSetString(kPrefEmail, u"Player@example");
    PrefSetString(kPrefEmail, u"player@example");
    EXPECT_EQ(PrefGetString(kPrefEmail), std::u16string(u"Player@example"));
    PrefSetString(kPrefSlotOrder, std::u16string(300, u'a').c_str());
    EXPECT_EQ(StrLenW(PrefGetString(kPrefSlotOrder)), 255u);
    EXPECT_EXIT(PrefSetValue(kPrefVolMusic, 150), ::testing::ExitedWithCode(1), "");
    EXPECT_EXIT(PrefGetFlag(kPrefFlagCount), ::testing::ExitedWithCode(1), "");
}

// The preferences are loaded before the graphics card is known, and adapted to the card later.
TEST_F(Pref, SuitTheGraphicsCard) {
    EXPECT_EQ(PrefGetEnum(kPrefTerrainQuality), 3);
    GrBackEndRegister(GrBackEndKind::kDx8, [](GrDeviceId, std::span<const uint8_t> bytes) {
        const auto& query = GrAs<GrCmdQueryAdapter>(*reinterpret_cast<const GrCommand*>(bytes.data()));
        *query.caps = 0x100;
        *query.videoMemory = 16 << 20;
        return GrDdiResult::kOk;
    });
    PrefsFillUnsetGraphics();
    EXPECT_EQ(PrefGetEnum(kPrefTerrainQuality), 2);
    EXPECT_EQ(PrefGetValue(kPrefTextureLod), 1u);
}

TEST_F(Pref, TellTheInterfaceWhatChanges) {
    s_told.clear();  // drops what was reported at the start
    PrefSetFlag(5, 1);
    PrefSetFlag(5, 7);  // the flag is set already, so this is no change
    PrefSetValue(kPrefChatTab, 0);
    PrefSetWindow(17, {kPrefWindowOpen | kPrefWindowLeft, 10, 20, 110, 220});
    PrefSetWindow(17, {kPrefWindowOpen | kPrefWindowLeft, 10.3f, 20, 110, 219.8f});
    PrefSetWindowOpen(17, true);
    EXPECT_EQ(s_told, "13d:5 13e:2 13f:17 ");
}

TEST_F(Pref, PlaceWindowsAsFramesAre) {
    PrefWindowRecord record{kPrefWindowOpen | kPrefWindowTop | kPrefWindowRight, 1, 2, 3, 4};
    PrefSetWindow(17, record);
    FramePlacement frame = PrefWindowToFrame(record);
    EXPECT_EQ(frame.flags, kFrAnchorTop | kFrAnchorRight);
    EXPECT_TRUE(PrefWindowRecordsEqual(PrefGetWindowMerged(17, frame), record));

    struct {
        float x, y;
        uint32_t anchor;
    } cases[] = {
        {0, 0, kFrAnchorLeft | kFrAnchorBottom}, {450, 450, 0}, {890, 450, kFrAnchorRight}, {450, 890, kFrAnchorTop}};
    for (const auto& [x, y, anchor] : cases) EXPECT_EQ(PrefWindowAnchor({x, y}, {100, 100}, {1000, 1000}), anchor);
}

TEST_F(Pref, TravelInASmallBlob) {
    PrefSetFlag(12, 0);
    EXPECT_EQ(ToHex(Write(PrefScope::kCharacter)),
              "0500"  // version
              "661100"
              "08"
              "c03c000010000004"
              "403c000010000000"  // the flags 6, 7, 10 to 13, 36 and 58; 7 and 58 are clear
              "730000"
              "76010000"
              "77010000");
}

TEST_F(Pref, ComeBackFromTheAccount) {
    constexpr uint32_t kFree = kPrefWindowOpen;
    const PrefWindowRecord windows[] = {
        {kFree | kPrefWindowLeft | kPrefWindowTop, -126, 5, 128, 10},
        {kFree | kPrefWindowRight | kPrefWindowBottom, 300, 5, 127, 1},
        {kPrefWindowTop, -20, 700, 900, 1300},
        {kPrefWindowByForm},
    };
    CommandsByKey keys = PrefGetKeyBindings();
    keys[13] = 200;
    PrefSetKeyBindings(keys);
    PrefSetFlag(85, 1);
    PrefSetValue(kPrefSkillListSortMethod, 3);  // stored as 7
    PrefSetValue(kPrefVote, 32768);
    PrefSetString(kPrefSlotOrder, u"\u0003\u0001");
    for (uint32_t i = 0; i < std::size(windows); ++i) PrefSetWindow(i, windows[i]);
    constexpr uint32_t kClosedByDefault = 61;
    PrefSetWindowOpen(kClosedByDefault, true);
    Array<uint8_t> blob = Write(PrefScope::kAccount);

    PrefsResetRemote();
    EXPECT_EQ(PrefGetValue(kPrefSkillListSortMethod), 0u);
    EXPECT_TRUE(PrefIsWindowDefault(0));
    PrefLoadAccount(blob);
    EXPECT_EQ(PrefGetKeyBindings()[13], 200u);
    EXPECT_EQ(PrefGetFlag(85), 1u);
    EXPECT_EQ(PrefGetValue(kPrefSkillListSortMethod), 3u);
    EXPECT_EQ(PrefGetValue(kPrefVote), 32768u);
    EXPECT_EQ(PrefGetString(kPrefSlotOrder), std::u16string(u"\u0003\u0001"));
    for (uint32_t i = 0; i < std::size(windows); ++i)
        EXPECT_TRUE(PrefWindowRecordsEqual(PrefGetWindow(i), windows[i])) << i;
    EXPECT_TRUE(PrefGetWindowOpen(kClosedByDefault));
    EXPECT_EQ(ToHex(Write(PrefScope::kAccount)), ToHex(blob));

    // A blob that was cut anywhere is read as far as it goes.
    for (uint32_t size = 0; size < blob.Count(); ++size) {
        std::vector<uint8_t> part(blob.Data(), blob.Data() + size);
        PrefLoadAccount(part);
    }
}

// The login server accepts 1024 bytes. Without a limit, a player who has moved most windows couldn't save anything.
TEST_F(Pref, FitIntoTheAccountAfterManyChanges) {
    constexpr uint32_t kMostImportant = 60;
    auto place = [](uint32_t window) {
        return PrefWindowRecord{kPrefWindowOpen | kPrefWindowLeft | kPrefWindowTop, 200, 300, 900,
                                600.f + float(window)};
    };
    CommandsByKey keys;
    keys.fill(200);
    for (uint32_t moved : {kMostImportant, kPrefWindowCount}) {
        PrefSetKeyBindings(keys);
        for (uint32_t i = 0; i < moved; ++i) PrefSetWindow(i, place(i));
        const Array<uint8_t> blob = Write(PrefScope::kAccount);
        EXPECT_LE(blob.Count(), 1024u);
        PrefsResetRemote();
        PrefLoadAccount(blob);
        EXPECT_EQ(PrefGetKeyBindings(), keys);
        for (uint32_t i = 0; i < kMostImportant; ++i)
            EXPECT_TRUE(PrefWindowRecordsEqual(PrefGetWindow(i), place(i))) << i;
    }
}

TEST_F(Pref, ReadWhatEarlierVersionsWrote) {
    struct {
        const char* blob;
        bool isRead;  // whether the blob clears flag 23, which has the number 3 there
    } accounts[] = {
        {"0100 66 3000", true},
        {"0100 6b 01 0da0 66 3000", true},
        {"0200 66 7800 3000", true},
        {"0300 66 02 7800 3000", true},
        {"0300 77 04 00000080 61 0500 0600 66 02 7800 3000", true},  // a window with one compact pair
        {"0700 66 0500 02 7800 3000", true},
        {"0800 66 0500 02 7800 3000", true},
        {"0800 78 0200 ffff 66 0500 02 7800 3000", true},      // an unknown section
        {"0800 6b 0300 01 7501 66 0500 02 7800 3000", false},  // no such key
        {"0000 66 3000", false},
        {"0900 66 0500 02 7800 3000", false},
        {"0200 78", false},
    };
    for (const auto& [blob, isRead] : accounts) {
        PrefSetFlag(23, 1);
        PrefLoadAccount(FromHex(blob));
        EXPECT_EQ(PrefGetFlag(23), !isRead) << blob;
    }
    PrefSetWindowOpen(54, true);
    PrefLoadAccount(FromHex("0700"));
    EXPECT_TRUE(PrefIsWindowDefault(54));

    for (const char* blob : {"0200 00", "0200 00 0da0", "0300 66 0000", "0400 66 3800 0000 77 01 05 60 01020304"}) {
        PrefSetFlag(22, 1);
        PrefLoadCharacter(FromHex(blob));
        EXPECT_EQ(PrefGetFlag(22), 1u) << "this flag belongs to the account";
    }
    PrefLoadCharacter(FromHex("0400 66 4000 0000 6b 01 0da1"));
    EXPECT_EQ(PrefGetFlag(48), 0u);
    EXPECT_EQ(PrefGetKeyBindings()[13], 0xA0u) << "the account's key stays, too";
}

TEST_F(Pref, AreSavedSoonAfterTheFirstChange) {
    PrefSetFlag(0, 1);
    Step(1500);
    PrefSetFlag(1, 1);
    Step(1400);
    EXPECT_EQ(s_saved[0].size(), 0u);
    Step(100);
    EXPECT_EQ(s_saved[0].size(), 1u);
    Step(5000);
    EXPECT_EQ(s_saved[0].size(), 1u);

    PrefSetWindowOpen(60, true);
    Step(10'000);
    EXPECT_EQ(s_saved[0].size(), 1u);
    PrefSetFlag(0, 0);
    PrefSetWindowOpen(60, false);
    Step(1);
    EXPECT_EQ(s_saved[0].size(), 2u);

    PrefSetFlag(0, 1);
    PrefsSavePending(PrefScope::kAccount);  // as when the player logs out
    EXPECT_EQ(s_saved[0].size(), 3u);

    PrefSetFlag(0, 0);
    PrefSetFlag(11, 0);
    PrefsResetRemote();
    Step(5000);
    EXPECT_EQ(s_saved[0].size(), 3u);
    EXPECT_EQ(s_saved[1].size(), 0u);
}

TEST_F(Pref, OfThisComputerOutliveTheGame) {
    PrefSetFlag(kPrefWindowed, 1);
    PrefSetEnum(kPrefUiScale, 2);
    PrefSetValue(kPrefVolMusic, 12);
    PrefSetString(kPrefEmail, u"a, b ;c@example");
    PrefsSavePending();
    PrefAssignFlag(kPrefWindowed, 0);
    PrefAssignEnum(kPrefUiScale, 0);
    PrefAssignValue(kPrefVolMusic, 0);
    PrefAssignString(kPrefEmail, u"");
    PrefLoadLocal();
    EXPECT_EQ(PrefGetFlag(kPrefWindowed), 1u);
    EXPECT_EQ(PrefGetEnum(kPrefUiScale), 2);
    EXPECT_EQ(PrefGetValue(kPrefVolMusic), 12u);
    EXPECT_EQ(PrefGetString(kPrefEmail), std::u16string(u"a, b ;c@example"));
}

struct ChineseDesktop {
    ChineseDesktop() {
        std::filesystem::create_directories(folder / "quellmark");
        std::ofstream(folder / "quellmark/registry") << "[Software/Tovrenic/Quellmark]\nPath=\"/Qm.exe\"\n";
        setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
        setenv("LC_ALL", "zh_CN.UTF-8", 1);
    }
    ~ChineseDesktop() { std::filesystem::remove_all(folder); }

    const std::filesystem::path folder = std::filesystem::temp_directory_path() / ("china." + std::to_string(getpid()));
};
class PrefOnAChineseDesktop : ChineseDesktop, public Pref {};

TEST_F(PrefOnAChineseDesktop, TheLanguageOfChinasServicesIsForInstallationsThere) {
    EXPECT_EQ(PrefGetValue(kPrefLanguage), 0u);
    PrefSetValue(kPrefLanguage, 7);
    PrefsSavePending();
    const std::pair<uint32_t, uint32_t> kLanguages[] = {{0, 0}, {5, 7}, {6, 7}, {2, 0}};
    for (const auto& [territory, language] : kLanguages) {
        InInstallSetTerritory(territory);
        PrefLoadLocal();
        EXPECT_EQ(PrefGetValue(kPrefLanguage), language) << territory;
    }
}

}  // namespace
