#include "Net/Client/GcPortal.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "Base/rtl/Log.h"
#include "Engine/Archive/File.h"
#include "Engine/Event/Evt.h"
#include "Host/HostLibrary.h"
#include "Net/Client/GcAccount.h"
#include "Net/Client/GcAuth.h"
#include "Net/Client/GcTransaction.h"
#include "Platform/Install/OsPatch.h"

namespace {

constexpr uint32_t kLibraryFile = 376457;
constexpr uint32_t kPort = 6600;
constexpr const char16_t* kGame = u"qm1";
constexpr uint32_t kLibraryVersion = 1, kLibraryFlags = 0;

enum Notice : uint32_t { kLoggedIn = 0, kNumber = 1, kToken = 2, kAccounts = 4, kProgress = 6 };

enum PortalError : uint32_t {
    // This code means something else in the result of a login, so Fail replaces it by kTakenByGameInstead.
    kTakenByGame = 42,
    kTakenByGameInstead = 242,
    kUnknownNotice = 243,
    kNoAccount = 244,
};

// The library passes this record to OnNotice, and fills it in for getGameAccountList.
struct Record {
    uint16_t error;
    union {
        GcId token;
        struct {
            const char16_t* const* names;
            uint32_t count;
        } accounts;
    };
};
static_assert(sizeof(Record) == 24);

using NotifyFunction = void (*)(uint32_t notice, const void* data);

// The library's functions, in the order of kNames.
struct Portal {
    void (*initialize)();
    void (*initializeWithParams)(uint32_t version, uint32_t flags, const SocketAddress* address, const char16_t* game);
    void (*startCleanup)();
    void (*destroy)();
    void (*registerNotify)(NotifyFunction notify, uint32_t flags);
    void (*login)(const char16_t* account, const char16_t* password, const char16_t* locale);
    void (*loginSecondaryAuth)();
    const GcId* (*getUserId)();
    void (*listGameAccounts)(const char16_t* game);
    void (*requestGameToken)(const char16_t* game, const char16_t* account);
    uint32_t (*cancelLogin)(uint32_t flags);
    uint32_t (*getGameAccountList)(Record* record);
};
constexpr const char* kNames[] = {
    "PortalInitialize",         "PortalInitializeWithParams",
    "PortalStartCleanup",       "PortalDestroy",
    "PortalRegisterNotify",     "PortalLogin",
    "PortalLoginSecondaryAuth", "PortalGetUserId",
    "PortalListGameAccounts",   "PortalRequestGameToken",
    "PortalCancelLogin",        "PortalGetGameAccountList",
};

HostLibrary* s_library = nullptr;
Portal s_portal;
bool s_isRefused = false;  // the player doesn't want the portal, or there is no library
bool s_isWanted = false;

// The latest login. It is needed when the portal's token arrives, and for a second try without the portal.
struct Login {
    GcText<64> account;
    GcText<101> password;
    GcText<20> character;
    GcText<20> typedCharacter;
    GcLoginInput Input() const { return {account, password, character, typedCharacter}; }
};
Login s_login;
GcText<64> s_gameAccount;

// The library may call OnNotice on any thread. OnNotice posts the news to the game thread, as an event with this id.
constexpr uint32_t kNewsEvent = 3;
struct News {
    uint32_t notice;
    uint32_t error;
    uint32_t number;
    GcId token;
    uint32_t accounts;
    GcText<64> firstAccount;
};
EvtContext* s_context;

void OnNotice(uint32_t notice, const void* data) {
    News news = {.notice = notice};
    if (notice == kNumber) {
        memcpy(&news.number, data, sizeof news.number);
    } else if (notice == kLoggedIn || notice == kToken || notice == kAccounts) {
        auto& record = *static_cast<const Record*>(data);
        news.error = record.error;
        if (notice == kToken) news.token = record.token;
        if (notice == kAccounts) news.accounts = record.accounts.count;
        if (news.accounts) news.firstAccount = record.accounts.names[0];
    }
    EvtPost(s_context, 0, kNewsEvent, &news, sizeof news);
}

void Fail(uint32_t error) {
    if (error == kTakenByGame) error = kTakenByGameInstead;
    GcPostEvent(GcPosted::kLogin, GcLoginResult{.result = error, .isPortalError = 1});
}

const char* GetName(uint32_t notice) {
    switch (notice) {
        case 5: return "PORTAL_NOTIFY_MIGRATE_ACCOUNT";
        case 7: return "PORTAL_NOTIFY_AUTH_ASSOCIATE_DEVICE";
        case 8: return "PORTAL_NOTIFY_AUTH_DISASSOCIATE_DEVICE";
        case 9: return "PORTAL_NOTIFY_AUTH_PORTAL_ID";
        case 10: return "PORTAL_NOTIFY_REGISTER_PHONE";
        case 11: return "PORTAL_NOTIFY_AUTHZ_REQUEST";
        case 12: return "PORTAL_NOTIFY_GRANT_AUTHZ";
        case 13: return "PORTAL_NOTIFY_DENY_AUTHZ";
        case 14: return "PORTAL_NOTIFY_WHITELIST_IP";
        case 15: return "PORTAL_NOTIFY_PRESENCE_WHISPER";
        case 16: return "PORTAL_NOTIFY_PRESENCE_CHANNEL_TALK";
        default: return "PORTAL_NOTIFY_UNKNOWN_CODE";
    }
}

void OnToken(const News& news) {
    if (news.error) {
        Fail(news.error);
        LogPrintf(kLogNotice, "Portal login failure");
        return;
    }
    LogPrintf(kLogNotice, "Portal login success");
    GcLoginQueueTransaction(s_login.Input(), GcPortalToken{*s_portal.getUserId(), news.token});
}

void OnAccounts(const News& news) {
    if (news.accounts == 1) return GcPortalChooseAccount(news.firstAccount);
    if (news.accounts == 0) {
        LogPrintf(kLogProblem, "No Qm1 account associated with this portal account");
        return Fail(kNoAccount);
    }
    LogPrintf(kLogProblem, "Too many Qm1 accounts associated with this portal account (n=%u)", news.accounts);
    Fail(kGcChooseAccount);
}

void OnEvent(const EvtInfo& info, const void* data) {
    auto& message = *static_cast<const EvtMessage*>(data);
    if (message.id != kNewsEvent || message.tag != 0) return;
    *info.stop = true;
    News news;
    memcpy(&news, message.Data(), sizeof news);
    switch (news.notice) {
        case kLoggedIn:
            if (news.error) return Fail(news.error);
            return s_portal.listGameAccounts(kGame);
        case kNumber: return GcPostEvent(GcPosted::kPortal, news.number);
        case kToken: return OnToken(news);
        case kAccounts: return OnAccounts(news);
        case kProgress: return;
    }
    LogPrintf(kLogProblem, "Unknown PortalNotify code = %s", GetName(news.notice));
    Fail(kUnknownNotice);  // even if the notice has nothing to do with the login
}

bool LoadLibrary() {
    std::vector<uint8_t> library = FileLoad(FileIdToName(kLibraryFile));
    if (library.empty()) return false;
    std::string error = "not signed";
    if (OsPatchIsTrusted(library, kOsPatchBuildOfAnyLibrary)) s_library = HostLibraryLoad(library, error);
    if (!s_library) LogPrintf(kLogProblem, "Failed to load Portal .dll '%u' err=%s", kLibraryFile, error.c_str());
    return s_library;
}

bool Load(const char16_t* addressText) {
    if (!LoadLibrary()) return false;
    std::array<void*, std::size(kNames)> functions;
    for (size_t i = 0; i < functions.size(); ++i) {
        functions[i] = HostLibraryFind(s_library, kNames[i]);
        if (functions[i]) continue;
        LogPrintf(kLogProblem, "Portal function %s not found in DLL", kNames[i]);
        HostLibraryUnload(std::exchange(s_library, nullptr));
        return false;
    }
    s_portal = std::bit_cast<Portal>(functions);
    if (*addressText) {
        LogPrintf(kLogNotice, "Using Portal DLL %u with %u, %u, %S", kLibraryFile, kLibraryVersion, kLibraryFlags,
                  addressText);
        SocketAddress address = {};
        ExeAddrParse(address, addressText, kPort);
        s_portal.initializeWithParams(kLibraryVersion, kLibraryFlags, &address, kGame);
    } else {
        s_portal.initialize();
    }
    s_context = EvtGetContext();
    constexpr int32_t kBeforeGame = 1;  // the priority: OnEvent keeps the news from the game's other handlers
    EvtHandlerAdd(EvtType::kMessage, OnEvent, kBeforeGame);
    return true;
}

const char16_t* GetLocale(uint32_t language) {  // one of OsLanguage
    constexpr const char16_t* kLocales[] = {u"en",      u"ko",      u"fr", u"de", u"it", u"es",
                                            u"zh-Hant", u"zh-Hans", u"ja", u"pl", u"ru"};
    return language < std::size(kLocales) ? kLocales[language] : nullptr;
}

}  // namespace

