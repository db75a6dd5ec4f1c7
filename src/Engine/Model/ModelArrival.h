// Models are often created before their files have been downloaded. Such a model appears as a white pillar until it is
// created again.
#pragma once

#include "Engine/Model/Model.h"

bool ModelCanBeBuilt(HModel model);  // the model isn't built, but its missing files have arrived by now
