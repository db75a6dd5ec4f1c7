// The last step before a text can be shown. Turns tags into articles, endings and separators. Removes escaping
// backslashes, and the words kTextClose, which keep the tags of joined strings apart.
#pragma once

#include <string>

#include "Base/rtl/Types.h"

void TextFixupApply(std::u16string& out, const std::u16string& text, uint32_t language, uint32_t gender);
