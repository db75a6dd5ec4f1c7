#include "Net/Client/CharMsg.h"

#include <vector>

namespace {

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<49, Drop, Str<32>, Times<6, U32>>,       // the own statistics begin: name, values
    R<50, Drop, Str<32>>,                      // the statistics' new name
    R<51, Drop, Times<6, U32>>,                // the statistics' new values
    R<52, Drop, Str<64>>,                      // an announcement to open
    R<53, Drop, U16, Agent>,                   // a party member is marked: player, agent
    R<54, Drop, Agent, U32, U32>,              // the pace of an agent's actions: two floats
    R<55, Drop, Agent, U32>,                   // an attribute change is done: agent, change
    R<56, Drop, Agent, U8, U8>,                // an agent's attribute points: agent, free, total
    R<57, Drop, Agent, U8>,                    // free attribute points: agent, points
    R<58, Drop, Agent, U8>,                    // total attribute points: agent, points
    R<59, Drop, Agent, Attributes>,            // all attributes of an agent
    R<60, Drop, Agent, Attribute, U8, U8>,     // one attribute: agent, attribute, base rank, rank
    R<61, Drop, Str<8>, Str<128>, U8, U32>,    // a label over the map: short text, text, colour, value
    R<62, Drop, Agent>,                        // an agent is no character any more
    R<63, Drop, Agent, Agent, U16, U32, U32>,  // an agent causes an effect: agent, target, skill, value, effect
    R<64, Drop, Agent, U32>,                   // it no longer causes it: agent, effect
    R<65, Drop, Agent, Agent, U16, U32, U32>,  // an agent is under an effect: agent, source, skill, value, effect
    R<66, Drop, Agent, U16, U32, U32, U32>,    // the same for a while: agent, skill, value, effect, duration
    R<67, Drop, Agent, U32, U32, U32>,         // an effect lasts longer: agent, value, effect, duration
    R<68, Drop, Agent, U32>,                   // an effect ends: agent, effect
    R<69, Drop, U32, U32>,                     // the camera shakes: strength, duration
    R<70, Drop, U32, U32, Id>,                 // the camera shakes near an agent: strength, duration, agent
    R<71, Drop, U32, U32, Point, U16>,         // the camera shakes near a place: strength, duration, point, plane
    R<72, Drop, Agent, U8>,                    // an agent is shown or hidden
    R<73, Drop, U32, Point, U16, U16, U32, Str<8>, Str<8>, Str<8>, U16>,  // a quest to follow: id, place, flags, texts
    R<74, Drop, U32>,                                                     // a quest is done
    R<75, Drop, U32s<64>>,                                                // the quests done, as bits
    R<76, Drop, U32, Str<128>, Str<128>>,                                 // a quest is a challenge: id, two texts
    R<77, Drop, U32, Point, U16, U16>,                                    // a challenge's marker: id, point, plane, map
    R<78, Drop, U32, U32, U32>,                                           // a quest is done: what it gave
    R<80, Drop, U32, U32, Str<8>, Str<8>, Str<8>, U16>,           // a quest without a marker: id, flags, texts, map
    R<81, Drop, U32, Point, U16, U16>,                            // a quest's marker moves: id, point, plane, map
    R<82, Drop, U32>,                                             // a quest is removed
    R<83, Drop, U32, Point, U16, U16>,                            // a quest is chosen: id, point, plane, map
    R<84, Drop, U32, Str<128>>,                                   // a challenge's second text: id, text
    R<86, Drop, Entry, U32, U32, U32, U32, U32, U8, U8, Str<8>>,  // an NPC's looks: number, values of them, its name
    R<87, Drop, Entry, U32s<8>>,                                  // the parts an NPC can show: number, ids
    R<88, Drop, Player, Str<32>>,                                 // a player's name: player, name
    R<89, Drop, Player, Agent, U32, U8, U32, U32, Str<32>>,       // a player is here: player, agent, looks, flags, name
    R<90, Drop, Player>,                                          // a player leaves
    R<91, Drop, U32>,                                             // flags of the view
    R<92, Drop, Id, Agent, U32>,                                  // a mark over an agent: for whom, agent, value
    R<93, Drop, Str<122>>,                                        // a piece of the next chat line
    R<94, Drop, U16, U8>,                                         // the line is a player's: player, channel
    R<95, Drop, Id, U8, Str<8>>,                                  // the line is an agent's: agent, channel, tag
    R<96, Drop, U8, Str<32>, Str<6>>,                             // the line is someone else's: channel, name, tag
    R<97, Drop, U16, U8>,                             // the line is a player's, to be filtered: player, channel
    R<98, Drop, Agent, U32>,                          // a hero or pet behaves differently: agent, behaviour
    R<99, Drop, Agent, Agent>,                        // a hero or pet has a target: agent, target
    R<100, Drop, Agent, U8, U8>,                      // a mark on a skill slot: agent, slot, on
    R<101, Drop, Agent, U8>,                          // the marks on all skill slots: agent, bits
    R<102, Drop, Agent, Point, U16>,                  // a hero is sent somewhere: agent, point, plane
    R<103, Drop, Point, U16>,                         // a place on the compass: point, plane
    R<104, Drop, Agent, U16, U32>,                    // a skill starts: agent, skill, copy
    R<105, Drop, Agent>,                              // the skill is over: agent
    R<106, Drop, U32>,                                // a content file will be needed
    R<107, Drop, U8, U32>,                            // the picture changes: strength in fifths, preset
    R<108, Drop, U32, U32, U32>,                      // another reward of the quest
    R<109, Drop, Agent, U32, U32>,                    // what an agent holds: agent, two items
    R<110, Drop, Agent, Times<9, U32>>,               // what an agent wears: agent, an item for each slot
    R<111, Drop, Agent, U32, U32>,                    // what an agent wears in one slot: agent, slot, item
    R<112, Drop, U8>,                                 // an own value, for the interface
    R<113, Drop, Agent>,                              // an agent joins the party list
    R<114, Drop, U16, Agent, U32, U32>,               // a hero comes along: hero, agent, inventory, behaviour
    R<115, Drop, U16, U8, U8, U8, U32, U32, U8, U8>,  // a hero to choose: hero, level, four values, three more
    R<116, Drop, U16, U8, U8, U8, U32, U32, U8, U8, U32, Times<5, U32>, Times<5, U32>, Str<32>>,  // the same with looks
    R<117, Drop, Agent>,                                                                          // a hero leaves
    R<118, Drop, U16>,                                    // a hero can't be chosen
    R<119, Drop, U16>,                                    // a hero can be chosen again
    R<120, Drop, U8, Repeat<32, U16, U8, U32, U32, U8>>,  // a list of things on offer: kind, things
    R<121, Drop, U16, U32>,                               // a hero's value
    R<122, Drop, U32, Str<8>, U32, U32, U32>,             // a hint: flags, text, seconds, two values
    R<123, Drop, U32>,                                    // the hint is over
    R<124, Drop, U32>,                                    // an own value
    R<125, Drop, U32>,                                    // no known effect
    R<126, Drop, U8, Str<128>, U32, U32>,                 // a button in a dialog: kind, text, answer, value
    R<128, Drop, Str<122>>,                               // a piece of the next speech
    R<129, Drop, Agent>,                                  // the speech is an agent's
    R<130, Drop, Id, U16>,                                // a skill to place: agent, skill
    R<131, Drop, Id, U8, U32>,                            // a window to open: agent, which, value
    R<132, Drop, U32s<16>>,                               // words for the first list of the next window
    R<133, Drop, U8>,                                     // a window with the first list
    R<134, Drop, U8>,                                     // a window with both lists
    R<135, Drop, U8, U32, U32, Times<5, U32>, Times<5, U16>, Times<5, U8>>,  // a mannequin: its number and looks
    R<136, Drop, U8>,                                                        // a mannequin goes
    R<137, Drop, U8, Vector, Point>,                        // a mannequin's place: number, place, direction
    R<138, Drop, U32s<64>>,                                 // a piece of the explored map
    R<139, Drop, U32, U32, U32>,                            // the explored map follows: width, height, bytes
    R<140, Drop, U32, U32>,                                 // a place is explored: x, y
    R<141, Drop, Entry, Point, U16, U8, U32, U32, Str<8>>,  // a marker: id, point, plane, kind, values, label
    R<143, Drop, U32>,                                      // a marker is gone
    R<144, Drop, U32, U8>,                                  // a marker's kind
    R<145, Drop, U32, U32>,                                 // a marker's value
    R<146, Drop, U16, U32, U32s<16>>,  // a line on the compass: whose, stroke, points as pairs of 16-bit numbers
    R<147, Drop, U32, U32>,            // a spot on the compass: the pair, colour
    R<148, Drop, Agent, U32>,          // a number over an agent
    R<149, Drop, U32s<32>, U32s<32>, U32s<32>, U32s<32>, U32s<32>>,  // the maps known, as five sets of bits
    R<150, Drop, U16, U32>,                                          // one map becomes known: map, which bits
    R<151, Drop, U32, U32, U32, U32, U32>,                           // a quest is done: two flags, what it gave
    R<152, Drop, U8, Str<128>>,                          // a quest is done: kind, text; with the rows before it
    R<153, Drop, U8, U32, U32, U32>,                     // a row for that
    R<154, Drop, U16, U8>,                               // one more map of the fifth set
    R<155, Drop, Agent, U32>,                            // an agent's model: agent, model
    R<156, Drop, Agent, Str<32>>,                        // an agent's name
    R<157, Drop, Agent, U32>,                            // an agent's morale
    R<158, Drop, Agent, U32, U32>,                       // an agent's largest health and energy, as floats
    R<159, Drop, Id, Str<32>, U8, Str<122>>,             // someone speaks: agent, name, kind, text
    R<160, Drop, U32, Agent, U32>,                       // something about an agent: kind, agent, value
    R<161, Drop, U32, Agent, Id, U32>,                   // the same about two: kind, agent, other, value
    R<162, Drop, Point, U16, Id, U16, U8, U8>,           // an effect in the world: point, plane, effect, three values
    R<163, Drop, U32, Agent, U32>,                       // something about an agent, as a float
    R<164, Drop, U32, Agent, Id, U32>,                   // the same about two
    R<165, Drop, Agent, Point, U16, U32, U32, U32, U8>,  // an agent acts: agent, place, plane, values, unused
    R<166, Drop, Id, Str<122>>,                          // a speech bubble: agent, text
    R<167, Drop, Agent, U8, U8>,                         // an agent's professions
    R<168, Drop, Agent, U32, U32>,                       // an agent acts: agent, two values
    R<169, Drop, Point, U16, U32>,                       // a sound in the world: point, plane, file
    R<170, Drop, Agent, U32>,                            // a sound from an agent: agent, file
    R<171, Drop, Agent, U32, U32>,                       // a minion: agent, its master, its looks
    R<172, Drop>,                                        // the own position has to be reported again
    R<173, Drop, Agent, U8>,                             // the observer follows an agent: agent, select it
    R<174, Drop, U32, U8>,                               // the observer follows a marker
    R<175, Drop, Agent, U32>,                            // an agent looks like an NPC: agent, NPC
    R<176, Drop, Str<32>>,                               // the own name, as shown
    R<177, Drop, U16, U8>,                               // a group of players: its leader, kind
    R<178, Drop, U16, U16>,                              // a player joins a group: player, leader
    R<179, Drop, Agent, Agent, Str<32>, U32, U32, U32>,  // a pet: agent, owner, name, two values, behaviour
    R<180, Drop, Agent>,                                 // a pet is gone
    R<181, Drop, Agent, Str<32>>,                        // a pet's new name
    R<182, Drop, Bytes<256>>,                            // the stored preferences
    R<183, Drop, Agent, U32>,                            // the second professions an agent may take, as bits
    R<184, Drop, Agent, U8, U8, U8>,                     // an agent's professions and whether they can change
    R<185, Drop>,                                        // the score lines begin
    R<186, Drop, Str<128>, U32>,                         // a score line: text, value
    R<187, Drop>,                                        // the score lines are gone
    R<188, Drop, U32, U32, Str<128>>,                    // a note: id, flags, text
    R<189, Drop, U32>,                                   // a note is done
    R<190, Drop, U32, Str<128>>,                         // a note's new text
    R<191, Drop, Agent>,                                 // an agent is dressed anew
    R<192, Drop, U32s<64>>,                              // values of the next score rows
    R<193, Drop, U32, U32, U32, Str<128>, Str<128>>,     // the end of a mission: three numbers, two texts
    R<194, Drop, U32, U32>,                              // all score rows: rows, columns
    R<195, Drop, U32, U32>,                              // a score row: row, columns
    R<196, Drop, U8, U32>,                               // a dialog with a merchant: kind, value
    R<197, Drop, Agent>,                                 // the agent the player deals with
    R<198, Drop, U8, Str<122>>,                          // the same with a text
    R<199, Drop, U8, U32>,                               // two values for it
    R<200, Drop, U8, U32, U32s<16>>,                     // the same with a list
    R<201, Drop, U8, U32, U32>,                          // the same with two values
    R<202, Drop, U8, U8>,                                // the same with a value
    R<203, Drop, U8, U32>,                               // the same with the first list
    R<204, Drop, U8>,                                    // the same with the first list, some of it marked
    R<205, Drop, U8>,                                    // a value for it
    R<206, Drop, U8, U32, U8, U8>,                       // the same with three values
    R<207, Drop, U32, U32>,                              // two values for it
    R<208, Drop, Agent, U32>,                            // an agent gains adrenaline: agent, amount
    R<209, Drop, Agent>,                                 // an agent loses all adrenaline
    R<210, Drop, Agent, U16, U32, U32>,                  // a skill's adrenaline: agent, skill, copy, value
    R<211, Drop, Agent, U16, U32>,                       // a skill uses its adrenaline up: agent, skill, copy
    R<212, Drop, U32s<128>>,                             // more skills, as bits
    R<213, Drop>,                                        // skills to capture, from both lists
    R<214, Drop>,                                        // the capture is done
    R<215, Drop, U16, U16, U32>,                         // a skill replaces another: new, old, copy
    R<216, Drop, U32s<8>>,                               // more words for the first list
    R<217, Drop, U32s<4>>,                               // words for the second list
    R<218, Drop, Agent, U8, U16, U32>,                   // a skill in a slot: agent, slot, skill, copy
    R<219, Drop, Agent, U32s<8>, U32s<8>, U8>,           // a whole skill bar: agent, skills, copies, create it
    R<220, Drop, U32s<128>>,                             // the skills learnt, as bits
    R<221, Drop, U16, U32>,                              // a skill is learnt: skill, copies
    R<222, Drop, U16, U32>,                              // a skill's copies
    R<223, Drop, U16>,                                   // a skill is forgotten
    R<224, Drop, Id, U32>,                               // a sealed deck: agent, seed
    R<225, Drop, U8, U32s<16>>,                          // words for one of the two lists
    R<226, Drop, U8>,                                    // a window with both lists: kind
    R<227, Drop, Agent, U16, U32>,                       // a skill was used: agent, skill, copy
    R<228, Drop, Agent, U16, U32>,                       // a skill was used up: agent, skill, copy
    R<229, Drop, Agent, U16, U32>,                       // a skill waits to be used: agent, skill, copy
    R<230, Drop, Agent, U16, U32, U32>,                  // a skill recharges: agent, skill, copy, seconds
    R<231, Drop, Agent, U16, U32>,                       // a skill is ready: agent, skill, copy
    R<232, Drop, Agent, U16, U32>,                       // a skill is disabled: agent, skill, copy
    R<233, Drop, Agent, U16, U32, U32, U32>,  // a skill's recharge: agent, skill, copy, seconds, seconds left
    R<234, Drop, Times<15, U32>>,             // the own balances
    R<235, Drop, U32>,                        // the most of the first standing
    R<236, Drop, U32>,                        // the most of the second standing
    R<237, Drop, U32>,                        // the most of the third standing
    R<238, Drop, U32>,                        // the most of the fourth standing
    R<239, Drop, U32, U32>,                   // a balance will change: which, by how much
    R<240, Drop, U32, U32>,                   // own flags: value, mask
    R<241, Drop, Agent, U32>,                 // an agent's condition: agent, flags
    R<242, Drop, Agent, U32>,                 // the condition changes: agent, flags
    R<243, Drop, U32>,                        // the own side
    R<244, Drop, Entry, U32, U32, Str<8>>,    // a title's name: title, two values, name
    R<245, Drop, U16, U32>,                   // a player's title
    R<246, Drop, U32, U32>,                   // a title's progress
    R<247, Drop, Entry, Times<8, U32>, Str<8>, Str<8>>,  // a title's steps: title, values, texts
    R<248, Drop, U32, U32>,                              // two values for it
    R<249, Drop, Agent>,                                 // an agent is forgotten
    R<250, Drop, U32s<16>>,                              // more words for the second list
    R<251, Drop, U32s<32>>,                              // a sixth set of bits
    R<252, Drop, U16, U32, U32>,                         // one bit of that set
    R<253, Drop, U32, U32>,                              // areas: done, left
    R<254, Drop, Str<32>, U8>,                           // a vote about someone: name, kind
};

// How many of each item: as told, else 1.
std::vector<uint8_t> CountsOf(const CharMsgGoods& goods) {
    if (goods.counts.empty()) return std::vector<uint8_t>(goods.items.size(), 1);
    EdCheck(goods.counts.size() == goods.items.size());
    return {goods.counts.begin(), goods.counts.end()};
}

}  // namespace

void CharMsgSend47(uint32_t stroke, std::span<const CharMsgPoint> points) {
    std::vector<uint32_t> packed;
    for (auto [x, y] : points) packed.push_back(uint16_t(x) | uint32_t(y) << 16);
    CharMsgSend<47>(stroke, packed);
}

void CharMsgSend78(uint32_t kind, const CharMsgGoods& given, const CharMsgGoods& taken) {
    if (given.counts.empty() && taken.counts.empty())
        return CharMsgSend<78>(kind, given.money, given.items, taken.money, taken.items);
    CharMsgSend<81>(kind, given.money, given.items, CountsOf(given), taken.money, taken.items, CountsOf(taken));
}

void CharMsgRegister() { MsgChannelRegister(kGameChannel, CharacterSends::kRows, kReceives); }
