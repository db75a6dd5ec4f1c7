// Walking: turns keys, clicks and held buttons into the own character's requests to move, decides when a movement has
// to be told to the server again, and has the camera follow. Points of the screen go from -1 to 1.
#pragma once

#include "Engine/Agent/Agent.h"
#include "Engine/Frame/FrTypes.h"

void GmWalkSetPlayer(uint32_t player);  // 0: nobody walks
void GmWalkClear();                     // as if all keys and buttons were let go
void GmWalkReset();                     // and without a player
void GmWalkSetTapMode(bool isOn);       // a double tap runs on, or turns about

void GmWalkUpdate(float seconds);
void GmWalkUpdateNow();  // something else moves the character now: what is held no longer counts
void GmWalkToLocation(const AgLocation& location);
void GmWalkAboutFace();
void GmWalkStopAutoRun();

// True: the command was one of its own.
void GmWalkRegisterKeys(HFrame frame);
bool GmWalkOnKeyDown(uint32_t command);
bool GmWalkOnKeyUp(uint32_t command);

void GmWalkOnWorldClick(Vec2 point);
void GmWalkArmMouse();  // the left button has joined another
void GmWalkOnMouseMove(Vec2 point);
void GmWalkSetMouseButtons(uint32_t buttons, bool isPress);  // GmMouseButtons
void GmWalkReleaseMouse();

// For developers, whom the server puts there at once.
void GmWalkToCursorDirect(Vec2 point);
void GmWalkToMapLocation(uint32_t index);
