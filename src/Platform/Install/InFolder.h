// The folder that the player installs the game into.
#pragma once

#include <string>

#include "Host/HostPath.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Path.h"

void InFolderDefault(char16_t* out, size_t size);  // the folder to suggest

// Lets the player choose a different folder. Returns false if the player cancels.
bool InFolderBrowse(char16_t (&path)[kPathSize]);

// Tests whether the game can be installed into the folder, and tells the player if it can't. Makes `path` a full path.
bool InFolderValidate(char16_t (&path)[kPathSize]);
HostError InFolderTestPath(char16_t (&path)[kPathSize]);  // makes the folder, and leaves it there

void InTell(InText title, const std::string& text);  // returns when the player has read the text
