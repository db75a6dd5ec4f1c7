// Compiling the sample world takes seconds, and every test run and every start needs it. So results are kept in the
// project's build folder until the compilers' sources, or the files that a result was made from, change.
#pragma once

#include <functional>

#include "sample/pack/Content.h"

std::string ContentCacheGet(const ContentFile& file, const std::function<std::string()>& compile);
// Notes that the result which is being compiled depends on this file.
void ContentCacheNoteRead(const std::filesystem::path& path, const std::string& bytes);
