// Create and destroy the state in kPropRandom and kPropTime, the slots of the base library.
#pragma once

#include "Base/rtl/Types.h"

UserWord RandomCreateState();
void RandomDestroyState(UserWord state);
UserWord TimeCreateState();
void TimeDestroyState(UserWord state);
