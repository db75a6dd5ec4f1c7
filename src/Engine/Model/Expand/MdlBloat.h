// Expands a model file from the compact form that content tools write to the one that is loaded: once, when it has been
// downloaded or is first opened. It keeps nothing between calls, so any thread may do that.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"

// `source` is what the archive has under the number; the other streams of the number are made from it. False: a part of
// it couldn't be expanded, and is missing there. With a job, a file's pictures are left to a second call.
bool MdlBloat(uint32_t id, ByteCursor source, void** job = nullptr);
bool MdlBloatDownload(uint32_t id, ByteCursor source, Array<uint8_t>& out, void** job);  // the same as a DnBloatProc

// Only the pictures, from the archive's source. False: it has none.
bool IMdlDecompUnpackUiImpostor(uint32_t id);
