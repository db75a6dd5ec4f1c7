// The compass.
#include "Ui/Game/GmTopic.h"

extern const GmTopic kGmCompassTopic = {
    .hud =
        {
            {kGmCompass, nullptr, u"Compass", 735, kGmPlaying, 6, kGmNoPreference, 0, -1},
        },
};
