// A context holds the state of the modules, each in its own slot. Every thread that runs the game has a current
// context, so modules never pass their state around. Other threads use the default context.
#pragma once

#include "Base/rtl/Types.h"

enum PropSlot : uint32_t {  // the missing numbers are free
    kPropRandom = 0,
    kPropTime = 1,
    kPropAgents = 2,
    kPropEvents = 3,
    kPropMap = 5,
    kPropText = 6,
    kPropFileRequests = 8,  // this slot holds the id of the latest request, not a pointer
    kPropMessageStats = 9,
    kPropAccount = 10,
    kPropCharacter = 11,
    kPropCinematics = 12,
    kPropGd = 14,  // gadgets
    kPropGuild = 15,
    kPropItem = 16,
    kPropMission = 17,
    kPropParty = 19,
    kPropTrade = 22,
    kPropSlots = 24,
};

struct PropContext {
    UserWord slots[kPropSlots];
    bool isInteractive;
};

inline thread_local constinit PropContext* t_propContext = nullptr;
inline PropContext* PropContextCurrent() { return t_propContext; }
inline void PropContextSetCurrent(PropContext* context) { t_propContext = context; }

// Each module that keeps state registers its slot before the first context is made. Slots are filled in ascending
// order and destroyed in descending order.
using PropFactory = UserWord (*)();
using PropDestroy = void (*)(UserWord state);
void PropRegisterSlot(PropSlot slot, PropFactory factory);
void PropRegisterSlotDestroy(PropSlot slot, PropDestroy destroy);

enum PropContextFlags : uint32_t {
    kPropInteractive = 1,  // may use the window and the graphics device
    kPropEmpty = 2,        // leave all slots 0
};
PropContext* PropContextCreate(uint32_t flags);
void PropContextDestroy(PropContext* context);

UserWord PropGet(PropSlot slot);
void PropSet(PropSlot slot, UserWord value);
bool PropIsInteractive();
