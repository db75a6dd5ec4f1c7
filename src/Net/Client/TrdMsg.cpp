#include "Net/Client/TrdMsg.h"

namespace {

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<0, Drop, U32>,      // a player wants to trade: partner
    R<1, Drop, U8>,       // how the own request went
    R<2, Drop, U8, U32>,  // a value for the trade window: 0, value
    R<3, Drop, U32>,      // the partner offers money
    R<4, Drop, U32, U8>,  // the partner adds an item: item, count
    R<5, Drop, U32>,      // the trade window opens: partner
    R<6, Drop>,           // the partner has accepted
    R<7, Drop>,           // the partner takes the offer back
    R<8, Drop>,           // the partner's offer is void
    R<9, Drop>,           // the trade is over
};

}  // namespace

void TrdMsgRegister() { MsgChannelRegister(kGameChannel, TradeSends::kRows, kReceives); }
