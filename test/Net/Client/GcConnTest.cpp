#include "Net/Client/GcConn.h"
#include "test/Net/Client/GcClient.h"
#include "test/Platform/LoopbackServer.h"

namespace {

class GcConn : public GcClient {};

// A server that is too busy to answer at all.
class SilentServer : public LoopbackServer {
public:
    SilentServer() : LoopbackServer(0) {
        sockaddr_in address = {
            .sin_family = AF_INET, .sin_port = Address().port, .sin_addr = {Address().address}, .sin_zero = {}};
        for (int& waiting : m_waiting) {
            waiting = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
            connect(waiting, reinterpret_cast<sockaddr*>(&address), sizeof address);
        }
    }
    ~SilentServer() {
        for (int waiting : m_waiting) close(waiting);
    }

private:
    int m_waiting[4];
};

TEST_F(GcConn, TriesTwiceAndTellsWhyItFailed) {
    SocketAddress address;
    {
        LoopbackServer gone;
        address = gone.Address();
    }
    Start(&address);
    EXPECT_EQ(LogIn(), kGcLoginServerUnreachable);
    size_t retries = CountLogged(u"Retrying auth server connection");
    EXPECT_EQ(LogIn(), kGcLoginServerUnreachable);
    EXPECT_EQ(CountLogged(u"Retrying auth server connection"), retries + 1);
    GcGameConnectRequest({.address = address});
    EXPECT_EQ(Await<GcGameConnection>(GcPosted::kGameConnected).result, kGcUnreachable);
    EXPECT_EQ(CountLogged(u"Retrying game server connection"), 2u);
}

TEST_F(GcConn, FindsTheLoginServerByName) {
    std::ofstream(s_player->folder / "hosts") << "0.0.0.0 nobody\n";
    Start(nullptr);
    EXPECT_EQ(LogIn(), kGcNoLoginServer);
    Stop();
    LoopbackServer server;
    std::ofstream(s_player->folder / "hosts") << "127.0.0.1 Auth1." << kServerDomain << '\n';
    Start(nullptr, ExeAddrGetPort(server.Address()));
    LoopbackPeer peer(server.Accept());
    std::string hello("\0\4\x0c\0____\1\0\0\0\4\0\0\0", 16);
    constexpr uint32_t kBuild = BuildNumber();
    std::memcpy(&hello[4], &kBuild, sizeof kBuild);
    EXPECT_EQ(peer.Receive(16), hello);
}

TEST_F(GcConn, GivesUpOnASilentServerAtOnce) {
    SilentServer server;
    Start(&server.Address());
    GcGameConnectRequest({.address = server.Address()});
    GcGameDisconnect();
    EXPECT_EQ(Await<GcGameConnection>(GcPosted::kGameConnected).result, kGcCancelled);
    GcGameConnectRequest({.address = {.family = 1}});  // an unknown kind of address
    EXPECT_EQ(Await<GcGameConnection>(GcPosted::kGameConnected).result, kGcUnreachable);
    EXPECT_EQ(CountLogged(u"Retrying game"), 0u);
}

// The network can be shut down whatever the sockets' thread is doing, and whatever it has already posted.
TEST_F(GcConn, EndsAtAnyMoment) {
    SilentServer silent;
    LoopbackServer server;
    for (int i = 0; i < 20; ++i) {
        Start(i % 2 ? &silent.Address() : &server.Address());
        GcGameConnectRequest({.address = server.Address()});
        if (i % 4 == 0) {
            LoopbackPeer peer(server.Accept());
            peer.Send("some bytes");
        }
        ExeSleep(uint32_t(i % 3));
        if (i % 5 == 0) Step();
        GcNetworkShutdown();
        m_isStarted = false;
    }
}

}  // namespace
