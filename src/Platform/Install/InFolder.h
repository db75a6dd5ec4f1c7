// Chooses and tests the folder for the installation of the game.
#pragma once

#include <string>

#include "Host/HostPath.h"
#include "Platform/Path.h"

void InFolderDefault(char16_t* out, size_t size);  // returns the folder to suggest

// Lets the player choose a different folder. Returns false if the player cancels.
bool InFolderBrowse(char16_t (&path)[kPathSize]);

// Tests whether the game can be installed into the folder, and tells the player if it can't. Changes `path` to a full
// path.
bool InFolderValidate(char16_t (&path)[kPathSize]);
HostError InFolderTestPath(char16_t (&path)[kPathSize]);  // makes the folder, and doesn't remove it again

void InTell(const std::string& text);  // returns when the player has read the text
