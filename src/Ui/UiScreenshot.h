// Screenshots: numbered pictures in the player's own folder.
//
//     UiScreenshotBegin(true);
//     FrameSubscribe(frame, kFrAfterDraw);  // and there: UiScreenshotFinish()
#pragma once

#include "Base/rtl/Types.h"

// Shows or hides the interface, and the names and marks of all agents. Calls with false add up: each needs its own call
// with true.
void UiShowInterfaceAndAgents(bool isShown);

// The next picture that is drawn becomes a screenshot, unless another one is pending.
void UiScreenshotBegin(bool keepsInterface);
void UiScreenshotFinish();

// Returns the path for a new screenshot in `out`. False: the folder can't be created, or all numbers are taken.
bool UiScreenshotPath(char16_t* out, size_t size);
// Saves the screen as a JPEG file. With "-bmp" on the command line, or if that fails, it saves a bitmap, and changes
// the extension in `path`, which has room for kPathSize characters.
bool UiScreenshotWrite(char16_t* path);
