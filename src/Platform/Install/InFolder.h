// The folder that the player installs the game into.
#pragma once

#include <string>

#include "Host/HostPath.h"
#include "Platform/Path.h"

void InFolderDefault(char16_t* out, size_t size);  // what to propose

// Lets the player choose another one. False: the player keeps it as it is.
bool InFolderBrowse(char16_t (&path)[kPathSize]);

// Tries the folder out, and tells the player when the game can't go there. The path becomes a full one.
bool InFolderValidate(char16_t (&path)[kPathSize]);
HostError InFolderTestPath(char16_t (&path)[kPathSize]);  // it exists afterwards

void InTell(const std::string& text);  // comes back when the player has read it
