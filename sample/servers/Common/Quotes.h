// Finds a typing mistake in the settings and accounts that people write for the servers. Profile.h explains the format.
// Texts with several lines, as in the news, would count as mistakes.
#pragma once

#include <string>

// Throws an exception that names the line if a quotation mark has no partner in the same line: the value would go on up
// to the next mark in the file, and take in whole sections. Without such a file, does nothing.
void CheckQuotes(const std::u16string& path);
