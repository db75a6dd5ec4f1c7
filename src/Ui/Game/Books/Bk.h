// Books: items with pages that the player can read, and fill with other items. The table of books (ConstBook) says what
// kind of book it is: one with leaves to turn, a codex, a grid of slots, or a single sheet. One book is open at a time.
#pragma once

#include "Client/Item/ItCliNotices.h"
#include "Engine/Controls/CtlApi.h"

FrameProcedure BkMainProc;
constexpr CtlMessage<void(ItBookOpened)> BkOpen{64};  // if this book is already open, closes it
bool BkIsBook(uint32_t item);                         // `item` needn't exist
