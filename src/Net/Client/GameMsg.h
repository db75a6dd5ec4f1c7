// The protocol of the game servers. Each service of the game keeps its messages in a table of its own; together they
// make up one channel.
#pragma once

#include <algorithm>

#include "Base/rtl/RtlMath.h"
#include "Net/Msg/MsgTable.h"

constexpr uint32_t kGameChannel = 0;

// Adds a service's tables to the channel. Call it before the network starts; the tables must stay in memory.
void GameMsgJoin(std::span<const MsgFieldList> sends, std::span<const MsgRecvDef> receives);
// Registers the tables of all services. Call it before each start of the network, because stopping the network removes
// the channel.
void GameMsgRegisterTables();

MsgConn* GcGetGameConn();           // null: not in a game
void GcSetGameConn(MsgConn* conn);  // called by the module that opens the connection

// Sends a message of a service's table. It is dropped if there is no game server.
template <class Table, uint16_t Id, class... Values>
void GameMsgSend(const Values&... values) {
    if (MsgConn* conn = GcGetGameConn()) MsgSend<Table, Id>(conn, values...);
}

// Checks a condition in a handler, before the handler changes anything. Returns `holds`. False is logged, and the
// handler must then drop the message.
bool GameMsgRequire(bool holds, const char* handler = __builtin_FUNCTION());

namespace MsgTable {

// The second argument of Value is the field's code, which MsgParseFields decodes.
using Id = Value<uint32_t, 0x10>;
using Agent = Below<0x10000, Id>;
using Player = Below<0x10000, U32>;
using OwnPlayer = Below<0x10000, Value<uint32_t, 0x50>>;  // 4 bytes like Player, but under another code
using Entry = Below<0x100000, U32>;                       // an index into a table that grows as needed
struct FileNumber : U32 {
    static bool Accepts(uint32_t file) { return int32_t(file) > 0; }
};
using Float = Value<float, 0x1>;
using Point = Value<Vec2, 0x12>;
using Vector = Value<Vec3, 0x3>;

// Whether a float or a point is in a range that is safe for calculations.
constexpr bool IsSane(float number) { return number >= -1e6f && number <= 1e6f; }
constexpr bool IsSane(Vec2 point) { return IsSane(point.x) && IsSane(point.y); }
template <class Field>
struct Sane : Field {
    static bool Accepts(const typename Field::Type& value) { return IsSane(value); }
};
using FloatBits = Value<float, 0x404>;  // a float whose bits are sent as a whole number

// A list of which only the first N numbers are sent.
template <uint32_t N>
struct FirstU32s : U32s<N> {
    static void Write(uint8_t* slot, std::span<const uint32_t> values) {
        U32s<N>::Write(slot, values.first(std::min<size_t>(values.size(), N)));
    }
};

}  // namespace MsgTable
