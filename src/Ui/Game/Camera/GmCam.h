// The camera. It follows an agent, or a marker of the map, in one of nine modes; which, is decided by requests that
// the game view and the walking set. Height grows towards negative z, and a positive pitch looks down.
#pragma once

#include "Engine/Agent/Agent.h"
#include "Engine/Frame/FrTypes.h"

struct GmCamView {
    Vec3 eye, lookAt;
    float fov;
};
void GmCamUpdate(float seconds, GmCamView& view);  // which stays as it is while there is nothing to follow
GmCamView GmCamGetCurrentView();
Vec3 GmCamGetViewVector(bool mayBeReversed);
GmCamView GmCamDefaultEye(Vec2 point, float yaw);  // as it would stand behind somebody there

void GmCamReset();
void GmCamFollowAgent(AgentId agent);
void GmCamFollowMarker(uint32_t marker);
void GmCamForgetAgent(AgentId agent);

enum GmCamRequest : uint32_t {
    kGmCamCinematic,
    kGmCamDead,
    kGmCamFree,
    kGmCamWalkingByKeys,
    kGmCamMouseLook,  // chooses no mode
    kGmCamWalkingByMouse,
    kGmCamObserving,
    kGmCamOverview,
    kGmCamInTown,  // chooses no mode
    kGmCamDuel,
    kGmCamRequests,
};
void GmCamSetModeRequest(GmCamRequest request, bool isSet);
bool GmCamGetModeRequest(GmCamRequest request);

// The player's hand on it.
enum GmMouseButtons : uint32_t { kGmLeftButton = 1, kGmMiddleButton = 2, kGmRightButton = 4 };
void GmCamRotate(uint32_t buttons, Vec2 motion);
void GmCamZoom(int32_t steps);
void GmCamSetFreeLook(bool isOn);  // it turns without the character
bool GmCamIsFreeLook();
void GmCamSetInvertY(bool isOn);
void GmCamSetReverseView(bool isOn);
void GmCamResetTurnTimer();      // the player turns by keys,
void GmCamResetOrderTimer();     // has clicked on the ground,
void GmCamResetInteractTimer();  // or on an agent

// Some effects on the own character move it.
void GmCamOnSkillStarted(uint32_t skill, uint32_t key);
void GmCamOnSkillEnded(uint32_t key);
void GmCamForgetSkills();

void GmCamShake(float magnitude, float seconds);
void GmCamShakeSmooth(float amplitude, float keyPeriod, float seconds);

// The developers' free flight. True: the key was one of its own.
void GmCamRegisterFreeCamKeys(HFrame frame);
bool GmCamFreeCamKeyDown(uint32_t key);
bool GmCamFreeCamKeyUp(uint32_t key);
