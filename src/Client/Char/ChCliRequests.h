// What the player does. A request that doesn't fit the moment is not sent, and not kept for later; neither is any while
// there is no connection. Most are named by the number of their message.
#pragma once

#include "Client/Char/ChCliProgress.h"

// Moving: the own character goes ahead, and the server follows. All need it alive.
// `forward` and `lateral` are the keys' axes, of which only the signs count.
void ChCliMoveDirection(Vec2 direction, int32_t forward, float distance, int32_t lateral, bool sends);
void ChCliMoveToPoint(const AgLocation& point);
void ChCliSendMessage76(const AgLocation& point);  // the server is to find the way
void ChCliSendOwnLocation();                       // it stops, and tells where
void ChCliTurn(float rate);                        // -1 to 1, until it is set to 0
void ChCliOwnCharSetFacing(Vec2 direction);
// Standing, it turns to that facing by itself: when the player looks through its eyes.
void ChCliSetAutoFace(bool isOn);
constexpr UiEventCode<> kChCliOwnMoveCancelled{0x1000004F};

// Dealing with others. The server leads the character there, so its own move ends.
void ChCliSendMessage42(AgentId foe, bool isCalledOut);     // attack; in the field only
void ChCliSendMessage55(AgentId agent);                     // follow
void ChCliSendMessage61(AgentId agent, bool isCalledOut);   // talk to it
void ChCliSendMessage67(AgentId item, bool isCalledOut);    // pick it up
void ChCliSendMessage77(AgentId player);                    // ask for a trade
void ChCliSendMessage85(AgentId gadget, bool isCalledOut);  // use it
void ChCliSendMessage86(AgentId agent, uint32_t item);      // give it

// Answers, from a living character.
void ChCliSendUnlock(uint32_t answer);     // to a character
void ChCliSendMessage87(uint32_t answer);  // to an object
void ChCliSendMessage44();                 // cancel what it does
void ChCliSendMessage64(uint32_t slot);    // for a new skill; -1: none

// Vendors, likewise.
struct ChCliGoods {  // one side of a deal
    uint32_t money;
    std::span<const uint32_t> items;       // up to 16
    std::span<const uint32_t> quantities;  // none: all there is of each
};
void ChCliSendTransaction(uint32_t kind, ChCliGoods given, const ChCliGoods& taken);
void ChCliSendMessage79(uint32_t kind);  // a trader's stock
void ChCliSendMessage80(uint32_t kind, bool buys, const ChCliGoods& given, const ChCliGoods& taken);  // a price
void ChCliSendMessage56(uint32_t kind, uint32_t price, std::span<const uint32_t> services);  // for the guild hall
void ChCliSendMessage57(uint32_t value, uint32_t faction, uint32_t amount);                  // give standing
void ChCliSendMessage58(uint32_t price, const char16_t* name, const char16_t* tag);          // found a guild
void ChCliSendMessage60(uint32_t price, std::span<const uint32_t, 7> cape);                  // give the guild this one
void ChCliSendMessage82(uint32_t kind, const char16_t* accountName);                         // take this name

// Heroes and pets.
void ChCliSendMessage23(AgentId agent, uint32_t behaviour);     // 0 to 2
void ChCliSendMessage24(AgentId agent, AgentId target);         // fight only this foe; 0: any
void ChCliSendMessage25(AgentId hero);                          // drop the bundle
void ChCliSendMessage28(AgentId hero, uint32_t slot);           // use this skill, or don't
void ChCliSendMessage30(AgentId hero, const AgLocation& flag);  // in the field only; nowhere takes the flag away
void ChCliSendMessage31(const AgLocation& flag);                // the same for all
void ChCliSendMessage34(uint32_t hero);                         // come along; in towns only
void ChCliSendMessage35(uint32_t hero);                         // stay; kConstHeroes is none

// Calling out to the party.
void ChCliSendMessage37(AgentId agent, uint32_t buff);   // one that it keeps up
void ChCliSendMessage38(AgentId agent, uint32_t skill);  // of an effect
void ChCliSendMessage39(uint32_t what, AgentId agent);   // its health, that it is the target, and the like
void ChCliSendMessage40(AgentId agent, uint32_t skill);  // that it uses
void ChCliSendMessage41(AgentId agent, uint32_t mainHand, uint32_t offHand);
void ChCliSendMessage47(uint32_t stroke, std::span<const ChCliCompassPoint> points);  // up to 16, drawn on the compass

// Belongings.
void ChCliSendMessage48(uint32_t item, uint32_t quantity);                 // drop it; in the field only
void ChCliSendMessage50IfState();                                          // drop the bundle, if there is one
void ChCliSendMessage51(uint32_t gold);                                    // drop it
void ChCliSendMessage52(uint32_t item);                                    // put it on
void ChCliSendMessage53(AgentId hero, uint32_t item);                      // the same for a hero
void ChCliSendMessage54(uint32_t weaponSet);                               // hold this one
void ChCliSendMessage83(uint32_t equipSlot, uint32_t bag, uint32_t slot);  // take it off
void ChCliSendMessage84(AgentId hero, uint32_t equipSlot, uint32_t bag, uint32_t slot);  // the same for a hero

// The character itself.
void ChCliSendMessage45(uint32_t buff);                                // stop keeping it up
void ChCliSendMessage69(AgentId agent, uint32_t secondaryProfession);  // change to it
void ChCliSendMessage88(AppearanceWord appearance);                    // pay for this one
void ChCliSendMessage90(uint32_t ownFlags, uint32_t mask);             // which clothes are shown
void ChCliSendMessage91(uint32_t titleTrack);                          // show its title
void ChCliSendMessage92();                                             // show none
void ChCliSendMessage93();                                             // capture no skill
void ChCliSendMessage94(uint32_t skill);                               // capture this one
void ChCliSendMessage99(uint32_t chapter, uint32_t profession);        // while it is created
void ChCliSendPrefsBlob(std::span<const uint8_t> blob);

// The rest.
void ChCliSendMessage36(uint32_t value);    // 0: an observer begins among the players, not above them
void ChCliSendMessage70(AgentId selected);  // watch it, as an observer or while dead
void ChCliSendMessage71(uint32_t choice);
void ChCliSendMessage72(PlayerNumber selected);                   // the same for a player
void ChCliSendMessage101(const char16_t* name, uint32_t choice);  // a vote, 0 to 5
