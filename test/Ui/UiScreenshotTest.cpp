#include <gtest/gtest.h>
#include <unistd.h>

#include <array>
#include <filesystem>
#include <fstream>
#include <string>

#include "Platform/Install/InInstall.h"
#include "Platform/Path.h"
#include "Ui/UiScreenshot.h"

namespace {

TEST(UiScreenshot, GoesOnAfterTheLastNumber) {
    const auto documents = std::filesystem::temp_directory_path() / ("documents." + std::to_string(getpid()));
    std::filesystem::create_directory(documents);
    setenv("XDG_DOCUMENTS_DIR", documents.c_str(), 1);
    std::array<const char*, size_t(InText::kCount)> texts;
    texts.fill("Quellmark");
    InInstallInit(texts);
    auto next = [] {
        char16_t path[kPathSize];
        return UiScreenshotPath(path, kPathSize) ? std::filesystem::path(path) : std::filesystem::path();
    };
    const auto first = next();
    EXPECT_EQ(first.filename(), "qm001.jpg");
    for (const char* name : {"qm005.jpg", "qm006.bmp", "qmx.jpg"}) std::ofstream(first.parent_path() / name);
    EXPECT_EQ(next().filename(), "qm007.jpg");
    for (const char* name : {"qm001.jpg", "qm999.jpg"}) std::ofstream(first.parent_path() / name);
    EXPECT_EQ(next().filename(), "qm002.jpg");
    std::ofstream(first.parent_path() / "qm-01.jpg");  // not a number of the game's
    EXPECT_EQ(next().filename(), "qm002.jpg");
    std::filesystem::remove_all(documents);
}

}  // namespace
