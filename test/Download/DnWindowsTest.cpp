// The windows that appear before the game's own, or instead of them, with real keys.
#include <SDL2/SDL_events.h>
#include <gtest/gtest.h>

#include <functional>
#include <future>
#include <random>

#include "Download/Alert.h"
#include "Download/DnSplash.h"
#include "Download/DnTrack.h"
#include "Platform/ExeIo.h"
#include "Platform/OsUrl.h"
#include "test/Host/Screen.h"
#include "test/Net/File/Player.h"
#include "test/QmServers.h"
// The last one, because it defines very common names.
#include "test/Host/Monitor.h"

namespace {

class DnWindows : public ::testing::Test {
protected:
    DnWindows() { OsUrlSetLanguage(0); }

    // Types the keys into the window that `show` opens, and returns the result of `show`. The pointer rests in the
    // middle of the screen, and so on the window, for longer than it takes to give a link the focus.
    template <class Show>
    auto Answer(const std::string& keys, Show show) {
        auto hand = std::async(std::launch::async, [&] {
            m_screen.Use("search --sync --onlyvisible --name Quellmark windowfocus --sync sleep 0.6");
            m_screen.Use("key " + keys);
        });
        return show();
    }

    Screen m_screen;
};

TEST_F(DnWindows, ReturnThePlayersAnswer) {
    auto ask = [] { return AlertAsk("The card is not supported.", "Do you want to continue?", 2); };
    EXPECT_TRUE(Answer("Return", ask));
    EXPECT_FALSE(Answer("Tab space", ask));
    Answer("Return", [] { AlertShow("No driver.", 1); });
    Answer("Return", [] { DnErrorShow("Unable To Connect\n\nTry again."); });
    for (bool isUninstall : {false, true}) {
        auto choose = [=] { return DnStartupDialog(u"\\games\\Qm.exe", isUninstall); };
        EXPECT_EQ(Answer("Return", choose), isUninstall ? DnChoice::kReinstall : DnChoice::kRun);
        EXPECT_EQ(Answer("Up Return", choose), DnChoice::kUninstall);
    }
}

TEST(Alert, GoesToTheTerminalWithoutAScreen) {
    auto tell = [] {
        OsUrlSetLanguage(0);
        for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(variable);
        AlertShow("No driver.", 1);
        ExeQuit();
        std::exit(ExeRunMain());
    };
    EXPECT_EXIT(tell(), testing::ExitedWithCode(1), "No driver.\nhttp");
}

TEST_F(DnWindows, DontDelayTheEndOfTheProgram) {
    auto end = [] {
        std::thread system([] {
            ExeSleep(300);
            OsWindowEndRunLoops();
        });
        for (int i = 0; i < 2; ++i) AlertShow("No driver.", 1);
        system.join();
        std::_Exit(3);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(3), "");
}

// While the server can't be reached, a message covers the progress. The player's answer ends the program.
TEST_F(DnWindows, SayThatThereIsNoServer) {
    const Player player;
    const std::unique_ptr<DnSplash> splash = DnUpdateSplash();
    const FcProgress none{};
    EXPECT_TRUE(splash->Update(FcStatus::kNoServer, none));
    EXPECT_TRUE(Answer("Return", [&] {
        while (splash->Update(FcStatus::kNoServer, none)) usleep(10'000);
        return !splash->CanApplyNewExe();
    }));
}

// While files keep arriving damaged, the program waits for good ones, and the window says why.
TEST_F(DnWindows, SayThatFilesAreDamaged) {
    const Player player;
    const std::unique_ptr<DnSplash> splash = DnUpdateSplash();
    auto shows = [&](std::string_view text) {
        usleep(250'000);  // the window isn't updated more often
        splash->Update(FcStatus::kDone, {});
        return std::ranges::count(splash->controls, text, &DnControl::text) == 1;
    };
    EXPECT_TRUE(shows("Loading"));
    splash->getsDamagedFiles = true;
    EXPECT_TRUE(shows("Download failed!"));
    splash->getsDamagedFiles = false;
    EXPECT_TRUE(shows("Loading"));
}

// The first files may arrive while the window opens. These files don't count for the speed.
TEST_F(DnWindows, MeasureOnlyWhatArrivesAfterTheyOpen) {
    constexpr uint32_t kFirst = 5001, kFiles = 2;
    Player player;
    const std::filesystem::path content = player.folder / "content";
    std::filesystem::create_directory(content);
    for (uint32_t id = kFirst; id < kFirst + kFiles; ++id) {
        std::string noise(500'000, 0);  // doesn't compress
        std::ranges::generate(noise, [random = std::minstd_rand(id)]() mutable { return char(random() >> 8); });
        std::ofstream(content / std::to_string(id)) << noise;
    }
    QmServers servers({"Files.content=" + content.string()});
    Game game(player, servers.port);
    uint32_t program;
    game.WaitUntil([&] { return FcGetServerInfo(program) == FcStatus::kDone; });
    servers.Hang();  // keeps files from arriving before the window opens
    FcProgress progress;
    std::function<void()> arrive = [&] {
        servers.GoOn();
        game.WaitUntil([&] {
            FcGetProgress(progress);
            return progress.totalReceived > 0;
        });
    };
    const SDL_EventFilter atOpening = [](void* then, SDL_Event*) {
        (*static_cast<std::function<void()>*>(then))();
        return 0;
    };
    SDL_AddEventWatch(atOpening, &arrive);
    DnSplashRun({.isInstalled = true, .wantsEverything = true});
    SDL_DelEventWatch(atOpening, &arrive);
    DnFigures figures;
    for (uint32_t id = kFirst; id < kFirst + kFiles; ++id) {
        FileArchiveRemoveId(nullptr, id);
        game.Fetch({id});
        const FcStatus status = FcGetProgress(progress);
        figures = DnTrackQuery(status, progress);
    }
    EXPECT_GT(figures.bytesPerSecond, 0u);
}

// Players leave while a long update runs, and their monitor falls asleep. The game can only open its window when the
// monitor is on again.
TEST_F(DnWindows, StayOpenWhileTheMonitorSleeps) {
    IgnoreLeaks();
    Player player;
    std::filesystem::create_directory(player.folder / "content");
    QmServers servers({"Files.content=" + (player.folder / "content").string()});
    Game game(player, servers.port);
    uint32_t program;
    game.WaitUntil([&] { return FcGetServerInfo(program) == FcStatus::kDone; });
    std::atomic<bool> isOn = true;
    auto hand = std::async(std::launch::async, [&] {
        m_screen.Use("search --sync --onlyvisible --name Quellmark");
        PlugMonitor(isOn = false);
        servers.GoOn();
        sleep(1);  // long enough for the update to end
        PlugMonitor(isOn = true);
    });
    servers.Hang();  // the update only ends after the monitor has been switched off
    DnSplashRun({.isInstalled = true, .wantsEverything = true});
    EXPECT_TRUE(isOn);
}

}  // namespace
