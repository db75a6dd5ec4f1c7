#include "Net/Client/GameMsg.h"

namespace {

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<16, Drop, U16, U16, U16>,             // a feature: id, amount, used
    R<17, Drop, U8>,                        // a hero is locked
    R<18, Drop, U16>,                       // an upgrade is gone
    R<19, Drop, U16>,                       // a skill is locked
    R<20, Drop, U8>,                        // no known effect
    R<21, Drop, U8, U32, U32>,              // no known effect
    R<22, Drop, U8, U32>,                   // no known effect
    R<23, Drop, Str<122>>,                  // a notice to show
    R<24, Drop, U8, U8, U32, U32, U8>,      // a hero is unlocked: hero, value, model file, other file, quietly
    R<25, Drop, U32s<8>>,                   // the unlocked heroes, as bits
    R<26, Drop, U16, U8, Repeat<64, U32>>,  // an upgrade is unlocked: upgrade, quietly, values
    R<27, Drop, U16, Repeat<64, U32>>,      // an upgrade is prepared: upgrade, values
    R<28, Drop>,                            // the prepared upgrades hold from now on
    R<29, Drop, U16, U8>,                   // a skill is unlocked: skill, quietly
    R<30, Drop, U32s<128>>,                 // the unlocked skills, as bits
};

}  // namespace

void AcctMsgRegister() { MsgChannelRegister(kGameChannel, {}, kReceives); }
