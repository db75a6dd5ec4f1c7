// The shadows of characters. The nearest few have their figure's shape, drawn from the sun into a small picture in
// every frame; the others are round blobs. One that changes from either to the other fades out and in again.
#pragma once

#include "Engine/Agent/Agent.h"
#include "Engine/Model/Model.h"

struct HShadowRec : HandleRec {};
using HShadow = HShadowRec*;

constexpr float kAvShadowDistance = 1500;  // from the camera: here they have faded away

void AvShadowStartup();   // with a map
void AvShadowShutdown();  // all shadows must be closed

HShadow AvShadowCreate(HModel model, const Vec3& position, bool comesFirst);  // the own character's does

struct AvShadowFrame {
    Vec3 position;
    uint32_t plane;
    float seconds;
    float timeFactor;  // how much faster the model's time runs
    float cameraDistance;
};
// True: the model was drawn from the sun, and its time has moved on for this frame. Its parts must then be bound to the
// camera's view again.
bool AvShadowUpdate(HShadow shadow, HModel model, const AvShadowFrame& frame);
void AvShadowFadeOut(HShadow shadow, float seconds);  // for good; 0 seconds bring it back. The shadow may be null
bool AvShadowIsShaped(HShadow shadow);
GrArgb AvShadowGetColor(HShadow shadow);  // how much of the ground's colour it takes away

// Once a frame each: who is to have a shape, and the change for those who have faded out.
void AvShadowAssignTextures(AgentId around);
void AvShadowAssignTexturesAt(const Vec3& point);
void AvShadowCommitSwaps();

constexpr uint32_t kAvBestShadows = 3;  // 0 and 1: only blobs; 2: one shape; 3: nine
uint32_t AvShadowGetQuality();
void AvShadowSetQuality(uint32_t quality);  // also without a map
