// Receiving a message means deciphering, decoding and dispatching it. For small messages, this must not take more than
// twice as long as the deciphering, so "speed" should be at least 0.5.
#include "Net/Msg/MsgConn.h"
#include "Net/Msg/MsgTable.h"
#include "bench/Compare.h"

namespace {

using namespace MsgTable;

uint64_t s_sum;
constexpr auto Handle = [](auto... fields) { s_sum += (uint64_t(fields) + ...); };

// What a game server sends most: the clock, and agents that walk, turn and change.
constexpr MsgRecvDef kReceives[] = {
    R<31, Handle, U32>,
    R<39, Handle, U32, U8>,
    R<42, Handle, U32, U32, U32, U16, U16>,
    R<47, Handle, U32, U32, U32>,
};

std::vector<uint8_t> MakeStream() {
    std::vector<uint8_t> stream;
    for (uint32_t i = 0; i < 4000; ++i) {
        static constexpr struct { uint8_t id, size; } kMessages[] = {{31, 6}, {42, 18}, {47, 14}, {42, 18}, {39, 7}};
        auto [id, size] = kMessages[i % 5];
        stream.insert(stream.end(), {id, 0});
        stream.resize(stream.size() + size - 2, uint8_t(i));
    }
    return stream;
}

void ReceiveSmallMessages(benchmark::State& state) {
    constexpr uint32_t kChannel = 1;
    constexpr size_t kPacket = 1460;
    MsgChannelRegister(kChannel, {}, kReceives);
    std::vector<uint8_t> stream = MakeStream();
    std::vector<uint8_t> plain(stream.size());
    MsgCipherInit({}).Apply(stream, stream.data());
    MsgConn conn(nullptr, MsgChannelOpen(kChannel), nullptr);
    Compare(
        state,
        [&] {
            conn.receiveCipher = MsgCipherInit({});
            for (size_t at = 0; at < stream.size(); at += kPacket)
                MsgConnReceive(&conn, std::span(stream).subspan(at, std::min(kPacket, stream.size() - at)));
        },
        [&] { MsgCipherInit({}).Apply(stream, plain.data()); });
    if (!conn.canReceive) state.SkipWithError("a message was not understood");
    MsgChannelUnregister(kChannel);
}
BENCHMARK(ReceiveSmallMessages);

}  // namespace
