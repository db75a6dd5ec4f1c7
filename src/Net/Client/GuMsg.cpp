#include "Net/Client/GuMsg.h"

namespace {

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<279, Drop, U16, Blob<16>, U8, U32>,                                    // an ally: guild, key, kind, value
    R<280, Drop, Blob<16>>,                                                  // an ally is gone
    R<281, Drop, U16, Blob<16>, U8>,                                         // the own guild: guild, key, rank
    R<282, Drop>,                                                            // the own guild is left
    R<283, Drop, U16, U8, U8, U32, Str<32>, Str<6>, Times<5, U8>, U16, U8>,  // a place's owner: map, guild, cape
    R<284, Drop, U32, U8>,                                                   // all owners are told: time, value
    R<285, Drop>,                                                            // the login server has to be reachable
    R<286, Drop, U8>,                                                        // the own rank
    R<287, Drop, U16, U32>,                                                  // a guild's value
    R<288, Drop, U32, Str<64>>,                                              // something has happened: value, text
    R<289, Drop, U16, Blob<16>, Str<32>, Str<6>, U8, Times<5, U8>, U16, U8, U8, U32, U8>,  // a guild, in short
    R<290, Drop, U16, Blob<16>, Str<32>, Str<6>, U8, U8, Times<5, U8>, U16, U8, U8, U32, U32, U32, U32, U8>,  // a guild
    R<291, Drop, U16, U8, U32>,                                      // a guild's faction: guild, faction, points
    R<292, Drop, Blob<16>, Str<32>, Str<6>, Str<20>, U32, U32, U8>,  // an invitation: guild, name, tag, from whom
    R<293, Drop, Blob<16>, U8>,                                      // an invitation is gone: key, kind
    R<294, Drop, U16, U32>,                                          // another value of a guild
    R<295, Drop, U16, U8>,                                           // a guild's status
    R<296, Drop, Str<20>, Str<20>, Str<20>, Str<64>, U32, U32, U32, U32, U8>,  // a member: names, text, values, rank
    R<297, Drop, Str<20>>,                                                     // a member is gone
    R<298, Drop, Str<20>>,                                                     // a member changes; next, how
    R<299, Drop, Str<20>>,                                                     // the change is complete
    R<300, Drop, U32, Str<64>>,                                                // the member's text
    R<301, Drop, U32, U32>,                                                    // the member's values
    R<302, Drop, U8>,                                                          // the member's rank
    R<303, Drop, U16>,                                                         // the guild hall's map
    R<304, Drop, Str<256>, Str<20>>,                                           // the announcement: text, author
    R<305, Drop, U16, U32>,                                                    // a third value of a guild
    R<306, Drop>,                                                              // the guild is dissolved
    R<307, Drop, U32, U8>,                                                     // how a request went: request, result
    R<308, Drop, U32>,                                                         // the hall's value
    R<309, Drop>,                                                              // the guild's looks have changed
};

}  // namespace

void GuMsgRegister() { MsgChannelRegister(kGameChannel, GuildSends::kRows, kReceives); }
