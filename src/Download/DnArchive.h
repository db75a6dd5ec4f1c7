// The data archive beside the program. It is opened before everything else, repaired if necessary, and filled from the
// installation discs.
#pragma once

#include "Engine/Archive/File.h"

// Opens the archive, and makes it the default archive. If the archive can't be opened, tells the player and returns
// false.
bool DnArchiveOpen();
void DnArchiveClose();
HArchive DnArchiveGet();

// Copies the content of the installation discs, if there are any, into the archive. Returns false if the player closes
// the window.
bool DnArchiveInstallFromDisc();
