// All controls in all their states, on one screen of 1280 x 800.
#pragma once

#include "Engine/Frame/FrTypes.h"

constexpr float kGalleryWidth = 1280, kGalleryHeight = 800;
HFrame GalleryCreate(bool isStill);
