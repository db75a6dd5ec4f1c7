#include "sample/servers/Common/SecureSession.h"

#include <stdexcept>

#include "Base/crypt/BigNum.h"
#include "Host/HostSystem.h"
#include "Net/Msg/Msg.h"
#include "Net/Msg/MsgKey.h"

namespace {

constexpr uint8_t kClientKey = 0, kKeyReply = 1, kRefusal = 2;
constexpr uint8_t kHeaderSize = 2;  // the type of the message, and its size with the header
constexpr uint32_t kRefusalForTests = 33;

}  // namespace

void SecureSession::OnReceive(ByteCursor& data) {
    if (m_preambleSize) {
        if (data.size() < m_preambleSize) return;
        RefusalReason refusal = OnPreamble(data.first(m_preambleSize));
        data = data.subspan(m_preambleSize);
        m_preambleSize = 0;
        if (m_fault == SecureFault::kRefuse) refusal = kRefusalForTests;
        if (refusal) return Refuse(refusal);
    }
    if (!m_receiveCipher) {
        if (data.size() < kHeaderSize) return;
        const uint8_t type = data[0];
        const size_t size = data[1];
        if (data.size() < size) return;
        if (type != kClientKey || size < kHeaderSize) throw std::runtime_error("the client sends no key");
        ByteCursor clientPublic = data.subspan(kHeaderSize, size - kHeaderSize);
        data = data.subspan(size);
        if (m_fault == SecureFault::kSilent) return;
        AgreeOnKey(clientPublic);
        OnKeyAgreed();
    }
    size_t known = m_plain.size();
    m_plain.insert(m_plain.end(), data.begin(), data.end());
    data = {};
    std::span<uint8_t> added = std::span(m_plain).subspan(known);
    m_receiveCipher->Apply(added, added.data());
    ByteCursor rest = m_plain;
    while (auto message = TakeMessage(rest, m_layouts)) OnDecryptedMessage(*message);
    m_plain.assign(rest.begin(), rest.end());
}

void SecureSession::AgreeOnKey(ByteCursor clientPublic) {
    const MsgKeyParams& params = MsgServerKeyParams();
    BigNum shared =
        BigNumModExp(BigNumInitBytes(clientPublic), BigNumInitBytes(m_secretKey), BigNumInitBytes(params.prime));
    Array<uint8_t> secret = BigNumGetBytes(shared);
    MsgSecret key;
    HostRandomBytes(key.data(), key.size());
    m_connection.Send(Bytes().U8(kKeyReply).U8(kHeaderSize + sizeof key).Add(key));
    // The client does the same with the bytes that it has received.
    for (uint32_t i = 0; i < key.size() && i < secret.Count(); ++i) key[i] ^= secret[i];
    m_sendCipher = m_receiveCipher = MsgCipherInit(key);
}

void SecureSession::Send(const Bytes& message) {
    if (m_fault == SecureFault::kMute) return;
    std::span<const uint8_t> plain = message;
    std::vector<uint8_t> bytes(plain.size());
    m_sendCipher->Apply(plain, bytes.data());
    m_connection.Send(bytes);
}

void SecureSession::SendAnswer(const Bytes& message) {
    if (m_fault != SecureFault::kCut) return Send(message);
    std::span<const uint8_t> plain = message;
    Send(Bytes().Add(plain.first(plain.size() - 1)));
    m_connection.Close();
}

void SecureSession::Refuse(RefusalReason reason) {
    m_connection.Send(Bytes().U8(kRefusal).U8(kHeaderSize + sizeof reason).U32(reason));
    m_connection.Close();
}

SecureFault ReadFault(HProfile settings, const char16_t* section) {
    constexpr std::u16string_view kFaults[] = {u"", u"silent", u"mute", u"refuse", u"cut"};  // by SecureFault
    auto fault = std::ranges::find(kFaults, std::u16string_view(ProfileGetString(settings, section, u"fault", u"")));
    if (fault == std::end(kFaults)) throw std::runtime_error("there is no such fault");
    return SecureFault(fault - kFaults);
}
