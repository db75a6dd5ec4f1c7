#include "Net/Client/CtMsg.h"

namespace {

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<263, Drop, U32>,  // send a line again: its place in the history
};

}  // namespace

void CtMsgRegister() { MsgChannelRegister(kGameChannel, ChatSends::kRows, kReceives); }
