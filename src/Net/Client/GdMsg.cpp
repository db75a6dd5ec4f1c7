#include "Net/Client/GameMsg.h"

namespace {

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<264, Drop, Below<0x100000, Id>, U32, U32, U8, Str<32>>,  // a kind of gadget: index, value, state, extra, name
    R<265, Drop, Below<0x100000, Id>>,                         // a kind of gadget is ready
    R<266, Drop, U32, Str<122>>,                               // a text for the interface: value, text
    R<267, Drop, U8, Str<122>, U32, U16>,                      // a button in a dialog: kind, text, answer, value
    R<268, Drop, Str<122>>,                                    // a piece of a dialog's text
    R<269, Drop, U32>,                                         // the text is complete: who says it
    R<270, Drop, U32>,                                         // a gadget starts
    R<271, Drop, U16, U8, U32>,                                // a prop moves: prop, animation, flags
    R<272, Drop, U16, U8>,                                     // a prop takes a team's colour
    R<273, Drop, U16, U32>,                                    // a prop takes a member's colour
    R<274, Drop, U16, U32, U32>,                               // a prop opens or blocks its ways: prop, state, which
    R<275, Drop, U32, U8>,                                     // a gadget takes a team's colour
    R<276, Drop, U32, Str<32>>,                                // a gadget's name
    R<277, Drop, U32, U32>,                                    // a gadget takes a member's colour
    R<278, Drop, U32, U32>,                                    // a gadget is switched: agent, flags
};

}  // namespace

void GdMsgRegister() { MsgChannelRegister(kGameChannel, {}, kReceives); }
