#include "sample/servers/Common/World.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <fstream>
#include <random>

#include "Host/HostSystem.h"
#include "Host/HostText.h"

namespace {

using namespace GameMessages;

std::optional<uint32_t> s_testsNow;  // the time in a test; otherwise empty
std::mt19937 s_testsDice;

}  // namespace

ServerKey ReadSecretKey(const std::filesystem::path& path) {
    if (path.empty()) return kSampleSecretKey;
    ServerKey key;
    std::ifstream file(path, std::ios::binary);
    const bool isKey = file.read(reinterpret_cast<char*>(key.data()), key.size()) && file.peek() == EOF;
    if (!isKey) throw std::runtime_error(path.string() + ": no key for servers");
    return key;
}

void GameService::Send(const Bytes& message) const { m_player.Tell(message); }

void GameService::SendToMap(const Bytes& message) const {
    for (Player* player : PlayersInMap()) player->Tell(message);
}

std::vector<Player*> GameService::OthersInMap() const {
    std::vector<Player*> others;
    for (Player* other : m_world.players)
        if (other != &m_player && other->hasEntered && other->map == m_player.map) others.push_back(other);
    return others;
}

std::vector<Player*> GameService::PlayersInMap() const {
    std::vector<Player*> players = OthersInMap();
    players.push_back(&m_player);
    return players;
}

void GameService::BeginChatLine(Player& to, const std::u16string& codedText) {
    constexpr size_t kMostInMessage = 121;
    for (size_t at = 0; at < codedText.size(); at += kMostInMessage)
        to.Tell(Message(kLinePiece).CountedText(codedText.substr(at, kMostInMessage)));
}

void GameService::Notify(Player& to, const std::u16string& codedText) {
    constexpr uint32_t kOfTheSystem = 10;
    BeginChatLine(to, codedText);
    to.Tell(Message(kLine).U16(0).U8(kOfTheSystem));
}

// Tells the clients about each service's topic in turn, because each service relies on those before it.
void Player::Enter(const World& world) {
    hasEntered = true;
    std::vector<Player*> others = world.players;
    std::erase_if(others,
                  [this](const Player* other) { return other == this || !other->hasEntered || other->map != map; });
    for (size_t topic = 0; topic < services.size(); ++topic) {
        services[topic]->OnEnter();
        for (Player* other : others) {
            other->services[topic]->ShowTo(*this);
            services[topic]->ShowTo(*other);
        }
        services[topic]->ShowTo(*this);
    }
}

void Player::PassToAllServices(const ClientMessage& message) {
    for (const auto& service : services) {
        if (hasEntered)
            service->OnMessage(message);
        else
            service->OnEarlyMessage(message);
    }
}

void ServerMakeRepeatable() {
    s_testsNow = ServerNow();
    s_testsDice.seed();
}
void ServerAddToClock(uint32_t ms) { *s_testsNow += ms; }
uint32_t ServerNow() {
    return s_testsNow.value_or(
        uint32_t(std::chrono::steady_clock::now().time_since_epoch() / std::chrono::milliseconds(1)));
}

bool CountDownEnds(int32_t& leftMs, uint32_t ms) {
    if (leftMs <= 0) return false;
    leftMs = std::max(leftMs - int32_t(ms), 0);
    return leftMs == 0;
}
void CountDown(int32_t& leftMs, uint32_t ms) { CountDownEnds(leftMs, ms); }

float Distance(Place a, Place b) { return std::hypot(a.x - b.x, a.y - b.y); }

std::u16string MapSettingsSection(uint32_t map) { return TextFromHost("Map " + std::to_string(map)); }

std::u16string EncodeWords(std::u16string_view text) {
    constexpr uint32_t kAsItIs = 8;  // the id of a text that consists of nothing but its parameter
    return EncodeText(kAsItIs, text);
}

// Writes the id in base 0x7F00, highest digit first. Digits begin at 0x100, and all but the last have their top bit
// set.
std::u16string EncodeText(uint32_t id) {
    constexpr uint32_t kBase = 0x7F00, kZero = 0x100, kMore = 0x8000;
    std::u16string coded(1, char16_t(id % kBase + kZero));
    while (id >= kBase) {
        id /= kBase;
        coded.insert(coded.begin(), char16_t((id % kBase + kZero) | kMore));
    }
    return coded;
}

// Writes the text's id, the kind of its parameter, the parameter's characters, and an end mark.
std::u16string EncodeText(uint32_t id, std::u16string_view name) {
    return EncodeText(id) + u"\x0107" + std::u16string(name) + u"\x0001";
}

uint32_t MakeRandom() {
    if (s_testsNow) return uint32_t(s_testsDice());
    uint32_t number;
    HostRandomBytes(&number, sizeof number);
    return number;
}

void World::Issue(Ticket& ticket) {
    ticket.value = MakeRandom();
    ticket.key = MakeRandom();
    tickets[ticket.key] = ticket;
}
