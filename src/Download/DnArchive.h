// The data archive beside the program: opened before everything else, repaired if necessary, and filled from the
// installation discs.
#pragma once

#include "Engine/Archive/File.h"

bool DnArchiveOpen();  // makes it the default archive. False: it can't be opened, and the player has seen a message
void DnArchiveClose();
HArchive DnArchiveGet();

bool DnArchiveInstallFromDisc();  // also true if there are no discs. False: the player has closed the window
