// What the player does with items, be they the own character's or a hero's. An agent's items are named by the number
// of their owner, as the item client has it.
#pragma once

#include "Engine/Agent/Agent.h"

// Masks have a bit for each EquipSlot.
bool GmItemSlotMaskHasHeld(uint32_t mask);  // a hand
bool GmItemSlotMaskHasWorn(uint32_t mask);  // anything else

// 0: it is neither the own character nor one of its heroes.
uint32_t GmItemGetAgentItems(AgentId agent);
AgentId GmItemGetItemsAgent(uint32_t owner);

// Requests. A position is that of a bag, or kBagAny.
void GmItemUse(uint32_t item, AgentId agent);  // puts it on, if that is the own character or a hero that is along
void GmItemUnequip(AgentId agent, uint32_t equipSlot, uint32_t position, uint32_t slot);
// A stack or a part of it, what is worn, or a bag. A bag that holds items stays: the result is how many.
uint32_t GmItemMove(uint32_t item, uint32_t quantity, uint32_t position, uint32_t slot);
