// Expands a coded string: takes the template of each string and fills its slots with the parameters. "%num1%" to
// "%num6%" are the slots 1 to 6, "%str1%" to "%str3%" the slots 7 to 9; "%%" is a percent sign.
#pragma once

#include <functional>

#include "Engine/Text/TextScan.h"

using TextGetTemplateFn = std::function<std::u16string(TextId id, uint64_t key)>;

// Puts the word kTextClose after each string, but not after those in parameters. Returns false if the text can't be
// shown.
bool TextExpandIfValid(CodedString coded, const TextGetTemplateFn& getTemplate, std::u16string& text);
