// Models are often wanted before their files have been fetched. The pillar stands there until then.
#pragma once

#include "Engine/Model/Model.h"

bool ModelCanBeBuilt(HModel model);  // it isn't, but what it lacked has come since: create it anew
