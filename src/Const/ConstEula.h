// The licences that players have to accept, by the region of their account.
#pragma once

#include "Base/rtl/Types.h"

struct ConstEula {
    uint32_t version;    // 0: the region has none
    uint32_t firstFile;  // the text in the first language; the others follow in the order of OsLanguage
};
ConstEula ConstEulaGet(int32_t region);
