// Turns the file-server client's counts into the figures that a player sees. The position never jumps: files that were
// nearly there already don't move it, and it follows the bytes without running ahead of the files.
#pragma once

#include "Download/DnApi.h"
#include "Net/File/FcApi.h"

void DnTrackStart(uint32_t flags);
void DnTrackStop();
void DnTrackRelease();  // the position may move from now on
bool DnTrackIsRestricted();
uint64_t DnTrackBytes(FcStatus status, const FcProgress& progress);
DnFigures DnTrackQuery(FcStatus status, const FcProgress& progress);
