// Compiling the sample world takes seconds, and every test and every start wants it. So results are kept in the
// project's build folder, for as long as the compilers' sources and all files that they have read are the same.
#pragma once

#include <functional>

#include "sample/pack/Content.h"

std::string ContentCacheGet(const ContentFile& file, const std::function<std::string()>& compile);
void ContentCacheNoteRead(const std::filesystem::path& path, const std::string& bytes);
