// Libraries that come with the content, not with the program.
#pragma once

#include <cstdint>
#include <span>
#include <string>

// Loads the bytes of a library. It never lies on the disk, where somebody could exchange it. Null: why is in `error`.
struct HostLibrary;
HostLibrary* HostLibraryLoad(std::span<const uint8_t> bytes, std::string& error);
void* HostLibraryFind(HostLibrary* library, const char* function);  // null: it has none of this name
void HostLibraryUnload(HostLibrary* library);
