// What the player does with the items of the player's character and its heroes. The item client (ItCli.h) knows an
// agent's items by an owner number.
#pragma once

#include "Client/Agent/Agent.h"

// A mask of slots has a bit for each EquipSlot.
bool GmItemSlotMaskHasHeld(uint32_t mask);  // whether the mask has a slot for a hand
bool GmItemSlotMaskHasWorn(uint32_t mask);  // whether the mask has a slot that isn't for a hand

// Convert between an agent and the owner number of its items. 0: the agent is neither the player's character nor one of
// its heroes.
uint32_t GmItemGetAgentItems(AgentId agent);
AgentId GmItemGetItemsAgent(uint32_t owner);

// Requests to the server. `position` is that of a bag, or kBagAny.
void GmItemUse(uint32_t item, AgentId agent);  // puts it on the player's character or a hero in the party
void GmItemUnequip(AgentId agent, uint32_t equipSlot, uint32_t position, uint32_t slot);
// Moves a stack or part of one, a worn item, or a bag. A bag that holds items stays where it is, and the result is the
// number of its items. Otherwise the result is 0.
uint32_t GmItemMove(uint32_t item, uint32_t quantity, uint32_t position, uint32_t slot);
