// Expands model files from the compact form that content tools write to the one that is loaded. This happens once,
// after the download or when the file is first opened. The functions keep nothing between calls, so any thread may call
// them.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"

// Creates the other archive streams of file `id` from `source`, its compact form. Returns false if a part of the source
// couldn't be expanded; the streams then lack it. With `job`, the pictures of a file are left to a second call.
bool MdlBloat(uint32_t id, ByteCursor source, void** job = nullptr);
bool MdlBloatDownload(uint32_t id, ByteCursor source, Array<uint8_t>& out, void** job);  // MdlBloat as a DnBloatProc

// Expands only the pictures. Returns false if the file has none.
bool IMdlDecompUnpackUiImpostor(uint32_t id);
