// Small controls around one skill: its card, the bar that runs while it is activated, and what it costs.
#pragma once

#include "Engine/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

// How a card or a list shows a skill.
enum SkShowFlags : uint32_t {
    kSkIsDimmed = 0x1,
    kSkIsKnown = 0x2,  // these two add a tag; the first goes before the second
    kSkIsLocked = 0x4,
};
TextId SkGetTag(uint32_t flags);  // kTextNone: they have none

// Picture, name, costs and description.
FrameProcedure GmCtlSkCardProc;
enum SkDragNotify : uint32_t {  // of cards and lists
    kSkAsksDragSize = 6,        // answer: Vec2, which may be changed
    kSkAsksMayDrag = 7,         // answer: bool, false at first
};
constexpr CtlMessage<void(AgentId)> SkCardMsgSetAgent{64};  // whose ranks count
constexpr CtlMessage<void(uint32_t)> SkCardMsgSetFlags{65};
constexpr CtlMessage<void(uint32_t)> SkCardMsgSetSkill{66};

// Asks the parent, with these two codes, and begins if it may. Gives the picture that follows the pointer, or 0.
HFrame SkDragOffer(HFrame from, uint32_t skill, AgentId agent, uint32_t asksMay, uint32_t asksSize);

// One activation: it is started, and then finished or interrupted.
FrameProcedure GmCtlSkProgressProc;
constexpr uint32_t kSkProgressHasNoImage = 0x400;  // a style
enum SkProgressNotify : uint32_t {
    kSkProgressDone = 6,     // its time has run
    kSkProgressClicked = 7,  // data: as of kFrNotifyMouse
};
constexpr CtlMessage<void()> SkProgressMsgFinish{64};
constexpr CtlMessage<void()> SkProgressMsgFinishFull{65};  // of one that takes no time
constexpr CtlMessage<void()> SkProgressMsgInterrupt{66};
constexpr CtlMessage<uint32_t()> SkProgressMsgGetSkill{67};
constexpr CtlMessage<void(uint32_t)> SkProgressMsgSetSkill{68};
constexpr CtlMessage<void(float)> SkProgressMsgStart{69};  // seconds

// A number with its symbol. The create parameter points to an SkStat.
enum SkStatKind : uint32_t {
    kSkStatNone = 0,
    kSkStatAdrenaline = 1,
    kSkStatHealth = 2,
    kSkStatEnergy = 3,
    kSkStatSacrifice = 4,
    kSkStatActivation = 5,
    kSkStatRecharge = 6,
    kSkStatUpkeep = 7,
    kSkStatSignet = 8,
    kSkStatOvercast = 9,
};
struct SkStat {
    uint32_t skill;
    SkStatKind kind;
};
FrameProcedure GmCtlSkStatProc;
bool SkHasStat(uint32_t skill, SkStatKind kind);

// Cards and rows have four columns: what else it costs, energy or adrenaline, activation, recharge.
constexpr uint32_t kSkStatColumns = 4;
constexpr float kSkStatWidth = 35;  // at least
SkStatKind SkGetStatOfColumn(uint32_t skill, uint32_t column);
