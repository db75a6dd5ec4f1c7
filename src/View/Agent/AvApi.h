// The agents as the 3D world shows them. The game state tells them what happens through Client/AgentViews.h; this is
// the door for the interface, and all goes by agent id.
//
//     AvStartup();                                  // with a map loaded
//     AvSetCamera(eye, target);                     // every frame
//     AvUpdate(seconds);
//     AvDraw(models, seconds);
//     AvSelectSetHighlight(AvPickAgent(kAvCharacters | kAvGadgets | kAvItems, mouse));
//
// What is asked about an agent without a view is answered with 0, unless said otherwise. It comes with these:
//     AvSelect.h    targets, the highlight, cycling
//     AvManager.h   AvEnumAgents, AvGetControlledAgent, AvHideAgents, the masks for names, AvInCinematic
//     AvMasks.h     which agents a call is about
//     AvNotices.h   what the views tell
// For the game thread.
#pragma once

#include "Client/AgentViews.h"
#include "View/Stage/AvManager.h"
#include "View/Stage/AvSelect.h"

void AvRegister();  // once composites can be made: the game state needs them before any map

// Between these, it fills the game state's seam. It also tells the agents the bounds of the map, and ends them all.
void AvStartup();
void AvShutdown();  // before the map goes; also if it never started

void AvSetCamera(const Vec3& eye, const Vec3& target);
void AvUpdate(float seconds);  // moves the agents' clock, too
struct AvDrawnRange {          // the figures among the models, for the water to mirror
    size_t first, count;
};
AvDrawnRange AvDraw(std::vector<HGrModel>& models, float seconds);  // after MapUpdate, with the camera on the stacks

void AvSetControlledAgent(AgentId agent);
void AvFollowMapMarker(uint32_t marker);
void AvSetAgentAlphaLimit(AgentId agent, uint8_t alpha);
void AvSetMusicTheme(uint32_t theme);
void AvLogSaved();
void AvBeginCinematic();  // without names and marks, and with plain shadows
void AvEndCinematic();

// With the camera on the stacks; the point is as GrTransUnprojectPoint takes it.
AgentId AvPickAgent(uint32_t mask, Vec2 screenPoint);

// Any agent.
bool AvAgentIsValid(AgentId agent);  // it has a view, and is still there
AvKind AvGetAgentKind(AgentId agent);
Vec3 AvGetAgentPosition(AgentId agent);
Vec2 AvGetAgentFacing(AgentId agent);
Vec3 AvGetAgentVelocity(AgentId agent);
float AvGetAgentHeight(AgentId agent);
float AvGetAgentNameHeight(AgentId agent);  // above its feet: clear of its head and of its health bar
uint32_t AvGadgetGetTypeFlags(AgentId gadget);
uint32_t AvItemGetItem(AgentId item);  // the item's id

// Characters that are in view.
constexpr uint32_t kAvNoAllegiance = 7;
uint32_t AvGetAllegiance(AgentId agent);  // a ChCliAllegiance, or the above
uint32_t AvGetAgentColor(AgentId agent, bool isForText = false);
uint32_t AvGetAgentPlayerNumber(AgentId agent);
bool AvAgentIsPlayer(AgentId agent);
bool AvAgentIsHenchman(AgentId agent);  // as a henchman
uint8_t AvGetAgentComboState(AgentId agent);
uint8_t AvGetAgentTeam(AgentId agent);  // its team's colour

// A copy of how it looks, for a window. Both are null without a view.
struct AvLookCopy {
    Owned<HModel> model;
    Owned<HandleRec*> composite;  // keeps the model dressed
};
AvLookCopy AvBuildMannequin(AgentId agent);

// Characters, also those of the party who are out of view.
constexpr uint8_t kAvNoLevel = 255;
struct AvMeter {
    float fraction;  // 0 to 1
    uint32_t maximum;
    float rate;  // of the fraction, a second
    float reported;
    uint32_t status;
};
bool AvAgentIsKnown(AgentId agent);
AvMeter AvGetEnergyMeter(AgentId agent);  // of one that is unknown: full, without a maximum
AvMeter AvGetHealthMeter(AgentId agent);
uint8_t AvGetAgentLevel(AgentId agent);  // or kAvNoLevel
AvProfessions AvGetAgentProfessions(AgentId agent);
uint32_t AvGetAgentFlags(AgentId agent);  // its status: ChCliStatus

// On the ground: where the player clicked, and the flags that the party is sent to.
constexpr uint32_t kAvFlags = 4;
void AvSelectPlaceMarker(const MapPoint& point);
void AvFlagPlace(uint32_t flag, const MapPoint& point);
void AvFlagRemove(uint32_t flag);

uint32_t AvGetShadowQuality();  // 0 to 3; also without a map
void AvSetShadowQuality(uint32_t quality);
