// The compass, and the flags that it places.
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Compass/Compass.h"
#include "Ui/Game/GmTopic.h"

extern const GmTopic kGmCompassTopic = {
    // id, procedure, name, title, role, preference, options
    .hud = {{kGmCompass, CompassProc, u"Compass", 735, kGmPlaying, kGmPrefCompass, GmHudOptions{.sortKey = -1}}},
    .commands =
        {
            {{kCmdFlag, kCompassFlags},
             kGmPlaying,
             [](GmKey key) { GmViewSend(kGmCompass, CompassPressFlagKey, key.index); }},
            {kCmdCancel, kGmPlaying, [](GmKey) { GmViewSend(kGmCompass, CompassPressFlagKey, kCompassNoFlag); }},
            {kCmdClearFlags, kGmPlaying, [](GmKey) { GmViewSend(kGmCompass, CompassClearFlags); }},
        },
    .drops = {{kGmDragFlag, [](const FrameDragMsg&) -> uint32_t { return kGmDropFlag; },
               [](const FrameDragMsg& drag) {
                   GmViewSend(kGmCompass, CompassPlaceInView, Vec2{drag.x, drag.y});
               }}},
};
