// Where the sample world's files are, for a program anywhere below the source folder.
#pragma once

#include <filesystem>

inline std::filesystem::path SampleFolder() {
    std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe");
    while (!exists(folder / "sample/content")) folder = folder.parent_path();
    return folder / "sample";
}
