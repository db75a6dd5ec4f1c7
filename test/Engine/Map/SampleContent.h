#pragma once

#include <filesystem>

// The folder of the sample's content, which lies somewhere above the tests' own.
inline std::filesystem::path SampleContent() {
    std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe");
    while (!std::filesystem::exists(folder / "sample/content")) folder = folder.parent_path();
    return folder / "sample/content";
}
