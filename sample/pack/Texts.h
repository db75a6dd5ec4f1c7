// Makes the game's string files from a source for each language.
//
//     # The first texts.
//     23 OK
//     1307..1315 This account is closed.     for these numbers, unless they have a line of their own
//     else 1000000-english.texts             a source for missing texts; there may be several
//
// The texts are UTF-8, with "\n" for a line break. TextTag.h and TextExpand.h explain the codes in them.
#pragma once

#include <filesystem>
#include <string>

constexpr uint32_t kTextsFiles = 99;  // per language
std::string TextsCompile(const std::filesystem::path& path, uint32_t fileIndex);
