#include <gtest/gtest.h>

#include <fstream>
#include <optional>
#include <random>

#include "Net/File/DnBloat.h"
#include "Net/File/FcDep.h"
#include "test/Net/File/Player.h"
#include "test/QmServers.h"

namespace {

class FcClient : public ::testing::Test {
protected:
    FcClient() {
        std::filesystem::create_directory(m_content);
        Serve("13290", "hello, file\n");
        Serve("13291", "needed");
    }
    void Serve(const std::string& name, const std::string& text) { std::ofstream(m_content / name) << text; }
    std::string Content() const { return "Files.content=" + m_content.string(); }

    Player m_player;
    std::filesystem::path m_content = m_player.folder / "content";
};

}  // namespace

TEST_F(FcClient, FetchesWhatIsNeededAndOnlyOnce) {
    QmServers servers({Content(), "Needs.13290=13291"});
    {
        Game game(m_player, servers.port);
        ASSERT_TRUE(game.Fetch({13290, 999999}));
        EXPECT_EQ(m_player.Read(13290), "hello, file\n");
        EXPECT_EQ(m_player.Read(13291), "needed");
        FcProgress progress;
        EXPECT_EQ(FcGetProgress(progress), FcStatus::kDone);
        EXPECT_EQ(progress.totalFiles, 3u);  // including the dependency list
        EXPECT_EQ(progress.filesWithoutTransfer, 0u);
    }
    Game game(m_player, servers.port);
    ASSERT_TRUE(game.Fetch({13290, 13291}));
    FcProgress progress;
    FcGetProgress(progress);
    EXPECT_EQ(progress.totalFiles, 0u);
    EXPECT_EQ(progress.totalReceived, 0u);
}

TEST_F(FcClient, StoresLaterWhatTheGameHasNoTimeFor) {
    QmServers servers({Content()});
    {
        Game game(m_player, servers.port);
        FcSetTransferMode({.minGroupToUnpack = kFcUrgent, .sparesComputer = true, .sparesLine = true});
        uint32_t ids[] = {13290};
        FcRequestFiles(ids, kFcNormal);
        FcProgress progress;
        ASSERT_TRUE(game.WaitUntil([&] { return FcGetProgress(progress), progress.arrivedFiles == 2; }));
        EXPECT_EQ(m_player.Read(13290), "none");
    }
    Game game(m_player, servers.port);
    ASSERT_TRUE(game.Fetch({13290}));
    EXPECT_EQ(m_player.Read(13290), "hello, file\n");
    FcProgress progress;
    FcGetProgress(progress);
    EXPECT_EQ(progress.totalReceived, 0u);
}

// In the world, a map isn't stored before the next loading screen. The test's map is larger than the memory for waiting
// files.
TEST_F(FcClient, AMapThatWaitsDoesntHoldUpOthers) {
    const std::vector<uint32_t> mapId = {14000};
    std::string map = "ffvt\x03";
    for (std::minstd_rand noise; map.size() < 12 << 20;) map += char(noise() >> 8);
    Serve(std::to_string(mapId[0]), map);
    std::vector<uint32_t> ids;
    for (uint32_t id = 20000; id < 20100; ++id) {
        Serve(std::to_string(id), "small");
        ids.push_back(id);
    }
    QmServers servers({Content()});
    Game game(m_player, servers.port);
    FcSetTransferMode({.minGroupToUnpack = kFcUrgent, .sparesComputer = true, .sparesLine = false});
    FcRequestFiles(mapId, kFcUrgent);
    FcRequestFiles(ids, kFcNormal);
    FcProgress progress;
    EXPECT_TRUE(game.WaitUntil([&] { return FcGetProgress(progress), progress.arrivedFiles == ids.size() + 2; }));
}

