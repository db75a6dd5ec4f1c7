// Libraries that come with the content, and those that other programs need from the system.
#pragma once

#include <cstdint>
#include <span>
#include <string>

// Loads a library from memory. It is never written to the disk, where somebody could replace it. On failure, returns
// null, with the reason in `error`.
struct HostLibrary;
HostLibrary* HostLibraryLoad(std::span<const uint8_t> bytes, std::string& error);
void* HostLibraryFind(HostLibrary* library, const char* function);  // null: the library doesn't have it
void HostLibraryUnload(HostLibrary* library);

// Returns what the system lacks to load this program: libraries, versions of them, or functions in them. Each is a line
// of its own. Empty: the program can be loaded. The program isn't run.
std::string HostLibraryFindMissing(const std::string& program);
