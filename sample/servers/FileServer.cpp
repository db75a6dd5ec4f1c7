#include "sample/servers/FileServer.h"

#include <algorithm>
#include <deque>
#include <random>
#include <stdexcept>

#include "Base/rtl/Crc.h"
#include "sample/servers/Common/Bytes.h"

namespace {

// By FileFault.
constexpr std::u16string_view kFaults[] = {u"",        u"sizes",   u"checksum", u"endless", u"cut",
                                           u"unknown", u"unasked", u"torn",     u"changed"};

// The types of messages.
enum ClientMessage : uint8_t {
    kHello = 0,
    kRequest = 3,
    kReceived = 7,
    kKeepAlive = 8,
    kCancel = 15,
    kWindow = 16,
};
enum ServerMessage : uint8_t {
    kState = 2,
    kStart = 5,
    kData = 6,
    kAlive = 9,
    kCancelled = 15,
    kNoSuchType = 42,
};

constexpr size_t kHeaderSize = 4;
constexpr size_t kMaxData = 32768;  // bytes per message

// Changes some bytes. The same seed always gives the same changes.
void Spoil(std::string& contents, uint32_t seed) {
    std::minstd_rand random(seed);
    for (size_t wrong = 0; wrong < 1 + contents.size() / 500; ++wrong)
        contents[random() % contents.size()] = char(random() >> 8);
}

class FileSession final : public Session {
public:
    FileSession(FileServer& server, Connection& connection) : m_server(server), m_connection(connection) {}

    void OnReceive(ByteCursor& data) override {
        if (!m_isPreambleRead) {
            constexpr size_t kPreambleSize = 5;
            if (data.size() < kPreambleSize) return;
            data = data.subspan(kPreambleSize);
            m_isPreambleRead = true;
        }
        while (data.size() >= kHeaderSize) {
            size_t size = data[2] | data[3] << 8;
            if (size < kHeaderSize) throw std::runtime_error("a message is shorter than its header");
            if (data.size() < size) return;
            m_sequence = data[0];
            OnMessage(data[1], data.subspan(kHeaderSize, size - kHeaderSize));
            data = data.subspan(size);
        }
    }

    // Starts the next file, or sends the next part of the current one.
    void OnSent() override {
        if (m_left.empty() && !m_requested.empty()) {
            m_current = m_requested.front();
            m_requested.pop_front();
            Start();
        } else if (!m_left.empty()) {
            size_t size = std::min(m_left.size(), kMaxData);
            Send(kData, Bytes().Add({reinterpret_cast<const uint8_t*>(m_left.data()), size}));
            m_left = m_left.substr(size);
            m_unconfirmed += size;
            if (m_left.empty() && m_fault == FileFault::kCut) m_connection.Close();
        }
    }

private:
    void OnMessage(uint8_t type, ByteCursor body) {
        uint32_t number = 0;
        switch (type) {
            case kHello:  // the last 0 names no other program that is preferred; the rest are unused
                Send(kState, Bytes().U32(0).U32(m_server.content.listId).U32(m_server.content.clientId).Zeros(16));
                return;
            case kRequest: {
                uint32_t olderId;  // the version that the client has; this server always sends whole files
                while (ByteCursorTake(body, number) && ByteCursorTake(body, olderId)) m_requested.push_back(number);
                return;
            }
            case kReceived:
                if (!ByteCursorTake(body, number) || number > m_unconfirmed)
                    throw std::runtime_error("it confirms more than it got");
                m_unconfirmed -= number;
                return;
            case kCancel:  // a file that is being sent goes on to its end
                m_requested.clear();
                Send(kCancelled, Bytes().U32(m_current));
                return;
            case kKeepAlive: Send(kAlive, Bytes()); return;
            case kWindow: return;
            default: throw std::runtime_error("a message of type " + std::to_string(type));
        }
    }

    void Start() {
        auto found = m_server.content.files.find(m_current);
        if (found == m_server.content.files.end()) {
            m_connection.Log("there is no file %#x", m_current);
            return;
        }
        m_contents = found->second.read();
        m_fault = m_server.TakeFault(found->second.baseId);
        m_connection.Log("file %u, as %#x: %u bytes", found->second.baseId, m_current, uint32_t(m_contents.size()));

        if (m_fault == FileFault::kTorn) m_contents.resize(m_contents.size() - 2);
        if (m_fault == FileFault::kChanged) Spoil(m_contents, m_current);
        uint32_t size = uint32_t(m_contents.size());
        uint32_t id = m_fault == FileFault::kUnasked ? m_current + 1 : m_current;
        uint32_t unpacked = m_fault == FileFault::kSizes ? size / 2 : size;
        // Clients expect the checksum of the contents, followed by the file id.
        uint32_t check = CrcCompute(CrcCompute(0, m_contents.data(), size), &m_current, sizeof m_current);
        if (m_fault == FileFault::kChecksum) ++check;
        Send(m_fault == FileFault::kUnknown ? kNoSuchType : kStart, Bytes().U32(id).U32(unpacked).U32(size).U32(check));
        if (m_fault == FileFault::kEndless) m_contents.append(kMaxData, 'x');
        m_left = m_contents;
        if (m_fault == FileFault::kCut) m_left.remove_suffix(1);
    }

    void Send(ServerMessage type, const Bytes& body) {
        m_connection.Send(Bytes().U8(m_sequence).U8(type).U16(uint32_t(kHeaderSize + body.Size())).Add(body));
    }

    FileServer& m_server;
    Connection& m_connection;
    bool m_isPreambleRead = false;
    uint8_t m_sequence = 0;  // returned to the client, which measures the round-trip time
    std::deque<uint32_t> m_requested;
    uint32_t m_current = 0;
    FileFault m_fault = FileFault::kNone;
    std::string m_contents;
    std::string_view m_left;  // the part of m_contents that still has to be sent
    size_t m_unconfirmed = 0;
};

}  // namespace

FileServer::FileServer(HProfile settings)
    : content(settings), m_faults(ProfileGetUInt(settings, u"Files", u"faults", UINT32_MAX)) {
    auto fault = std::ranges::find(kFaults, std::u16string_view(ProfileGetString(settings, u"Files", u"fault", u"")));
    if (fault == std::end(kFaults)) throw std::runtime_error("there is no such fault");
    m_fault = FileFault(fault - kFaults);
    for (uint32_t i = 0; const uint32_t id = ProfileGetUInt(settings, u"Files", u"faultFile", 0, i); ++i)
        m_faultFiles.push_back(id);
}

std::unique_ptr<Session> FileServer::Open(Connection& connection) {
    return std::make_unique<FileSession>(*this, connection);
}

FileFault FileServer::TakeFault(uint32_t baseId) {
    const bool isSpared = !m_faultFiles.empty() && std::ranges::find(m_faultFiles, baseId) == m_faultFiles.end();
    if (m_faults == 0 || isSpared) return FileFault::kNone;
    --m_faults;
    return m_fault;
}
