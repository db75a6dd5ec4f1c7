// A channel with every kind of field, on which the client sends back whatever it receives. The connection's user word
// has to point to a pointer to the connection.
#pragma once

#include "Net/Msg/MsgChannel.h"
#include "Net/Msg/MsgTable.h"

template <uint16_t Id, class... Fields>
bool Echo(const uint8_t* record, UserWord user) {
    uint32_t size = MsgDefUnpackedSize(MsgParseFields(MsgTable::kFieldList<Id, Fields...>, 4096));
    MsgConnSend(*reinterpret_cast<MsgConn**>(user), {record, size});
    return true;
}
template <uint16_t Id, class... Fields>
constexpr MsgRecvDef kEcho = {MsgTable::kFieldList<Id, Fields...>, Echo<Id, Fields...>};

inline void RegisterEchoChannel(uint32_t channel) {
    using namespace MsgTable;
    static constexpr MsgRecvDef kReceives[] = {
        kEcho<1>,
        kEcho<7, U32, Str<20>>,
        kEcho<8, U8, U16, FixedBytes<8>, Digest>,
        kEcho<9, U32s<16>, Bytes<4>, U16s<2>, U8>,
        kEcho<10, U8, Repeat<64, U16, Str<4>>>,
        kEcho<11, Value<uint64_t, 0x12>, Value<std::array<uint32_t, 3>, 0x3>, Value<uint32_t, 0x10>>,
        R<20, [] { return false; }>,
    };
    std::vector<MsgFieldList> sends;
    for (const MsgRecvDef& def : kReceives) sends.push_back(def.list);
    MsgChannelRegister(channel, sends, kReceives);
}
