// Requests that change the account (GcLogin.h).
#include <algorithm>

#include "Net/Client/GcAccount.h"
#include "Net/Client/GcAuth.h"
#include "Net/Client/GcLogin.h"
#include "Net/Client/GcTransaction.h"
#include "Net/Msg/MsgEntropy.h"

namespace {

class PreferencesTransaction final : public GcTransaction {
public:
    PreferencesTransaction() : GcTransaction(GcRequest::kUploadPreferences) {}

    void Send() override {
        constexpr size_t kPieceSize = 512;
        m_preferences = GcGetAccount().preferences;
        std::span<const uint8_t> rest = m_preferences;
        AuthSend<33>(sequence, uint32_t(rest.size()));
        do {  // the server waits for at least one piece, even if it is empty
            auto piece = rest.first(std::min(rest.size(), kPieceSize));
            AuthSend<32>(sequence, piece);
            rest = rest.subspan(piece.size());
        } while (!rest.empty());
    }
    void ApplyAndPostResult() override {
        if (result == 0) GcGetAccount().storedPreferences = m_preferences;
        GcPostEvent(GcPosted::kPreferences, GcResult{result});
    }

private:
    std::vector<uint8_t> m_preferences;
};

void OnAddress(uint32_t sequence, const char16_t* firstName, const char16_t* lastName, const char16_t* line1,
               const char16_t* line2, const char16_t* postalCode, const char16_t* city, const char16_t* country) {
    auto* request = GcFindWaiting<GcAddressResult>(sequence);
    if (!request) return;
    request->record.address = {firstName, lastName, line1, line2, postalCode, city, country};
    GcTransactionFinish(sequence, 0);
}

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<5, OnAddress, U32, Str<28>, Str<28>, Str<32>, Str<32>, Str<12>, Str<28>, Str<28>>,
};

}  // namespace

void GcAccountRegister() { MsgChannelRegister(kLoginChannel, {}, kReceives); }

void GcQueuePreferences() { new PreferencesTransaction; }

bool GcUploadPreferences(std::span<const uint8_t> preferences) {
    GcAccount& account = GcGetAccount();
    EdCheck(preferences.size() <= 1024);
    if (!account.hasLoggedIn) return false;
    const bool isStored = account.preferences == account.storedPreferences;
    if (isStored && std::ranges::equal(preferences, account.preferences)) return true;
    account.preferences.assign(preferences.begin(), preferences.end());
    GcQueuePreferences();
    GcRunTransactions();
    return true;
}

// The login server can't create accounts, so this always fails.
void GcCreateAccount(const char16_t*, const char16_t*) {
    GcPostEvent(GcPosted::kAccountCreated, GcResult{kGcNotOffered});
}

void GcChangeAccountName(const char16_t* name, const char16_t* password) {
    GcAccount& account = GcGetAccount();
    GcAccountNameResult record = {.oldName = account.loginName};
    StrCopyLowerW(record.newName.text, name, std::size(record.newName.text));
    GcDigest oldDigest = GcPasswordDigest(account.loginName, password), newDigest = GcPasswordDigest(name, password);
    // An account with a confirmed address keeps its name until the new name is confirmed.
    bool changesLoginName = GcIsUnconfirmed(account.status);
    GcQueueRequest(
        GcRequest::kChangeAccountName, GcPosted::kAccountName, record,
        [=](auto& request) {
            auto nonce = MsgEntropyMake<uint32_t>();
            bool isSame = StrCmpW(request.record.oldName, request.record.newName) == 0;
            AuthSend<5>(request.sequence, nonce, GcLoginProof(nonce, GcAuthGetNonce(), oldDigest), newDigest,
                        isSame ? u"" : request.record.newName);  // empty: keeps the name
        },
        [=](auto& request) {
            if (!changesLoginName) return;
            GcGetAccount().loginName = request.record.newName;
            GcGetAccount().password = newDigest;
        });
}

void GcChangePassword(const char16_t* oldPassword, const char16_t* newPassword) {
    const GcText<64>& name = GcGetAccount().loginName;
    GcDigest oldDigest = GcPasswordDigest(name, oldPassword), newDigest = GcPasswordDigest(name, newPassword);
    GcQueueRequest(
        GcRequest::kChangePassword, GcPosted::kPassword, GcPasswordResult{.account = name},
        [=](auto& request) {
            auto nonce = MsgEntropyMake<uint32_t>();
            AuthSend<25>(request.sequence, nonce, GcLoginProof(nonce, GcAuthGetNonce(), oldDigest), newDigest);
        },
        [=](auto&) { GcGetAccount().password = newDigest; });
}

void GcValidationRequest() {
    GcQueueRequest(GcRequest::kValidation, GcPosted::kValidation, GcResult{},
                   [](auto& request) { AuthSend<23>(request.sequence); });
}

void GcResetPassword(const char16_t* account) {
    GcQueueRequest(GcRequest::kResetPassword, GcPosted::kPasswordReset, GcPasswordResetResult{.account = account},
                   [](auto& request) { AuthSend<24>(request.sequence, request.record.account); });
}

void GcSubmitCode(const char16_t* code) {
    GcQueueRequest(GcRequest::kSubmitCode, GcPosted::kCodeSubmitted, GcResult{},
                   [code = GcText<10>(code)](auto& request) { AuthSend<50>(request.sequence, code); });
}

void GcSubmitAddress(const GcPostalAddress& address) {
    GcQueueRequest(GcRequest::kSubmitAddress, GcPosted::kAddressSent, GcResult{}, [address](auto& request) {
        AuthSend<40>(request.sequence, address.firstName, address.lastName, address.line1, address.line2,
                     address.postalCode, address.city, address.country);
    });
}

void GcReadAddress() {
    GcQueueRequest(GcRequest::kReadAddress, GcPosted::kAddress, GcAddressResult{},
                   [](auto& request) { AuthSend<34>(request.sequence); });
}

int32_t GcSendEulaVersion(uint32_t value) {
    int32_t status = GcLoginStatus();
    if (status == 0) AuthSend<38>(value & 0xFF);  // the message has one byte for it
    return status;
}
