// What went wrong, in words for the player.
#pragma once

#include "Engine/Text/Text.h"

TextId UiErrorCodeText(uint32_t code);  // of GcError, or a server's own
