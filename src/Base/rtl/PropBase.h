// The two slots that the base library fills itself.
#pragma once

#include "Base/rtl/Types.h"

UserWord RandomCreateState();
void RandomDestroyState(UserWord state);
UserWord TimeCreateState();
void TimeDestroyState(UserWord state);
