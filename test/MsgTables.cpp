// Prints every message that the client knows, one per line: the channel, s (sent) or r (received), the id and the codes
// of the fields. Two versions of the program speak the same protocol if their output is the same. After an intended
// change, keep the new output with
//
//     cmake --build build/release --target MsgTables
//     build/release/MsgTables > test/MsgTables.txt
#include <cstdio>

#include "Client/Game/GameState.h"
#include "Net/Client/GcAuth.h"
#include "Net/Client/GcGame.h"
#include "Net/Msg/MsgChannel.h"
#include "View/Cinematic/CiCli.h"

int main() {
    GameStateRegisterServices();
    CiCliRegister();
    GameMsgRegisterTables();
    GcGameRegister();
    GcAuthRegister();
    for (uint32_t id = 0; id < 256; ++id) {
        auto channel = MsgChannelOpen(id);
        if (!channel) continue;
        for (const auto* table : {&channel->sends, &channel->receives}) {
            for (const MsgMessage& message : *table) {
                if (message.list.empty()) continue;
                printf("%u %c %u", id, table == &channel->sends ? 's' : 'r', message.list[0]);
                for (uint32_t code : message.list.subspan(1)) printf(" 0x%x", code);
                printf("\n");
            }
        }
    }
}
