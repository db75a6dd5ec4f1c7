// Message tables: one row per message, with its id, its handler and its fields in the order of the wire. A handler or
// an argument that doesn't fit the fields doesn't compile.
//
//     using namespace MsgTable;
//     constexpr MsgRecvDef kReceives[] = {
//         R<50, OnName, Str<32>>,                                            // void OnName(const char16_t* name)
//         R<70, [](uint32_t angle, uint32_t agent) { OnTurn(agent, angle); }, U32, U8>,
//     };
//     using Sends = SendTable<
//         S<13, U32, U32>,                                                   // agent, change
//         S<101, Str<32>, U8>>;                                              // name, flag
//     MsgChannelRegister(0, Sends::kRows, kReceives);
//     MsgSend<Sends, 13>(conn, agent, change);
//
// A handler may take the `user` of MsgConnReceive before the fields, and may return false to end receiving. The texts,
// bytes and lists that it gets are only valid during the call.
#pragma once

#include <array>
#include <cstring>
#include <tuple>
#include <utility>

#include "Base/rtl/Str.h"
#include "Net/Msg/Msg.h"

namespace MsgTable {

template <class T, size_t... Sizes>
constexpr auto Join(const std::array<T, Sizes>&... parts) {
    std::array<T, (Sizes + ...)> all{};
    T* end = all.data();
    ((end = std::copy(parts.begin(), parts.end(), end)), ...);
    return all;
}

// A value that handlers get as a T, such as a whole number of 1, 2 or 4 bytes.
template <class T, uint32_t Code>
struct Value {
    using Type = T;
    static constexpr std::array kCodes = {Code};
    static constexpr uint32_t kSize = sizeof(T);
    static T Read(const uint8_t* slot) {
        T value;
        memcpy(&value, slot, sizeof value);
        return value;
    }
    static void Write(uint8_t* slot, const T& value) { memcpy(slot, &value, sizeof value); }
};
// MsgParseFields explains the codes.
using U8 = Value<uint32_t, 1 << 8 | kMsgCodeInt>;
using U16 = Value<uint32_t, 2 << 8 | kMsgCodeInt>;
using U32 = Value<uint32_t, 4 << 8 | kMsgCodeInt>;

// An index below End, into a table that grows as needed. A message with a larger index is ignored. Otherwise, a faulty
// server could fill the memory.
template <uint32_t End, class Field>
struct Below : Field {
    static bool Accepts(const typename Field::Type& value) { return value < End; }
};
// Checks whether all fields are in range. The values begin at `slot`. A field that consists of several values has
// ArePartsInRange, which checks these values.
template <class... Fields>
bool AreInRange(const uint8_t* slot) {
    [[maybe_unused]] auto isNextInRange = [&]<class Field>(Field) {
        const uint8_t* at = std::exchange(slot, slot + Field::kSize);
        if constexpr (requires { Field::ArePartsInRange(at); })
            if (!Field::ArePartsInRange(at)) return false;
        if constexpr (requires { Field::Accepts(Field::Read(at)); })
            return Field::Accepts(Field::Read(at));
        else
            return true;
    };
    return (isNextInRange(Fields()) && ...);
}
void LogOutOfRange(const uint8_t* record);

// N numbers of one kind in a row; handlers get them as one list.
template <uint32_t N, class Number>
struct Times {
    using Type = std::span<const uint32_t, N>;
    static constexpr auto kCodes = [] {
        std::array<uint32_t, N> codes;
        codes.fill(Number::kCodes[0]);
        return codes;
    }();
    static constexpr uint32_t kSize = 4 * N;
    static Type Read(const uint8_t* slot) { return Type(reinterpret_cast<const uint32_t*>(slot), N); }
    static void Write(uint8_t* slot, Type values) { memcpy(slot, values.data(), kSize); }
};

// Exactly N bytes. For a number of bytes that varies, use Bytes.
template <uint32_t N, uint32_t Kind = kMsgCodeBlob>
struct FixedBytes {
    using Type = std::span<const uint8_t, N>;
    static constexpr std::array kCodes = {N << 8 | Kind};
    static constexpr uint32_t kSize = N;
    static Type Read(const uint8_t* slot) { return Type(slot, N); }
    static void Write(uint8_t* slot, Type value) { memcpy(slot, value.data(), N); }
};
using Digest = FixedBytes<20, kMsgCodeBlobAlt>;

// Text of fewer than N characters. A longer text is cut when it is sent.
template <uint32_t N>
struct Str {
    using Type = const char16_t*;
    static constexpr uint32_t kSizeLog2 = 1;  // a character has 2 bytes
    static constexpr std::array kCodes = {N << 8 | kSizeLog2 << 4 | kMsgCodeString};
    static constexpr uint32_t kSize = 2 * N;
    static Type Read(const uint8_t* slot) { return reinterpret_cast<const char16_t*>(slot); }
    static void Write(uint8_t* slot, Type text) { StrCopyW(reinterpret_cast<char16_t*>(slot), text, N); }
};

// A list of at most N numbers. It is fatal to send more.
template <class T, uint32_t N>
struct ListOf {
    using Type = std::span<const T>;
    static constexpr uint32_t kSizeLog2 = sizeof(T) / 2;  // 0, 1 or 2 for elements of 1, 2 or 4 bytes
    static constexpr std::array kCodes = {N << 8 | kSizeLog2 << 4 | kMsgCodeCount, uint32_t(kMsgCodeArray)};
    static constexpr uint32_t kSize = 4 + N * sizeof(T);
    static Type Read(const uint8_t* slot) { return {reinterpret_cast<const T*>(slot + 4), U32::Read(slot)}; }
    static void Write(uint8_t* slot, Type values) {
        EdCheck(values.size() <= N);
        U32::Write(slot, uint32_t(values.size()));
        std::copy(values.begin(), values.end(), reinterpret_cast<T*>(slot + 4));
    }
};
template <uint32_t N>
using Bytes = ListOf<uint8_t, N>;
template <uint32_t N>
using U16s = ListOf<uint16_t, N>;
template <uint32_t N>
using U32s = ListOf<uint32_t, N>;

template <class... Fields>
std::tuple<typename Fields::Type...> ReadFields(const uint8_t* slot) {
    [[maybe_unused]] auto next = [&]<class Field>(Field) {
        const uint8_t* at = slot;
        slot += Field::kSize;
        return Field::Read(at);
    };
    return {next(Fields())...};
}

// Fields that handlers get together, as the members of a T.
template <class T, class... Fields>
struct Struct {
    using Type = T;
    static constexpr std::array kCodes = Join(Fields::kCodes...);
    static constexpr uint32_t kSize = (Fields::kSize + ...);
    static T Read(const uint8_t* slot) {
        return std::apply([](auto... values) { return T{values...}; }, ReadFields<Fields...>(slot));
    }
    static bool ArePartsInRange(const uint8_t* slot) { return AreInRange<Fields...>(slot); }
};

// What a handler gets for a repeated group of fields: `for (auto [index, count] : groups)`.
template <class... Fields>
class RepeatedFields {
public:
    explicit RepeatedFields(const uint8_t* slot) : m_first(slot + 4), m_count(U32::Read(slot)) {}

