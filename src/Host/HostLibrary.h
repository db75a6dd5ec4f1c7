// Loads libraries that come with the game's content, not with the program.
#pragma once

#include <cstdint>
#include <span>
#include <string>

// Loads a library from memory. The library is never written to the disk, where somebody could replace it. If the
// library can't be loaded, returns null, and the reason in `error`.
struct HostLibrary;
HostLibrary* HostLibraryLoad(std::span<const uint8_t> bytes, std::string& error);
void* HostLibraryFind(HostLibrary* library, const char* function);  // null: the library doesn't have this function
void HostLibraryUnload(HostLibrary* library);
