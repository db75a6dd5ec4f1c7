#include "Engine/Model/MdlBloat.h"

#include "Base/rtl/Log.h"

bool MdlBloat(uint32_t id, ByteCursor) {
    LogPrintf(2, "Model: this version can't expand file %#08x", id);
    return false;
}
