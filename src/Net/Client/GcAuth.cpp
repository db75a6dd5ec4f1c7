#include "Net/Client/GcAuth.h"

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Product.h"
#include "Base/rtl/Time.h"
#include "Engine/Event/Evt.h"
#include "Net/Client/GcLocal.h"
#include "Net/Client/GcLogin.h"
#include "Net/Client/GcMotd.h"
#include "Net/Client/GcPortal.h"
#include "Net/Client/GcSession.h"
#include "Net/Client/GcTransaction.h"
#include "Platform/OsLocale.h"
#include "Platform/OsSystemInfo.h"

namespace {

constexpr float kHeartbeatSeconds = 120;

class AuthSession final : public GcSession {
public:
    explicit AuthSession(uint32_t id) : id(id) {}
    ~AuthSession() override;
    bool OnData(std::span<const uint8_t> data) override;
    void OnClosed() override;

    const uint32_t id;
    MsgConn* conn = nullptr;
    uint32_t nonce = 0;
    bool isReady = false;  // the server has said hello
    bool isLoggedIn = false;
    bool hasDescribedSystem = false;  // the server has the facts about this computer
    GcMotd motd;
};

AuthSession* s_session = nullptr;  // null: there is no connection, or it is lost

// From the server's latest hello.
int32_t s_region = -1;
bool s_wantsPlainPassword = false;

uint32_t s_language = 0;
uint32_t s_passwordLength = 0;

void OnHeartbeat(const EvtInfo&, const void*);

void SendHeartbeat() {
    AuthSend<0>(ExeTimeMs() | 1);  // with the lowest bit set, the time is never 0
    EvtTimerAdd(OnHeartbeat, s_session->id, kHeartbeatSeconds);
}
void OnHeartbeat(const EvtInfo&, const void*) { SendHeartbeat(); }

// Stops using the session. Returns whether an account was logged in.
bool ForgetSession() {
    if (!s_session) return false;
    const bool wasLoggedIn = s_session->isLoggedIn;
    if (s_session->isReady) EvtTimerRemove(OnHeartbeat, s_session->id);
    s_session = nullptr;
    return wasLoggedIn;
}

void OnLost() {
    const bool wasLoggedIn = ForgetSession();
    if (!wasLoggedIn) return;
    LogPrintf(kLogTrace, "Login server connection lost");
    GcNotifyLoginState();
}

AuthSession::~AuthSession() {
    if (s_session == this) ForgetSession();
    if (conn) MsgConnDestroy(conn);
}
bool AuthSession::OnData(std::span<const uint8_t> data) {
    if (s_session != this) return false;
    if (MsgConnReceive(conn, data)) return true;
    OnLost();
    return false;
}
void AuthSession::OnClosed() {
    if (s_session == this) OnLost();
}

bool OnConnect(UserWord, uint32_t refusal) {
    if (refusal) return false;
    char16_t user[256], computer[256];
    OsGetUserName(std::size(user), user);
    OsGetComputerName(std::size(computer), computer);
    AuthSend<1>(user, computer);
    AuthSend<2>(BuildNumber(), GcClientIdentity());
    if (s_language) AuthSend<22>(s_language);
    MsgConnFlushPending(s_session->conn);  // these go out at once; from now on, GcFlushSends collects the messages
    GcAttachToFlushList(s_session->conn);
    return true;
}

void OnHello(uint32_t nonce, uint32_t region, uint32_t wantsPlainPassword, uint32_t wantsPortal) {
    s_wantsPlainPassword = wantsPlainPassword != 0;
    LogPrintf(kLogNotice, "Auth server portal use request = %u", wantsPortal);
    GcPortalOnServerWish(wantsPortal != 0);
    s_session->nonce = nonce;
    if (!s_session->isReady) {
        s_session->isReady = true;
        SendHeartbeat();
        AuthSend<35>(GcMotdGetCrc());
    }
    s_region = int32_t(region);
    GcPostEvent(GcPosted::kLoginServerKnown, region);
}

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<0, [](uint32_t) {}, U32>,  // a heartbeat
    R<1, OnHello, U32, U32, U32, U32>,
    R<2, [](uint32_t, uint32_t) {}, U32, U32>,  // answers a request that this client doesn't make
    R<3, [](uint32_t sequence, uint32_t result) { GcTransactionFinish(sequence, result); }, U32, U32>,
    R<23, [](std::span<const uint8_t> chunk) { s_session->motd.AddOrFinish(chunk); }, Bytes<4096>>,
};

}  // namespace

void GcAuthRegister() {
    MsgChannelRegister(kLoginChannel, LoginSends::kRows, kReceives);
    GcLoginRegister();
    GcAccountRegister();
    GcCharacterRegister();
    GcTravelRegister();
    GcFriendRegister();
    GcStoreRegister();
}

std::unique_ptr<GcSession> GcAuthOpen(const GcConnected& connected, ExeSocket* socket) {
    auto session = std::make_unique<AuthSession>(connected.id);
    // Refuses a second connection, and one that GcAuthDrop gave up while it was being made.
    if (!s_session && GcConnIsCurrentAuth(connected.id))
        session->conn = MsgConnOpen(socket, kLoginChannel, OnConnect, connected.seed);
    if (session->conn) {
        s_session = session.get();
        GcRememberLoginServer(connected.address);
    } else if (socket) {
        SocketShutdown(socket);
    }
    return session;
}

void GcAuthOnConnectFailed() { GcRememberLoginServer({}); }

int32_t GcAuthStatus(uint32_t& connection) {
    connection = 0;
    if (!s_session) return GcConnLoginStatus();
    if (!s_session->isReady) return -1;
    connection = s_session->id;
    return 0;
}

void GcAuthDrop() {
    ForgetSession();
    GcConnCloseKind(GcServerKind::kLogin);
}

uint32_t GcAuthGetNonce() { return s_session->nonce; }
bool GcAuthWantsPlainPassword() { return s_wantsPlainPassword; }
uint32_t GcAuthGetClientLanguage() { return s_language; }
MsgConn* GcAuthGetConn() { return s_session ? s_session->conn : nullptr; }

void GcAuthSendSystemInfoOnce() {
    if (std::exchange(s_session->hasDescribedSystem, true)) return;
    static const OsSystemInfoRecord s_info = [] {
        OsSystemInfoRecord info;
        OsSystemInfoFill(info);
        return info;
    }();
    AuthSend<15>(ByteCursorOf(s_info), GcClientIdentity());
    AuthSend<19>(uint32_t(kOsReportedMajor | kOsReportedMinor << 8), s_passwordLength);
}

void GcAuthSetLoggedIn(bool isLoggedIn) {
    if (s_session) s_session->isLoggedIn = isLoggedIn;
}

void GcAuthSendLogout() {
    if (GcLoginStatus() != 0) return;
    AuthSend<13>(0u);  // the number is always 0
    s_session->isLoggedIn = false;
}

int32_t GcLoginStatus() {
    uint32_t connection;
    return GcAuthStatus(connection);
}

int32_t GcGetLoginServerState(int32_t& region) {
    int32_t status = GcLoginStatus();
    region = status == 0 ? s_region : -1;
    return status;
}

bool GcAuthLoggedIn() { return s_session && s_session->isLoggedIn; }

void GcAuthSetLanguage(uint32_t language) {
    if (language >= uint32_t(OsLanguage::kCount) || language == s_language) return;
    s_language = language;
    if (GcLoginStatus() == 0) AuthSend<22>(language);
}

void GcSetPasswordLength(uint32_t value) { s_passwordLength = value; }
