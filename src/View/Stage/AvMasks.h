// The kinds of views, and the masks that choose among them when picking, listing and cycling.
#pragma once

#include "Base/rtl/Types.h"

enum AvMask : uint32_t {
    // Whom the mask includes. Characters are included by their allegiance.
    kAvAllies = 0x1,
    kAvAnimals = 0x2,
    kAvHostiles = 0x8,
    kAvNeutrals = 0x10,
    kAvMinions = 0x40,
    kAvBystanders = 0x80,
    kAvCharacters = 0xDB,
    kAvGadgets = 0x200,
    kAvItems = 0x400,
    // These include characters of any allegiance.
    kAvWithMarker = 0x4,
    kAvHenchmen = 0x20,
    kAvPlayers = 0x100,

    // These exclude agents that the masks above include.
    kAvNoDeadAllies = 0x800,
    kAvNoDeadAnimals = 0x1000,
    kAvNoDeadHostiles = 0x2000,
    kAvNoDeadNeutrals = 0x4000,
    kAvNoDeadMinions = 0x8000,
    kAvNoDeadBystanders = 0x10000,
    kAvNoDead = 0x1F800,
    kAvNoUsedCorpses = 0x20000,
    kAvNoLivingAllies = 0x40000,
    kAvNoLivingAnimals = 0x80000,
    kAvNoLivingHostiles = 0x100000,
    kAvNoLivingNeutrals = 0x200000,
    kAvNoLivingMinions = 0x400000,
    kAvNoLivingBystanders = 0x800000,
    kAvNoLiving = 0xFC0000,
    kAvNoReservedItems = 0x1000000,  // items that are reserved for somebody else
    kAvNotControlled = 0x2000000,

    // These agents are included, but others are preferred.
    kAvDeadLast = 0x4000000,
    kAvBystandersLast = 0x8000000,
};

// Which of the agents that a mask includes are preferred: kAvDeadLast and kAvBystandersLast put some of them last.
enum AvRank : uint32_t { kAvRanksFirst, kAvRanksLast };

enum AvKind : uint32_t {
    kAvKindNone = 0,
    kAvKindCharacter = kAvCharacters,
    kAvKindGadget = kAvGadgets,
    kAvKindItem = kAvItems,
};
