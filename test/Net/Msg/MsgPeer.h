// A client's connection, and the server at its other end, which can decipher it.
#pragma once

#include <string>

#include "Net/Msg/MsgConn.h"
#include "Platform/ExeSocket.h"
#include "sample/servers/Common/SampleKey.h"

inline std::vector<uint8_t> FromHex(const std::string& text) {
    std::vector<uint8_t> bytes;
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] != ' ') bytes.push_back(uint8_t(std::stoi(text.substr(i++, 2), nullptr, 16)));
    return bytes;
}
inline std::string ToHex(std::span<const uint8_t> bytes) {
    std::string text;
    for (uint8_t byte : bytes) {
        text += "0123456789abcdef"[byte >> 4];
        text += "0123456789abcdef"[byte & 15];
    }
    return text;
}

constexpr uint32_t kPeerChannel = 9;
constexpr std::array<uint8_t, 20> kPeerSeed = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20};
constexpr const char* kPeerKeyReply = "0116404142434445464748494a4b4c4d4e4f50515253";
constexpr const char* kPeerKey = "768ba2d45bf2d241ebe176cbe483c822318778de";  // the key that client and server derive

class MsgPeer {
public:
    explicit MsgPeer(uint32_t channel = kPeerChannel) {
        g_msgOutput = [](ExeSocket* socket, const void* data, uint32_t size) {
            auto* bytes = static_cast<const uint8_t*>(data);
            reinterpret_cast<MsgPeer*>(socket)->packets.emplace_back(bytes, bytes + size);
            return true;
        };
        auto callback = [](UserWord user, uint32_t result) {
            Of(user).results.push_back(result);
            return Of(user).accepts;
        };
        MsgSetServerKey(kSamplePublicKey);
        conn = MsgConnOpen(reinterpret_cast<ExeSocket*>(this), channel, callback, kPeerSeed);
        MsgSecret key;
        std::ranges::copy(FromHex(kPeerKey), key.begin());
        m_sendCipher = m_receiveCipher = MsgCipherInit(key);
    }
    MsgPeer(const MsgPeer&) = delete;
    ~MsgPeer() {
        MsgConnDestroy(conn);
        g_msgOutput = SocketSend;
    }
    static MsgPeer& Of(UserWord user) { return *reinterpret_cast<MsgPeer*>(user); }

    void Connect() {
        Deliver(FromHex(kPeerKeyReply));
        packets.clear();
    }
    std::vector<uint8_t> Encipher(std::vector<uint8_t> bytes) {
        m_sendCipher->Apply(bytes, bytes.data());
        return bytes;
    }
    bool Deliver(std::span<const uint8_t> bytes) { return MsgConnReceive(conn, bytes, UserWord(this)); }
    // Returns everything that the client has sent since the last call, deciphered.
    std::vector<uint8_t> Read() {
        MsgConnFlushPending(conn);
        std::vector<uint8_t> all;
        for (const auto& packet : packets) all.insert(all.end(), packet.begin(), packet.end());
        packets.clear();
        m_receiveCipher->Apply(all, all.data());
        return all;
    }

    MsgConn* conn;  // has to be the first member: the echo channel expects the connection there
    bool accepts = true;
    std::vector<uint32_t> results;  // what the connection told its owner
    std::vector<std::vector<uint8_t>> packets;

private:
    std::optional<CptRc4> m_receiveCipher, m_sendCipher;
};
