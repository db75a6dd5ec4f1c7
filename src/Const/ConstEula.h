// The licences that players have to accept, by the region of their account.
#pragma once

#include "Base/rtl/Types.h"

struct ConstEula {
    uint32_t version;    // 0: the region has none
    uint32_t firstFile;  // of the texts, by their languages (OsLanguage)
};
ConstEula ConstEulaGet(int32_t region);
