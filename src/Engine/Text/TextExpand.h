// Coded strings to running text: each string's template with the parameters in its slots. "%num1%" to "%num6%" are the
// slots 1 to 6, "%str1%" to "%str3%" the slots 7 to 9; "%%" is a percent sign.
#pragma once

#include <functional>

#include "Engine/Text/TextScan.h"

using TextTemplates = std::function<std::u16string(TextId id, uint64_t key)>;

// Each string of the whole ends with the word kTextClose. False: it can't be shown.
bool TextExpand(CodedString coded, const TextTemplates& templates, std::u16string& text);
