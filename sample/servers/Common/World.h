// What the stand-in login and game servers share: the accounts, who may enter which map, and who is there.
#pragma once

#include <any>
#include <filesystem>
#include <functional>
#include <memory>
#include <stdexcept>
#include <typeindex>
#include <utility>

#include "Base/rtl/RtlMath.h"
#include "sample/servers/Common/Accounts.h"
#include "sample/servers/Common/Bytes.h"
#include "sample/servers/Common/GameMessages.h"
#include "sample/servers/Common/SampleKey.h"

struct Place {
    float x, y;
    uint32_t plane;    // 0: the ground; bridges have planes of their own
    float facing = 0;  // in radians, counter-clockwise from the east
};

// A ticket admits a player to the game server, until the player's client has loaded the map.
struct Ticket {
    Id128 account;
    Bytes address;                // the game server's address, encoded for messages
    uint32_t map;                 // 0: to create a character
    uint32_t value = 0, key = 0;  // random numbers, which the client has to show
    // What the player takes to the next map, or gets back after a lost connection.
    std::optional<Id128> character;
    std::optional<Place> place;
    bool observes = false;               // the player watches, and has no agent
    uint32_t returnMap = 0;              // the map to which an observer returns
    uint32_t party = 0;                  // the same for all members (Game/Party.h); 0: none yet
    uint32_t partySeat = 0;              // the member with the lowest seat leads
    bool wasPartyToldOfLeaving = false;  // the connection was lost, and the party was told that the player has left
    // How the hero and the hound behave (Game/Companions.h). Empty if the player has no companions.
    std::optional<std::array<uint32_t, 2>> companionBehaviours;
};

// What a map's file says about its ground, for Game/Ways.h.
struct MapGround {
    std::vector<uint8_t> paths;                // empty: the servers lack the map's file
    std::function<float(Vec2 place)> depthAt;  // the depth below the sea's surface; negative on land
    std::vector<uint8_t> navMesh = {};  // the map's own navigation mesh, which replaces the paths; empty if it has none
};

class Player;
struct OnlineAccount;
struct World;

// One topic of the game, such as trade, for one player. Game/GameServer.cpp lists all services in the order in which
// they are called.
class GameService {
public:
    GameService(World& world, Player& player) : m_world(world), m_player(player) {}
    virtual ~GameService() = default;

    virtual void OnConnect() {}  // the client has connected, to enter a map or to create a character
    virtual void OnEarlyMessage(const ClientMessage&) {}  // the client sends something before the player enters the map
    virtual void OnEnter() {}                             // the client has loaded the map: send it what is there
    // Sends `viewer` everything that a newcomer has to know about the player. The player's own client gets it, too.
    // Send later changes with the same functions: otherwise newcomers and earlier players would see different worlds.
    virtual void ShowTo(Player& /*viewer*/) const {}
    virtual void OnLeave() {}                        // the player leaves the map
    virtual void OnMessage(const ClientMessage&) {}  // the client of a player in the map sends something
    virtual void OnTick(uint32_t /*ms*/) {}          // about every 30 ms, while the player is in the map
    // Gets a chat command without its "/". Returns whether this service knows it.
    virtual bool OnCommand(std::u16string_view) { return false; }

protected:
    void Send(const Bytes& message) const;
    void SendToMap(const Bytes& message) const;  // to all players in the map, this one included
    // Changes the character in the player's account, and saves it. The player's `character` is only a copy.
    template <class Change>
    void Remember(Change change) const;
    std::vector<Player*> OthersInMap() const;   // all other players in the map
    std::vector<Player*> PlayersInMap() const;  // all players in the map, with this one at the end
    // Shows a system message in the chat. It is a coded string (EncodeText), so that each client shows it in its own
    // language.
    static void Notify(Player& to, const std::u16string& codedText);
    // Sends the text of a chat line. The next message has to say who speaks, and in which channel.
    static void BeginChatLine(Player& to, const std::u16string& codedText);

    World& m_world;
    Player& m_player;
};

class Player {
public:
    virtual void Tell(const Bytes& message) = 0;
    virtual void Answer(const Bytes& message) = 0;  // answers a request (SecureSession::SendAnswer)
    virtual void HangUp() {}                        // closes the connection, and doesn't say why
    virtual void LeaveAndHangUp() {}                // at once; outside towns, the client may return with its ticket
    virtual void DisconnectForGood() {}             // as after a login elsewhere: the client mustn't return
    template <class Service>
    Service& Get() const {
        for (const auto& service : services)
            if (auto* found = dynamic_cast<Service*>(service.get())) return *found;
        throw std::logic_error("a service is missing from the list");
    }

    bool HasAgent() const { return !ticket.observes; }
    // Returns the character in the account, of which `character` is only a copy; or null.
    Character* FindInAccount() const { return account ? account->Find(character.name) : nullptr; }
    void Enter(const World& world);                        // shows the player and the others in the map to each other
    void PassToAllServices(const ClientMessage& message);  // takes what the client has sent

    Ticket ticket;
    Account* account = nullptr;
    Character character;
    uint32_t number = 0;  // identifies the player, and the player's agent
    uint32_t map = 0;     // 0: the player is creating a character
    Place place = {};
    bool hasEntered = false;
    uint32_t pingMs = 0;  // the round-trip time
    std::vector<std::unique_ptr<GameService>> services;

protected:
    ~Player() = default;
};

// Reads a file that QmSign has made. Without a path, returns the sample's own key.
ServerKey ReadSecretKey(const std::filesystem::path& path);

struct World {
    explicit World(HProfile itsSettings)
        : settings(itsSettings),
          accounts(ProfileGetString(itsSettings, u"Accounts", u"file", u"")),
          secretKey(ReadSecretKey(ProfileGetString(itsSettings, u"Key", u"file", u""))) {}

    void Issue(Ticket& ticket);  // gives the ticket its value and key
    // Returns the data of type `T` that a service keeps for all players.
    template <class T>
    T& Shared() {
        std::any& slot = shared[typeid(T)];
        if (!slot.has_value()) slot = T();
        return std::any_cast<T&>(slot);
    }

    HProfile settings;
    Accounts accounts;
    const ServerKey secretKey;           // of the login and game servers
    std::map<uint32_t, Ticket> tickets;  // by key
    std::vector<Player*> players;
    std::map<std::type_index, std::any> shared;
    std::function<MapGround(uint32_t mapFile)> expandMap;
    std::vector<OnlineAccount*> onlineAccounts;  // the accounts that are logged in
};

template <class Change>
void GameService::Remember(Change change) const {
    Character* character = m_player.FindInAccount();
    if (!character) return;
    change(*character);
    m_world.accounts.Save();
}

uint32_t ServerNow();         // in ms
void ServerMakeRepeatable();  // from now on, time passes only with ServerAddToClock, and MakeRandom repeats its numbers
void ServerAddToClock(uint32_t ms);
void CountDown(int32_t& leftMs, uint32_t ms);      // ends at 0
bool CountDownEnds(int32_t& leftMs, uint32_t ms);  // counts down; returns true only in the call that reaches 0
float Distance(Place a, Place b);
std::u16string MapSettingsSection(uint32_t map);  // the name of the map's section in the settings

// These make coded strings, which clients turn into text. A coded string contains either the words themselves or the id
// of a text, which each client shows in its own language. The text may have a name in place of %str1%.
std::u16string EncodeWords(std::u16string_view text);
std::u16string EncodeText(uint32_t id);
std::u16string EncodeText(uint32_t id, std::u16string_view name);

uint32_t MakeRandom();
