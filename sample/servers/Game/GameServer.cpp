#include "sample/servers/Game/GameServer.h"

#include <algorithm>
#include <stdexcept>

#include "Base/rtl/Log.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Chat.h"
#include "sample/servers/Game/Companions.h"
#include "sample/servers/Game/Creation.h"
#include "sample/servers/Game/Crowd.h"
#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/Ground.h"
#include "sample/servers/Game/Guild.h"
#include "sample/servers/Game/Moving.h"
#include "sample/servers/Game/Party.h"
#include "sample/servers/Game/PlayerBasics.h"
#include "sample/servers/Game/Relay.h"
#include "sample/servers/Game/Scenes.h"
#include "sample/servers/Game/Skills.h"
#include "sample/servers/Game/Trade.h"
#include "sample/servers/Game/Travel.h"
#include "sample/servers/Game/Unlocks.h"
#include "sample/servers/Game/Workshop.h"

namespace {

using namespace GameMessages;

template <class Service>
std::unique_ptr<GameService> Make(World& world, Player& player) {
    return std::make_unique<Service>(world, player);
}

// Each service may rely on what the ones before it have told the client.
constexpr std::array kServices = {
    Make<Creation>,      // new characters
    Make<Travel>,        // the map
    Make<PlayerBasics>,  // the clock, the players
    Make<Skills>,        // professions, attributes, the skill bar
    Make<Bags>,          // items
    Make<Workshop>,      // kits and upgrades
    Make<Relay>,         // titles, drawings on the compass
    Make<Trade>,         // between players
    Make<Unlocks>,       // what the account has unlocked
    Make<Chat>,          // chat lines, and who is online
    Make<Guild>,         // the guild
    Make<Party>,         // the party
    Make<Moving>,        // agents
    Make<Fight>,         // foes, blows, the use of skills
    Make<Companions>,    // a hero and a pet
    Make<Ground>,        // items on the ground
    Make<Crowd>,         // many visitors
    Make<Scenes>,        // scripted scenes
};

// What the client shows to be let in. This is a part of its preamble.
struct Credentials {
    uint32_t value;
    uint32_t map;
    uint32_t key;
    Id128 account;
    Id128 character;
};

class GameSession final : public SecureSession, public Player {
public:
    GameSession(World& world, Connection& connection)
        : SecureSession(connection, kPreambleSize, GameLayouts(), world.secretKey, ReadFault(world.settings, u"Game")),
          m_world(world) {}
    ~GameSession() override { Leave(); }

    void Tell(const Bytes& message) override { Send(message); }
    void Answer(const Bytes& message) override { SendAnswer(message); }
    void HangUp() override { m_connection.Close(); }
    void LeaveAndHangUp() override {
        Leave();
        HangUp();
    }
    void DisconnectForGood() override {
        constexpr uint32_t kAccountIsUsedElsewhere = 35;
        // A player who changes maps isn't elsewhere: the same client has connected again, for the next map.
        if (!Get<Travel>().IsLeaving()) Send(Message(kConnectionEnds).U32(kAccountIsUsedElsewhere));
        LeaveAndHangUp();
        m_world.tickets.erase(ticket.key);  // Leave may have stored it again, but the client mustn't reconnect
    }

private:
    static constexpr size_t kPreambleSize = 64;

    RefusalReason OnPreamble(ByteCursor clientPreamble) override;
    void OnKeyAgreed() override;
    void OnDecryptedMessage(const ClientMessage& message) override;
    void OnTick() override;
    void Leave();

