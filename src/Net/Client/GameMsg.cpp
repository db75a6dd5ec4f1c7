#include "Net/Client/GameMsg.h"

uint32_t g_gameMsgDropped = 0;

namespace {

MsgConn* s_conn;

}  // namespace

void GameMsgRegister() {
    AcctMsgRegister();
    AgMsgRegister();
    CharMsgRegister();
    CiMsgRegister();
    CtMsgRegister();
    GdMsgRegister();
    GuMsgRegister();
    ItMsgRegister();
    MsMsgRegister();
    PyMsgRegister();
    TrdMsgRegister();
}

MsgConn* GcGetGameConn() { return s_conn; }
void GcSetGameConn(MsgConn* conn) { s_conn = conn; }
