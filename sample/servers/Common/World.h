// What the stand-in login and game servers share: who may enter which map, and who is there.
#pragma once

#include <any>
#include <functional>
#include <memory>
#include <stdexcept>
#include <typeindex>
#include <utility>

#include "Base/rtl/RtlMath.h"
#include "sample/servers/Common/Accounts.h"
#include "sample/servers/Common/Bytes.h"
#include "sample/servers/Common/GameMessages.h"

struct Place {
    float x, y;
    uint32_t plane;
    float facing = 0;  // of who arrives there, in radians from the east
};

// What the login server gives a client for the game server.
struct Ticket {
    Id16 account;
    std::u16string accountName;
    Bytes address;  // of the game server, as messages have it
    uint32_t map;   // 0: to create a character
    uint32_t value = 0, key = 0;
    // Of a player who has been in the game with it.
    std::optional<Id16> character;
    std::optional<Place> place;
    bool observes = false;  // the player watches, and has no agent
    std::u16string leader;  // whom the player follows, until they meet or the player finds another party
    bool isMissed = false;  // the connection was lost, and the others think that the player has left the party
    std::optional<std::array<uint32_t, 2>> companions;  // how those of Game/Companions.h behave, if they are there
};

// For Game/Ways.h.
struct MapGround {
    std::vector<uint8_t> paths;                // none: the servers lack the map's file
    std::function<float(Vec2 place)> depthAt;  // below the sea, where it is
    std::vector<uint8_t> floor = {};           // on which one walks in place of the paths, if there is one
};

class Player;
struct Visitor;
struct World;

// One topic of the game, for one player. Game/GameServer.cpp lists them all, in the order in which they are called.
class GameService {
public:
    GameService(World& world, Player& player) : m_world(world), m_player(player) {}
    virtual ~GameService() = default;

    virtual void OnConnect() {}                           // the player is on the way to a map, or to make a character
    virtual void OnEarlyMessage(const ClientMessage&) {}  // from then on, until the player enters the map
    virtual void OnEnter() {}                             // the client has loaded the map: tell it what is there
    // All that somebody who hasn't met the player has to know; also to the player's own client. What changes later is
    // told by the same parts, or those who come and those who were there would see another world.
    virtual void ShowTo(Player& /*viewer*/) const {}
    virtual void OnLeave() {}                                      // of those who had entered
    virtual void OnMessage(const ClientMessage&) {}                // in a map
    virtual void OnTick(uint32_t /*ms*/) {}                        // thirty times a second, in a map
    virtual bool OnCommand(std::u16string_view) { return false; }  // a chat line after its "/". True: it was for us

protected:
    void Send(const Bytes& message) const;
    void SendToMap(const Bytes& message) const;  // to all who are there, the player too
    // Changes the player's character for good. The player only has a copy of it.
    template <class Change>
    void Remember(Change change) const;
    std::vector<Player*> Neighbours() const;  // all others who are there
    std::vector<Player*> Everybody() const;   // the player too
    // Coded strings, as EncodeText makes them in the player's language.
    static void Notify(Player& to, const std::u16string& line);    // in the chat
    static void TellLine(Player& to, const std::u16string& line);  // the next message tells what it is

    World& m_world;
    Player& m_player;
};

class Player {
public:
    virtual void Tell(const Bytes& message) = 0;
    virtual void Answer(const Bytes& message) = 0;  // to a request
    virtual void HangUp() {}                        // without a word
    virtual void SendAway() {}                      // for good, and at once
    template <class Service>
    Service& Get() const {
        for (const auto& service : services)
            if (auto* found = dynamic_cast<Service*>(service.get())) return *found;
        throw std::logic_error("a service is missing from the list");
    }

    bool HasAgent() const { return !ticket.observes; }
    void Enter(const World& world);  // the newcomer and those who are there are shown to each other
    void Hear(const ClientMessage& message);

    Ticket ticket;
    Account* account = nullptr;
    Character character;
    uint32_t number = 0;  // also that of the agent, if there is one
    uint32_t map = 0;     // 0: making a character
    Place place = {};
    bool hasEntered = false;
    uint32_t pingMs = 0;  // how long a question and its answer were on their way
    std::vector<std::unique_ptr<GameService>> services;

protected:
    ~Player() = default;
};

struct World {
    explicit World(HProfile itsSettings)
        : settings(itsSettings), accounts(ProfileGetString(itsSettings, u"Accounts", u"file", u"")) {}

    void Issue(Ticket& ticket);  // it gets a value and a key, and is good for one connection
    // What a service keeps for all players: one of each type.
    template <class T>
    T& Shared() {
        std::any& slot = shared[typeid(T)];
        if (!slot.has_value()) slot = T();
        return std::any_cast<T&>(slot);
    }

    HProfile settings;
    Accounts accounts;
    std::map<uint32_t, Ticket> tickets;  // by key
    std::vector<Player*> players;
    std::map<std::type_index, std::any> shared;
    std::function<MapGround(uint32_t mapFile)> expandMap;
    std::vector<Visitor*> visitors;  // of the login server
};

template <class Change>
void GameService::Remember(Change change) const {
    Character* character = m_player.account ? m_player.account->Find(m_player.character.name) : nullptr;
    if (!character) return;
    change(*character);
    m_world.accounts.Save();
}

uint32_t ServerNow();    // ms
void ServerStartTest();  // from now on time passes only with ServerPass, and chance repeats itself
void ServerPass(uint32_t ms);
bool RunsOut(int32_t& leftMs, uint32_t ms);  // in this moment
float Distance(Place a, Place b);
std::u16string MapSection(uint32_t map);               // of the settings
std::u16string EncodeWords(std::u16string_view text);  // that aren't in the client's text files, as a coded string
std::u16string EncodeText(uint32_t id);                // one that is
std::u16string EncodeText(uint32_t id, std::u16string_view name);  // whose %str1% is the name
uint32_t MakeRandom();
