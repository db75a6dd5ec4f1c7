// Books: items whose pages are read, and filled with other items. The table of books tells of which kind one is: leaves
// that are turned, a codex, a grid of slots, or a single sheet. One book is open at a time.
#pragma once

#include "Client/Item/ItCliNotices.h"
#include "Engine/Controls/CtlApi.h"

FrameProcedure BkMainProc;
constexpr CtlMessage<void(ItBookOpened)> BkOpen{64};  // the one that is open already is closed
bool BkIsBook(uint32_t item);                         // takes any number
