// Screenshots: numbered pictures in the player's own folder.
//
//     UiScreenshotBegin(true);
//     FrameSubscribe(frame, kFrAfterDraw);  // and there: UiScreenshotFinish()
#pragma once

#include "Base/rtl/Types.h"

// What a screenshot changes for its one picture.
void UiShowInterface(bool isShown);  // and the figures with it

void UiScreenshotBegin(bool keepsInterface);  // of the next picture that is drawn, unless one is on its way
void UiScreenshotFinish();

bool UiScreenshotPath(char16_t* out, size_t size);  // for a new one. False: there is no folder, or no number left
bool UiScreenshotWrite(char16_t* path);             // "-bmp" on the command line changes its extension
