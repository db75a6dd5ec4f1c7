// The game's network code on a player's computer, without a window. The test's thread is the game thread.
#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <deque>
#include <mutex>

#include "Base/rtl/Log.h"
#include "Base/rtl/Product.h"
#include "Base/rtl/Time.h"
#include "Client/Game/GameState.h"
#include "Download/DnApi.h"
#include "Engine/Text/Text.h"
#include "Net/Client/GcLogin.h"
#include "Net/Client/GcTravel.h"
#include "Net/Msg/Msg.h"
#include "Settings/Pref.h"
#include "sample/servers/Common/SampleKey.h"
#include "test/Net/File/Player.h"
#include "test/QmServers.h"

class GcClient : public ::testing::Test {
protected:
    GcClient() {
        MsgSetServerKey(kSamplePublicKey);
        if (s_player) return;
        PrefsInit();
        DnSetEnabled(false);
        TextRegister();
        GameStateRegisterServices();  // handles the game server's messages
        s_player = std::make_unique<Player>();
        PropContextSetCurrent(s_player->context->prop);
        EvtHandlerAdd(EvtType::kMessage, KeepPosted);
        Step();
        LogAddCallback(KeepLog);
    }
    ~GcClient() override { Stop(); }

    // `server` null: the client has to find one first.
    void Start(const SocketAddress* server, uint32_t port = ProductPort(), const GcOptions& options = {}) {
        Step();  // receives the last events of the previous test
        s_posted.clear();
        s_log.clear();
        if (server) GcSetAuthServer(*server);
        GcNetworkStart(server ? ExeAddrGetPort(*server) : port, options);
        m_isStarted = true;
    }
    void Start(const QmServers& servers, const GcOptions& options = {}) {
        SocketAddress address;
        ExeAddrParse(address, u"127.0.0.1", servers.port);
        Start(&address, 0, options);
    }
    void Stop() {
        if (!std::exchange(m_isStarted, false)) return;
        GcLogout();
        GcNetworkShutdown();
    }

    static void Step() {
        EvtContextStep(*s_player->context, ExeTimeMs());
        ExeSleep(1);
    }
    static void LetPass(uint32_t seconds) { EvtContextStep(*s_player->context, ExeTimeMs() + seconds * 1000); }
    template <class Condition>
    static bool WaitUntil(Condition condition) {
        constexpr uint32_t kLongestMs = 300'000;  // much longer than a busy machine takes
        for (uint32_t start = ExeTimeMs(); !condition(); Step()) {
            GcFlushSends();
            if (ExeTimeMs() - start > kLongestMs) return false;
        }
        return true;
    }

    // Waits for the next event of this kind, and drops those before it.
    template <class Record>
    static Record Await(GcPosted id) {
        Record record{};
        bool isHere = WaitUntil([&] {
            while (!s_posted.empty()) {
                Posted posted = std::move(s_posted.front());
                s_posted.pop_front();
                if (posted.id != id) continue;
                EXPECT_EQ(posted.data.size(), std::is_empty_v<Record> ? 0 : sizeof record);
                memcpy(static_cast<void*>(&record), posted.data.data(), posted.data.size());
                return true;
            }
            return false;
        });
        EXPECT_TRUE(isHere) << "event " << uint32_t(id);
        return record;
    }
    static size_t CountLogged(std::u16string_view text) {
        std::lock_guard hold(s_logLock);
        return size_t(std::ranges::count_if(s_log, [&](auto& line) { return line.find(text) != line.npos; }));
    }

    // Writes accounts for the stand-in servers, and returns the setting that names the file.
    // `settings` are for the first account.
    static std::string WriteAccounts(const char* settings = "") {
        std::filesystem::path path = s_player->folder / "accounts.ini";
        std::ofstream(path) << "[Account playerone]\n"
                            << settings
                            << "password = abc\ncharacters = Ana Lys, Bero Lys\nfriends = Dora\n"
                               "[Character Ana Lys]\nmap = 2\nlooks = 0x1234\n"
                               "[Account newcomer]\npassword = abc\n";
        return "Accounts.file=" + path.string();
    }
    static uint32_t LogIn(const char16_t* account = u"PlayerOne", const char16_t* password = u"abc") {
        GcLoginStart({.account = account, .password = password});
        return Await<GcLoginResult>(GcPosted::kLogin).result;
    }
    // Connects to the game server, with a ticket from the login server.
    static uint32_t Enter() {
        auto ticket = Await<GcTicket>(GcPosted::kTicket);
        EXPECT_EQ(ticket.result, 0u);
        GcGameConnectRequest({.connectionValue = ticket.connectionValue,
                              .mapId = ticket.mapId,
                              .address = ticket.address,
                              .key = ticket.key});
        return Await<GcGameConnection>(GcPosted::kGameConnected).result;
    }

    // A program has only one game thread: all tests of a process share it.
    static inline std::unique_ptr<Player> s_player;
    struct Environment : ::testing::Environment {
        void TearDown() override {
            LogRemoveCallback(KeepLog);
            PropContextSetCurrent(nullptr);
            s_player.reset();
        }
    };
    static inline ::testing::Environment* const s_environment = ::testing::AddGlobalTestEnvironment(new Environment);
    bool m_isStarted = false;

private:
    struct Posted {
        GcPosted id;
        std::string data;
    };
    static void KeepPosted(const EvtInfo&, const void* data) {
        auto& message = *static_cast<const EvtMessage*>(data);
        if (message.tag == 0)
            s_posted.push_back({GcPosted(message.id), {static_cast<const char*>(message.Data()), message.size}});
    }
    static void KeepLog(int, const char16_t* text) {
        std::lock_guard hold(s_logLock);
        s_log.push_back(text);
    }

    static inline std::deque<Posted> s_posted;
    static inline std::mutex s_logLock;
    static inline std::deque<std::u16string> s_log;
};
