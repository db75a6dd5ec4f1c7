#include <gtest/gtest.h>

#include <atomic>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

#include "Base/rtl/Handle.h"
#include "Base/rtl/Product.h"
#include "Base/rtl/Time.h"
#include "Engine/Event/Evt.h"
#include "Platform/EdReport.h"
#include "Platform/ExeIo.h"

namespace {

std::atomic<uint32_t> s_frames;
std::atomic<uint32_t> s_ends;
int* volatile s_nowhere = reinterpret_cast<int*>(16);

// Stands in for the graphics device.
struct Device : HandleObject {
    ~Device() override { ++s_ends; }
};

class EvtPrograms : public ::testing::Test {
protected:
    EvtPrograms() {
        EvtRegister();
        HandleRec* device = HandleCreate<HandleRec*>(new Device, "Device", 0);
        EvtGrAttach(device);
        HandleClose(device);
    }
};

TEST_F(EvtPrograms, RestBetweenTheirFrames) {
    constexpr uint32_t kFrameMs = 17;
    constexpr uint32_t kFrames = 20;
    EvtSetFrameRate(60);
    uint32_t start = ExeTimeMs();
    std::clock_t work = std::clock();
    EvtRunMain([](const EvtInfo&, const void*) {
        EvtHandlerAdd(EvtType::kFrame, [](const EvtInfo&, const void*) {
            if (++s_frames == kFrames) EvtQuitContext();
        });
    });
    ExeRunMain();
    uint32_t passed = ExeTimeMs() - start;
    double workMs = double(std::clock() - work) * 1000 / CLOCKS_PER_SEC;
    EXPECT_GE(passed, kFrames * kFrameMs);
    EXPECT_LT(workMs, passed * 0.5);
    EXPECT_EQ(s_frames, kFrames);
    EXPECT_EQ(s_ends, 1u);
}

TEST_F(EvtPrograms, QuitAtOnceHoweverLongTheirFrames) {
    EvtSetFrameRate(1);
    EvtRunMain([](const EvtInfo&, const void*) { ++s_frames; });
    while (!s_frames) std::this_thread::yield();
    uint32_t start = ExeTimeMs();
    EvtQuit();
    ExeRunMain();
    EXPECT_LT(ExeTimeMs() - start, 900u);
    EXPECT_EQ(s_ends, 1u);
}

TEST_F(EvtPrograms, StartFromAPollerToo) {
    static const ExePollerProc kStarter = [](uint32_t) {
        ExePollerRemove(kStarter);
        EvtRunMain([](const EvtInfo&, const void*) { EvtQuitContext(); });
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        return kExeNoLimit;
    };
    ExePollerAdd(kStarter);
    ExeRunMain();
    EXPECT_EQ(s_ends, 1u);
}

TEST_F(EvtPrograms, DontStartAfterQuitting) {
    EvtQuit();
    ExeRunMain();
    EvtRunMain([](const EvtInfo&, const void*) { ++s_frames; });
    EXPECT_EQ(s_ends, 1u);
    EXPECT_EQ(s_frames, 0u);
}

TEST_F(EvtPrograms, LeaveOneReportWhenTheyCrash) {
    char folder[] = "/tmp/crash.XXXXXX";
    ASSERT_TRUE(mkdtemp(folder));
    auto crash = [&] {
        EdReportStart();
        ExeSetReportFolder(std::filesystem::path(folder).u16string().c_str());
        EvtRunMain([](const EvtInfo&, const void*) {
            EvtSetMapId(7);
            EvtHandlerAdd(EvtType::kFrame, [](const EvtInfo&, const void*) { *s_nowhere = 1; });
        });
        ExeRunMain();
    };
    EXPECT_EXIT(crash(), ::testing::ExitedWithCode(1), "");
    std::stringstream log;
    log << std::ifstream(std::string(folder) + "/" PUBLISHER ".log").rdbuf();
    std::filesystem::remove_all(folder);
    std::string text = log.str();
    EXPECT_EQ(text.find("*--> Crash <--*"), text.rfind("*--> Crash <--*"));
    EXPECT_NE(text.find("*--> Game Context <--*\r\nMapId: 7\r\nFlags: 0x241\r\nElapsedTime: 00:00:00\r\n"), text.npos)
        << text;
}

}  // namespace
