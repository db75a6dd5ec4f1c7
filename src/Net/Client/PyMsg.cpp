#include "Net/Client/PyMsg.h"

namespace {

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<432, Drop, U16, U8>,                              // the own party: party, led by the player
    R<433, Drop, U8, U8, Str<32>, U32, U8, U32>,        // a battle to enter: index, kind, name, values, tournament
    R<434, Drop>,                                       // the battles follow
    R<435, Drop, U8, U8, Str<32>, U32, U8, U32>,        // one more battle
    R<436, Drop>,                                       // the battles are complete
    R<437, Drop, U8>,                                   // a battle is gone
    R<438, Drop, U8>,                                   // the battles can't be shown: why
    R<439, Drop>,                                       // the party looks at battles
    R<440, Drop>,                                       // the party is done with battles
    R<441, Drop, U16, U8, Str<122>>,                    // an entry is offered: time, button, text
    R<442, Drop, U8>,                                   // an entry failed: why
    R<443, Drop, U32>,                                  // the tournament that counts
    R<444, Drop, U8>,                                   // the party's option
    R<445, Drop, U16, U16, Str<20>, U8, U8>,            // a henchman joins: party, agent, name, two values
    R<446, Drop, U16, U16>,                             // a henchman leaves: party, agent
    R<447, Drop, U16>,                                  // all henchmen leave
    R<448, Drop, U16, U16, U16, U8, U8>,                // a hero joins: party, owner, agent, hero, value
    R<449, Drop, U16, U16, U16>,                        // a hero leaves: party, owner, agent
    R<450, Drop, U16>,                                  // a party was invited
    R<451, Drop, U16>,                                  // a party invites
    R<452, Drop, U16>,                                  // a sent invitation ends
    R<453, Drop, U16>,                                  // a received invitation ends
    R<454, Drop, U16>,                                  // a received invitation ends, another way
    R<455, Drop, U16>,                                  // a sent invitation ends, another way
    R<456, Drop, U8>,                                   // the player leads
    R<457, Drop, U16, U16, U8>,                         // a player joins: party, player, flags
    R<458, Drop, U16, U16>,                             // a player's third flag goes
    R<459, Drop, U16, U16>,                             // a player's third flag is set
    R<460, Drop, U16, U16>,                             // a player's first flag is set
    R<461, Drop, U16, U16>,                             // a player's first flag goes
    R<462, Drop, U16, U16>,                             // a player leaves
    R<463, Drop, U16, U16, U8>,                         // a player's second flag: party, player, value
    R<464, Drop, U16>,                                  // a party follows
    R<465, Drop, U16>,                                  // the party is complete
    R<466, Drop, Str<122>>,                             // a text for the party
    R<467, Drop>,                                       // the party is waited for
    R<468, Drop, U8>,                                   // the entry can't be cancelled: why
    R<469, Drop, U16s<16>, Repeat<16, U32, U32, U32>>,  // missions to choose from: maps, texts
    R<470, Drop>,                                       // another mission is offered
    R<471, Drop, U8, U8, Str<122>>,                     // the entry's state: state, flag, text
    R<472, Drop, U16, U8>,                              // how many more are in the party
    R<473, Drop, U16, U16>,                             // a search is linked: from, to
    R<474, Drop, U16, U16>,                             // a link is gone: from, to
    R<475, Drop, U16, U16, U8, U8, U8, U8, U8, Str<32>, Str<20>, U8, U8, U8, U32>,  // a search: id, values, text, name
    R<476, Drop, U16>,                                                              // the own search
    R<477, Drop, U16>,                                                              // a search is gone
    R<478, Drop, U16, U8, U8>,                                                      // a search's values
    R<480, Drop, U16, U8, U8>,                                                      // a search's category
    R<481, Drop, U8>,                                                               // no entry: why
    R<482, Drop, Str<122>>,                                                         // no entry: why, as a text
    R<483, Drop, U8>,                                                               // no entry: why, of the second kind
    R<484, Drop, U8>,                                                               // a notice, of the second kind
};

}  // namespace

void PyMsgRegister() { MsgChannelRegister(kGameChannel, PartySends::kRows, kReceives); }