    uint32_t Count() const { return m_count; }
    std::tuple<typename Fields::Type...> operator[](uint32_t index) const {
        EdCheck(index < m_count);
        return ReadFields<Fields...>(m_first + index * kGroupSize);
    }

    struct Iterator {
        auto operator*() const { return ReadFields<Fields...>(at); }
        Iterator& operator++() {
            at += kGroupSize;
            return *this;
        }
        bool operator==(const Iterator&) const = default;

        const uint8_t* at;
    };
    Iterator begin() const { return {m_first}; }
    Iterator end() const { return {m_first + m_count * kGroupSize}; }

private:
    static constexpr uint32_t kGroupSize = (Fields::kSize + ...);

    const uint8_t* m_first;
    uint32_t m_count;
};

// A group of fields that is repeated up to N times. No other field can follow it.
template <uint32_t N, class... Fields>
struct Repeat {
    using Type = RepeatedFields<Fields...>;
    static constexpr std::array kCodes = Join(std::array{N << 8 | kMsgCodeRepeat}, Fields::kCodes...);
    static constexpr uint32_t kSize = 4 + N * (Fields::kSize + ...);
    static Type Read(const uint8_t* slot) { return Type(slot); }
    static bool ArePartsInRange(const uint8_t* slot) {
        const Type groups(slot);
        for (auto group = groups.begin(); group != groups.end(); ++group)
            if (!AreInRange<Fields...>(group.at)) return false;
        return true;
    }
};

template <uint16_t Id, class... Fields>
inline constexpr std::array kFieldList = Join(std::array{uint32_t(Id)}, Fields::kCodes...);

// Ignores a message with a value that is out of range, but returns true: only the handler can end receiving.
template <auto Handler, class... Fields>
bool ReceiveOrIgnore(const uint8_t* record, UserWord user) {
    auto call = [&](auto... fields) {
        if constexpr (std::is_invocable_v<decltype(Handler), decltype(fields)...>)
            return Handler(fields...);
        else
            return Handler(user, fields...);
    };
    if (!AreInRange<Fields...>(record + 4)) {
        LogOutOfRange(record);
        return true;
    }
    auto fields = ReadFields<Fields...>(record + 4);
    if constexpr (std::is_void_v<decltype(std::apply(call, fields))>) {
        std::apply(call, fields);
        return true;
    } else {
        return std::apply(call, fields);
    }
}

// A row in a table of received messages.
template <uint16_t Id, auto Handler, class... Fields>
constexpr MsgRecvDef R = {kFieldList<Id, Fields...>, ReceiveOrIgnore<Handler, Fields...>};

// A row in a table of sent messages.
template <uint16_t Id, class... Fields>
struct S {
    static constexpr MsgFieldList kFields = kFieldList<Id, Fields...>;

    static void Send(MsgConn* conn, const typename Fields::Type&... values) {
        alignas(4) uint8_t record[4 + (0 + ... + Fields::kSize)] = {};
        U32::Write(record, Id);
        [[maybe_unused]] uint8_t* slot = record + 4;
        ((Fields::Write(slot, values), slot += Fields::kSize), ...);
        MsgConnSend(conn, record);
    }
};

template <class... Rows>
struct SendTable : Rows... {
    static constexpr MsgFieldList kRows[] = {Rows::kFields...};
};

// Finds the row with an id among the bases of a SendTable. This function is only declared, and never called.
template <uint16_t Id, class... Fields>
S<Id, Fields...> FindRow(const S<Id, Fields...>*);

}  // namespace MsgTable

// Sends a message of a table, given its fields.
template <class Table, uint16_t Id, class... Values>
void MsgSend(MsgConn* conn, const Values&... values) {
    decltype(MsgTable::FindRow<Id>(static_cast<Table*>(nullptr)))::Send(conn, values...);
}
