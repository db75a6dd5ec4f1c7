// The shadows of characters. The nearest few are silhouettes, drawn into a small texture in every frame from the
// direction of the sun. The others are round blobs. A shadow that changes from one kind to the other fades out and in
// again.
#pragma once

#include "Client/Agent/Agent.h"
#include "Engine/Model/Model.h"

struct HShadowRec : HandleRec {};
using HShadow = HShadowRec*;

constexpr float kAvShadowDistance = 1500;  // the distance from the camera at which shadows have faded out

void AvShadowStartup();   // call this after a map has been loaded
void AvShadowShutdown();  // call this after all shadows have been closed

// `comesFirst` is for the player's character: its shadow gets a silhouette before all others.
HShadow AvShadowCreate(HModel model, const Vec3& position, bool comesFirst);

struct AvShadowFrame {
    Vec3 position;
    uint32_t plane;
    float seconds;
    float timeFactor;  // the speed of the model's time
    float cameraDistance;
};
// Returns true if it has drawn the model's silhouette. That also advances the model's time for this frame, and the
// caller has to bind the model's parts to the camera's view again.
bool AvShadowUpdate(HShadow shadow, HModel model, const AvShadowFrame& frame);
// Lets the shadow fade out. A call with 0 seconds makes it visible again. `shadow` may be null.
void AvShadowFadeOut(HShadow shadow, float seconds);
bool AvShadowHasSilhouette(HShadow shadow);
GrArgb AvShadowGetDarkening(HShadow shadow);  // how much the shadow darkens each channel of the ground's colour

// Call one of the first two functions, and AvShadowCommitSwaps, once per frame. The first two choose the shadows that
// get a silhouette: those nearest to an agent or a point. A shadow whose kind has to change fades out first, and then
// AvShadowCommitSwaps changes it.
void AvShadowAssignTextures(AgentId around);
void AvShadowAssignTexturesAt(const Vec3& point);
void AvShadowCommitSwaps();

constexpr uint32_t kAvBestShadows = 3;  // quality 0 and 1: only blobs; 2: one silhouette; 3: nine
uint32_t AvShadowGetQuality();
void AvShadowSetQuality(uint32_t quality);  // works without a map, too
