// The game state without a window, with a server at the other end of its connection and a clock that the test drives.
//
//     GameWorld world;
//     Heard gold(kGoldChanged);
//     world.Tell(Message(GameMessages::kGoldGained).U16(owner).U32(50));
//     world.Pass(250);
//     EXPECT_EQ(gold.records.size(), 1u);
//     EXPECT_EQ(world.Sent(), Hex(Message(GameMessages::kDestroyItem).U32(item)));
#pragma once

#include "Base/rtl/Time.h"
#include "Client/Game/GameState.h"
#include "Client/Service.h"
#include "Download/DnApi.h"
#include "Engine/Event/EvtContext.h"
#include "Engine/Text/Text.h"
#include "sample/servers/Common/Bytes.h"
#include "sample/servers/Common/GameMessages.h"
#include "test/Client/Heard.h"
#include "test/Net/Msg/MsgPeer.h"
#include "test/Settings/Preferences.h"

inline std::string Hex(const Bytes& bytes) { return ToHex(bytes); }

class GameWorld {
public:
    GameWorld() {
        // Registers the slot without EvtRegister, whose context would end the program when it is destroyed.
        ServiceState<EvtContext, kPropEvents>::RegisterSlot();
        LoadPreferences();
        DnSetEnabled(false);
        TextRegister();
        GameStateRegisterServices();
        GameMsgRegisterTables();
        m_context = EvtContextCreate([](const EvtInfo&, const void*) {}, {});
        m_now = m_context->lastStepMs;
        Pass(0);
        server.emplace(kGameChannel);
        server->Connect();
        GcSetGameConn(server->conn);
    }
    GameWorld(const GameWorld&) = delete;
    ~GameWorld() {
        EvtContextEnd(*m_context);
        GcSetGameConn(nullptr);
        server.reset();
        MsgChannelUnregister(kGameChannel);
    }

    // Returns false if the client has closed the connection.
    bool Tell(std::span<const uint8_t> message) {
        return server->Deliver(server->Encipher({message.begin(), message.end()}));
    }
    std::string Sent() { return ToHex(server->Read()); }  // returns what the client has sent since the last call
    void Pass(uint32_t ms) {                              // in a single step
        m_now += ms;
        EvtContextStep(*m_context, m_now);
    }

    std::optional<MsgPeer> server;

private:
    EvtContext* m_context;
    uint32_t m_now;
};
