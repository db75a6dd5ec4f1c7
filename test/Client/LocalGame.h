// The game state and the sample's game server in one process, without a network between them. Other players have no
// client: tests speak for them.
#pragma once

#include <list>

#include "Base/rtl/Owned.h"
#include "Engine/Agent/Agent.h"
#include "sample/servers/Game/GameServer.h"
#include "test/Client/GameWorld.h"
#include "test/Const/SampleTables.h"

class LocalGame {
public:
    struct Guest final : Player {
        void Tell(const Bytes& message) override { told.push_back(message); }
        void Answer(const Bytes& message) override { Tell(message); }
        void Ask(ByteCursor bytes) {
            while (const auto message = TakeMessage(bytes, GameLayouts()))
                for (const auto& service : services) service->OnMessage(*message);
        }

        ptrdiff_t CountTold(const Bytes& message) const {
            return std::ranges::count(told, message.ToString(), &Bytes::ToString);
        }

        std::vector<Bytes> told;
    };

    explicit LocalGame(uint32_t map) : m_map(map) {
        ProfileAddFile(m_settings, (SampleFolder() / "servers.ini").u16string().c_str());
        ProfileSetString(m_settings, u"Game", u"scenes", (SampleFolder() / "scenes").u16string().c_str());
        AgSetWorldBounds({-9000, -9000, 9000, 9000});
        Join(u"Ada Lovelock");
    }

    Guest& Own() { return m_guests.front(); }
    Guest& Join(const char16_t* name) {
        Guest& guest = m_guests.emplace_back();
        guest.account = &m_account;
        guest.character = {.name = name, .map = m_map, .looks = 0x01100000, .level = 20};
        guest.number = uint32_t(m_guests.size());
        guest.map = m_map;
        m_server.players.push_back(&guest);
        StartServices(m_server, guest);
        guest.hasEntered = true;
        for (const auto& service : guest.services) service->OnEnter();
        return guest;
    }
    void Command(std::u16string_view line) {
        Own().Ask(Bytes().U16(103).CountedText(u"/" + std::u16string(line)).U32(0));
    }

    // Until neither side has anything more to say.
    void Settle() {
        do {
            for (const Bytes& message : std::exchange(Own().told, {})) EdCheck(m_client.Tell(message));
            AgWorldAdvance(0);
            Own().Ask(m_client.server->Read());
        } while (!Own().told.empty());
    }
    void Tick() {
        constexpr uint32_t kMs = 100;
        for (Guest& guest : m_guests)
            for (const auto& service : guest.services) service->OnTick(kMs);
        Settle();
        m_client.Pass(kMs);
        AgWorldAdvance(kMs);
    }
    template <class Test>
    bool Within(int seconds, Test isSo) {
        for (int tick = 0; tick < 10 * seconds && !isSo(); ++tick) Tick();
        return isSo();
    }

private:
    SampleTables m_tables;
    GameWorld m_client;
    Owned<HProfile> m_settings{ProfileCreate()};
    World m_server{m_settings};
    Account m_account;
    std::list<Guest> m_guests;
    uint32_t m_map;
};
