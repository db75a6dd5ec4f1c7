// What the player does. A request that doesn't fit the moment is not sent, and not kept for later; neither is any while
// there is no connection. Most are named by the number of their message.
#pragma once

#include "Client/Char/ChCliProgress.h"

// Moving: the own character goes ahead, and the server follows. All need it alive.
// `forward` and `lateral` are the keys' axes, of which only the signs count.
void ChCliMoveDirection(Vec2 direction, int32_t forward, float distance, int32_t lateral, bool sends);
void ChCliMoveToPoint(const AgLocation& point);
void ChCliMoveByServer(const AgLocation& point);  // the server is to find the way
void ChCliSendOwnLocation();                      // it stops, and tells where
void ChCliTurn(float rate);                       // -1 to 1, until it is set to 0
void ChCliOwnCharSetFacing(Vec2 direction);
// Standing, it turns to that facing by itself: when the player looks through its eyes.
void ChCliSetAutoFace(bool isOn);
constexpr UiEventCode<> kChCliOwnMoveCancelled{0x1000004F};

// Dealing with others. The server leads the character there, so its own move ends.
void ChCliAttack(AgentId foe, bool isCalledOut);        // attack; in the field only
void ChCliFollow(AgentId agent);                        // follow
void ChCliTalkTo(AgentId agent, bool isCalledOut);      // talk to it
void ChCliPickUp(AgentId item, bool isCalledOut);       // pick it up
void ChCliAskForTrade(AgentId player);                  // ask for a trade
void ChCliUseGadget(AgentId gadget, bool isCalledOut);  // use it
void ChCliGiveItem(AgentId agent, uint32_t item);       // give it

// Answers, from a living character.
void ChCliAnswerCharacter(uint32_t answer);  // to a character
void ChCliAnswerGadget(uint32_t answer);     // to an object
void ChCliCancelAction();                    // cancel what it does
void ChCliPlaceSkill(uint32_t slot);         // for a new skill; -1: none

// Vendors, likewise.
struct ChCliGoods {  // one side of a deal
    uint32_t money;
    std::span<const uint32_t> items;       // up to 16
    std::span<const uint32_t> quantities;  // none: all there is of each
};
void ChCliSendTransaction(uint32_t kind, ChCliGoods given, const ChCliGoods& taken);
void ChCliAskForStock(uint32_t kind);                                                               // a trader's stock
void ChCliAskForPrice(uint32_t kind, bool buys, const ChCliGoods& given, const ChCliGoods& taken);  // a price
void ChCliBuyHallServices(uint32_t kind, uint32_t price, std::span<const uint32_t> services);  // for the guild hall
void ChCliGiveStanding(uint32_t value, uint32_t faction, uint32_t amount);                     // give standing
void ChCliFoundGuild(uint32_t price, const char16_t* name, const char16_t* tag);               // found a guild
void ChCliBuyCape(uint32_t price, std::span<const uint32_t, 7> cape);  // give the guild this one
void ChCliNameAccount(uint32_t kind, const char16_t* accountName);     // take this name

// Heroes and pets.
void ChCliSetCompanionBehaviour(AgentId agent, uint32_t behaviour);  // 0 to 2
void ChCliSetCompanionTarget(AgentId agent, AgentId target);         // fight only this foe; 0: any
void ChCliHeroDropBundle(AgentId hero);                              // drop the bundle
void ChCliHeroToggleSkill(AgentId hero, uint32_t slot);              // use this skill, or don't
void ChCliHeroMoveFlag(AgentId hero, const AgLocation& flag);        // in the field only; nowhere takes the flag away
void ChCliPartyMoveFlag(const AgLocation& flag);                     // the same for all
void ChCliHeroActivate(uint32_t hero);                               // come along; in towns only
void ChCliHeroDeactivate(uint32_t hero);                             // stay; kConstHeroes is none

// Calling out to the party.
void ChCliCallOutBuff(AgentId agent, uint32_t buff);     // one that it keeps up
void ChCliCallOutEffect(AgentId agent, uint32_t skill);  // of an effect
void ChCliCallOut(uint32_t what, AgentId agent);         // its health, that it is the target, and the like
void ChCliCallOutSkill(AgentId agent, uint32_t skill);   // that it uses
void ChCliCallOutWeapons(AgentId agent, uint32_t mainHand, uint32_t offHand);
void ChCliDrawOnCompass(uint32_t stroke, std::span<const ChCliCompassPoint> points);  // up to 16, drawn on the compass

// Belongings.
void ChCliDropItem(uint32_t item, uint32_t quantity);                // drop it; in the field only
void ChCliDropBundle();                                              // drop the bundle, if there is one
void ChCliDropGold(uint32_t gold);                                   // drop it
void ChCliEquip(uint32_t item);                                      // put it on
void ChCliHeroEquip(AgentId hero, uint32_t item);                    // the same for a hero
void ChCliChooseWeaponSet(uint32_t weaponSet);                       // hold this one
void ChCliUnequip(uint32_t equipSlot, uint32_t bag, uint32_t slot);  // take it off
void ChCliHeroUnequip(AgentId hero, uint32_t equipSlot, uint32_t bag, uint32_t slot);  // the same for a hero

// The character itself.
void ChCliEndBuff(uint32_t buff);                                               // stop keeping it up
void ChCliSetSecondaryProfession(AgentId agent, uint32_t secondaryProfession);  // change to it
void ChCliBuyLooks(AppearanceWord appearance);                                  // pay for this one
void ChCliSetOwnFlags(uint32_t ownFlags, uint32_t mask);                        // which clothes are shown
void ChCliShowTitle(uint32_t titleTrack);                                       // show its title
void ChCliHideTitle();                                                          // show none
void ChCliCaptureNoSkill();                                                     // capture no skill
void ChCliCaptureSkill(uint32_t skill);                                         // capture this one
void ChCliChooseProfession(uint32_t chapter, uint32_t profession);              // while it is created
void ChCliSendPrefsBlob(std::span<const uint8_t> blob);

// The rest.
void ChCliObserveFromAbove(uint32_t value);  // 0: an observer begins among the players, not above them
void ChCliWatchAgent(AgentId selected);      // watch it, as an observer or while dead
void ChCliSendChoice(uint32_t choice);
void ChCliWatchPlayer(PlayerNumber selected);               // the same for a player
void ChCliSendVote(const char16_t* name, uint32_t choice);  // a vote, 0 to 5