// A map that can't be expanded is fetched again. It may arrive when the game thread has already ended its jobs.
TEST_F(FcClient, AMapMayArriveAfterTheGamesEnd) {
    static bool s_hasFailed;
    s_hasFailed = false;
    DnBloatSetExpander(DnBloatKind::kMap, [](uint32_t, DnBloatBytes, Array<uint8_t>&, DnBloatJob*) {
        s_hasFailed = true;
        return false;
    });
    std::string map = "ffvt\x03";
    for (std::minstd_rand noise; map.size() < 1 << 20;) map += char(noise() >> 8);
    Serve("14000", map);
    QmServers servers({Content()});
    Game game(m_player, servers.port);
    FcRequestFiles(std::array{14000u}, kFcUrgent);
    ASSERT_TRUE(game.WaitUntil([] { return s_hasFailed; }));
    EvtDispatchEvent(*m_player.context, {.type = EvtType::kQuit});
    FcProgress progress;
    EXPECT_TRUE(game.WaitUntil([&] { return FcGetProgress(progress), progress.totalReceived > 2 * map.size(); }));
}

TEST_F(FcClient, CancelledFilesDontHoldUpOthers) {
    std::vector<uint32_t> ids;
    for (uint32_t id = 20000; id < 20080; ++id) {
        Serve(std::to_string(id), std::string(20000, char(id)));
        ids.push_back(id);
    }
    QmServers servers({Content(), "Needs.20079=20078"});
    Game game(m_player, servers.port);
    FcProgress progress;
    for (int time = 0; time < 3; ++time) {
        uint32_t all = FcRequestFiles(ids, kFcNormal);
        game.WaitUntil([&] { return FcGetProgress(progress), progress.totalFiles > ids.size(); });
        FcCancelRequest(all);
        EXPECT_EQ(FcGetRequestStatus(all), FcStatus::kDone);
        ASSERT_TRUE(game.Fetch({time ? ids[uint32_t(time)] : 20079}, kFcNormal | kFcWithoutDependencies));
    }
    ASSERT_TRUE(game.WaitUntil([&] { return FcGetProgress(progress) == FcStatus::kDone; }));
}

// No list may name the player's own files, neither to replace nor to remove them.
TEST_F(FcClient, TheServersCantTouchThePlayersFiles) {
    m_player.Write(2, "the login server");
    for (const char* list : {"00000000  35750000 eb330000 02000000 00000000  36750000 02000000 00000000"
                             "02000000 ec330000 00000000",
                             "00000000  33750000 ea330000 00000000"}) {
        Serve("4097.hex", list);
        bool isFirst = list[10] == '3' && list[11] == '5';
        QmServers servers({Content(), isFirst ? "Files.list=30001" : "Files.list=30002"});
        Game game(m_player, servers.port);
        ASSERT_TRUE(game.Fetch({13290, 13291, 13292, 2}));
        EXPECT_EQ(m_player.Read(2), "the login server");
        EXPECT_EQ(m_player.Read(13290), isFirst ? "none" : "hello, file\n");
        EXPECT_EQ(m_player.Read(13291), isFirst ? "needed" : "none");  // the second list has dropped it
    }
}

// For example, a map that the player has visited only once. It changes, and later the servers drop it.
TEST_F(FcClient, DroppedFilesLeaveNoOldVersionBehind) {
    const auto play = [&](uint32_t id, const std::string& setting) {
        QmServers servers({Content(), setting});
        Game game(m_player, servers.port);
        return game.Fetch({id});
    };
    ASSERT_TRUE(play(13290, "Files.lacks=0"));
    Serve("13290", "a newer version");
    ASSERT_TRUE(play(13291, "Files.lacks=0"));
    ASSERT_TRUE(play(13291, "Files.lacks=13290"));
    Array<ArchiveListRecord> streams;
    ExeFileArchiveList(FileGetArchiveObject(m_player.archive), streams);
    for (const ArchiveListRecord& stream : streams) EXPECT_LT(stream.highestId, kFcReplaced);
}

