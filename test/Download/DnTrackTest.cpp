#include <gtest/gtest.h>

#include <cmath>

#include "Base/rtl/Time.h"
#include "Download/DnTrack.h"
#include "Platform/ExeIo.h"
#include "test/Net/File/Player.h"

namespace {

class DnTrack : public ::testing::Test {
protected:
    DnTrack() { DnTrackStart(0); }
    ~DnTrack() { DnTrackStop(); }
    DnFigures Query() { return DnTrackQuery(FcStatus::kServing, progress); }

    Player player;
    FcProgress progress{};
};

TEST_F(DnTrack, FollowsTheBytesOfOneFile) {
    constexpr uint32_t kSize = 1'000'000;
    progress = {.currentFileSize = kSize, .totalFiles = 1};
    uint32_t last = 0;
    for (uint32_t bytes = 0; bytes <= kSize; bytes += kSize / 100) {
        progress.currentFileReceived = bytes;
        progress.totalReceived = bytes;
        DnFigures figures = Query();
        EXPECT_NEAR(figures.position, 4095.0 * bytes / kSize, 8);
        EXPECT_GE(figures.position, last);
        EXPECT_EQ(figures.phase, DnPhase::kDownloading);
        EXPECT_EQ(figures.filesLeft, 1);
        last = figures.position;
    }
    progress.arrivedFiles = 1;
    EXPECT_EQ(Query().phase, DnPhase::kUnpacking);
    progress.doneFiles = 1;
    DnFigures figures = Query();
    EXPECT_EQ(figures.position, 4096u);
    EXPECT_EQ(figures.percent, 100u);
    EXPECT_EQ(figures.phase, DnPhase::kLoading);
}

TEST_F(DnTrack, DoesntCountFilesThatAreThere) {
    progress = {.arrivedFiles = 900, .filesWithoutTransfer = 900, .doneFiles = 900, .totalFiles = 1000};
    EXPECT_LE(Query().percent, 2u);
}

TEST_F(DnTrack, WaitsUntilTheFilesAreKnown) {
    progress.mayGrow = true;
    DnFigures figures = Query();
    EXPECT_EQ(figures.position, 0u);
    EXPECT_EQ(figures.filesLeft, -1);

    DnTrackStart(kDnTrackBarStopped);
    progress = {.arrivedFiles = 1, .doneFiles = 1, .totalFiles = 2, .totalReceived = 5'000'000'000};
    figures = Query();
    EXPECT_EQ(figures.position, 0u);
    EXPECT_EQ(figures.bytes, 5'000'000'000u);
    DnTrackRelease();
    EXPECT_GT(Query().position, 0u);
}

TEST_F(DnTrack, MeasuresTheRateOfTheLastMoments) {
    constexpr int kMoments = 8;  // the rate covers this many queries
    constexpr uint32_t kBytes = 1'000'000;
    progress = {.currentFileSize = 1'000'000'000, .totalFiles = 1};
    uint32_t before[1 + kMoments], after[1 + kMoments], rate = 0;
    for (int i = 0; i <= kMoments; ++i) {
        progress.totalReceived += kBytes;
        before[i] = TimeGetRealMs();
        rate = Query().bytesPerSecond;
        after[i] = TimeGetRealMs();
        ExeSleep(20);
    }
    const uint32_t most = after[kMoments] - before[1], least = before[kMoments] - after[1];
    constexpr double kBytesPerSecond = 1000.0 * kBytes * (kMoments - 1);
    EXPECT_GE(rate, std::floor(kBytesPerSecond / most));
    EXPECT_LE(rate, std::ceil(kBytesPerSecond / least));
    ExeSleep(most);
    EXPECT_LT(Query().bytesPerSecond, rate * 3 / 4);
}

}  // namespace
