// The servers' side of an enciphered connection: a preamble, the agreement on a key, then messages.
#pragma once

#include "Base/crypt/Cpt.h"
#include "Engine/Archive/Profile.h"
#include "sample/servers/Common/Bytes.h"
#include "sample/servers/Common/ClientMessage.h"
#include "sample/servers/Common/Frame.h"

// What a server does wrong on purpose, for tests.
enum class SecureFault {
    kNone,
    kSilent,  // it never answers the key
    kMute,    // it answers the key, and nothing else
    kRefuse,  // it refuses the connection
    kCut,     // the connection ends in the middle of the first answer to a request
};
SecureFault ReadFault(HProfile settings, const char16_t* section);

class SecureSession : public Session {
public:
    SecureSession(Connection& connection, size_t preambleSize, const ClientLayouts& layouts, SecureFault fault)
        : m_connection(connection), m_preambleSize(preambleSize), m_layouts(layouts), m_fault(fault) {}
    void OnReceive(ByteCursor& data) final;

protected:
    virtual uint32_t OnPreamble(ByteCursor preamble) = 0;  // other than 0: why the client is refused
    virtual void OnStart() {}                              // the key is there
    virtual void OnMessage(const ClientMessage& message) = 0;

    void Send(const Bytes& message);
    void SendAnswer(const Bytes& message);  // to a request
    void Refuse(uint32_t reason);

    Connection& m_connection;

private:
    void AgreeOnKey(ByteCursor clientPublic);

    size_t m_preambleSize;  // 0: it has come
    const ClientLayouts& m_layouts;
    SecureFault m_fault;
    std::optional<CptRc4> m_toClient, m_fromClient;
    std::vector<uint8_t> m_plain;  // deciphered, but not a whole message yet
};
