// Letters: a source names the weight and the height of a line in pixels, "medium 16", and the builder makes a glyph
// file for each range of letters.
#pragma once

#include <filesystem>
#include <string>

constexpr struct {
    char32_t first, end;
} kFontsRanges[] = {{33, 127},        {161, 256},       {256, 384},       {0x400, 0x460},   {0x2010, 0x2027},
                    {0x3001, 0x3100}, {0x4E2D, 0x4E2E}, {0x4F53, 0x4F54}, {0x6587, 0x6588}, {0x65E5, 0x65E6},
                    {0x672C, 0x672D}, {0x7B80, 0x7B81}, {0x7E41, 0x7E42}, {0x8A9E, 0x8A9F}, {0x9AD4, 0x9AD5},
                    {0xAD6D, 0xAD6E}, {0xC5B4, 0xC5B5}, {0xD55C, 0xD55D}};  // as ConstFontGetRanges
std::string FontsCompile(const std::filesystem::path& path, uint32_t part);
