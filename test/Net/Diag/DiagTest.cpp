#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "Host/HostWindow.h"
#include "Net/Diag/Diag.h"
#include "Platform/Install/InInstall.h"
#include "test/Host/Screen.h"

namespace {

bool IsShown(const char* window) {
    return std::system(("xdotool search --onlyvisible --name " + std::string(window) + " >/dev/null").c_str()) == 0;
}

TEST(Diag, HidesTheGameMeanwhile) {
    Screen screen;
    const std::string folder = std::filesystem::temp_directory_path() / ("diag." + std::to_string(getpid()));
    setenv("XDG_DOCUMENTS_DIR", folder.c_str(), 1);
    const char* texts[size_t(InText::kCount)];
    std::ranges::fill(texts, "Quellmark");
    InInstallInit(texts);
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
    std::filesystem::remove_all(folder);
}

}  // namespace
