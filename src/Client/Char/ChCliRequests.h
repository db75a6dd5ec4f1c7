// What the player does. Requests that aren't possible at the moment are dropped, as are all requests while there is no
// connection. ChCliRequests.cpp has the numbers of the messages, and CharMsg.h their fields.
#pragma once

#include "Client/Char/ChCliProgress.h"

// Moving. The player's character moves at once, and the server follows. The character has to be alive. `forward` and
// `lateral` are the axes of the movement keys; only their signs matter. If `sends` is false, the server isn't notified.
void ChCliMoveDirection(Vec2 direction, int32_t forward, float distance, int32_t lateral, bool sends);
void ChCliMoveToPoint(const AgLocation& point);
void ChCliMoveByServer(const AgLocation& point);  // the server finds the way
void ChCliSendOwnLocation();                      // stops the character, and reports where it is
void ChCliTurn(float speedFraction);              // -1 to 1; the character turns until this is set to 0
void ChCliOwnCharSetFacing(Vec2 direction);
// While this is on, a character that stands still turns to the direction that ChCliOwnCharSetFacing has set. The camera
// turns it on while the player looks through the character's eyes.
void ChCliSetAutoFace(bool isOn);
constexpr UiEventCode<> kChCliOwnMoveCancelled{0x1000004F};

// Actions on a target. The server leads the character there, so the character's own move ends. With `isCalledOut`, the
// action is also reported to the party: the player holds the report key.
void ChCliAttack(AgentId foe, bool isCalledOut);  // in the field only
void ChCliFollow(AgentId agent);
void ChCliTalkTo(AgentId agent, bool isCalledOut);
void ChCliPickUp(AgentId item, bool isCalledOut);
void ChCliAskForTrade(AgentId player);
void ChCliUseGadget(AgentId gadget, bool isCalledOut);
void ChCliGiveItem(AgentId agent, uint32_t item);

// Answers and choices. They send nothing and return false while the player's character is dead.
bool ChCliAnswerCharacter(uint32_t answer);  // ChCliAnswer::id
bool ChCliAnswerGadget(uint32_t answer);     // ChCliAnswer::id
bool ChCliPlaceSkill(uint32_t slot);         // where the new skill goes; -1: nowhere
void ChCliCancelAction();                    // not for a dead character

// Vendors. The player's character has to be alive. `kind` is the vendor's kind, as in ChCliVendor.
struct ChCliGoods {  // one side of a deal
    uint32_t money;
    std::span<const uint32_t> items;       // up to 16
    std::span<const uint32_t> quantities;  // empty: whole stacks or, if the other side has quantities, 1 of each item
};
void ChCliSendTransaction(uint32_t kind, ChCliGoods given, const ChCliGoods& taken);
void ChCliAskForStock(uint32_t kind);
void ChCliAskForPrice(uint32_t kind, bool buys, const ChCliGoods& given, const ChCliGoods& taken);
void ChCliBuyHallServices(uint32_t kind, uint32_t price, std::span<const uint32_t> services);
void ChCliGiveStanding(uint32_t value, uint32_t faction, uint32_t amount);
void ChCliFoundGuild(uint32_t price, const char16_t* name, const char16_t* tag);
void ChCliBuyCape(uint32_t price, std::span<const uint32_t, 7> cape);  // for the player's guild
void ChCliNameAccount(uint32_t kind, const char16_t* accountName);     // gives the player's account this name

// Heroes and pets.
void ChCliSetCompanionBehaviour(AgentId agent, uint32_t behaviour);  // 0: fights, 1: guards, 2: avoids fights
void ChCliSetCompanionTarget(AgentId agent, AgentId target);         // the only foe to fight; 0: any
void ChCliHeroDropBundle(AgentId hero);
void ChCliHeroToggleSkill(AgentId hero, uint32_t slot);  // allows the hero to use this skill, or forbids it
// Flags show heroes where to wait. In the field only; kAgNowhere removes the flag.
void ChCliHeroMoveFlag(AgentId hero, const AgLocation& flag);
void ChCliPartyMoveFlag(const AgLocation& flag);  // for all heroes
void ChCliHeroActivate(uint32_t hero);            // takes the hero along; in towns only
void ChCliHeroDeactivate(uint32_t hero);          // leaves the hero behind; in towns only

// Reports to the party, which the player makes with the report key.
void ChCliCallOutBuff(AgentId agent, uint32_t buff);     // an effect that the agent maintains
void ChCliCallOutEffect(AgentId agent, uint32_t skill);  // an effect on the agent, by its skill
void ChCliCallOut(uint32_t what, AgentId agent);         // `what`: for example the agent's health
void ChCliCallOutSkill(AgentId agent, uint32_t skill);   // the skill that the agent is using
void ChCliCallOutWeapons(AgentId agent, uint32_t mainHand, uint32_t offHand);
void ChCliDrawOnCompass(uint32_t stroke, std::span<const ChCliCompassPoint> points);  // up to 16 points

// Belongings.
void ChCliDropItem(uint32_t item, uint32_t quantity);  // in the field only
void ChCliDropBundle();                                // if the character carries one
void ChCliDropGold(uint32_t gold);
void ChCliEquip(uint32_t item);
void ChCliHeroEquip(AgentId hero, uint32_t item);
void ChCliChooseWeaponSet(uint32_t weaponSet);
void ChCliUnequip(uint32_t equipSlot, uint32_t bag, uint32_t slot);  // `bag` and `slot`: where the item goes
void ChCliHeroUnequip(AgentId hero, uint32_t equipSlot, uint32_t bag, uint32_t slot);

// The player's character.
void ChCliEndBuff(uint32_t buff);  // an effect that the character maintains
void ChCliSetSecondaryProfession(AgentId agent, uint32_t secondaryProfession);
void ChCliBuyLooks(AppearanceWord appearance);
void ChCliSetOwnFlags(uint32_t ownFlags, uint32_t mask);  // which pieces of clothing are shown: ChCliOwnFlags
void ChCliShowTitle(uint32_t titleTrack);
void ChCliHideTitle();
void ChCliCaptureNoSkill();
void ChCliCaptureSkill(uint32_t skill);
void ChCliChooseProfession(uint32_t campaign, uint32_t profession);  // while the character is being created
void ChCliSendPrefsBlob(std::span<const uint8_t> blob);  // the character's preferences, which the server keeps

// Observers, and reports about players.
void ChCliObserveFromAbove(uint32_t isAbove);  // 0: the observer watches from among the players
// Chooses whom to watch, as an observer or while dead.
void ChCliWatchAgent(AgentId selected);
void ChCliWatchPlayer(PlayerNumber selected);
void ChCliSendChoice(uint32_t choice);
void ChCliSendVote(const char16_t* name, uint32_t choice);  // answers kChCliOpenReport; `choice` is 0 to 5
