// Turns the counts of the file-server client into the progress that a player sees. The progress bar never jumps: files
// that were already on the disk don't move it, and it follows the received bytes without running ahead of the stored
// files.
#pragma once

#include "Download/DnApi.h"
#include "Net/File/FcApi.h"

void DnTrackStart(uint32_t flags);
void DnTrackStop();
void DnTrackRelease();       // ends kDnTrackBarStopped: the progress moves again
bool DnTrackIsRestricted();  // whether kDnTrackPlayerWaits is set
// Commits the archive every few seconds. Call it in each frame, unless you call DnTrackQuery, which does it, too.
void DnTrackCommitIfDue();
uint64_t DnTrackBytes(FcStatus status, const FcProgress& progress);  // since DnTrackStart; 0 while there is no server
DnFigures DnTrackQuery(FcStatus status, const FcProgress& progress);
