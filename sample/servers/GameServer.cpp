#include "sample/servers/GameServer.h"

#include <algorithm>
#include <chrono>
#include <filesystem>

#include "sample/servers/LoginServer.h"

namespace {

constexpr uint32_t kNoTicket = 19, kNameIsTaken = 29;
constexpr uint32_t kOwnSide = 'p' | 'l' << 8 | 'a' << 16 | 'y' << 24;
constexpr uint32_t kOwnParty = 1;

uint32_t Now() { return uint32_t(std::chrono::steady_clock::now().time_since_epoch() / std::chrono::milliseconds(1)); }

// The preamble after its first 12 bytes.
struct Wanted {
    uint32_t value;
    uint32_t map;
    uint32_t key;
    Id16 account;
    Id16 character;
};

// Text that isn't in the client's text files: its kind of text, its kind of parameter, the characters and an end.
std::u16string Encode(std::u16string_view text) {
    constexpr size_t kMost = 117;
    return u"\x0108\x0107" + std::u16string(text.substr(0, kMost)) + u"\x0001";
}

class GameSession final : public SecureSession, public Player {
public:
    GameSession(World& world, Connection& connection)
        : SecureSession(connection, 64, GameLayouts(), ReadFault(world.settings, u"Game")), m_world(world) {}
    ~GameSession() override { std::erase(m_world.players, this); }

    void Hear(uint32_t speaker, std::u16string_view text) override {
        constexpr uint32_t kNearby = 3;  // a channel
        Send(Bytes().U16(93).CountedText(Encode(text)));
        Send(Bytes().U16(97).U16(speaker).U8(kNearby));
    }

private:
    struct Place {
        uint32_t file;
        float x, y;
        uint32_t plane;
    };

    uint32_t OnPreamble(ByteCursor preamble) override;
    void OnStart() override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick() override;

    Place FindPlace() const;
    void SendMap();
    void SendSelf();
    void SendNewCharacter(uint32_t profession);
    void Create(const ClientMessage& message);
    void Say(std::u16string_view text);

