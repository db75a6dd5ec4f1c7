#include <gtest/gtest.h>
#include <unistd.h>

#include "Base/rtl/Crc.h"
#include "Base/rtl/Product.h"
#include "Client/Mission/MsCliContext.h"
#include "Const/ConstColor.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Archive/File.h"
#include "test/Client/GameWorld.h"
#include "test/Const/SampleTables.h"

namespace {

using namespace GameMessages;

constexpr uint32_t kTown = 55, kField = 2, kArena = 3, kHall = 4;
constexpr uint32_t kRecordFile = 11, kCacheFile = 5;
constexpr uint64_t kMinute = 600'000'000;

struct Archive {
    Archive() { FileArchiveSetDefault(handle); }
    ~Archive() {
        HandleClose(handle);
        ExeFileWaitIo(1);
        std::filesystem::remove(path);
    }

    const std::filesystem::path path = std::filesystem::temp_directory_path() / ("mission." + std::to_string(getpid()));
    HArchive handle = FileArchiveOpen(path.u16string().c_str(), kFileRead | kFileWrite);
};

Bytes Entry(uint32_t map, uint32_t instance, bool observes = false) {
    return Message(kNextMap).U32(7).U16(map).U8(instance).U32(1).U8(0).U8(observes);
}
Bytes Manifest(uint32_t kind, uint32_t map, const char* files = "0100 4d000000") {
    return Message(kManifestPhase)
        .U8(1)
        .U16(kManifestBytes)
        .CountedBytes(FromHex(files))
        .U16(kManifest)
        .U8(kind)
        .U16(map)
        .U32(9);
}

class MsCli : public ::testing::Test {
protected:
    MsCli() {
        ConstLoadTable(ConstFile::kMaps, "id\ttype\n55\t13\n2\t2\n3\t3\n4\t4");
        MsCliStart();
    }

    template <class Record>
    void Post(GcPosted id, const Record& record) {
        EvtPost(EvtGetContext(), 0, uint32_t(id), &record, sizeof record);
        m_world.Pass(0);
    }
    void Enter(uint32_t map, uint32_t instance, bool observes = false) {
        MsCliState::Get().connection = {.map = map, .isField = instance};
        Post(GcPosted::kGameConnected, GcGameConnection{});
        m_world.Tell(Entry(map, instance, observes));
        m_world.Sent();
    }
    void Leave(uint32_t reason = kGcCancelled) { Post(GcPosted::kGameLost, reason); }
    std::string Answer(const Bytes& message) { return m_world.Tell(message), m_world.Sent(); }
    // A context's clock can be set only once. So this replaces the clock by that of a new context.
    static void SetDate(uint64_t fileTime) {
        const uint32_t now = TimeGetMs();
        PropContext* other = PropContextCreate(0);
        std::swap(other->slots[kPropTime], PropContextCurrent()->slots[kPropTime]);
        PropContextDestroy(other);
        TimeOverrideSet(now, fileTime);
    }

    static std::vector<uint8_t> Load(uint32_t file) { return FileLoad(FileIdToName(file)); }
    static void Save(uint32_t file, const std::vector<uint8_t>& bytes) {
        FileSave(FileIdToName(file), bytes.data(), uint32_t(bytes.size()));
    }
    static std::string Current(uint8_t firstByte) {
        return Hex(Message(kCurrentMaps).U16(112).U8(firstByte).Zeros(111));
    }

