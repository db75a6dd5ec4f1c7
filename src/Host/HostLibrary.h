// Libraries that come with the content, not with the program.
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
