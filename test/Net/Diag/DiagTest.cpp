#include <SDL2/SDL.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include "Base/rtl/Product.h"
#include "Host/HostWindow.h"
#include "Net/Diag/Diag.h"
#include "Platform/Install/InInstall.h"
#include "test/Host/Screen.h"

namespace {

bool IsShown(const char* window) {
    return std::system(("xdotool search --onlyvisible --name " + std::string(window) + " >/dev/null").c_str()) == 0;
}

std::string ReadFile(const std::string& path) {
    std::stringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

class Diag : public ::testing::Test {
protected:
    Diag() {
        std::filesystem::create_directories(folder + "/Quellmark");
        setenv("XDG_DOCUMENTS_DIR", folder.c_str(), 1);
        const char* texts[size_t(InText::kCount)];
        std::ranges::fill(texts, "Quellmark");
        static std::once_flag s_isInstallReady;
        std::call_once(s_isInstallReady, [&] { InInstallInit(texts); });
    }
    ~Diag() override { std::filesystem::remove_all(folder); }

    // The servers are on this computer, where nobody answers.
    void FindServers() {
        std::ofstream hosts(folder + "/hosts");
        for (const char* name : {"Auth1", "File1", "File2"})
            hosts << "127.9.9.9 " << name << '.' << kServerDomain << '\n';
        setenv("QM_HOSTS", (folder + "/hosts").c_str(), 1);
    }
    // The program that opens documents writes their paths to a file instead.
    void ReplaceViewer() {
        std::ofstream(folder + "/xdg-open") << "#!/bin/sh\necho \"$1\" >" << folder << "/opened\n";
        std::filesystem::permissions(folder + "/xdg-open", std::filesystem::perms::owner_all);
        setenv("PATH", (folder + ":" + getenv("PATH")).c_str(), 1);
    }

    Screen screen;
    const std::string folder = std::filesystem::temp_directory_path() / ("diag." + std::to_string(getpid()));
};

TEST_F(Diag, HidesTheGameMeanwhile) {
    HostWindow* game = HostWindowCreate("Game", {0, 0, 640, 480}, 0);
    EXPECT_TRUE(IsShown("Game"));
    std::thread user([&] {
        while (!IsShown("Quellmark")) continue;
        EXPECT_FALSE(IsShown("Game"));
        while (IsShown("Quellmark")) screen.Use("search --name Quellmark windowfocus key Escape sleep 0.2");
    });
    DiagRun(game);
    user.join();
    EXPECT_TRUE(IsShown("Game"));
    HostWindowClose(game);
}

void CloseEveryWindow() {
    for (uint32_t id = 1; id < 10; ++id) {
        SDL_Event event = {.window = {.type = SDL_WINDOWEVENT, .windowID = id, .event = SDL_WINDOWEVENT_CLOSE}};
        SDL_PushEvent(&event);
    }
}

// It makes no difference whether the player uses the button, Escape or the window's own close button.
TEST_F(Diag, OpensTheReportWhenTheFinishedDialogIsClosed) {
    FindServers();
    ReplaceViewer();
    const std::string report = folder + "/Quellmark/NetworkDiag.log";
    std::thread user([&] {
        while (ReadFile(report).find("Test complete") == std::string::npos) usleep(50'000);
        usleep(300'000);
        CloseEveryWindow();
    });
    DiagRun();
    user.join();
    for (int i = 0; i < 100 && ReadFile(folder + "/opened").empty(); ++i) usleep(50'000);
    EXPECT_EQ(ReadFile(folder + "/opened"), report + '\n');
}

}  // namespace
