// What stands over the agents' heads.
#include "Ui/Game/GmTopic.h"

extern const GmTopic kGmOverheadTopic = {
    .notices = {},
};