    World& m_world;
    uint32_t m_lastTick = 0, m_lastPing = 0;
};

RefusalReason GameSession::OnPreamble(ByteCursor clientPreamble) {
    constexpr RefusalReason kNoTicket = 19, kNoWayBack = 186;
    constexpr size_t kCredentialsOffset = 12;
    Credentials shown;
    ByteCursor credentials = clientPreamble.subspan(kCredentialsOffset);
    ByteCursorTake(credentials, shown);
    // After a break of the network, a client may be back before its old connection has ended here.
    for (Player* earlier : std::vector(m_world.players))  // a copy, because LeaveAndHangUp removes the player
        if (earlier->ticket.key == shown.key) earlier->LeaveAndHangUp();
    auto found = m_world.tickets.find(shown.key);
    if (found == m_world.tickets.end()) return kNoWayBack;  // only clients that reconnect have outdated tickets
    ticket = found->second;
    account = m_world.accounts.Find(ticket.account);
    if (!account || ticket.account != shown.account || ticket.value != shown.value || ticket.map != shown.map)
        return kNoTicket;
    map = ticket.map;
    if (map == 0) return 0;
    for (Player* earlier : std::vector(m_world.players))
        if (earlier->account == account) earlier->DisconnectForGood();  // an account can only play once at a time
    auto chosen = std::ranges::find(account->characters, ticket.character.value_or(shown.character), &Character::Id);
    if (chosen == account->characters.end()) return kNoTicket;
    character = *chosen;
    // Makes the character selection begin with this character after the next login.
    std::rotate(account->characters.begin(), chosen, chosen + 1);
    ticket.character = character.Id();
    return 0;
}

void GameSession::Leave() {
    std::erase(m_world.players, this);
    if (!hasEntered) return;
    for (const auto& service : services) service->OnLeave();
    hasEntered = false;
    LogPrintfW(kLogNotice, u"game: %s has left map %u at %d, %d", character.name.c_str(), map, int(place.x),
               int(place.y));
}

void GameSession::OnKeyAgreed() {
    if (map) {
        // While this client was agreeing on the key, another one may have come in with the same account.
        if (std::ranges::count(m_world.players, account, &Player::account))
            throw std::runtime_error("the account is playing already");
        uint32_t free = 1;
        while (std::ranges::find(m_world.players, free, &Player::number) != m_world.players.end()) ++free;
        number = free;
        m_world.players.push_back(this);
        LogPrintfW(kLogNotice, u"game: %s is on the way to map %u", character.name.c_str(), map);
    }
    StartServices(m_world, *this);
}

void GameSession::OnDecryptedMessage(const ClientMessage& message) {
    if (message.id == kAnswerPing) {
        pingMs = ServerNow() - m_lastPing;
        return Send(Message(kLatency).U32(pingMs));
    }
    for (uint32_t i = 0; const uint32_t traced = ProfileGetUInt(m_world.settings, u"Game", u"trace", 0, i); ++i)
        if (message.id == traced) LogPrintfW(kLogNotice, u"game: %s sends %u", character.name.c_str(), traced);
    if (message.id == kMapFailed) LogPrintfW(kLogNotice, u"game: %s lacks the map", character.name.c_str());
    if (message.id == kLeaveGame || message.id == kMapFailed) return m_connection.Close();
    if (message.id == kMapLoaded && map && !hasEntered) {
        m_lastTick = ServerNow();
        m_world.tickets.erase(ticket.key);  // until now, a client that lost the connection could try again
        Enter(m_world);
        LogPrintfW(kLogNotice, u"game: %s has entered map %u", character.name.c_str(), map);
    }
    PassToAllServices(message);
}

void GameSession::OnTick() {
    constexpr uint32_t kPingMs = 5000;
    if (!hasEntered) return;
    const uint32_t now = ServerNow(), ms = now - m_lastTick;
    m_lastTick = now;
    for (const auto& service : services) service->OnTick(ms);
    if (now - m_lastPing < kPingMs) return;
    m_lastPing = now;
    Send(Message(kPing));
}

}  // namespace

std::unique_ptr<Session> OpenGame(World& world, Connection& connection) {
    return std::make_unique<GameSession>(world, connection);
}

void StartServices(World& world, Player& player) {
    for (auto make : kServices) player.services.push_back(make(world, player));
    for (const auto& service : player.services) service->OnConnect();
}
