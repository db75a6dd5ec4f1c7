// The game's wording: a source for each language, from which the builder makes its string files.
//
//     # The first texts.
//     23 OK
//     1307..1315 This account is closed.     for those of these numbers that have no line of their own
//     else 1000000-english.texts             where to look for what is missing; there may be several
//
// The texts are UTF-8, with "\n" for a line break. TextTag.h and TextExpand.h tell what else stands in them.
#pragma once

#include <filesystem>
#include <string>

constexpr uint32_t kTextsFiles = 99;
std::string TextsCompile(const std::filesystem::path& path, uint32_t part);
