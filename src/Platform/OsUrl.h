// Builds the addresses of the game's web pages, and opens them in the user's browser. Pages are numbered from 1 to 51.
#pragma once

#include <string>
#include <string_view>

#include "Platform/OsLocale.h"

constexpr uint32_t kOsUrlWikiPage = 20;  // the only page whose address takes an argument

void OsUrlSetLanguage(uint32_t language);  // one of OsLanguage; English for any other number

std::string OsUrlBuild(uint32_t page, std::string_view argument = {});
std::string OsUrlOpenSearch(const char16_t* text);  // only returns the address of a wiki search for `text`
std::string OsUrlEncode(std::string_view text);

// Open an address in the browser. Return false if it isn't a web address, or if there is no browser.
bool OsUrlOpenPage(uint32_t page);
bool OsUrlShellOpen(const std::string& address);
bool OsUrlShellOpenW(const char16_t* text);  // also opens a document, given by its full path, but never runs a program
