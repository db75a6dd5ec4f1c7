#include <gtest/gtest.h>

#include <fstream>

#include "Base/rtl/Owned.h"
#include "Download/DnApi.h"
#include "test/Net/File/Player.h"
#include "test/QmServers.h"

namespace {

std::string s_called;

class DnApi : public ::testing::Test {
protected:
    static std::string MakeContent(const std::filesystem::path& folder) {
        std::filesystem::create_directory(folder);
        for (int id = 5001; id <= 5009; ++id) std::ofstream(folder / std::to_string(id)) << "file " << id;
        return "Files.content=" + folder.string();
    }
    bool Has(uint32_t id) { return FileArchiveHasStream(nullptr, id, 0); }
    template <class Condition>
    bool PollUntil(Condition condition) {
        return m_game.WaitUntil([&] {
            DnPoll();
            return condition();
        });
    }
    bool IsIdle() { return FcGetRequestStatus(0) == FcStatus::kDone; }
    static void Request(std::initializer_list<uint32_t> ids, uint32_t flags = 0) { DnRequestFiles(ids, flags); }

    Player m_player;
    QmServers m_servers{{MakeContent(m_player.folder / "content")}};
    Game m_game{m_player, m_servers.port};
};

TEST_F(DnApi, GathersTheRequestsOfAFrame) {
    DnSetMode(DnMode::kWorld);
    Request({5001});
    Request({5002, 5003});
    EXPECT_TRUE(IsIdle());
    Request({5004}, kDnFetchFirst);  // other flags, so the gathered requests are sent first
    EXPECT_FALSE(IsIdle());
    ASSERT_TRUE(PollUntil([&] { return Has(5004) && !DnHasActivity(); }));

    DnSetMode(DnMode::kStartup);  // at startup, downloads needn't leave any time for the game
    EXPECT_TRUE(m_game.WaitUntil([&] { return Has(5001) && Has(5002) && Has(5003); }));
    m_servers.Hang();  // keeps the file from arriving before the check
    Request({5005});
    EXPECT_FALSE(IsIdle());
}

TEST_F(DnApi, CallsBackOnceWhenEverythingIsHere) {
    DnAddIdleCallback([] { s_called += "at once "; }, DnWhen::kArrived);
    EXPECT_EQ(s_called, "at once ");
    Request({5001, 5002});
    DnDoneProc idle = [] { s_called += "idle "; };
    DnDoneProc arrived = [] { s_called += "arrived "; };
    DnDoneProc removed = [] { s_called += "removed "; };
    for (int i = 0; i < 2; ++i) DnAddIdleCallback(idle, DnWhen::kIdle);
    DnAddIdleCallback(removed, DnWhen::kIdle);
    DnAddIdleCallback(arrived, DnWhen::kArrived);
    DnRemoveIdleCallback(removed);
    ASSERT_TRUE(PollUntil([] { return s_called.ends_with("idle "); }));
    DnPoll();
    EXPECT_EQ(s_called, "at once arrived idle ");
    EXPECT_TRUE(Has(5002));
}

TEST_F(DnApi, CallbacksThatAskForMoreWaitForIt) {
    s_called.clear();
    Request({5001});
    DnAddIdleCallback(
        [] {
            Request({5002});
            DnAddIdleCallback([] { s_called += FileExists(5002) ? "here" : "too early"; }, DnWhen::kIdle);
        },
        DnWhen::kArrived);
    ASSERT_TRUE(m_game.WaitUntil([&] { return Has(5001) && IsIdle(); }));
    ASSERT_TRUE(PollUntil([] { return !s_called.empty(); }));
    EXPECT_EQ(s_called, "here");
}

TEST_F(DnApi, UrgentFilesDontWaitForThoseThatStayPackedInTheWorld) {
    ASSERT_TRUE(m_game.Fetch({5009}));  // makes sure that the list of all files has arrived, too
    DnSetMode(DnMode::kWorld);
    s_called.clear();
    Request({5001});
    Request({5002}, kDnFetchFirst);
    DnAddIdleCallback([] { s_called += "idle "; }, DnWhen::kIdle);
    DnAddIdleCallback([] { s_called += FileExists(5002) ? "stored " : "too early "; }, DnWhen::kUrgentStored);
    ASSERT_TRUE(PollUntil([] { return !s_called.empty(); }));
    EXPECT_EQ(s_called, "stored ");
    EXPECT_FALSE(Has(5001));
    DnSetMode(DnMode::kStartup);
    ASSERT_TRUE(PollUntil([] { return s_called == "stored idle "; }));
}

TEST_F(DnApi, InterruptsRequestsForCinematics) {
    ASSERT_TRUE(m_game.Fetch({5009}));  // makes sure that the list of all files has arrived, too
    m_servers.Hang();
    Request({5001, 5002}, kDnFetchInterruptible);
    for (int cinematic = 0; cinematic < 2; ++cinematic) DnSuspendHeldRequests();
    EXPECT_TRUE(IsIdle());
    Request({5003}, kDnFetchInBackground);
    EXPECT_TRUE(IsIdle());
    Request({5004});
    m_servers.GoOn();
    ASSERT_TRUE(PollUntil([&] { return Has(5004); }));
    EXPECT_FALSE(Has(5003));
    DnResumeHeldRequests();
    ASSERT_TRUE(PollUntil([&] { return Has(5001) && Has(5002) && Has(5003); }));

    m_servers.Hang();
    Request({5005}, kDnFetchInterruptible);
    EXPECT_FALSE(IsIdle());
    DnCancelAll();
    EXPECT_TRUE(IsIdle());
}

// A download beside the game may last a whole evening, and the computer may fail before its end.
TEST_F(DnApi, CommitsWhatIsSavedDuringALongDownload) {
    const std::filesystem::path left = m_player.folder / "Left.dat";
    m_servers.Hang();
    Request({5001});
    DnTrackBegin(0);
    m_player.Write(100, "saved meanwhile");
    EXPECT_TRUE(PollUntil([&] {
        copy_file(m_player.folder / "Qm.dat", left, std::filesystem::copy_options::overwrite_existing);
        const Owned archive(FileArchiveOpen(left.u16string().c_str(), kFileRead));
        return archive && FileArchiveHasStream(archive, 100, 0);
    }));
    DnTrackEnd();
}

TEST_F(DnApi, AsksForNothingWhenItIsTurnedOff) {
    DnSetEnabled(false);
    Request({5001}, kDnFetchInterruptible);
    EXPECT_TRUE(IsIdle());
    EXPECT_EQ(DnPollProgress().percent, 100u);
}

TEST(DnApiOffline, WithdrawsRequestsThatWaitForAServer) {
    Player player;
    PropContextSetCurrent(player.context->prop);
    DnSetEnabled(true);
    constexpr uint32_t kFiles[] = {5001};
    DnRequestFiles(kFiles, kDnFetchInterruptible);
    EXPECT_EQ(FcGetRequestStatus(0), FcStatus::kNoServer);
    DnCancelAll();
    EXPECT_EQ(FcGetRequestStatus(0), FcStatus::kDone);
    PropContextSetCurrent(nullptr);
}

}  // namespace
