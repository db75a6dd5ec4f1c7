// What the player does with items of the player's character or of the player's heroes. The item client (ItCli.h)
// identifies an agent's items by an owner number.
#pragma once

#include "Engine/Agent/Agent.h"

// Each `mask` has a bit for each EquipSlot.
bool GmItemSlotMaskHasHeld(uint32_t mask);  // whether the mask includes a slot for a hand
bool GmItemSlotMaskHasWorn(uint32_t mask);  // whether the mask includes any other slot

// Convert between an agent and the owner number of the agent's items. Both return 0 if the agent is neither the
// player's character nor one of the player's heroes.
uint32_t GmItemGetAgentItems(AgentId agent);
AgentId GmItemGetItemsAgent(uint32_t owner);

// Requests to the server. `position` is a bag's position, or kBagAny.
void GmItemUse(uint32_t item, AgentId agent);  // equips the player's character or a hero in the party with the item
void GmItemUnequip(AgentId agent, uint32_t equipSlot, uint32_t position, uint32_t slot);
// Moves a stack or a part of it, a worn item, or a bag. A bag that holds items can't be moved: then the function
// returns the number of these items.
uint32_t GmItemMove(uint32_t item, uint32_t quantity, uint32_t position, uint32_t slot);