    Archive m_archive;
    GameWorld m_world;
    SampleTables m_tables;
};

TEST_F(MsCli, IsReadyWhenItIsConnectedAndInTheMap) {
    EXPECT_EQ(MsCliGetMapType(), kMapTypeNone);
    Post(GcPosted::kGameConnected, GcGameConnection{.result = kGcUnreachable});  // the first attempt fails
    EXPECT_EQ(Answer(Entry(kTown, 0)), "");
    Post(GcPosted::kGameConnected, GcGameConnection{});
    EXPECT_EQ(m_world.Sent(), Hex(Message(kReady).U16(0)));

    bool knewTheMap = false;
    NoticeListener listener;
    listener.Listen(kMsGameLost, [&] { knewTheMap = MsCliGetMapId() == kTown; });
    Leave();
    EXPECT_TRUE(knewTheMap && MsCliGetMapId() == kMapNone && !MsCliHasJoinedGame());
    Post(GcPosted::kGameConnected, GcGameConnection{});
    EXPECT_EQ(Answer(Entry(kMapNone, 1)), "");
    EXPECT_EQ(Answer(Entry(kArena, 1, true)), Hex(Message(kReady).U16(0)));
    EXPECT_TRUE(MsCliIsObserving() && MsCliGetLastMapId() == kTown);
}

TEST_F(MsCli, AMapThatCantBeLoadedIsDeleted) {
    const Bytes load = Message(kMapToLoad).U32(900).Float(1).Float(2).U16(0).U8(255).U8(0);
    EXPECT_EQ(Answer(load), "") << "the server hasn't named the map";
    Enter(kTown, 0);
    Save(900, {1});
    bool loads = true;
    NoticeListener listener;
    listener.Listen(kMsMapLoad, [&](const MsMapLoad& load, bool& isLoaded) {
        EXPECT_EQ(FileNameGetId(load.fileName), 900u);
        EXPECT_NEAR(load.facing, 6.28319, 1e-4);
        isLoaded = loads;
    });
    EXPECT_EQ(Answer(load), Hex(Message(kMapLoaded).Zeros(16)));
    loads = false;
    EXPECT_EQ(Answer(load), "8f00");
    EXPECT_TRUE(Load(900).empty());
}

TEST_F(MsCli, TheReconnectRecordIsValidForTenMinutesIfUndamaged) {
    constexpr size_t kMinuteAt = 65, kSumAt = 69;
    const GcId key = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
    MsConnection& connection = MsCliState::Get().connection = {.value = 7, .map = 55, .isField = 1, .key = 0x11223344};
    ExeAddrParse(connection.address, u"127.0.0.1", 6112);
    MsCliSetCharacterKey(key);
    SetDate(ExeTimeFileTime() - 8 * 60 * kMinute);  // the computer has slept since the game began
    m_world.Tell(Message(kArrived));
    SetDate(ExeTimeFileTime());  // the next run of the program begins
    const std::vector<uint8_t> record = Load(kRecordFile);
    EXPECT_TRUE(MsCliReconnectRecordMatches(key));
    const std::string build = Hex(Bytes().U32(BuildNumber()));
    EXPECT_EQ(ToHex(std::span(record).first(kMinuteAt)),
              "01" + build +
                  "070000003700000001000000020017e07f000001000000000000000000000000000000004433221100"
                  "000000000102030405060708090a0b0c0d0e0f");
    const uint32_t now = TimeFileTimeToSeconds(ExeTimeFileTime()) / 60;
    for (auto [age, isGood] : {std::pair(-2, false), {11, false}, {9, true}}) {  // the next minute may begin meanwhile
        std::vector<uint8_t> older = record;
        const uint32_t minute = now - uint32_t(age);
        memcpy(&older[kMinuteAt], &minute, sizeof minute);
        const uint32_t sum = CrcCompute(0, older.data(), kSumAt);
        memcpy(&older[kSumAt], &sum, sizeof sum);
        Save(kRecordFile, older);
        EXPECT_EQ(MsCliReconnectRecordMatches(key), isGood) << age;
    }
    for (size_t i = 0; i <= record.size(); ++i) {
        std::vector<uint8_t> damaged = record;
        if (i < record.size())
            damaged[i] ^= 1;
        else
            damaged.push_back(0);
        Save(kRecordFile, damaged);
        EXPECT_EQ(MsCliGetReconnectAddress().family, 0) << i;
    }
    Save(kRecordFile, {record.begin(), record.end() - 1});
    EXPECT_FALSE(MsCliReconnect());
}

TEST_F(MsCli, TheReconnectRecordOutlivesOnlyALostConnection) {
    for (uint32_t reason : {kGcConnectionLost, kGcCancelled}) {
        Enter(kField, 1);
        m_world.Tell(Message(kArrived).U16(kArrived));
        MsCliDeleteReconnectRecord();
        for (int second = 0; second < 61; ++second) m_world.Pass(1000);
        EXPECT_FALSE(Load(kRecordFile).empty());
        Leave(reason);
        EXPECT_EQ(Load(kRecordFile).empty(), reason != kGcConnectionLost);
    }
    for (int second = 0; second < 61; ++second) m_world.Pass(1000);
    EXPECT_TRUE(Load(kRecordFile).empty());
}

TEST_F(MsCli, AGameOfAnotherCharacterKeepsTheReconnectRecord) {
    MsCliSetCharacterKey({1});
    Enter(kField, 1);
    m_world.Tell(Message(kArrived));
    Leave(kGcConnectionLost);
    MsCliSetCharacterKey({2});
    Enter(kTown, 0);
    m_world.Tell(Message(kArrived));
    Leave(kGcCancelled);
    EXPECT_TRUE(MsCliReconnectRecordMatches({1}));
}

// If the next server sends the player on at once, this has to wait until the client has connected.
TEST_F(MsCli, AJourneyGoesOnAfterTheEndOfTheLastGame) {
    Enter(kTown, 0);
    MsCliVisit().travel.waitsForConnection = true;  // MsCliConnect has asked for the next server
    Leave();
    EXPECT_TRUE(MsCliIsTravelPending());
}

TEST_F(MsCli, AJourneyCanBeCancelledAfterTheEndOfTheLastGame) {
    Heard connecting(kMsConnecting);
    Enter(kTown, 0);
    MsCliVisit().travel.waitsForTicket = true;
    Leave();
    MsCliCancelTravel();
    Post(GcPosted::kTicket, GcTicket{.mapId = kTown});
    EXPECT_TRUE(connecting.records.empty());
}

TEST_F(MsCli, ATicketForNoMapFails) {
    Heard ended(kMsTravelEnded);
    Post(GcPosted::kTicket, GcTicket{.result = kGcCancelled});
    Post(GcPosted::kTicket, GcTicket{.mapId = kMapNone});
    ASSERT_EQ(ended.records.size(), 1u);
    EXPECT_EQ(ended.records[0].result, kGcUnreachable);
}

TEST_F(MsCli, ManifestsStoreTheDifferencesBetweenFileIds) {
    using Ids = std::vector<uint32_t>;
    std::vector<uint8_t> bytes = FromHex("03 00 00 01 00 00 FD FE 00 00 FF 00 00 01 00");
    EXPECT_EQ(MsCliManDecode(bytes), (Ids{256, 510, 765, 66301}));
    for (size_t size : {1, 5, 9, 14}) EXPECT_FALSE(MsCliManDecode(std::span(bytes).first(size))) << size;
    EXPECT_EQ(MsCliManDecode(FromHex("0000 01000000 05")), Ids{});
}

TEST_F(MsCli, StaleMapsAreFetchedOneByOneAndRememberedForADay) {
    const Bytes versions = Message(kMapVersions).U8(2).U16(kField).U32(9).U16(kArena).U32(9);
    MsCliSetLanguage(0);  // saves the cache with today's date
    const uint64_t today = TimeGetFileTime();
    Enter(kTown, 0);
    EXPECT_EQ(Answer(Message(kArrived)), Current(0));
    EXPECT_EQ(Answer(Message(kMapVersions).U8(2).U16(kField).U32(9).U16(kMapNone).U32(9)), "");
    EXPECT_EQ(Answer(versions), "97000200");
    EXPECT_EQ(Answer(Manifest(3, kField, "0100 4d00")), "");
    Bytes tooLong = Message(kManifestPhase).U8(1).U16(kManifestBytes).CountedBytes(FromHex("0100 4d000000"));
    for (int i = 0; i < 1024; ++i) tooLong.U16(kManifestBytes).U16(1024).Zeros(1024);
    EXPECT_EQ(Answer(tooLong.U16(kManifest).U8(3).U16(kField).U32(9)), "");
    EXPECT_EQ(Answer(Manifest(3, kField)), "97000300");
    EXPECT_EQ(Answer(Manifest(3, kArena)), Current(0b1100));

    auto again = [&](uint64_t date) {
        Leave();
        Enter(kTown, 0);
        SetDate(date);
        return Answer(Message(kArrived));
    };
    EXPECT_EQ(again(today + 24 * 60 * kMinute), Current(0b1100));
    EXPECT_EQ(again(today + 24 * 60 * kMinute + 1), Current(0));
    EXPECT_EQ(Answer(versions), Current(0b1100));

    const std::vector<uint8_t> cache = Load(kCacheFile);
    std::vector<uint8_t> ofAnotherType = cache;
    ofAnotherType[4] = 3;
    for (const auto& damaged : {ofAnotherType, {cache.begin(), cache.end() - 4}}) {
        Leave();
        Save(kCacheFile, damaged);
        Enter(kTown, 0);
        EXPECT_EQ(Answer(versions), "97000200");
    }
}

TEST_F(MsCli, FetchesGiveWayToMoreUrgentOnes) {
    ConstLoadTable(ConstFile::kSkills, "id\tsecondImage\n1\t77");
    std::vector<uint32_t> images;
    NoticeListener listener;
    listener.Listen(kMsSkillImagesArrived,
                    [&](std::span<const uint32_t> files) { images.assign(files.begin(), files.end()); });
    Enter(kField, 1);
    EXPECT_EQ(Answer(Manifest(2, kField).Add(Manifest(3, kArena))), "");
    EXPECT_EQ(Answer(Manifest(0, kField, "0200 4c000000 00")), "8b00");
    EXPECT_EQ(images, std::vector{77u});
    EXPECT_EQ(Answer(Manifest(3, kArena)), Current(0b1100));
}

TEST(MsManifests, AFetchForEnteringAMapIsNotReplacedByOthers) {
    // Runs in a process of its own: without a server, the download would still be waiting in later tests.
    auto fetchBoth = [] {
        GameWorld world;
        world.Tell(Entry(kTown, 0));
        DnSetEnabled(true);
        world.Tell(Manifest(0, kField).Add(Manifest(2, kArena)));
        _exit(int(MsCliVisit().manifests.fetch->map));
    };
    EXPECT_EXIT(fetchBoth(), ::testing::ExitedWithCode(kField), "");
}

TEST(MsManifests, TravellingCancelsAFetch) {
    auto travel = [] {
        GameWorld world;
        world.Tell(Entry(kTown, 0));
        DnSetEnabled(true);
        world.Tell(Manifest(3, kField));
        const bool wasFetching = MsCliVisit().manifests.fetch.has_value();
        MsCliConnect({.map = kArena}, true);
        _exit(wasFetching && !MsCliVisit().manifests.fetch ? 0 : 1);
    };
    EXPECT_EXIT(travel(), ::testing::ExitedWithCode(0), "");
}

TEST_F(MsCli, AMapIsNotUpToDateIfACinematicInterruptsItsFetch) {
    Enter(kTown, 0);
    DnSuspendHeldRequests();
    EXPECT_EQ(Answer(Manifest(3, kField)), Current(0));
    DnResumeHeldRequests();
    EXPECT_EQ(Answer(Manifest(3, kField)), Current(0b100));
}

TEST_F(MsCli, TheClockIsNeverPutForward) {
    Heard shown(kMsClockShown);
    m_world.Tell(Message(kMissionClock).CountedText(u"").U8(0).U32(59'000).U32(60'000));
    m_world.Pass(999);
    m_world.Tell(Message(kMissionClockCorrected).U32(70'000));
    EXPECT_EQ(MsCliGetClockTime(), 1u);
    m_world.Pass(2);
    EXPECT_EQ(MsCliGetClockTime(), 0u);
    m_world.Tell(Message(kMissionClockCorrected).U32(50'000).U16(kMissionClockStopped).U32(45'000));
    m_world.Pass(500);
    EXPECT_EQ(MsCliGetClockTime(), 15'000u);
    EXPECT_EQ(shown.records.size(), 2u);
}

TEST_F(MsCli, ScoresStopAndResume) {
    auto score = [](uint32_t index, uint32_t flags) {
        return Message(kMatchScore).U8(index).U8(flags).U32(10'000).Zeros(14);
    };
    m_world.Tell(score(1, 2).Add(score(2, 0)));
    m_world.Pass(400);
    EXPECT_EQ(std::pair(MsCliScoreGetTime(1), MsCliScoreGetTime(2)), std::pair(9600u, 0u));
    m_world.Tell(Message(kMatchScoreClockStopped).U8(1).U32(5000));
    m_world.Pass(400);
    m_world.Tell(Message(kMatchScoreClockResumed).U8(1).U32(0));
    m_world.Pass(100);
    EXPECT_EQ(MsCliScoreGetTime(1), 4900u);
}

TEST_F(MsCli, BarsFillByThemselves) {
    auto bar = [](uint32_t index, float rate) {
        return Message(kProgressBarAdded)
            .U8(index)
            .CountedText(u"\x0200")
            .CountedText(u"")
            .U8(255)
            .Float(rate)
            .Float(0.9f)
            .Zeros(8);
    };
    m_world.Tell(bar(0, 0.5f).Add(bar(31, -2)).Add(bar(0, 0)).Add(bar(32, 0)).Add(bar(1, NAN)));
    MsCliProgressAdvance(1);
    const MsProgressBar first = MsCliProgressGet(0).value();
    EXPECT_TRUE(first.value == 1 && first.kind == -1 && first.name && !first.description);
    EXPECT_EQ(MsCliProgressGet(31)->value, 0);
    EXPECT_FALSE(MsCliProgressGet(32) || MsCliProgressGet(1));
}

TEST_F(MsCli, AnnouncementsAreWordedForTheirReader) {
    constexpr uint32_t kGreen = 0xFF00FF00, kRed = 0xFFFF0000, kOwn = 100, kOther = 101;
    std::u16string text;
    uint32_t color;
    NoticeListener listener;
    listener.Listen(kMsBanner, [&](const MsBanner& banner) {
        text = banner.subtitle ? TextConcat(banner.title, banner.subtitle) : banner.title;
        color = banner.color;
    });
    auto side = [](TextId id, TextId team) { return TextEncodeFormat(id, {{kCoded1, TextEncodeId(team)}}); };
    struct Case {
        uint32_t map, observes, kind, key;
        std::u16string text;
        uint32_t color;
    };
    const Case kCases[] = {
        {kField, 0, 2, kOwn, TextEncodeId(2630), kGreen},
        {kField, 0, 2, kOther, TextEncodeId(2631), kRed},
        {kField, 1, 2, kOther, side(2632, 2176), ConstColorGetTeamTextColor(3)},
        {kField, 1, 11, kOwn, side(54747, 3), kRed},
        {kField, 0, 16, kOwn, TextAppendFormat(TextEncodeId(2648), 2652, {{kNum1, 4}}), kGreen},
        {kArena, 0, 16, kOwn, TextEncodeId(2648), kGreen},
        {kField, 0, 16, kOther, u"", 0},
        {kField, 0, 7, 99, u"", 0},
    };
    for (const Case& c : kCases) {
        text.clear();
        color = 0;
        Enter(c.map, 1, c.observes);
        m_world.Tell(Message(kMatchSide).U16(0).U32(kOwn).U8(0).U8(0).U8(0).CountedText(u"A"));
        m_world.Tell(Message(kMatchSide).U16(1).U32(kOther).U8(0).U8(3).U8(0).CountedText(u"B"));
        m_world.Tell(Message(kWinsInARow).U32(4).U16(kMatchAnnouncement).U8(c.kind).U32(c.key));
        EXPECT_TRUE(text == c.text && color == c.color) << &c - kCases;
        Leave();
    }
}

TEST_F(MsCli, MembersAreKnownBeforeTheirDetailsArrive) {
    Enter(kField, 1);
    for (uint32_t index : {4, 2})
        m_world.Tell(Message(kMatchSide).U16(index).U32(100).U8(6).U8(1).U8(0).CountedText(u"A"));
    EXPECT_EQ(std::pair(MsCliMemberFind(100), MsCliMemberFind(100, 1)), std::pair(4u, 2u));
    EXPECT_TRUE(MsCliMemberGetRank(4) == 0 && !MsCliMemberGetGuildDetails(4));
    m_world.Tell(Message(kMatchSidePlayer).U16(4).U32(1).U32(2).CountedText(u"No player"));
    m_world.Tell(Message(kMatchSideGuild)
                     .U16(4)
                     .Add(FromHex("0102030405 0600 07"))
                     .U32(8)
                     .U32(9)
                     .CountedText(u"\x0200")
                     .CountedText(u"ABCDE"));
    EXPECT_EQ(std::u16string(MsCliMemberGetNameText(4)),
              TextEncodeFormat(2654, {{kStr1, u"\x0200"}, {kStr2, u"ABCD"}}));
    EXPECT_EQ(*MsCliMemberGetGuildDetails(4), (MsCape{1, 2, 3, 4, 5, 6, 7}));
    EXPECT_EQ(MsCliMemberGetRating(4), 9u);
}

TEST_F(MsCli, ListsAreServedFromMemoryWhileTheyAreFresh) {
    Heard listed(kMsMatchesListed);
    m_world.Tell(Message(kMatch).U32(8).Zeros(7).U8(1).U8(2).Zeros(9).CountedText(u"Blue"));
    EXPECT_EQ(MsCliObserveCount(), 0u);
    m_world.Tell(Message(kMatchesComplete));
    EXPECT_TRUE(MsCliObserveFind(8)->sides.at(0).flagB);
    auto feat = [](uint32_t index) {
        return Message(kFeat).U16(1).U8(0).U8(2).U8(index).U32(5).CountedText(u"").U8(1).CountedText(u"Ada");
    };
    const Bytes complete = Message(kFeatsComplete).U16(1).U8(2);
    m_world.Tell(feat(1).Add(complete).Add(feat(2)).Add(complete));
    EXPECT_TRUE(!MsCliFeatGet(1, 2, 1) && MsCliFeatGet(1, 2, 2)->names.at(0) == u"Ada");

    const uint32_t start = TimeGetMs();
    for (auto [ms, sent] :
         {std::pair(0, "9300"), {14'999, ""}, {15'000, "9300"}, {59'999, "9300"}, {60'000, "9000010002"}}) {
        TimeOverrideAdvance(start + uint32_t(ms) - TimeGetMs());
        MsCliObserveRefresh();
        MsCliFeatRequest(1, 2);
        EXPECT_EQ(m_world.Sent(), sent) << ms;
    }
    EXPECT_EQ(listed.count, 3u);
}

Bytes Tournament(uint32_t id, uint32_t kind, uint32_t startsIn) {
    return Message(kTournamentAdded)
        .U32(id)
        .U8(kind)
        .U32(500)
        .U32(0)
        .U32(1000)
        .Zeros(8)
        .U32(1000 + startsIn)
        .Zeros(25)
        .U8(1);
}
Bytes Participation(uint32_t id) { return Message(kOwnTournament).U32(id).U16(1).U8(4).CountedText(u"Us"); }

TEST_F(MsCli, PlayersAreRemindedOfTheirPartysNextTournament) {
    Heard reminded(kMsReminder);
    m_world.Tell(Message(kTournamentListBegins));  // the connection is lost before the list ends
    Enter(kTown, 0);
    Leave();
    Enter(kHall, 0);
    m_world.Tell(Message(kTournamentListBegins)
                     .Add(Tournament(0xFFFFFFFF, 1, 60))
                     .Add(Tournament(2, 1, 60))
                     .Add(Tournament(3, 0, 5))
                     .Add(Tournament(4, 1, 1)));
    m_world.Tell(Participation(0xFFFFFFFF).Add(Participation(2)).Add(Participation(3)));
    EXPECT_TRUE(!MsCliTournamentGet(2) && reminded.records.empty());
    m_world.Tell(Message(kTournamentListComplete));
    uint32_t count = 0;
    for (uint64_t cursor = 0; MsCliTournamentNext(cursor) && count < 9;) ++count;
    EXPECT_EQ(count, 4u);
    EXPECT_EQ(std::pair(reminded.records.at(0).tournament, reminded.records.at(0).secondsLeft), std::pair(2u, 60u));
    m_world.Tell(Message(kTournamentRemoved)
                     .U32(2)
                     .U16(kOwnTournamentGone)
                     .U32(0xFFFFFFFF)
                     .U16(0)
                     .U16(kOwnTournamentGone)
                     .U32(3)
                     .U16(1));
    ASSERT_EQ(reminded.records.size(), 3u);
    EXPECT_TRUE(reminded.records[1].tournament == 0xFFFFFFFF && !reminded.records[2].text);
}

TEST_F(MsCli, TheReminderDisappearsWithTheLastTournament) {
    Heard reminded(kMsReminder);
    Enter(kHall, 0);
    m_world.Tell(Tournament(2, 1, 60).Add(Participation(2)));
    ASSERT_TRUE(!reminded.records.empty() && reminded.records.back().text);
    m_world.Tell(Message(kTournamentListBegins).U16(kTournamentListComplete));
    EXPECT_FALSE(reminded.records.back().text);
}

TEST_F(MsCli, PartiesOfATournamentAreAskedForWithTheKnownVersion) {
    m_world.Tell(Tournament(2, 1, 60));
    auto ask = [&](uint32_t afterMs) {
        TimeOverrideAdvance(afterMs);
        return MsCliTournRequestRows(2, 1), m_world.Sent();
    };
    const auto request = [](uint32_t version) {
        return Hex(Message(kListTournamentParties).U32(2).U16(1).U8(version));
    };
    EXPECT_EQ(ask(0), request(0));
    EXPECT_EQ(ask(1999), "");
    m_world.Tell(Message(kTournamentParty)
                     .U16(1)
                     .CountedText(std::u16string(40, u'x'))
                     .CountedText(u"ABCDE")
                     .U16(0xFFFF)
                     .Zeros(29));
    m_world.Tell(Message(kTournamentPartiesComplete).U32(2).U16(1).U8(6));
    const MsTournamentRow& row = *MsCliTournamentGetRow(2, 1, 0);
    EXPECT_TRUE(row.name.size() == 31 && row.tag == u"ABCD" && row.opponent == -1 && row.position == 1);
    EXPECT_EQ(ask(60'000), request(6));
    EXPECT_EQ(ask(60'001), request(0));
}

}  // namespace
