// The frame of the stand-in servers. Login, game and file servers share one port: the first bytes that a client sends
// tell which one it wants. Everything runs on one thread, so the servers may share what they know.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Log.h"

struct Endpoint {
    uint8_t address[4];
    uint16_t port;
};

class Connection {
public:
    virtual void Send(std::span<const uint8_t> bytes) = 0;
    virtual void Close() = 0;            // once everything that was sent is out
    virtual Endpoint Local() const = 0;  // where the client has reached us
    // A line of the log that begins with the client's address.
    template <class... Args>
    void Log(const char* format, const Args&... args) const {
        char text[512];
        StrPrintfA(text, sizeof text, format, args...);
        LogPrintf(kLogNotice, "%s: %s", Name().c_str(), text);
    }

protected:
    ~Connection() = default;
    virtual const std::string& Name() const = 0;
};

// What a server does for one connection. It ends with the connection.
class Session {
public:
    virtual ~Session() = default;
    // Takes messages from the front of what has come so far. The rest stays, and comes again with more behind it.
    // Whatever breaks the protocol throws std::runtime_error: the log tells it, and the connection ends.
    virtual void OnReceive(ByteCursor& data) = 0;
    virtual void OnSent() {}  // everything is out: there is room for more of a long answer
    virtual void OnTick() {}  // thirty times a second
};

struct Service {
    std::string name;
    std::vector<uint8_t> firstBytes;  // left in place for the session
    std::function<std::unique_ptr<Session>(Connection& connection)> open;
};

// Serves on the same port of all addresses, after a SIGHUP only until the last client has gone and is read to its end.
// Port 0 lets the system choose; the log tells. `piece` is the most that goes out at once.
void Serve(const std::vector<std::string>& addresses, uint16_t port, const std::vector<Service>& services,
           size_t piece);
