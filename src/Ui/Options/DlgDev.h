// Tools for developers: how sounds fade with distance, and what the text styles look like. Nothing is saved.
#pragma once

#include "Engine/Frame/FrTypes.h"

FrameProcedure DlgDevSoundProc;
FrameProcedure DlgDevTextProc;
