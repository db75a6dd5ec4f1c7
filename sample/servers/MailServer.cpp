#include "sample/servers/MailServer.h"

#include <algorithm>

namespace {

class MailSession final : public Session {
public:
    explicit MailSession(Connection& connection) : m_connection(connection) {}

    void OnReceive(ByteCursor& data) override {
        if (!std::exchange(m_hasGreeted, true)) {
            data = data.subspan(1);  // skips the byte that asked for this server
            Reply("220 sample world");
        }
        for (auto end = std::ranges::find(data, '\n'); end != data.end(); end = std::ranges::find(data, '\n')) {
            OnLine({data.begin(), std::find(data.begin(), end, '\r')});
            data = {end + 1, data.end()};
        }
    }

private:
    void OnLine(const std::string& line) {
        if (m_isInMail && line != ".") {
            if (line.starts_with("Subject:")) m_connection.Log("%s", line.c_str());
            return;
        }
        m_isInMail = line == "data";
        Reply(m_isInMail ? "354 go on" : line == "quit" ? "221 goodbye" : "250 ok");
    }

    void Reply(std::string line) {
        line += "\r\n";
        m_connection.Send({reinterpret_cast<const uint8_t*>(line.data()), line.size()});
    }

    Connection& m_connection;
    bool m_hasGreeted = false, m_isInMail = false;
};

}  // namespace

std::unique_ptr<Session> OpenMail(Connection& connection) { return std::make_unique<MailSession>(connection); }
