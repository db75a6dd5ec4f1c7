// A board of feats: the best feats of the day, the month and the quarter.
#pragma once

#include "Engine/Frame/FrTypes.h"

// The create parameter points to the record of kChCliOpenFeatBoard. An open board listens to later notices by itself.
FrameProcedure FeatBoardProc;
