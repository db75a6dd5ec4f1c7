#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Product.h"
#include "Platform/Dialog/EdDialog.h"
#include "Platform/Dialog/EdMail.h"
#include "Platform/EdReport.h"
#include "test/Host/Screen.h"

namespace {

// Answers each line with the next reply, and the end of the message with the last one. An empty reply closes the
// connection.
class MailServer {
public:
    explicit MailServer(std::vector<std::string> replies) : m_replies(std::move(replies)) {
        m_listener = socket(AF_INET, SOCK_STREAM, 0);
        sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        bind(m_listener, reinterpret_cast<sockaddr*>(&address), sizeof address);
        listen(m_listener, 1);
        socklen_t size = sizeof address;
        getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size);
        name = "127.0.0.1:" + std::to_string(ntohs(address.sin_port));
    }
    ~MailServer() { close(m_listener); }

    void Serve() {
        int client = accept(m_listener, nullptr, nullptr);
        for (size_t i = 0; i < m_replies.size() && !m_replies[i].empty(); ++i) {
            std::string reply = m_replies[i] + "\r\n";
            send(client, reply.data(), reply.size(), MSG_NOSIGNAL);
            bool isMessage = reply.starts_with("354");
            std::string_view end = isMessage ? "\r\n.\r\n" : "\r\n";
            size_t start = received.size();
            char c;
            while (received.find(end, start) == received.npos && read(client, &c, 1) == 1) received += c;
        }
        close(client);
    }

    std::string name, received;

private:
    std::vector<std::string> m_replies;
    int m_listener;
};

uint32_t SendTo(MailServer& server, const EdMail& parts = {}) {
    EdMail mail = parts;
    mail.server = server.name;
    HostThread* thread = EdMailStart(mail);
    server.Serve();
    uint32_t exitCode = 259;  // any number that the thread doesn't return
    HostThreadWait(thread, kHostNoLimit, &exitCode);
    HostThreadClose(thread);
    return exitCode;
}

TEST(EdMail, SendsTheReportAsOneMessage) {
    MailServer server({"220 4mail", "250-first line\r\n250 ok", "250 ok", "250 ok", "250 ok", "354 go on", "250 ok"});
    EXPECT_EQ(SendTo(server, {.server = {},
                              .recipients = "a@test; b@test",
                              .replyAddress = "player@test",
                              .kind = "Assertion",
                              .file = "src/Thing.cpp",
                              .line = 12,
                              .notes = "It broke.\n.\nquit",
                              .report = "*--> Crash <--*\r\n"}),
              0u);
    const std::string sender = kCrashReportSender;
    const std::string greeting = std::string("\bhelo ") + kServerDomain + "\r\nmail from:<" + sender + ">\r\n";
    const std::string from = "From: " + sender + " <" + sender + ">\r\n";
    EXPECT_EQ(server.received, greeting +
                                   "rcpt to:<a@test>\r\n"
                                   "rcpt to:<b@test>\r\n"
                                   "data\r\n" +
                                   from +
                                   "To: a@test; b@test\r\n"
                                   "Subject: Error:Assertion Qm.exe (Thing.cpp:12) (notes)\r\n"
                                   "Content-Type: text/plain; charset=\"utf-8\"\r\n\r\n"
                                   "*--> Crash <--*\r\n\r\n"
                                   "*--> Email from <--*\r\nplayer@test\r\n\r\n"
                                   "User notes:\r\nIt broke.\r\n..\r\nquit\r\n\r\n.\r\n"
                                   "quit\r\n");
}

TEST(EdMail, KnowsWhetherItWasSent) {
    struct {
        std::vector<std::string> replies;
        uint32_t expected;
    } cases[] = {
        {{"220 a", "250 b", "250 c", "250 d", "354 e", ""}, 0},  // the server closes after it has received the message
        {{"220 a", "250 b", "250 c", "250 d", "354 e", "554 no"}, 1},
        {{"220 a", "250 b", "250 c", "550 nobody"}, 1},
        {{"421 busy"}, 1},
        {{"220 a", ""}, 1},
    };
    for (const auto& [replies, expected] : cases) {
        MailServer server(replies);
        EXPECT_EQ(SendTo(server), expected) << replies.back();
    }
}

void Crash(const MailServer& server) {
    EdReportStart();
    ExeSetReportFolder(u"/dev/null/none");
    EdSetReplyAddress(u"player@test");
    EdSetMail(server.name.c_str(), "a@test");
    EdAssert("Boom");
}

TEST(EdDialog, OpensBesideACrashAndMailsTheReport) {
    Screen screen;
    MailServer server({"220 a", "250 b", "250 c", "250 d", "354 e", "250 f"});
    EXPECT_EXIT(Crash(server), ::testing::ExitedWithCode(1), "Boom");
    screen.Use("search --sync --onlyvisible --name Quellmark mousemove 640 400 click 1 type Hello");
    screen.Use("key shift+Tab Return");
    server.Serve();
    EXPECT_NE(server.received.find("Assertion: Boom"), std::string::npos);
    EXPECT_NE(server.received.find("player@test\r\n\r\nUser notes:\r\nHello\r\n"), std::string::npos);
}

TEST(EdDialog, ShowsTheDetailsOnlyOnce) {
    Screen screen;
    MailServer server({"220 a", "250 b", "250 c", "250 d", "354 e", "250 f"});
    EXPECT_EXIT(Crash(server), ::testing::ExitedWithCode(1), "Boom");
    screen.Use("search --sync --onlyvisible --name Quellmark mousemove 640 400 click 1");
    screen.Use("keydown alt key w w sleep 0.5 keyup alt");
    // Five steps lead from the notes through all controls and back. If the report were there twice, it would take six.
    screen.Use("key Tab Tab Tab Tab Tab");
    screen.Use("type Hello");
    screen.Use("key shift+Tab shift+Tab Return");
    server.Serve();
    EXPECT_NE(server.received.find("User notes:\r\nHello\r\n"), std::string::npos);
}

}  // namespace

// When a test crashes, this program is started again to show the dialog.
int main(int argc, char** argv) {
    EdCrashDialog(argc, argv);
    ::testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
