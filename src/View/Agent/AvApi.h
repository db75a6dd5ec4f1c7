// The interface's access to the agents in the 3D world. Agents are given by their ids. The game state changes their
// views through Client/AgentViews.h.
//
//     AvStartup();                                  // with a map loaded
//     AvSetCamera(eye, target);                     // every frame
//     AvUpdate(seconds);
//     AvDraw(models, seconds);
//     AvSelectSetHighlight(AvPickAgent(kAvCharacters | kAvGadgets | kAvItems, mouse));
//
// If an agent has no view, the getters return 0 unless stated otherwise. The interface also uses these headers:
//     AvSelect.h    targets, the highlight, cycling
//     AvManager.h   AvEnumAgents, AvGetControlledAgent, AvHideAgents, the masks for names, AvInCinematic
//     AvMasks.h     which agents a call is about
//     AvNotices.h   the notices that the views send
// Call these functions only on the game thread.
#pragma once

#include "Client/AgentViews.h"
#include "View/Stage/AvManager.h"
#include "View/Stage/AvSelect.h"

// Call this after CpsStartup. From then on, the game state can use composites, even without a map.
void AvConnectGameState();

// Call these after a map has been loaded, and before it is unloaded. In between, the views receive what the game state
// sends through AgentViews. AvStartup also sets the bounds of the agents' world; AvShutdown removes all agents.
void AvStartup();
void AvShutdown();  // does nothing if AvStartup wasn't called

void AvSetCamera(const Vec3& eye, const Vec3& target);
void AvUpdate(float seconds);  // also advances the agents' clock
struct AvFigureModelRange {    // which of the models are figures, for water that mirrors them
    size_t first, count;
};
// Call this after MapUpdate, with the camera on the matrix stacks.
AvFigureModelRange AvDraw(std::vector<HGrModel>& models, float seconds);

void AvSetControlledAgent(AgentId agent);
void AvFollowMapMarker(uint32_t marker);
void AvSetAgentAlphaLimit(AgentId agent, uint8_t alpha);
void AvSetMusicTheme(uint32_t theme);
void AvLogSaved();        // for the developers' key A; only writes a line to the log, and saves nothing
void AvBeginCinematic();  // hides names and marks, and simplifies the shadows
void AvEndCinematic();

// Returns the agent at a point of the screen, given in the coordinates of GrTransUnprojectPoint. The camera must be on
// the matrix stacks.
AgentId AvPickAgent(uint32_t mask, Vec2 screenPoint);

// Agents of any kind.
bool AvAgentIsValid(AgentId agent);  // whether the agent exists and has a view
AvKind AvGetAgentKind(AgentId agent);
Vec3 AvGetAgentPosition(AgentId agent);
Vec2 AvGetAgentFacing(AgentId agent);
Vec3 AvGetAgentVelocity(AgentId agent);
float AvGetAgentHeight(AgentId agent);
// Returns how far above the feet the agent's name is shown: clear of the head and the health bar.
float AvGetAgentNameHeight(AgentId agent);
uint32_t AvGadgetGetTypeFlags(AgentId gadget);
uint32_t AvItemGetItem(AgentId item);

// Characters that are near enough to have a view. For all others, AvGetAllegiance returns kAvUnknownAllegiance, and the
// other functions return 0.
constexpr uint32_t kAvUnknownAllegiance = 7;
uint32_t AvGetAllegiance(AgentId agent);  // a ChCliAllegiance, or kAvUnknownAllegiance
uint32_t AvGetAgentColor(AgentId agent, bool isForText = false);
uint32_t AvGetAgentPlayerNumber(AgentId agent);
bool AvAgentIsPlayer(AgentId agent);
bool AvAgentIsHenchman(AgentId agent);
uint8_t AvGetAgentComboState(AgentId agent);
uint8_t AvGetAgentTeam(AgentId agent);

// A copy of a character's body, for a window. Without a view, both members are null.
struct AvBodyCopy {
    Owned<HModel> model;
    Owned<HandleRec*> composite;  // updates the model while its files arrive
};
AvBodyCopy AvBuildMannequin(AgentId agent);

// Characters, including party members who are too far away to have a view.
constexpr uint8_t kAvNoLevel = 255;
struct AvMeter {
    float fraction;  // 0 to 1
    uint32_t maximum;
    float rate;      // how much `fraction` changes per second
    float reported;  // the server's last value; 1 (full) for a dead character with a view
    uint32_t status;
};
bool AvAgentIsKnown(AgentId agent);
AvMeter AvGetEnergyMeter(AgentId agent);  // for an unknown agent: full, with a maximum of 0
AvMeter AvGetHealthMeter(AgentId agent);
uint8_t AvGetAgentLevel(AgentId agent);  // or kAvNoLevel
AvProfessions AvGetAgentProfessions(AgentId agent);
uint32_t AvGetAgentFlags(AgentId agent);  // ChCliStatus

// Markers on the ground: where the player clicked, and the flags to which the party is sent.
constexpr uint32_t kAvMostPlacedFlags = 4;
void AvSelectPlaceMarker(const MapPoint& point);
void AvFlagPlace(uint32_t flag, const MapPoint& point);
void AvFlagRemove(uint32_t flag);

uint32_t AvGetShadowQuality();  // 0 to 3; works without a map, too
void AvSetShadowQuality(uint32_t quality);
