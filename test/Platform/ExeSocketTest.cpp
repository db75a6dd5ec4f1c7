#include <gtest/gtest.h>

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <vector>

#include "Platform/ExeIo.h"
#include "Platform/ExeSocket.h"
#include "test/Platform/LoopbackServer.h"

namespace {

using namespace std::chrono_literals;

// How the owner of a connection behaves.
struct Manners {
    std::string greeting;
    uint32_t messageSize = 1;  // the owner only takes whole messages of this size
    SocketCode refused{99};    // the event for which the owner returns false
};

// Owns a connection, and records its events.
class Owner {
public:
    explicit Owner(const SocketAddress& address, const Manners& manners = {}) : m_manners(manners) {
        const std::string& greeting = m_manners.greeting;
        SocketConnect(id, address, Hear, reinterpret_cast<UserWord>(this), greeting.data(), uint32_t(greeting.size()));
    }
    ~Owner() {
        SocketKick(nullptr, id);
        if (socket) SocketShutdown(socket);
        if (Await("ed ").ends_with("connected ")) Await("closed ");
        if (socket) SocketDestroy(socket);
    }

    // Waits until the recorded events end with `end`, and returns all of them.
    std::string Await(const std::string& end) {
        std::unique_lock hold(m_lock);
        m_heard.wait_for(hold, 300s, [&] { return m_story.ends_with(end); });  // longer than any busy machine takes
        return m_story;
    }

    uint32_t id = 0;
    ExeSocket* socket = nullptr;

private:
    static bool Hear(ExeSocket* socket, SocketCode code, SocketRecord* record, UserWord& owner) {
        if (code == SocketCode::kFailed || code == SocketCode::kConnected) owner = record->connect.user;
        auto* self = reinterpret_cast<Owner*>(owner);
        std::lock_guard hold(self->m_lock);
        switch (code) {
            case SocketCode::kFailed: self->m_story += "failed "; break;
            case SocketCode::kConnected:
                self->socket = socket;
                self->m_story += "connected ";
                break;
            case SocketCode::kClosed: self->m_story += "closed "; break;
            case SocketCode::kData: self->Take(record->data); break;
        }
        self->m_heard.notify_all();
        return code != self->m_manners.refused;
    }

    void Take(SocketDataRecord& data) {
        data.consumed = data.size / m_manners.messageSize * m_manners.messageSize;
        if (data.consumed) m_story += std::string(reinterpret_cast<const char*>(data.data), data.consumed) + ' ';
    }

    const Manners m_manners;
    std::mutex m_lock;
    std::condition_variable m_heard;
    std::string m_story;
};

TEST(ExeSocket, GetsTheServersLastBytesBeforeTheEnd) {
    LoopbackServer server;
    Owner owner(server.Address(), {.greeting = "hello", .messageSize = 4});
    {
        LoopbackPeer peer(server.Accept());
        EXPECT_EQ(peer.Receive(100), "hello");
        owner.Await("connected ");
        EXPECT_TRUE(SocketSend(owner.socket, "more", 4));
        EXPECT_EQ(peer.Receive(100), "more");
        peer.Send("abcdef");
        owner.Await("abcd ");
        peer.Send("gh");
        peer.Send("last");
    }
    std::string story = owner.Await("closed ");
    EXPECT_TRUE(story == "connected abcd efgh last closed " || story == "connected abcd efghlast closed ") << story;
    EXPECT_FALSE(SocketSend(owner.socket, "late", 4));
}

TEST(ExeSocket, ABigMessageGetsThroughToASlowReader) {
    std::string sent(10'000'000, 0);
    for (size_t i = 0; i < sent.size(); ++i) sent[i] = char(i * i >> 8);
    LoopbackServer server;
    Owner owner(server.Address());
    LoopbackPeer peer(server.Accept());
    owner.Await("connected ");
    SocketSend(owner.socket, sent.data(), 9'000'000);
    SocketSend(owner.socket, sent.data() + 9'000'000, 1'000'000);
    std::string received;
    while (received.size() < sent.size()) {
        std::string part = peer.Receive(300'000);
        if (part.empty()) break;
        received += part;
        if (received.size() < 3'000'000) ExeSleep(1);
    }
    EXPECT_TRUE(received == sent) << received.size();
}

TEST(ExeSocket, AConnectionThatCannotBeMadeFailsOnce) {
    SocketAddress closedPort = LoopbackServer().Address();
    SocketAddress nowhere = closedPort;
    nowhere.address = 0xFFFFFFFF;  // refused before anything is sent
    for (const SocketAddress& address : {closedPort, nowhere}) {
        Owner owner(address);
        owner.Await("failed ");
        ExeSleep(20);
        EXPECT_EQ(owner.Await(""), "failed ");
    }
}

TEST(ExeSocket, AKickEndsTheWaitForABusyServer) {
    LoopbackServer server(0);  // the server accepts only the first connection
    Owner first(server.Address());
    first.Await("connected ");
    Owner second(server.Address());
    Owner third(server.Address());
    ExeSleep(50);
    EXPECT_EQ(third.Await(""), "");
    SocketKick(nullptr, third.id);
    EXPECT_EQ(third.Await("failed "), "failed ");
}

TEST(ExeSocket, EndsOnlyIfTheLineStaysDead) {
    LoopbackServer server;
    Owner lucky(server.Address());
    LoopbackPeer luckyPeer(server.Accept());
    Owner talks(server.Address()), listens(server.Address());
    LoopbackPeer peers[] = {LoopbackPeer(server.Accept()), LoopbackPeer(server.Accept())};
    for (Owner* owner : {&lucky, &talks, &listens}) owner->Await("connected ");
    for (LoopbackPeer* peer : {&luckyPeer, &peers[0], &peers[1]})
        if (!peer->CutLine()) GTEST_SKIP() << "only an administrator may cut a connection";
    SocketSend(talks.socket, "hello?", 6);
    ExeSleep(25'000);
    luckyPeer.MendLine();
    for (Owner* owner : {&talks, &listens}) EXPECT_EQ(owner->Await("closed "), "connected closed ");
    ExeSleep(2000);  // the system's timers are that inexact
    EXPECT_EQ(lucky.Await(""), "connected ");
}

TEST(ExeSocket, EndsOnceWhoeverEndsIt) {
    const struct {
        Manners manners;
        size_t sent;
        bool isOurEnd;
        const char* story;
    } cases[] = {
        {{.refused = SocketCode::kConnected}, 0, false, "connected closed "},
        {{.refused = SocketCode::kData}, 1, false, "connected x closed "},
        {{.messageSize = 5000}, 3000, false, "connected closed "},  // the message is longer than the buffer
        {{}, 0, true, "connected closed "},
    };
    for (const auto& [manners, sent, isOurEnd, story] : cases) {
        LoopbackServer server;
        Owner owner(server.Address(), manners);
        LoopbackPeer peer(server.Accept());
        peer.Send(std::string(sent, 'x'));
        if (isOurEnd) {
            owner.Await("connected ");
            SocketShutdown(owner.socket);
        }
        EXPECT_EQ(owner.Await("closed "), story);
        EXPECT_EQ(peer.Receive(1), "");
    }
}

}  // namespace
