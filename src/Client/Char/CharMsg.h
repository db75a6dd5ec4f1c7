// The client's requests to the game server about characters. The comment on each message says what it asks for, and
// names its fields. The client also registers a few messages that it never sends.
#pragma once

#include "Client/Agent/Agent.h"
#include "Client/CharLooks.h"
#include "Const/ConstMission.h"
#include "Const/ConstSkill.h"
#include "Net/Client/GameMsg.h"

namespace MsgTable {

using CharacterSends =
    SendTable<S<13, Agent, U32, U32>,                      // lower an attribute: agent, number of the change, attribute
              S<15, Agent, U32, U32>,                      // raise an attribute: agent, number of the change, attribute
              S<16, Agent, FirstU32s<16>, FirstU32s<16>>,  // set attributes: agent, ids, ranks
              S<18, U32>,                                  // select a quest
              S<19, U32>,                                  // ask for a quest's details
              S<20>,                                       // follow no quest
              S<22, U32, U8>,                              // follow a quest: quest, whether its marker is missing
              S<23, Agent, U32>,                           // tell a hero or pet how to behave: agent, behaviour
              S<24, Agent, Agent>,                         // give a hero or pet a target: agent, target
              S<25, Agent>,                                // a hero drops its bundle
              S<27, U32>,                                  // never sent
              S<28, Agent, U32>,                           // switch a hero's skill on or off: agent, slot
              S<30, Agent, Point, U32>,                    // place a hero's flag: agent, point, plane
              S<31, Point, U32>,                           // place the flag of all heroes: point, plane
              S<32, Agent, U32, U32, Agent>,               // a hero uses a skill on someone: agent, skill, copy, target
              S<33, Agent, U32, U32>,                      // a hero stops using a skill: agent, skill, copy
              S<34, U16>,                                  // add a hero to the party
              S<35, U16>,                                  // remove a hero from the party
              S<36, U8>,                                   // observe from above, or among the players
              S<37, Agent, U32>,                           // report an effect to the party: agent, effect
              S<38, Agent, U32>,                           // report an effect to the party: agent, skill
              S<39, U8, Agent>,                            // report something to the party: kind, agent
              S<40, Agent, U32>,                           // report a skill to the party: agent, skill
              S<41, Agent, U32, U32>,                      // report weapons to the party: agent, items
              S<42, Agent, U8>,                            // attack: agent, isCalledOut
              S<43, Id, U32, U32, U8>,            // use a skill that is an attack: skill, copy, target, isCalledOut
              S<44>,                              // cancel the current action
              S<45, U32>,                         // stop maintaining an effect
              S<46, U32>,                         // never sent
              S<47, U32, U32s<16>>,               // draw on the compass: stroke, points
              S<48, U32, U8>,                     // drop an item: item, count
              S<50>,                              // drop the bundle
              S<51, U32>,                         // drop gold: amount
              S<52, U32>,                         // put an item on
              S<53, Agent, U32>,                  // a hero puts an item on: agent, item
              S<54, U8>,                          // choose a weapon set
              S<55, Agent>,                       // follow an agent
              S<56, U32, U8, U32s<4>>,            // add services to the guild hall: price, kind, services
              S<57, U32, U8, U32>,                // give points to a faction: value, faction, amount
              S<58, U32, Str<32>, Str<6>>,        // found a guild: price, name, tag
              S<59, U32, U32s<4>>,                // never sent
              S<60, U32, Times<5, U8>, U16, U8>,  // buy a cape for the guild: price, colours and shapes
              S<61, Agent, U8>,                   // talk to an agent: agent, isCalledOut
              S<62, U32, U32s<4>>,                // never sent
              S<63, U32>,                         // answer a character's dialogue
              S<64, U32>,                         // choose the slot for a new skill
              S<65, Point, U32, Point, U32>,      // move with the keys: location, plane, offset, direction
              S<66, Point, U32>,                  // move to a point: point, plane
              S<67, Agent, U8>,                   // pick an item up: agent, isCalledOut
              S<68, FloatBits, FloatBits>,        // turn: heading, rate
              S<69, Id, U8>,                      // choose a second profession: agent, profession
              S<70, Id>,                          // watch an agent
              S<71, U8>,                          // make a choice
              S<72, U32>,                         // watch a player
              S<73, Bytes<256>>,                  // store the character's preferences
              S<74, U32, U32, Agent, U8>,         // use a skill: skill, copy, target, isCalledOut
              S<75, Point, U32>,                  // report where the player's character is: location, plane
              S<76, Point, U32>,                  // move along a path that the server finds: point, plane
              S<77, Agent>,                       // ask a player for a trade
              S<78, U8, U32, U32s<16>, U32, U32s<16>>,  // buy, sell or craft: kind, given money and items, taken ones
              S<79, U8>,                                // ask for a vendor's stock: kind
              S<80, U8, U8, U32, U32s<16>, U32, U32s<16>>,  // ask for a price: kind, buys, then as above
              // buy, sell or craft by quantity: kind, given money, items and quantities, taken ones
              S<81, U8, U32, U32s<16>, Bytes<16>, U32, U32s<16>, Bytes<16>>,
              S<82, U8, Str<122>>,        // set the account's name: kind, name
              S<83, U8, U16, U8>,         // take an item off: equipment slot, bag, slot
              S<84, Agent, U8, U16, U8>,  // a hero takes an item off: agent, equipment slot, bag, slot
              S<85, Agent, U8>,           // use a gadget: agent, isCalledOut
              S<86, Agent, U32>,          // give an item: agent, item
              S<87, U32>,                 // answer a gadget's dialogue
              S<88, U32>,                 // change the character's looks
              S<89, U16, U32>,  // make a hero look like the player's character: hero, 1 + way of talking (0: undo)
              S<90, U32, U32>,  // show or hide the cape, helm and costume: flags, mask
              S<91, U32>,       // show a title
              S<92>,            // show no title
              S<93>,            // capture no skill
              S<94, U32>,       // capture a skill
              S<95, Agent, U32, U32, U32>,       // put a skill into a slot: agent, slot, skill, copy
              S<96, Agent, FirstU32s<8>>,        // load a skill bar: agent, skills
              S<97, Agent, U32, U32, U32, U32>,  // swap two skills: agent, skill, copy, skill, copy
              S<98, Agent, U32, U32, U32>,       // move a skill: agent, skill, copy, slot
              S<99, U8, U8>,                     // choose a new character's campaign and profession
              S<100, Str<32>>,                   // never sent
              S<101, Str<32>, U8>>;              // answer kChCliOpenReport: name, choice

// Fields of the messages that the client receives.
using Skill = Below<kConstSkills, U16>;
using Profession = Below<kConstProfessions, U8>;
using MapOrNone = Below<kConstMaps + 1, U16>;
using Real = Sane<FloatBits>;
struct Looks : U32 {
    static bool Accepts(AppearanceWord word) { return ProfessionAndCampaignExist(word); }
};
struct PointOrNone : Point {
    static bool Accepts(Vec2 point) { return IsSane(point) || point == kAgNowhere.Place(); }
};

}  // namespace MsgTable

template <uint16_t Id, class... Values>
void CharMsgSend(const Values&... values) {
    GameMsgSend<MsgTable::CharacterSends, Id>(values...);
}
