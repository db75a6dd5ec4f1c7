// Where the sample world's files are, for a program anywhere below the source folder.
#pragma once

#include <filesystem>
#include <stdexcept>

inline std::filesystem::path SampleFolder() {
    std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe");
    while (!exists(folder / "sample/content")) {
        if (!folder.has_relative_path()) throw std::runtime_error("the program isn't below the source folder");
        folder = folder.parent_path();
    }
    return folder / "sample";
}