// Without the dependency list, no file can be requested. So the client keeps asking for the list, but with pauses.
TEST_F(FcClient, ABrokenDependencyListIsFetchedAgain) {
    m_player.Write(30001, "torn");
    std::vector<std::string> settings = {Content(), "Files.list=30001", "Listen.address=127.0.0.1,127.0.0.2,127.0.0.3",
                                         "Files.faultFile=4097", "Files.fault=torn"};
    std::optional<QmServers> servers(settings);
    Game game(m_player, servers->port);
    const uint32_t ids[] = {13290}, request = FcRequestFiles(ids, kFcNormal);
    auto waitFor = [&](FcStatus status) {
        return game.WaitUntil([&] { return FcGetRequestStatus(request) == status; });
    };
    ASSERT_TRUE(waitFor(FcStatus::kNoServer));  // other states may be too short to be seen
    const std::string first = servers->WaitFor("file 4097");
    servers->WaitFor("file 4097");
    EXPECT_NE(servers->WaitFor("file 4097"), first);  // this request goes to another server, or over a new connection

    settings.back() = "Listen.port=" + std::to_string(servers->port);
    servers.emplace(settings);
    ASSERT_TRUE(waitFor(FcStatus::kDone));
    EXPECT_EQ(m_player.Read(13290), "hello, file\n");
}

TEST_F(FcClient, GoesOnWithoutFilesThatKeepArrivingDamagedUntilTheyAreRepaired) {
    m_player.Write(13290, "the older one");
    QmServers servers({Content(), "Files.fault=checksum", "Files.faultFile=13290", "Files.faults=3"});
    Game game(m_player, servers.port);
    ASSERT_TRUE(game.Fetch({13290, 13291}));
    EXPECT_EQ(m_player.Read(13290), "the older one");
    EXPECT_EQ(m_player.Read(13291), "needed");
    for (int time = 0; time < 3; ++time) servers.WaitFor("file 13290");
    EXPECT_FALSE(servers.SkipLog("file 13290"));
    EXPECT_TRUE(game.WaitUntil([&] { return game.Fetch({13290}) && m_player.Read(13290) == "hello, file\n"; }));
}

TEST_F(FcClient, GoesOnWithoutWhatCantBeExpanded) {
    DnBloatSetExpander(DnBloatKind::kTexture,
                       [](uint32_t, DnBloatBytes, Array<uint8_t>&, DnBloatJob*) { return false; });
    Serve("13290", "VTEX, but no picture");
    QmServers servers({Content()});
    Game game(m_player, servers.port);
    for (int time = 0; time < 2; ++time) ASSERT_TRUE(game.Fetch({13290, 13291}));
    EXPECT_EQ(m_player.Read(13290), "none");
    EXPECT_EQ(m_player.Read(13291), "needed");
}

TEST_F(FcClient, KeepsTheOlderVersionOfWhatCantBeExpanded) {
    DnBloatSetExpander(DnBloatKind::kTexture,
                       [](uint32_t, DnBloatBytes, Array<uint8_t>&, DnBloatJob*) { return false; });
    Serve("13290", "VTEX, but no picture");
    m_player.Write(13290, "a picture");
    ExeFileArchiveAlias(FileGetArchiveObject(m_player.archive), 20001, 13290);
    QmServers servers({Content()});
    for (int start = 0; start < 2; ++start) {
        Game game(m_player, servers.port);
        ASSERT_TRUE(game.Fetch({13290}));
        for (uint32_t id : {13290u, 20001u}) {
            EXPECT_EQ(m_player.Read(id), "a picture") << start;
            EXPECT_EQ(m_player.Read(id | kFcReplaced), "none") << start;
        }
    }
}

// Each fault comes once; then the same file must come from another server, or from the same one again.
class HostileServer : public FcClient, public ::testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(Faults, HostileServer,
                         ::testing::Values("sizes", "checksum", "endless", "cut", "unknown", "unasked"),
                         [](const auto& info) { return std::string(info.param); });

TEST_P(HostileServer, OnlyCostsTime) {
    QmServers servers({Content(), "Listen.address=127.0.0.1,127.0.0.2,127.0.0.3", "Files.faultFile=13290",
                       "Files.faults=1", std::string("Files.fault=") + GetParam()});
    Game game(m_player, servers.port);
    ASSERT_TRUE(game.Fetch({13290}));
    EXPECT_EQ(m_player.Read(13290), "hello, file\n");
    for (int time = 0; time < 2; ++time) servers.WaitFor("file 13290");
}
