// Tools for developers: how sounds fade with distance, and what the text styles look like. They store nothing.
#pragma once

#include "Engine/Frame/FrTypes.h"

FrameProcedure DlgDevSoundProc;
FrameProcedure DlgDevTextProc;
