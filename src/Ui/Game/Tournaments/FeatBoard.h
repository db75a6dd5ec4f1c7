// A board of feats: the best of the day, the month and the quarter.
#pragma once

#include "Engine/Frame/FrTypes.h"

// Creation parameter: the record of kChCliOpenFeatBoard. An open board follows later notices by itself.
FrameProcedure FeatBoardProc;
