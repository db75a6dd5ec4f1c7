// Agents' names as windows show them, with professions and level: "W/Mo20 Ana Lys".
#pragma once

#include "Client/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

constexpr int32_t kGmNoLevel = -1;  // for texts; an agent's own level is kAvNoLevel if it is unknown
struct GmProfessions {
    uint32_t primary, secondary;  // 0: none
    int32_t level = kGmNoLevel;
};
CodedString GmTextProfessions(uint32_t primary, uint32_t secondary, int32_t level);
CodedString GmAgentTextProfessions(AgentId agent, bool withLevel = true);

// Never null: without a name, these return the text for "unknown".
CodedString GmTextPlayerName(uint32_t player);
CodedString GmTextPlayerNameEscaped(uint32_t player);     // for marked-up texts
CodedString GmTextAgentName(AgentId agent);               // of a character, in view or not
CodedString GmTextCharacterNameOrSomeone(AgentId agent);  // "someone", if the character isn't in view

// A label with professions and name, which is updated when they change.
FrameProcedure GmAgentNameProc;
enum GmAgentNameStyle : uint32_t {
    kGmNameHasNoLevel = 0x400,
    kGmNameHasNoName = 0x800,
    kGmNameIsFaint = 0x1000,
    kGmNameIsCharacter = 0x2000,  // treats the agent as a character, even out of view
};
constexpr CtlMessage<void(AgentId)> GmAgentNameSetAgent{64};
constexpr CtlMessage<void(GrArgb)> GmAgentNameSetColor{65};
constexpr CtlMessage<void(bool)> GmAgentNameSetActive{66};  // false: the label is no longer updated
constexpr CtlMessage<void(uint32_t)> GmAgentNameSetGlyphFlags{67};
constexpr CtlMessage<void(uint32_t)> GmAgentNameSetPlayer{68};
constexpr CtlMessage<void(CodedString)> GmAgentNameSetName{69};
constexpr CtlMessage<void(GmProfessions)> GmAgentNameSetProfessions{70};
