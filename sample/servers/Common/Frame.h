// Accepts connections for the stand-in servers. They share one port: the first bytes that a client sends say which
// server it wants. Everything runs on one thread, so the servers can share data.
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
    virtual void Close() = 0;            // takes effect when everything has been sent
    virtual Endpoint Local() const = 0;  // the address to which the client has connected
    // Writes a line into the log, after the name of the server and the client's address.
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

// A server's side of one connection. It is destroyed when the connection ends.
class Session {
public:
    virtual ~Session() = default;
    // Takes complete messages from the front of the bytes received so far. What remains is passed again when more has
    // arrived. Throws std::runtime_error if the client breaks the protocol; the error is logged, and the connection
    // ends.
    virtual void OnReceive(ByteCursor& data) = 0;
    virtual void OnSent() {}  // called whenever nothing waits to be sent, so that a long answer can continue
    virtual void OnTick() {}  // about every 30 ms
};

// One of the servers that share the port.
struct Server {
    std::string name;
    std::vector<uint8_t> firstBytes;  // the first bytes from clients of this server; passed to the session, too
    std::function<std::unique_ptr<Session>(Connection& connection)> open;
};

// Serves on the same port of all addresses. Returns after a SIGTERM or, as soon as no client is connected, after a
// SIGHUP. With port 0 the system chooses one, which the log names. At most `piece` bytes are sent at once.
void Serve(const std::vector<std::string>& addresses, uint16_t port, const std::vector<Server>& servers, size_t piece);
