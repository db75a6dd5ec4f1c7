// Letters: a source names the weight and the height of a line in pixels, "medium 16", and the builder makes a glyph
// file for each of the game's ranges of letters (ConstFontGetRanges).
#pragma once

#include <filesystem>
#include <string>

std::string FontsCompile(const std::filesystem::path& path, uint32_t part);
