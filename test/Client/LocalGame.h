// The sample's game server and the client's game state in one process, without a network. Other players have no client,
// so tests send their messages.
#pragma once

#include <list>

#include "Base/rtl/Owned.h"
#include "Client/Agent/Agent.h"
#include "sample/servers/Game/GameServer.h"
#include "test/Client/GameWorld.h"
#include "test/Const/SampleTables.h"

class LocalServer {
public:
    struct Guest final : Player {
        void Tell(const Bytes& message) override { told.push_back(message); }
        void Answer(const Bytes& message) override { Tell(message); }
        void Ask(ByteCursor bytes) {
            while (const auto message = TakeMessage(bytes, GameLayouts())) PassToAllServices(*message);
        }
        void Command(std::u16string_view line) {
            Ask(Message(GameMessages::kSay).CountedText(u"/" + std::u16string(line)).U32(0));
        }

        ptrdiff_t CountTold(const Bytes& message) const {
            return std::ranges::count(told, message.ToString(), &Bytes::ToString);
        }

        std::vector<Bytes> told;
    };

    explicit LocalServer(uint32_t map) : m_map(map) {
        ProfileAddFile(m_settings, (SampleFolder() / "servers.ini").u16string().c_str());
        ServerMakeRepeatable();
        ProfileSetString(m_settings, u"Game", u"scenes", (SampleFolder() / "scenes").u16string().c_str());
    }

    Guest& Join(const char16_t* name, bool observes = false) {
        Ticket ticket = {};
        ticket.map = m_map;
        ticket.observes = observes;
        return Join(name, ticket);
    }
    Guest& Join(const std::u16string& name, const Ticket& ticket) {
        Guest& guest = m_guests.emplace_back();
        guest.ticket = ticket;
        guest.account = &m_account;
        guest.character = {.name = name, .map = ticket.map, .looks = 0x01100000, .level = 20};
        guest.number = uint32_t(m_guests.size());
        guest.map = ticket.map;
        world.players.push_back(&guest);
        StartServices(world, guest);
        guest.Enter(world);
        return guest;
    }
    void Pass(uint32_t ms) {
        ServerAddToClock(ms);
        for (Guest& guest : m_guests)
            for (const auto& service : guest.services) service->OnTick(ms);
    }

private:
    SampleTables m_tables;
    Owned<HProfile> m_settings{ProfileCreate()};

public:
    World world{m_settings};

private:
    Account m_account;
    std::list<Guest> m_guests;
    uint32_t m_map;
};

class LocalGame : public LocalServer {
public:
    explicit LocalGame(uint32_t map) : LocalServer(map), m_own(Join(u"Ada Lovelock")) {
        AgSetWorldBounds({-9000, -9000, 9000, 9000});
    }

    Guest& Own() { return m_own; }
    void Command(std::u16string_view line) { m_own.Command(line); }

    // Exchanges messages until neither side has any left.
    void Settle() {
        do {
            for (const Bytes& message : std::exchange(m_own.told, {})) EdCheck(m_client.Tell(message));
            AgWorldAdvance(0);
            m_own.Ask(m_client.server->Read());
        } while (!m_own.told.empty());
    }
    void Tick() {
        constexpr uint32_t kMs = 100;
        Pass(kMs);
        Settle();
        m_client.Pass(kMs);
        AgWorldAdvance(kMs);
    }
    void Play(int seconds) {
        for (int tick = 0; tick < 10 * seconds; ++tick) Tick();
    }
    template <class Test>
    bool Within(int seconds, Test isSo) {
        for (int tick = 0; tick < 10 * seconds && !isSo(); ++tick) Tick();
        return isSo();
    }

private:
    GameWorld m_client;
    Guest& m_own;
};
