// The client's messages to the login server. Most are requests: they begin with a sequence number, which the answers
// repeat. The tables of the answers are next to the functions that make the requests.
#pragma once

#include "Net/Client/Gc.h"
#include "Net/Msg/MsgTable.h"
#include "Platform/ExeSocket.h"

constexpr uint32_t kLoginChannel = 3;

namespace MsgTable {

// The second argument of Value is the field's code, which MsgParseFields decodes.
using Guid = Value<GcId, 0x1005>;
using Address = Value<SocketAddress, 0x1805>;
using Bits64 = Value<uint64_t, 0x805>;

using LoginSends = SendTable<
    S<0, U32>,                                          // a heartbeat: the time
    S<1, Str<32>, Str<32>>,                             // the names of the user and the computer
    S<2, U32, FixedBytes<16>>,                          // the build and the client's identity
    S<4, U32, U32, Digest, Str<64>, Str<20>, Str<20>>,  // log in: nonce, proof, account, character, typed
                                                        // character
    S<5, U32, U32, Digest, Digest, Str<64>>,            // rename the account: nonce, proof, new password, new name
    S<7, U32, Str<20>>,                                 // delete a character
    S<9, U32, Str<20>, Bytes<64>>,                      // a character's new summary
    S<10, U32, Str<20>>,                                // select a character
    S<11, U32, U32, U32, U32>,                          // count players: kind, region, map
    S<12, U32, U32, Str<20>>,                           // change a friend: kind, account
    S<13, U32>,                                         // log out
    S<14, U32>,                                         // the player's status
    S<15, Bytes<92>, FixedBytes<16>>,                   // the computer and the client's identity
    S<17, Str<256>>,                                    // a line of chat
    S<18, U32, U32, Digest, Str<64>, Str<104>, Str<20>, Str<20>>,  // log in, with the password itself as well
    S<19, U32, U32>,                    // the system's version, the length of the typed password
    S<22, U32>,                         // the language
    S<23, U32>,                         // send the confirmation mail again
    S<24, U32, Str<64>>,                // reset the password of an account
    S<25, U32, U32, Digest, Digest>,    // change the password: nonce, proof, new password
    S<26, U32, U32, Str<20>, Str<20>>,  // add a friend: kind, character, account
    S<29, U32, U32>,                    // ask the store for a value
    S<31, U32, Times<5, U32>, Str<64>, Str<16>, Str<256>, Str<32>, Str<28>, Str<28>, Str<32>, Str<32>, Str<28>, Str<4>,
      Str<32>, Str<4>, Str<28>, Str<12>, Str<20>, Str<64>>,  // submit a form to the store
    S<32, U32, Bytes<512>>,                                  // a piece of the preferences
    S<33, U32, U32>,                                         // the preferences follow: their size
    S<34, U32>,                                              // read the account's address
    S<35, U32>,                                              // the checksum of the stored message of the day
    S<36, U32, Str<64>, Str<16>>,                            // submit two texts to the store
    S<37, U32, U32, U32, U32, U32, FixedBytes<16>>,          // a ticket to someone: kind, map, district, region, target
    S<38, U8>,                                               // the accepted licence
    S<39, U32>,                                              // ask for the store's list A
    S<40, U32, Str<28>, Str<28>, Str<32>, Str<32>, Str<12>, Str<28>, Str<28>>,  // the account's new address
    S<41, U32, U32, U32, U32, U32, U32>,  // a ticket: kind, map, district, region, language
    S<42, U32, Str<20>, Str<20>>,         // rename a character: old name, new name
    S<43, U32, U32s<128>, U32s<128>>,     // check out in the store
    S<45, U32>,                           // ask for the store's state
    S<48, U32>,                           // ask for the store's list B
    S<50, U32, Str<10>>,                  // the answer of a matrix card
    S<51, U32, U32, U32, U32, Str<18>>,   // pay by phone
    S<52, U32, U32, U32>,                 // ask for a phone number
    S<53, U32>,                           // ask for a value for the character screen
    S<54, U32, Times<5, U32>, FixedBytes<256>, Str<32>, Str<64>, Str<64>, Str<28>, Str<4>, Str<4>, Str<12>, Str<8>,
      Str<32>, Str<28>, Str<64>, Str<64>, Str<10>, U32s<128>, U32s<128>>,  // pay by card
    S<55, U32, Str<20>, Str<20>>,                                   // rename a character for money: old name, new name
    S<56, U32, FixedBytes<16>, FixedBytes<16>, Str<20>, Str<20>>>;  // log in from the portal: user, token, characters

}  // namespace MsgTable
