// Expands model files: from the compact form, which content tools write, to the form that the program loads. This
// happens only once, after the download or when the file is first opened. Any thread may call these functions, because
// they keep no data between calls.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"

// Creates the other streams of file `id` in the archive from `source`, the compact form of the file. Returns false if
// parts of `source` couldn't be expanded. The streams then lack these parts. With `job`, the pictures are left to a
// second call.
bool MdlBloat(uint32_t id, ByteCursor source, void** job = nullptr);
// Calls MdlBloat for the downloader, as a DnBloatExpander. `unused` stays empty, because the streams are already
// stored.
bool MdlBloatDownloaded(uint32_t id, ByteCursor source, Array<uint8_t>& unused, void** job);

// Expands only the pictures. Returns false if the file has none.
bool IMdlDecompUnpackUiImpostor(uint32_t id);
