#include "Net/Client/CiMsg.h"

namespace {

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<255, Drop>,                     // stop at once
    R<256, Drop, U8, U8>,             // who wants to skip: how many, of how many
    R<257, Drop, U8>,                 // start a track
    R<258, Drop, U8>,                 // a new cinematic: show it at once
    R<259, Drop, U32, U16, Str<80>>,  // who plays a part: part, agent, name
    R<260, Drop>,                     // begin
    R<261, Drop, Bytes<1024>>,        // a piece of the script
    R<262, Drop>,                     // end when nothing is left to show
};

}  // namespace

void CiMsgRegister() { MsgChannelRegister(kGameChannel, CinematicSends::kRows, kReceives); }
