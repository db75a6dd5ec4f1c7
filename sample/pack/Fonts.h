// Makes fonts. A source names the weight and the line height in pixels, such as "medium 16". It is compiled into a
// glyph file for each of the game's character ranges (ConstFontGetRanges). `fileIndex` is the index of the range.
#pragma once

#include <filesystem>
#include <string>

std::string FontsCompile(const std::filesystem::path& path, uint32_t fileIndex);
