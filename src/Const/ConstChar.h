// What characters can be.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kConstProfessions = 11;                 // 0 is none
uint32_t ConstCharGetProfessionName(uint32_t profession);  // a TextId, like the next one
uint32_t ConstChapterGetNameText(uint32_t chapter);        // 0 to 5: where its story takes place
