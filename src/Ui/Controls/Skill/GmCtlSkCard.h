// Small controls for one skill: its card, the bar that runs while the skill is activated, and its costs.
#pragma once

#include "Client/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

// How a card or a list shows a skill.
enum SkShowFlags : uint32_t {
    kSkIsDimmed = 0x1,
    kSkIsKnown = 0x2,   // adds the tag "known", even if the skill is also locked
    kSkIsLocked = 0x4,  // adds the tag "locked"
};
TextId SkGetKnownOrLockedTag(uint32_t showFlags);  // kTextNone: none

// A skill's card: its picture, name, costs and description.
FrameProcedure GmCtlSkCardProc;
enum SkDragNotify : uint32_t {  // notifications of cards and lists
    kSkAsksDragSize = 6,        // the answer is a Vec2 with the usual size, which the parent may change
    kSkAsksMayDrag = 7,         // the answer is a bool, which the parent sets to true to allow the drag
};
constexpr CtlMessage<void(AgentId)> SkCardMsgSetAgent{64};  // the card shows this agent's ranks
constexpr CtlMessage<void(uint32_t)> SkCardMsgSetFlags{65};
constexpr CtlMessage<void(uint32_t)> SkCardMsgSetSkill{66};

// Begins to drag a skill, and returns the picture that follows the pointer. First asks the parent, with these two
// notifications, whether the player may drag the skill, and how large the picture should be. 0: the parent refuses.
HFrame SkDragBeginIfAllowed(HFrame from, uint32_t skill, AgentId agent, uint32_t asksMayDrag, uint32_t asksDragSize);

// The bar that runs while a skill is activated, until the activation is finished or interrupted.
FrameProcedure GmCtlSkProgressProc;
constexpr uint32_t kSkProgressHasNoImage = 0x400;  // a style
enum SkProgressNotify : uint32_t {
    kSkProgressDone = 6,     // the activation time is over
    kSkProgressClicked = 7,  // data: the same as for kFrNotifyMouse
};
constexpr CtlMessage<void()> SkProgressMsgFinish{64};
constexpr CtlMessage<void()> SkProgressMsgFinishFull{65};  // for a skill without an activation time: fills the bar
constexpr CtlMessage<void()> SkProgressMsgInterrupt{66};
constexpr CtlMessage<uint32_t()> SkProgressMsgGetSkill{67};
constexpr CtlMessage<void(uint32_t)> SkProgressMsgSetSkill{68};
constexpr CtlMessage<void(float)> SkProgressMsgStart{69};  // the activation time in seconds

// A cost or a time of a skill: a number with its symbol. The creation parameter points to an SkStat.
enum SkStatKind : uint32_t {
    kSkStatNone = 0,
    kSkStatAdrenaline = 1,
    kSkStatHealth = 2,  // no skill has it
    kSkStatEnergy = 3,
    kSkStatSacrifice = 4,
    kSkStatActivation = 5,
    kSkStatRecharge = 6,
    kSkStatUpkeep = 7,
    kSkStatSignet = 8,  // no skill has it
    kSkStatOvercast = 9,
};
struct SkStat {
    uint32_t skill;
    SkStatKind kind;
};
FrameProcedure GmCtlSkStatProc;
bool SkHasStat(uint32_t skill, SkStatKind kind);

// Cards and rows have four columns: other costs, energy or adrenaline, activation time, and recharge time.
constexpr uint32_t kSkStatColumns = 4;
constexpr float kSkStatWidth = 35;  // the minimum
SkStatKind SkGetStatOfColumn(uint32_t skill, uint32_t column);
