// The data archive beside the program: opened before everything else, repaired when that is needed, and filled from the
// discs that an installation came with.
#pragma once

#include "Engine/Archive/File.h"

bool DnArchiveOpen();  // it becomes the default one. False: the player knows why
void DnArchiveClose();
HArchive DnArchiveGet();

bool DnArchiveInstallFromDisc();  // true also without discs; false: the player doesn't want to go on
