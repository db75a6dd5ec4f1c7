// Banners: large letters in the middle of the screen, which fade in and out. A new banner replaces the last one.
#pragma once

#include "Client/Mission/MsCli.h"
#include "Engine/Frame/FrTypes.h"

void GmLabelCreate(HFrame parent, int32_t childId, const MsBanner& banner);
void GmLabelCreateMapName(HFrame parent, int32_t childId);  // does nothing for maps whose name isn't shown
void GmLabelFadeAll();
