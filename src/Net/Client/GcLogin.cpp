#include "Net/Client/GcLogin.h"

#include <algorithm>
#include <optional>

#include "Base/rtl/Secret.h"
#include "Net/Client/GameMsg.h"
#include "Net/Client/GcAccount.h"
#include "Net/Client/GcAuth.h"
#include "Net/Client/GcPortal.h"
#include "Net/Client/GcTransaction.h"
#include "Net/Client/GcTravel.h"
#include "Net/Msg/MsgEntropy.h"

namespace {

constexpr uint32_t kStatusOnline = 1;

class LoginTransaction final : public GcRecordTransaction<GcLoginResult> {
public:
    LoginTransaction(const GcLoginInput& input, const std::optional<GcPortalToken>& token);
    ~LoginTransaction() override { SecretOverwrite(m_passwordText.text); }
    void Send() override;
    void ApplyAndPostResult() override;

    std::vector<GcFeature> features;
    std::vector<GcCharacterInfo> characters;
    std::vector<uint8_t> preferences;  // empty: the server hasn't stored any

private:
    void StoreInAccount();

    GcDigest m_password;
    GcText<101> m_passwordText;  // as much as GcPasswordDigest uses
    std::optional<GcPortalToken> m_token;
    bool m_namesCharacter;
    // The current character before the login.
    GcText<20> m_formerCharacter;
    GcId m_formerCharacterId;
};

// Returns true if the player has deleted or renamed the character since. Servers that ask for a name would refuse it.
bool IsTypedCharacterGone(const GcAccount& account) {
    const char16_t* typed = account.typedCharacter;
    return *typed && std::ranges::none_of(account.characters, [typed](const GcCharacterInfo& character) {
        return character.status != kGcCharacterDeleted && StrCmpIW(character.name, typed) == 0;
    });
}

LoginTransaction::LoginTransaction(const GcLoginInput& input, const std::optional<GcPortalToken>& token)
    : GcRecordTransaction(GcRequest::kLogin, {}),
      m_password(GcPasswordDigest(input.account, input.password)),
      m_passwordText(input.password),
      m_token(token),
      m_namesCharacter(*input.character) {
    GcAccount& account = GcGetAccount();
    bool isAgain = !*input.account && !*input.password && !*input.typedCharacter;
    const char16_t* name = input.account;
    record.typedCharacter = input.typedCharacter;
    if (isAgain) {
        m_password = account.password;
        name = account.loginName;
        record.typedCharacter = IsTypedCharacterGone(account) ? account.character : account.typedCharacter;
    }
    StrCopyLowerW(record.account.text, name, std::size(record.account.text));
    record.character = m_namesCharacter ? input.character : account.character.text;
}

void LoginTransaction::Send() {
    auto nonce = MsgEntropyMake<uint32_t>();
    GcDigest proof = GcLoginProof(nonce, GcAuthGetNonce(), m_password);
    if (m_token)
        AuthSend<56>(sequence, m_token->user, m_token->token, record.character, record.typedCharacter);
    else if (GcAuthWantsPlainPassword())
        AuthSend<18>(sequence, nonce, proof, record.account, m_passwordText, record.character, record.typedCharacter);
    else
        AuthSend<4>(sequence, nonce, proof, record.account, record.character, record.typedCharacter);
    m_formerCharacter = GcGetAccount().character;
    m_formerCharacterId = GcGetAccount().characterId;
    GcClearAccountData();
    GcAuthSetLoggedIn(false);
    changesLoginState = true;
}

void LoginTransaction::ApplyAndPostResult() {
    record.result = result;
    if (result == kGcCancelled) GcAuthDrop();  // otherwise, the server might still accept the login
    if (result == 0) {
        GcAuthSetLoggedIn(true);  // not before the end: servers may describe the account, and then refuse the login
        StoreInAccount();
    } else if (changesLoginState) {
        // Send has cleared the current character, which may be playing. The next login and the next game server need
        // its name and id.
        GcGetAccount().character = m_formerCharacter;
        GcGetAccount().characterId = m_formerCharacterId;
    }
    GcPostEvent(GcPosted::kLogin, record);
}

void LoginTransaction::StoreInAccount() {
    GcAccount& account = GcGetAccount();
    // When a login is repeated, the known characters keep their indices.
    if (StrCmpW(account.loginName, record.account) != 0) account.characters.clear();
    for (const GcCharacterInfo& character : characters) GcFindOrAddCharacter(character.name) = character;
    GcQueueUnstoredSummaries();
    account.loginName = record.account;
    account.password = m_password;
    account.typedCharacter = record.typedCharacter;
    account.homeRegion = record.region;
    // A player in a game stays where the game is. After GcLogout, hasLoggedIn is false, but the game's connection may
    // still be closing.
    const bool isInGame = account.hasLoggedIn && GcGetGameConn();
    if (!isInGame) account.currentRegion = record.region;
    // Keeps changes that couldn't be stored, unless the player has changed the preferences on another computer since.
    const bool isAsBefore = account.id == record.accountId && account.storedPreferences == preferences;
    if (!isAsBefore) account.preferences = preferences;
    account.storedPreferences = std::move(preferences);
    account.hasLoggedIn = true;
    if (account.preferences != account.storedPreferences) GcQueuePreferences();
    account.id = record.accountId;
    account.kind = record.accountKind;
    account.usedRenames = record.usedRenames;
    account.bitsA = record.bitsA;
    account.bitsB = record.bitsB;
    account.features = std::move(features);
    account.character = record.character;
    account.characterId = record.characterId;
    if (!*account.character && !account.characters.empty()) account.character = account.characters[0].name;
    if (!m_namesCharacter) GcSetPlayerStatus(kStatusOnline);
}

LoginTransaction* FindLogin(uint32_t sequence) { return dynamic_cast<LoginTransaction*>(GcTransactionFind(sequence)); }

void OnCharacter(uint32_t sequence, const GcId& id, uint32_t pending, const char16_t* name,
                 std::span<const uint8_t> summary) {
    LoginTransaction* login = FindLogin(sequence);
    if (!login || !GcMayListGrow(login->characters.size())) return;
    GcCharacterInfo& info = login->characters.emplace_back(
        GcCharacterInfo{.summarySize = uint32_t(summary.size()), .id = id, .name = name, .pending = pending});
    std::ranges::copy(summary, info.summary.begin());
}

void OnLogin(uint32_t sequence, uint32_t region, uint32_t value, uint64_t bitsA, uint64_t bitsB, const GcId& accountId,
             const GcId& characterId, uint32_t accountKind, std::span<const uint8_t> features,
             uint32_t acceptedEulaVersion, uint32_t usedRenames) {
    if (LoginTransaction* login = FindLogin(sequence)) {
        GcLoginResult& record = login->record;
        record.region = int32_t(region);
        record.value = value;
        record.accountKind = accountKind;
        record.accountId = accountId;
        record.characterId = characterId;
        record.bitsA = bitsA;
        record.bitsB = bitsB;
        record.acceptedEulaVersion = acceptedEulaVersion;
        record.usedRenames = usedRenames;
        login->features = GcReadFeatures(features);
    }
    // The server sends this message in answer to GcSelectCharacter, too.
    if (auto* select = GcFindWaiting<GcSelectResult>(sequence)) select->record.id = characterId;
    GcAuthSendSystemInfoOnce();
}

template <class Record>
void StoreAddressInRequest(uint32_t sequence, uint32_t region, const SocketAddress& address) {
    if (auto* request = GcFindWaiting<Record>(sequence)) {
        request->record.region = int32_t(region);
        request->record.address = address;
    }
}

void OnAddress(uint32_t sequence, uint32_t region, const SocketAddress& address, uint32_t result) {
    StoreAddressInRequest<GcLoginResult>(sequence, region, address);
    StoreAddressInRequest<GcSelectResult>(sequence, region, address);
    StoreAddressInRequest<GcTicket>(sequence, region, address);
    GcTransactionFinish(sequence, result);
}

void OnAccountStatus(uint32_t sequence, uint32_t status) {
    LoginTransaction* login = FindLogin(sequence);
    if (!login) return;
    login->record.accountStatus = status;
    GcGetAccount().status = status;
    GcPostEvent(GcPosted::kAccountStatus, status);
}

void OnPreferences(uint32_t sequence, std::span<const uint8_t> preferences) {
    if (LoginTransaction* login = FindLogin(sequence))
        login->preferences.assign(preferences.begin(), preferences.end());
}

void OnFeatures(uint32_t, uint64_t bitsA, uint64_t bitsB, std::span<const uint8_t> features) {
    GcAccount& account = GcGetAccount();
    account.bitsA = bitsA;
    account.bitsB = bitsB;
    account.features = GcReadFeatures(features);
    GcPostEvent(GcPosted::kFeatures, nullptr, 0);
}

void OnRefused(uint32_t sequence, uint32_t minutes, uint32_t reason, uint32_t result) {
    LoginTransaction* login = FindLogin(sequence);
    if (!login) return;
    login->record.values[0] = minutes;
    login->record.values[1] = reason;
    GcTransactionFinish(sequence, result);
}

using MatrixCells = std::array<uint32_t, 3>;
void OnMatrixCard(uint32_t sequence, const MatrixCells& cells) {
    LoginTransaction* login = FindLogin(sequence);
    if (!login) return;
    login->record.needsMatrixCard = 1;
    std::ranges::copy(cells, login->record.matrixCells);
}

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<7, OnCharacter, U32, Guid, U32, Str<20>, Bytes<64>>,
    R<8, OnAddress, U32, U32, Address, U32>,
    R<17, OnLogin, U32, U32, U32, Bits64, Bits64, Guid, Guid, U32, Bytes<200>, U8, U32>,
    R<20, OnAccountStatus, U32, U32>,
    R<22, OnPreferences, U32, Bytes<1024>>,
    R<24, OnFeatures, U32, Bits64, Bits64, Bytes<200>>,
    R<27, OnRefused, U32, U32, U32, U32>,
    R<34, OnMatrixCard, U32, Value<MatrixCells, 0xC05>>,
};

}  // namespace

void GcLoginRegister() { MsgChannelRegister(kLoginChannel, {}, kReceives); }

void GcLoginStart(const GcLoginInput& input) {
    GcCancelTransactions();
    GcRunTransactions();  // a cancelled login gives back the current character, which the new login needs
    if (GcUsesPortal())
        GcPortalStartLogin(input);
    else
        GcLoginQueueTransaction(input);
}

void GcLoginQueueTransaction(const GcLoginInput& input, const std::optional<GcPortalToken>& token) {
    new LoginTransaction(input, token);
    GcRunTransactions();
}

void GcLogout() {
    GcCancelTransactions();
    GcGameDisconnect();
    GcRunTransactions();
    GcAuthSendLogout();
    GcClearAccountData();
    GcAccount& account = GcGetAccount();
    account.characters.clear();
    account.bitsA = account.bitsB = 0;
    account.hasLoggedIn = false;
    GcNotifyLoginState();
}
