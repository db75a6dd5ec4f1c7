// Edits of textures that wait: for their textures' files, for edits before them, or for a frame with time for them.
#pragma once

#include "Engine/Graphics/GrTexData.h"

void GrTextureCopy(GrRef<CIGrTextureData> to, GrRef<CIGrTextureData> from);  // now, or as an edit
void GrTextureRunEdits(CIGrTextureData* texture);  // all that concern it, whatever time they take
void GrTextureDropEdits();                         // whose results nobody can see any more
