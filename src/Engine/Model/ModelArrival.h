// Models are often created before their files have been downloaded. They appear as a white pillar until they are
// created again.
#pragma once

#include "Engine/Model/Model.h"

// Whether the model was created without some of its files, and all of these have arrived since.
bool ModelMissingFilesArrived(HModel model);
