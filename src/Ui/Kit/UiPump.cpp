#include "Ui/Kit/UiPump.h"

#include <cmath>

#include "Download/DnApi.h"
#include "Engine/Sound/Sound.h"
#include "Engine/Text/Text.h"
#include "Net/Client/Gc.h"

void UiPumpServices(float seconds) {
    DnPump();
    TextCacheUpdate(uint32_t(std::lrint(seconds * 1000)));
    TextBufferRelease();
    GcFlushSends();
    SndUpdate();
}
