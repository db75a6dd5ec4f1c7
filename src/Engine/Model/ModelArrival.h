// Models are often created before their files have been downloaded. They appear as a white pillar until they are
// created again.
#pragma once

#include "Engine/Model/Model.h"

bool ModelMissingFilesArrived(HModel model);  // the model isn't built, but its missing files have arrived
