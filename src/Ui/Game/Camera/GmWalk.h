// Walking. Turns keys, clicks and held buttons into movement of the player's character, decides when the server needs
// an update, and tells the camera how the character is steered. Points on the screen range from -1 to 1.
#pragma once

#include <optional>

#include "Client/Agent/Agent.h"
#include "Engine/Frame/FrTypes.h"

// Returns the ground under a point on the screen, or nothing if there is none. Call GmViewLoadCameraMatrices first.
std::optional<AgLocation> GmFindGroundOnScreen(Vec2 point);

void GmWalkSetPlayer(uint32_t player);  // 0: the player has no character to move
void GmWalkClear();                     // as if all keys and buttons had been released
void GmWalkReset();                     // like GmWalkClear, and also forgets the player
void GmWalkSetTapMode(bool isOn);       // double taps: forward keeps running, back turns around

void GmWalkUpdate(float seconds);
// Call this when something else moves the character. Held keys then have no effect until the player's next input.
void GmWalkUpdateNow();
void GmWalkToLocation(const AgLocation& location);
void GmWalkAboutFace();
void GmWalkStopAutoRun();

// GmWalkOnKeyDown and GmWalkOnKeyUp return true if the command belongs to walking.
void GmWalkRegisterKeys(HFrame frame);
bool GmWalkOnKeyDown(uint32_t command);
bool GmWalkOnKeyUp(uint32_t command);

void GmWalkOnWorldClick(Vec2 point);
void GmWalkArmMouse();  // call this when the left button is pressed while another button is held
void GmWalkOnMouseMove(Vec2 point);
void GmWalkSetMouseButtons(uint32_t buttons, bool isPress);  // EvtHeldButtons
void GmWalkReleaseMouse();

// For developers: the server moves the character to a point, and finds the way itself.
void GmWalkToCursorDirect(Vec2 point);
void GmWalkToMapLocation(uint32_t index);
constexpr uint32_t kGmWalkMapList = 1;  // the list of the map's points that GmWalkToMapLocation uses
