#include <gtest/gtest.h>

#include "Base/compress/CmpIo.h"
#include "Base/rtl/Crc.h"
#include "Net/File/FcJob.h"
#include "test/Net/File/Player.h"

namespace {

constexpr FcVersion kNew = {20002, 13290};

class FcJobs : public ::testing::Test {
protected:
    // Stores a file under several names.
    void Store(std::vector<uint32_t> names, const std::string& text) {
        m_player.Write(names[0], text);
        for (uint32_t name : names) ExeFileArchiveAlias(m_archive, name, names[0]);
    }

    Player m_player;
    ExeFileArchive* m_archive = FileGetArchiveObject(m_player.archive);
};

std::span<const uint8_t> Bytes(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

}  // namespace

TEST_F(FcJobs, KeepTheOlderVersionUntilTheNewOneIsThere) {
    struct Case {
        std::vector<uint32_t> names;
        uint32_t olderId;
    };
    for (const Case& c : {
             Case{{13290, 20001}, 20001}, Case{{13290}, 13290},
             Case{{13290, 20003}, 13290},                              // the servers have withdrawn 20003
             Case{{9000, 13290, 20001}, 20001},                        // 9000 is another file
             Case{{13290 | kFcReplaced, 20001 | kFcReplaced}, 20001},  // an earlier run has set the old version aside
         }) {
        Store(c.names, "old");
        EXPECT_EQ(FcVersionSetOldAside(m_archive, kNew), c.olderId);
        EXPECT_EQ(m_player.Read(c.olderId | kFcReplaced), "old");
        m_player.Write(kNew.fileId, "new");
        FcVersionMakeCurrent(m_archive, kNew);
        EXPECT_TRUE(FcVersionIsCurrent(m_archive, kNew));
        EXPECT_EQ(m_player.Read(13290), "new");
        EXPECT_EQ(m_player.Read(c.olderId | kFcReplaced), "none");
        ExeFileArchiveRemove(m_archive, 13290);
        ExeFileArchiveRemove(m_archive, 20002);
    }
}

TEST_F(FcJobs, UnpackWhatTheyStore) {
    std::string older, newer;
    for (int i = 0; i < 20000; ++i) older += char(i * i >> 5);
    newer = "a new beginning" + older.substr(3000);
    for (bool isDifference : {true, false}) {
        Store({13290, 20001}, older);
        FcJob job(kNew, 0, FcVersionSetOldAside(m_archive, kNew));
        if (!isDifference) job.olderId = 0;
        FcDownload& download = job.download;
        download.fileId = kNew.fileId;
        download.size = uint32_t(newer.size());
        download.checksum = CrcCompute(CrcCompute(0, newer.data(), newer.size()), &kNew.fileId, 4);
        download.data.SetCount(download.size);
        download.packedSize = CmpCompress(download.data, Bytes(newer), Bytes(isDifference ? older : ""));
        download.data.SetCount(download.packedSize);
        ASSERT_LT(download.packedSize, isDifference ? 1000u : download.size);

        FcJobResult result;
        while ((result = FcJobRun(job, m_archive, {})) == FcJobResult::kWaits) ExeSleep(1);
        EXPECT_EQ(result, FcJobResult::kStored);
        EXPECT_EQ(m_player.Read(13290), newer);
        ExeFileArchiveRemove(m_archive, 13290);
        ExeFileArchiveRemove(m_archive, 20002);
    }
}

TEST(FcFailuresOfFile, MakeAFileCountAsMissingForLongerEachTime) {
    FcFailuresOfFile failures;
    constexpr FcFailureLimit kLimit = {3, 100};
    EXPECT_FALSE(failures.Add(kLimit, 0) || failures.Add(kLimit, 10) || failures.HasGivenUp(10));
    EXPECT_TRUE(failures.Add(kLimit, 20) && failures.HasGivenUp(119));
    EXPECT_FALSE(failures.HasGivenUp(120));
    EXPECT_TRUE(failures.Add(kLimit, 500) && failures.HasGivenUp(699));
    EXPECT_FALSE(failures.HasGivenUp(700));
    for (int i = 0; i < 20; ++i) failures.Add(kLimit, 1000);
    EXPECT_FALSE(failures.HasGivenUp(1'000'000));  // the server's file may be repaired at any time
    EXPECT_TRUE(failures.MayRecover());
    failures.Add({2, UINT32_MAX}, 1'000'000);  // the file has arrived undamaged, but can't be used
    EXPECT_FALSE(failures.MayRecover());
}
