// Addresses of the game's web pages, and the way to the user's browser. Pages are known by their number, 1 to 51.
#pragma once

#include <string>
#include <string_view>

#include "Platform/OsLocale.h"

constexpr uint32_t kOsUrlWikiPage = 20;  // the only one that takes an argument

void OsUrlSetLanguage(uint32_t language);  // one of OsLanguage; English for any other number

std::string OsUrlBuild(uint32_t page, std::string_view argument = {});
std::string OsUrlOpenSearch(const char16_t* text);  // the address of a search for it
std::string OsUrlEncode(std::string_view text);

// False: it isn't a web address, or there is no browser.
bool OsUrlOpenPage(uint32_t page);
bool OsUrlShellOpen(const std::string& address);
bool OsUrlShellOpenW(const char16_t* text);  // shows a document too, given by its full path, but never runs a program
