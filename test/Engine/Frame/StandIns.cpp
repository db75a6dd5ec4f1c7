// For what labels frames and places them by rules, until that is there.
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrPart.h"

#define STAND_IN __attribute__((weak))

STAND_IN void FrTextBegin(HFrame, HFrame) {}
STAND_IN void FrTextEnd(HFrame) {}
STAND_IN void FrFormBegin(HFrame) {}
STAND_IN void FrFormEnd(HFrame) {}
STAND_IN void FrCellsEnd(HFrame) {}
STAND_IN bool FrFormHasEntry(HFrame) { return false; }
STAND_IN FrPoint FrFormGetDesignSize(HFrame) { return {}; }
STAND_IN FrPoint FrFormGetMinSize(HFrame) { return {}; }
STAND_IN FrPoint FrFormGetSize(HFrame, FrPoint) { return {}; }
STAND_IN FrPoint FrFormGetPlace(HFrame, FrPoint, FrPoint, FrPoint) { return {}; }
STAND_IN void FrCellsArrange(HFrame, Vec2) {}
STAND_IN Vec2 FrCellsMeasure(HFrame, Vec2) { return {}; }
STAND_IN void FrFontSelect(uint32_t, int32_t) {}
STAND_IN void FrFontShutdown() {}
STAND_IN float FrameGetTextScale() { return 1; }
