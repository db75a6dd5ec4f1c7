// The server's side of an encrypted connection: the client's preamble, the key exchange, then messages.
#pragma once

#include "Base/crypt/Cpt.h"
#include "Engine/Archive/Profile.h"
#include "sample/servers/Common/Bytes.h"
#include "sample/servers/Common/ClientMessage.h"
#include "sample/servers/Common/Frame.h"
#include "sample/servers/Common/SampleKey.h"

// The faults that a server can show, so that tests see how clients deal with them.
enum class SecureFault {
    kNone,
    kSilent,  // never answers the client's key
    kMute,    // answers the client's key, but nothing else
    kRefuse,  // refuses the connection
    kCut,     // closes the connection in the middle of the first answer to a request
};
using RefusalReason = uint32_t;  // tells clients why a server refuses them; 0: it lets them in

SecureFault ReadFault(HProfile settings, const char16_t* section);

class SecureSession : public Session {
public:
    SecureSession(Connection& connection, size_t preambleSize, const ClientLayouts& layouts, const ServerKey& secretKey,
                  SecureFault fault)
        : m_connection(connection),
          m_preambleSize(preambleSize),
          m_layouts(layouts),
          m_secretKey(secretKey),
          m_fault(fault) {}
    void OnReceive(ByteCursor& data) final;

protected:
    virtual RefusalReason OnPreamble(ByteCursor clientPreamble) = 0;
    virtual void OnKeyAgreed() {}  // from now on, the session can send messages
    virtual void OnDecryptedMessage(const ClientMessage& message) = 0;

    void Send(const Bytes& message);
    void SendAnswer(const Bytes& message);  // answers a request; with kCut, only in part
    void Refuse(RefusalReason reason);

    Connection& m_connection;

private:
    void AgreeOnKey(ByteCursor clientPublic);

    size_t m_preambleSize;  // 0 once the preamble has been read
    const ClientLayouts& m_layouts;
    const ServerKey& m_secretKey;
    SecureFault m_fault;
    std::optional<CptRc4> m_receiveCipher, m_sendCipher;
    std::vector<uint8_t> m_plain;  // decrypted bytes that aren't a whole message yet
};