void GcPortalLoad(const GcOptions& options) {
    s_isRefused = options.refusesPortal;
    s_isWanted = options.wantsPortal && !s_isRefused;
    if (s_isRefused) {
        LogPrintf(kLogNotice, "User override - portal ignored");
        return;
    }
    if (s_isWanted) LogPrintf(kLogNotice, "User requested Portal");
    bool isLoaded = Load(options.portalAddress);
    LogPrintf(kLogNotice, "Portal initialized = %u", isLoaded);
    if (isLoaded) return;
    s_isRefused = true;
    s_isWanted = false;
    LogPrintf(kLogProblem, "Portal forced off due to .dll init failure.");
}

void GcPortalStartCleanup() {
    if (s_library) s_portal.startCleanup();
}

void GcPortalUnload() {
    if (!s_library) return;
    s_portal.destroy();
    HostLibraryUnload(std::exchange(s_library, nullptr));
    EvtHandlerRemove(EvtType::kMessage, OnEvent);
}

void GcPortalOnServerWish(bool wantsPortalLogins) {
    if (wantsPortalLogins && !s_isRefused) s_isWanted = true;
}
bool GcUsesPortal() { return s_isWanted; }

void GcPortalStartLogin(const GcLoginInput& input) {
    const bool needsOnlyToken = !*input.account || !*input.password;  // the portal still knows the player
    if (needsOnlyToken) {
        s_login.character = input.character;
        return s_portal.requestGameToken(kGame, s_gameAccount);
    }
    s_login = {input.account, input.password, input.character, input.typedCharacter};
    s_portal.registerNotify(OnNotice, 0);
    s_portal.login(s_login.account, s_login.password, GetLocale(GcAuthGetClientLanguage()));
}

void GcPortalCancelLogin() {
    if (s_library) s_portal.cancelLogin(1);  // the flag is always set
}

void GcLoginFallback() {
    GcCancelTransactions();
    GcLoginInput input = s_login.Input();
    input.character = GcGetAccount().character;  // not the one that the portal's login has named
    GcLoginQueueTransaction(input);
}

std::span<const char16_t* const> GcPortalGameAccounts() {
    Record record = {};
    if (s_library) s_portal.getGameAccountList(&record);
    return {record.accounts.names, record.accounts.count};
}

void GcPortalChooseAccount(const char16_t* name) {
    s_gameAccount = name;
    s_portal.requestGameToken(kGame, s_gameAccount);
}
