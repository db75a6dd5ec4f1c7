// Finds a typing mistake in the files that people write for the servers: settings, accounts and news. Profile.h
// explains their format.
#pragma once

#include <string>

// Throws an exception that names the line if a quotation mark has no partner in the same line: the value would go on up
// to the next mark in the file, and take in whole sections. Without such a file, does nothing.
void CheckQuotes(const std::u16string& path);
