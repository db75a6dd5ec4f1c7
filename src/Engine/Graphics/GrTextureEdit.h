// Pending edits of textures. They wait for files, for earlier edits, or for a frame that has time for them.
#pragma once

#include "Engine/Graphics/GrTexData.h"

void GrTextureCopy(GrRef<CIGrTextureData> to, GrRef<CIGrTextureData> from);  // now, or as a pending edit
// Makes all edits that the texture needs, however long they take. If `texture` is null, makes as many edits as this
// frame still has time for.
void GrTextureRunEdits(CIGrTextureData* texture);
void GrTextureDropUselessEdits();  // drops edits whose results nobody can see any more
