#include "sample/servers/LoginServer.h"

#include <algorithm>
#include <bit>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "Base/crypt/Cpt.h"
#include "Base/rtl/Crc.h"
#include "sample/servers/Common/Friends.h"
#include "sample/servers/Common/LoginMessages.h"
#include "sample/servers/Game/Guild.h"

namespace {

using namespace LoginMessages;

constexpr uint32_t kWrongPassword = 11, kNoSuchCharacter = 8, kWrongCode = 12, kLoginExpired = 14, kAccountExists = 22,
                   kNameIsTaken = 29, kAccountClosed = 45, kNobodyHasThisName = 91;
constexpr uint32_t kLicences[] = {17, 1, 23, 10, 0, 0, 0};  // the latest versions, by region
constexpr uint32_t kToCreate = 11;                          // the kind of a ticket to create a character
constexpr uint32_t kNoPortal = 0;                           // clients log in here, not at a portal

constexpr size_t kPreambleSize = 16;

// The message of the day is cut to kMotdSize bytes, and sent in pieces of kMotdPiece bytes.
constexpr size_t kMotdPiece = 4096, kMotdSize = 0x8000;

std::string ReadFile(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

class LoginSession final : public SecureSession {
public:
    LoginSession(World& world, Connection& connection)
        : SecureSession(connection, kPreambleSize, LoginLayouts(), world.secretKey,
                        ReadFault(world.settings, u"Login")),
          m_world(world) {}

private:
    RefusalReason OnPreamble(ByteCursor) override { return 0; }
    void OnDecryptedMessage(const ClientMessage& message) override;

    uint32_t Setting(const char16_t* key) const { return ProfileGetUInt(m_world.settings, u"Login", key, 0); }
    void SendResult(uint32_t sequence, uint32_t result) { SendAnswer(Message(kResult).U32(sequence).U32(result)); }
    void SendAccount(uint32_t sequence, const Id128& character);
    void SendMotd(uint32_t clientCrc);
    void LogIn(const ClientMessage& message);
    void LogInFromPortal(const ClientMessage& message);
    void LetIn(uint32_t sequence, Account& account);
    void EndSession();
    void SelectCharacter(const ClientMessage& message);
    void DeleteCharacter(const ClientMessage& message);
    void KeepSummary(const ClientMessage& message);
    void RenameCharacter(const ClientMessage& message);
    void ChangeFriend(const ClientMessage& message);
    void ChangePassword(const ClientMessage& message);
    void TakePreferences(const ClientMessage& message);
    void GiveTicket(const ClientMessage& message);
    bool IsProven(const ClientMessage& message, const Digest& password) const;

    World& m_world;
    uint32_t m_nonce = MakeRandom();
    Account* m_account = nullptr;  // null: nobody is logged in
    std::optional<OnlineAccount> m_onlineAccount;
    bool m_mustLogInAgain = false;  // before the player can enter the game
    OsLanguage m_language = OsLanguage::kEnglish;
    std::vector<uint8_t> m_preferences;
    size_t m_preferencesSize = 0;
};

void LoginSession::OnDecryptedMessage(const ClientMessage& message) {
    uint32_t sequence = message.fields.empty() ? 0 : message.Number(0);
    switch (message.id) {
        case kTellBuild:
            return Send(Message(kHello).U32(m_nonce).U32(Setting(u"region")).U32(Setting(u"form")).U32(kNoPortal));
        case kReadMotd: return SendMotd(message.Number(0));
        case kLogIn:
        case kLogInWithPassword: return LogIn(message);
        case kLogInFromPortal: return LogInFromPortal(message);
        case kLogOut:
            if (m_account) m_connection.Log("%S has logged out", m_account->name.c_str());
            m_account = nullptr;
            return m_onlineAccount.reset();
        case kSetStatus:
            if (m_onlineAccount) m_onlineAccount->SetStatus(message.Number(0));
            return;
        case kTellTime:  // these messages need no answer: they keep the connection alive, or inform the server
        case kTellNames:
        case kTellComputer:
        case kTellChatLine:
        case kTellSystem: return;
        case kTellLanguage:
            m_language = OsLanguage(message.Number(0));
            if (m_onlineAccount) m_onlineAccount->language = m_language;
            return;
    }
    if (!m_account) return SendResult(sequence, kLoginExpired);  // the servers have restarted since the login
    switch (message.id) {
        case kDeleteCharacter: return DeleteCharacter(message);
        case kKeepSummary: return KeepSummary(message);
        case kRenameCharacter:
        case kRenameForMoney: return RenameCharacter(message);
        case kSelectCharacter: return SelectCharacter(message);
        case kAcceptLicence: m_account->acceptedLicence = message.Number(0); return m_world.accounts.Save();
        case kAnswerMatrixCard:
            return SendResult(sequence, message.Text(1) == m_account->securityCardAnswer ? 0 : kWrongCode);
        case kCountPlayers:  // the answer lists one district: its index, and the number of players there
            return SendAnswer(Message(kDistrictCounts).U32(sequence).U8(1).U8(0).U8(uint32_t(m_world.players.size())));
        case kChangeFriend:
        case kAddFriend: return ChangeFriend(message);
        case kRenameAccount:
        case kChangePassword: return ChangePassword(message);
        case kKeepPreferences:
        case kPreferencesSize: return TakePreferences(message);
        case kReadAddress: return SendAnswer(Message(kPostalAddress).U32(sequence).Zeros(14));  // an empty address
        case kGetTicketToPlayer:
        case kGetTicket: return GiveTicket(message);
        default: return SendResult(sequence, 0);
    }
}

// Sends the message of the day, unless the client has it already. The text isn't compressed, which the client
// recognises by its size. An empty piece ends the message.
void LoginSession::SendMotd(uint32_t clientCrc) {
    std::string text = ReadFile(ProfileGetString(m_world.settings, u"Login", u"motd", u""));
    text.resize(std::min(text.size(), kMotdSize));
    uint32_t crc = CrcCompute(0, text.data(), text.size());
    if (crc != clientCrc) {
        Bytes header = Bytes().U32(uint32_t(text.size())).U32(crc);
        Send(Message(kMotd).CountedBytes(header));
        ByteCursor rest = {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
        while (!rest.empty()) {
            const ByteCursor piece = rest.first(std::min(rest.size(), kMotdPiece));
            Send(Message(kMotd).CountedBytes(piece));
            rest = rest.subspan(piece.size());
        }
    }
    Send(Message(kMotd).U16(0));
}

// Adds or changes an entry in the list of friends. Kind 0 removes it.
void LoginSession::ChangeFriend(const ClientMessage& message) {
    const uint32_t sequence = message.Number(0);
    const std::u16string& name = message.fields.back().text;  // kChangeFriend and kAddFriend both end with it
    Contact changed = {.name = name, .kind = message.Number(1)};
    if (changed.kind && !CharacterExists(m_world, changed.name)) return SendResult(sequence, kNobodyHasThisName);
    std::erase_if(m_account->friends, [&](const Contact& other) { return other.name == changed.name; });
    if (changed.kind == Contact::kFriend || changed.kind == Contact::kIgnored) m_account->friends.push_back(changed);
    m_world.accounts.Save();
    Send(Message(kFriendAccount).U32(sequence).CountedText(changed.name));
    SendResult(sequence, 0);
    m_onlineAccount->ReportFriendIfOnline(changed);
}

// Checks whether the client knows the password: the client has to send the hash of both nonces and the password's
// digest.
bool LoginSession::IsProven(const ClientMessage& message, const Digest& password) const {
    const uint32_t clientNonce = message.Number(1);
    std::string text = Bytes().U32(clientNonce).U32(m_nonce).Add(password).ToString();
    auto proof = std::bit_cast<Digest>(CptHashBuffer(text.data(), text.size()));
    return std::ranges::equal(proof, message.Bytes(2));
}

void LoginSession::LogIn(const ClientMessage& message) {
    uint32_t sequence = message.Number(0);
    Account* account = m_world.accounts.Find(message.Text(3));
    if (!account || !IsProven(message, account->password)) {
        m_connection.Log("wrong name or password");
        return SendResult(sequence, kWrongPassword);
    }
    LetIn(sequence, *account);
}

// There is no real portal to ask, so a client that names an account's id counts as logged in there.
void LoginSession::LogInFromPortal(const ClientMessage& message) {
    Account* account = m_world.accounts.Find(message.Id(1));
    if (!account) return SendResult(message.Number(0), kWrongPassword);
    LetIn(message.Number(0), *account);
}

void LoginSession::LetIn(uint32_t sequence, Account& account) {
    if (account.ban.size() == 2) {
        const uint32_t minutes = account.ban[0], reason = account.ban[1];
        return SendAnswer(Message(kLoginRefused).U32(sequence).U32(minutes).U32(reason).U32(kAccountClosed));
    }
    const bool logsInAgain = m_account == &account;
    m_mustLogInAgain = account.mustLogInAgain && !logsInAgain;
    m_account = &account;
    m_connection.Log("%S has logged in", account.name.c_str());
    for (const Character& character : account.characters)
        Send(Message(kCharacter)
                 .U32(sequence)
                 .Add(character.Id())
                 .U32(character.pendingTask)
                 .CountedText(character.name)
                 .CountedBytes(character.Summary()));
    for (const Contact& other : account.friends)
        Send(Message(kFriendEntry).U32(sequence).U32(other.kind).CountedText(other.name));
    if (Setting(u"omit") != kPreferences) Send(Message(kPreferences).U32(sequence).CountedBytes(account.preferences));
    SendAccount(sequence, account.characters.empty() ? Id128{} : account.characters.front().Id());
    constexpr uint32_t kUnconfirmed = 2;
    if (account.isUnconfirmed) Send(Message(kAccountStatus).U32(sequence).U32(kUnconfirmed));
    if (const auto& fields = account.securityCardFields; fields.size() == 3)
        Send(Message(kMatrixCard).U32(sequence).U32(fields[0]).U32(fields[1]).U32(fields[2]));
    if (const uint32_t refusal = Setting(u"refusal")) {
        m_account = nullptr;
        return SendResult(sequence, refusal);
    }
    SendResult(sequence, 0);
    m_onlineAccount.emplace(
        m_world, account, [this](const Bytes& news) { Send(news); }, [this] { EndSession(); });
    m_onlineAccount->language = m_language;
}

void LoginSession::EndSession() {
    m_connection.Log("%S has logged in elsewhere", m_account->name.c_str());
    m_account = nullptr;
    m_onlineAccount.reset();
    m_connection.Close();
}

void LoginSession::SendAccount(uint32_t sequence, const Id128& character) {
    constexpr uint32_t kExtraSlots = 1, kRenames = 89;  // codes of features; a value follows each
    constexpr uint64_t kAllFlags = ~uint64_t(0);
    Bytes features = Bytes().U16(kExtraSlots).U16(4).U16(kRenames).U16(m_account->renames);
    const uint32_t latestLicence = kLicences[Setting(u"region") % std::size(kLicences)];
    Send(Message(kAccount)
             .U32(sequence)
             .U32(Setting(u"region"))
             .U32(0)
             .U64(kAllFlags)
             .U64(kAllFlags)
             .Add(m_account->Id())
             .Add(character)
             .U32(0)
             .CountedBytes(features)
             .U8(m_account->acceptedLicence ? m_account->acceptedLicence : latestLicence)
             .U32(0));
}

void LoginSession::SelectCharacter(const ClientMessage& message) {
    uint32_t sequence = message.Number(0);
    if (m_mustLogInAgain) return SendResult(sequence, kLoginExpired);
    Character* character = m_account->Find(message.Text(1));
    if (character) {
        m_connection.Log("%S is chosen", character->name.c_str());
        // From now on, friends see this character online, not the previous one.
        m_onlineAccount->character = character->name;
        SendAccount(sequence, character->Id());
    }
    // The server's address is left empty, because the client gets it with its ticket.
    SendAnswer(
        Message(kServerAddress).U32(sequence).U32(Setting(u"region")).Zeros(24).U32(character ? 0 : kNoSuchCharacter));
}

void LoginSession::DeleteCharacter(const ClientMessage& message) {
    const uint32_t sequence = message.Number(0);
    const std::u16string& name = message.Text(1);
    Character* character = m_account->Find(name);
    if (!character) return SendResult(sequence, 0);  // deleted already: success makes the client forget it, too
    // Refuses a former name. After a rename on another computer, the client may show the character under both names,
    // and players who delete the former one don't want to lose the character.
    if (!IsSameName(character->name, name)) return SendResult(sequence, kNoSuchCharacter);
    m_connection.Log("%S is deleted", character->name.c_str());
    // The character may still play, after a login on another computer.
    for (Player* player : std::vector(m_world.players))  // a copy, because DisconnectForGood removes the player
        if (player->character.Id() == character->Id()) player->DisconnectForGood();
    m_account->characters.erase(m_account->characters.begin() + (character - m_account->characters.data()));
    m_world.accounts.Save();
    SendResult(sequence, 0);
}

void LoginSession::KeepSummary(const ClientMessage& message) {
    Character* character = m_account->Find(message.Text(1));
    if (!character) return SendResult(message.Number(0), kNoSuchCharacter);
    character->summary = message.Bytes(2);
    m_world.accounts.Save();
    SendResult(message.Number(0), 0);
}

void LoginSession::RenameCharacter(const ClientMessage& message) {
    const uint32_t sequence = message.Number(0);
    const std::u16string &oldName = message.Text(1), &newName = message.Text(2);
    Character* character = m_account->Find(oldName);
    if (!character) return SendResult(sequence, kNoSuchCharacter);
    const bool isTaken = CharacterExists(m_world, newName) && m_account->Find(newName) != character;
    if (isTaken || !Character::CanHaveName(newName)) return SendResult(sequence, kNameIsTaken);
    m_connection.Log("%S is now %S", character->name.c_str(), newName.c_str());
    Guild::ForgetDeletedCharacters(m_world);
    // Takes only one paid change if the player cancels a slow request and sends another one. When the first one has
    // been carried out, the client still gives the former name.
    const bool isPaid = character->name != oldName;
    if (message.id == kRenameForMoney && !isPaid && m_account->renames) --m_account->renames;
    character->Rename(newName);
    character->pendingTask = 0;
    m_world.accounts.Save();
    SendResult(sequence, 0);
}

void LoginSession::ChangePassword(const ClientMessage& message) {
    const uint32_t sequence = message.Number(0);
    const std::u16string newName = message.id == kRenameAccount ? message.Text(4) : u"";  // empty: keeps its name
    // Accepts a request that has been carried out already, because players can cancel a slow one and repeat it. Its
    // proof is outdated: the account has the new name and digest.
    const bool isRepeated =
        IsSameName(newName, m_account->name) && std::ranges::equal(message.Bytes(3), m_account->password);
    if (isRepeated) return SendResult(sequence, 0);
    if (!IsProven(message, m_account->password)) return SendResult(sequence, kWrongPassword);
    if (!newName.empty() && (!CanStoreName(newName) || m_world.accounts.Find(newName)))
        return SendResult(sequence, kAccountExists);
    // A confirmed account keeps its name until the player answers a mail, which these servers never send.
    if (message.id == kRenameAccount && !m_account->isUnconfirmed) return SendResult(sequence, 0);
    // A new name needs a new digest, too: the account's name is a part of it.
    std::ranges::copy(message.Bytes(3), m_account->password.begin());
    if (!newName.empty()) m_account->Rename(newName);
    m_world.accounts.Save();
    SendResult(sequence, 0);
}

void LoginSession::TakePreferences(const ClientMessage& message) {
    if (message.id == kPreferencesSize) {
        m_preferences.clear();
        m_preferencesSize = message.Number(1);
        return;
    }
    m_preferences.insert(m_preferences.end(), message.Bytes(1).begin(), message.Bytes(1).end());
    if (m_preferences.size() < m_preferencesSize) return;
    m_account->preferences = m_preferences;
    m_world.accounts.Save();
    SendResult(message.Number(0), 0);
}

// Issues a ticket for the game server. If the request names no map, the ticket leads to the first one. Players who were
// watching a match return to where they came from, and to their party and companions.
void LoginSession::GiveTicket(const ClientMessage& message) {
    if (m_mustLogInAgain) return SendResult(message.Number(0), kLoginExpired);
    constexpr uint32_t kIpv4 = 2;
    const Endpoint here = m_connection.Local();
    uint32_t defaultMap = ProfileGetUInt(m_world.settings, u"Game", u"firstMap", 1);
    Ticket ticket = {.account = m_account->Id(),
                     .address = Bytes().U16(kIpv4).U8(here.port >> 8).U8(here.port & 0xFF).Add(here.address).Zeros(16),
                     .map = message.Number(2)};
    for (const Player* player : m_world.players) {
        const Ticket& last = player->ticket;
        if (player->account != m_account || !last.observes) continue;
        defaultMap = last.returnMap;
        ticket.party = last.party;
        ticket.partySeat = last.partySeat;
        ticket.companionBehaviours = last.companionBehaviours;
    }
    // Despite the name of kGetTicketToPlayer, clients only use it to travel to a guild's hall. All guilds share one.
    if (message.id == kGetTicketToPlayer) ticket.map = ProfileGetUInt(m_world.settings, u"Game", u"hall", 0);
    if (!ticket.map) ticket.map = defaultMap;
    if (message.Number(1) == kToCreate) ticket.map = 0;
    m_world.Issue(ticket);
    SendAnswer(
        Message(kTicket).U32(message.Number(0)).U32(ticket.value).U32(ticket.map).Add(ticket.address).U32(ticket.key));
}

}  // namespace

std::unique_ptr<Session> OpenLogin(World& world, Connection& connection) {
    return std::make_unique<LoginSession>(world, connection);
}
