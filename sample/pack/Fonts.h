// Letters: a source names the weight and the height of a line in pixels, "medium 16", and the builder makes a glyph
// file for each range of letters.
#pragma once

#include <filesystem>
#include <string>

constexpr struct {
    char32_t first, end;
} kFontsRanges[] = {{33, 127}, {161, 256}, {256, 384}};  // the languages of Europe
std::string FontsCompile(const std::filesystem::path& path, uint32_t part);
