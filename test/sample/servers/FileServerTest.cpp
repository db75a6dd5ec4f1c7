#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>

#include <fstream>

#include "test/QmServers.h"

namespace {

std::string FromHex(const std::string& text) {
    std::string bytes;
    for (size_t at = 0; at < text.size(); at += text[at] == ' ' ? 1 : 2)
        if (text[at] != ' ') bytes += char(std::stoi(text.substr(at, 2), nullptr, 16));
    return bytes;
}

class Client {
public:
    explicit Client(uint16_t port) : m_socket(socket(AF_INET, SOCK_STREAM, 0)) {
        sockaddr_in address = {
            .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        EXPECT_EQ(connect(m_socket, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
        const timeval patience = {.tv_sec = 20, .tv_usec = 0};
        setsockopt(m_socket, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    }
    ~Client() { close(m_socket); }
    void Send(const std::string& bytes) {
        EXPECT_EQ(send(m_socket, bytes.data(), bytes.size(), 0), ssize_t(bytes.size()));
    }
    // Returns `size` bytes, or fewer if the connection ends or 20 seconds have passed.
    std::string Receive(size_t size) {
        std::string bytes(size, 0);
        ssize_t received = recv(m_socket, bytes.data(), size, MSG_WAITALL);
        bytes.resize(size_t(std::max<ssize_t>(received, 0)));
        return bytes;
    }

private:
    int m_socket;
};

}  // namespace

// The protocol between the game and its file servers, byte by byte. It must never change.
TEST(FileServer, SpeaksAsTheGameExpects) {
    std::filesystem::path content = std::filesystem::temp_directory_path() / ("served." + std::to_string(getpid()));
    std::filesystem::create_directory(content);
    std::ofstream(content / "4097-list.hex") << "00000000 33750000 ea330000 00000000";
    std::ofstream(content / "13290-hello.txt") << "hello, file\n";
    QmServers servers({"Files.content=" + content.string(), "Files.list=30001", "Files.client=30002"});

    Client client(servers.port);
    struct Step {
        const char* sent;
        const char* answer;
    };
    for (Step step : {
             Step{"01 00 00 00 00  f1 00 10 00 01 00 00 00 00 00 00 00 00 00 00 00",
                  "f1 02 20 00 00 00 00 00 31 75 00 00 32 75 00 00 00000000 00000000 00000000 00000000"},
             Step{"f2 03 0c 00 31 75 00 00 00 00 00 00",
                  "f2 05 14 00 31 75 00 00 10 00 00 00 10 00 00 00 50 fd 59 eb"
                  "f2 06 14 00 00 00 00 00 33 75 00 00 ea 33 00 00 00 00 00 00"},
             Step{"f2 07 08 00 10 00 00 00  f3 03 0c 00 33 75 00 00 00 00 00 00",
                  "f3 05 14 00 33 75 00 00 0c 00 00 00 0c 00 00 00 7e 2c ca 72"
                  "f3 06 10 00 68 65 6c 6c 6f 2c 20 66 69 6c 65 0a"},
             Step{"f3 10 0c 00 04 00 00 00 00 02 00 00  f3 08 04 00  f3 0f 04 00",
                  "f3 09 04 00 f3 0f 08 00 33 75 00 00"},
         }) {
        client.Send(FromHex(step.sent));
        std::string answer = FromHex(step.answer);
        EXPECT_EQ(client.Receive(answer.size()), answer) << step.sent;
    }
    client.Send(FromHex("f3 63 04 00"));  // there is no such message
    EXPECT_EQ(client.Receive(1), "");
    std::filesystem::remove_all(content);
}
