// The last step to a text that can be shown: tags become articles, endings and separators, marks and backslashes go.
// Strings that were joined are taken apart by the word kTextClose.
#pragma once

#include <string>

#include "Base/rtl/Types.h"

void TextFixupApply(std::u16string& out, const std::u16string& text, uint32_t language, uint32_t gender);
