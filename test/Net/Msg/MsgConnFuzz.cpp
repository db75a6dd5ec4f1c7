// What a hostile server could send: any answer to the handshake, then any messages, in chunks of any size.

#include "Net/Msg/MsgConn.h"
#include "test/Net/Msg/EchoChannel.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    constexpr uint32_t kChannel = 9;
    static const bool s_isRegistered = (RegisterEchoChannel(kChannel), true);
    if (!s_isRegistered || size < 1) return 0;

    // The first byte says how large the chunks are, and whether both sides have already agreed on a key.
    size_t chunk = data[0] / 2 + 1;
    MsgConn conn(nullptr, MsgChannelOpen(kChannel), [](UserWord, uint32_t) { return true; });
    std::vector<uint8_t> stream(data + 1, data + size);
    if (data[0] & 1) {
        conn.receiveCipher = conn.sendCipher = MsgCipherInit({});
        MsgCipherInit({}).Apply(stream, stream.data());
    }
    MsgConn* user = &conn;
    for (size_t at = 0; at < stream.size(); at += chunk)
        if (!MsgConnReceive(&conn, std::span(stream).subspan(at, std::min(chunk, stream.size() - at)), UserWord(&user)))
            break;
    return 0;
}
