// The camera. It follows an agent or a marker of the map, in one of nine modes. The game view and GmWalk set requests,
// which decide the mode. Height grows towards negative z, and a positive pitch looks down.
#pragma once

#include "Client/Agent/Agent.h"
#include "Engine/Frame/FrTypes.h"

struct GmCamView {
    Vec3 eye, lookAt;
    float fov;
};
void GmCamUpdate(float seconds, GmCamView& view);  // leaves `view` unchanged while there is nothing to follow
GmCamView GmCamGetCurrentView();
Vec3 GmCamGetViewVector();  // from the eye to the look-at point, even while the player looks back
GmCamView GmCamDefaultEye(Vec2 point, float yaw);  // the usual view from behind a character at `point`

void GmCamReset();
void GmCamFollowAgent(AgentId agent);
void GmCamFollowMarker(uint32_t marker);
void GmCamForgetAgent(AgentId agent);

enum GmCamRequest : uint32_t {
    kGmCamCinematic,
    kGmCamDead,
    kGmCamFree,
    kGmCamWalkingByKeys,
    kGmCamMouseLook,  // the player turns the camera with the mouse; doesn't affect the mode
    kGmCamWalkingByMouse,
    kGmCamObserving,
    kGmCamOverview,
    kGmCamInTown,  // doesn't affect the mode
    kGmCamDuel,
    kGmCamRequests,
};
void GmCamSetModeRequest(GmCamRequest request, bool isSet);
bool GmCamGetModeRequest(GmCamRequest request);

// The player's control of the camera.
void GmCamRotate(uint32_t buttons, Vec2 motion);  // `buttons`: EvtHeldButtons
void GmCamZoom(int32_t steps);
void GmCamSetFreeLook(bool isOn);  // the camera turns without the character
bool GmCamIsFreeLook();
void GmCamSetInvertY(bool isOn);
void GmCamSetReverseView(bool isOn);
// Call these when the player begins to turn by keys, or uses the mouse to give an order or to select an agent.
void GmCamResetTurnTimer();
void GmCamResetOrderTimer();
void GmCamResetInteractTimer();

// Some effects on the player's character move the camera. `buff` is the effect's number.
void GmCamOnSkillStarted(uint32_t skill, uint32_t buff);
void GmCamOnSkillEnded(uint32_t buff);
void GmCamForgetSkills();

void GmCamShake(float magnitude, float seconds);
// Moves smoothly from one random offset to the next. Each of these movements takes `period` seconds.
void GmCamShakeSmooth(float amplitude, float period, float seconds);

// The developers' free flight. The functions for keys return true if they have used the key.
void GmCamRegisterFreeCamKeys(HFrame frame);
bool GmCamFreeCamKeyDown(uint32_t key);
bool GmCamFreeCamKeyUp(uint32_t key);
