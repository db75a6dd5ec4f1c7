#include "Engine/Agent/AgWorld.h"
void AgSendStalled(bool) {}
