#include "Net/Client/GameMsg.h"

#include <map>

#include "Base/rtl/Log.h"

namespace {

struct Tables {
    std::span<const MsgFieldList> sends;
    std::span<const MsgRecvDef> receives;
};
std::map<const MsgRecvDef*, Tables> s_joined;  // by their address, so that a service that joins again isn't added twice
MsgConn* s_conn;

}  // namespace

void GameMsgJoin(std::span<const MsgFieldList> sends, std::span<const MsgRecvDef> receives) {
    s_joined[receives.data()] = {sends, receives};
}

void GameMsgRegisterTables() {
    for (const auto& [key, tables] : s_joined) MsgChannelRegister(kGameChannel, tables.sends, tables.receives);
}

bool GameMsgRequire(bool holds, const char* handler) {
    if (!holds) LogPrintf(kLogProblem, "%s: the game server's message breaks a rule, and is dropped", handler);
    return holds;
}

MsgConn* GcGetGameConn() { return s_conn; }
void GcSetGameConn(MsgConn* conn) { s_conn = conn; }