    World& m_world;
    Account* m_account = nullptr;
    Character m_character;
    uint32_t m_lastTick = 0;  // 0: the client has no clock yet
};

uint32_t GameSession::OnPreamble(ByteCursor preamble) {
    preamble = preamble.subspan(12);
    Wanted wanted;
    ByteCursorTake(preamble, wanted);
    auto found = m_world.tickets.find(wanted.key);
    if (found == m_world.tickets.end()) return kNoTicket;
    Ticket ticket = found->second;
    m_world.tickets.erase(found);
    m_account = m_world.accounts.Find(ticket.accountName);
    if (!m_account || ticket.account != wanted.account || ticket.value != wanted.value || ticket.map != wanted.map)
        return kNoTicket;
    map = ticket.map;
    if (map == 0) return 0;
    auto character = std::ranges::find(m_account->characters, wanted.character, &Character::Id);
    if (character == m_account->characters.end()) return kNoTicket;
    m_character = *character;
    return 0;
}

void GameSession::OnStart() {
    if (map == 0) return Send(Bytes().U16(392));
    number = 1;
    while (std::ranges::find(m_world.players, number, &Player::number) != m_world.players.end()) ++number;
    m_world.players.push_back(this);
    Send(Bytes().U16(408).U32(number).U16(map).U8(0).U32(1).U8(0).U8(0));
}

void GameSession::OnMessage(const ClientMessage& message) {
    switch (message.id) {
        case 8: return m_connection.Close();
        case 99: return SendNewCharacter(message.Number(1));
        case 103: return Say(message.Text(0));
        case 140: return Send(Bytes().U16(393));
        case 141: return SendNewCharacter(1);
        case 142: return Create(message);
        case 148: return SendSelf();
        case 149: return SendMap();
    }
}

void GameSession::OnTick() {
    if (!m_lastTick) return;
    uint32_t now = Now();
    Send(Bytes().U16(31).U32(now - std::exchange(m_lastTick, now)));
}

GameSession::Place GameSession::FindPlace() const {
    std::u16string section = std::filesystem::path("Map " + std::to_string(map)).u16string();
    auto start = [&](uint32_t index) { return ProfileGetFloat(m_world.settings, section.c_str(), u"start", 0, index); };
    return {ProfileGetUInt(m_world.settings, section.c_str(), u"file", 0), start(0), start(1), uint32_t(start(2))};
}

void GameSession::SendMap() {
    Place place = FindPlace();
    Send(Bytes().U16(404).U32(place.file).Float(place.x).Float(place.y).U16(place.plane).U8(0).U8(0));
}

// In this order: the client may assume what came before. The player's number is also that of the agent.
void GameSession::SendSelf() {
    constexpr uint32_t kHealth = 42, kEnergy = 41, kBackpack = 1;
    constexpr float kSpeed = 288, kRadius = 12;
    Place place = FindPlace();
    uint32_t profession = m_character.looks >> 20 & 15;

    Send(Bytes().U16(32).U32(Now()));
    Send(Bytes().U16(243).U32(kOwnSide));
    Send(Bytes()
             .U16(89)
             .U32(number)
             .U32(number)
             .U32(m_character.looks)
             .U8(0)
             .U32(0)
             .U32(0)
             .CountedText(m_character.name));
    Send(Bytes().U16(56).U32(number).U8(0).U8(0));
    Send(Bytes().U16(184).U32(number).U8(profession).U8(0).U8(0));
    Send(Bytes().U16(219).U32(number).U16(0).U16(0).U8(1));
    Send(Bytes().U16(160).U32(kEnergy).U32(number).U32(20));
    Send(Bytes().U16(160).U32(kHealth).U32(number).U32(100));
    Send(Bytes().U16(325).U16(0).U8(0));
    Send(Bytes().U16(320).U16(0).U8(kBackpack).U8(0).U16(1).U8(20).U32(0));
    Send(Bytes().U16(464).U16(kOwnParty));
    Send(Bytes().U16(457).U16(kOwnParty).U16(number).U8(3));
    Send(Bytes().U16(465).U16(kOwnParty));
    Send(Bytes().U16(432).U16(kOwnParty).U8(1));
    Send(Bytes()
             .U16(33)
             .U32(number)
             .U32(0x30000000 + number)
             .U8(1)
             .U8(0)
             .Float(place.x)
             .Float(place.y)
             .U16(place.plane)
             .Float(1)  // facing
             .Float(0)
             .U8(0)
             .Float(kSpeed)
             .Float(1)
             .Float(kRadius)
             .U32(kOwnSide)
             .Float(kRadius)
             .U32(0)  // it stands
             .U32(0)
             .U32(Now())
             .Zeros(36));
    Send(Bytes().U16(35).U32(number).U32(3));
    m_lastTick = Now();
}

// The character that is being made is agent 1.
void GameSession::SendNewCharacter(uint32_t profession) {
    Send(Bytes().U16(160).U32(64).U32(1).U32(0));
    Send(Bytes().U16(56).U32(1).U8(0).U8(0));
    Send(Bytes().U16(184).U32(1).U8(profession).U8(0).U8(0));
}

void GameSession::Create(const ClientMessage& message) {
    const std::u16string& name = message.Text(0);
    if (m_world.accounts.HasCharacter(name)) return SendAnswer(Bytes().U16(394).U32(kNameIsTaken));
    ByteCursor bytes = message.Bytes(1);
    Character character = {.name = name, .map = ProfileGetUInt(m_world.settings, u"Game", u"firstMap", 1)};
    ByteCursorTake(bytes, character.looks);
    m_account->characters.push_back(character);
    m_world.accounts.Save();
    SendAnswer(
        Bytes().U16(391).Add(character.Id()).CountedText(name).U16(character.map).CountedBytes(character.Summary()));
}

void GameSession::Say(std::u16string_view text) {
    constexpr std::u16string_view kChannels = u"!@#$%";  // what a line begins with
    if (!text.empty() && kChannels.find(text[0]) != kChannels.npos) text = text.substr(1);
    for (Player* player : m_world.players)
        if (player->map == map) player->Hear(number, text);
}

}  // namespace

std::unique_ptr<Session> OpenGame(World& world, Connection& connection) {
    return std::make_unique<GameSession>(world, connection);
}
