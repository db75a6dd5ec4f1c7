// Pending edits of textures. They wait for files, for earlier edits, or for a frame that has time for them.
#pragma once

#include "Engine/Graphics/GrTexData.h"

void GrTextureCopy(GrRef<CIGrTextureData> to, GrRef<CIGrTextureData> from);  // now, or as a pending edit
void GrTextureRunEditsFor(CIGrTextureData& texture);  // makes all edits that the texture needs, however long they take
void GrTextureDropUselessEdits();                     // drops edits whose results nobody can see any more
