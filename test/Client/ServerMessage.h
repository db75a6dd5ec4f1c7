// Builds a server's message from its values. The message table knows how wide each field is (the tables themselves are
// checked by MsgTables). A point is two floats; where a field holds a float, pass a float.
//
//     world.Tell(Message(kAgentMoves, {agent, 1600.f, 1000.f, plane, 0}));
//
// GameMessages.h lists the names with their numbers. To see what the client does with a message, search for the handler
// of its number: git grep 'R<42,' src
#pragma once

#include "Client/Agent/Agent.h"
#include "Net/Client/GameMsg.h"
#include "Net/Msg/MsgChannel.h"
#include "sample/servers/Common/Bytes.h"
#include "sample/servers/Common/GameMessages.h"

struct MessageValue {
    MessageValue(int value) : word(uint32_t(value)) {}
    MessageValue(uint32_t value) : word(value) {}
    MessageValue(float value) : word(std::bit_cast<uint32_t>(value)) {}
    MessageValue(const char16_t* value) : text(value) {}
    MessageValue(std::vector<uint32_t> value) : list(std::move(value)) {}

    uint32_t word = 0;
    std::u16string text;
    std::vector<uint32_t> list;
};
using Numbers = std::vector<uint32_t>;

// Fields without a value are 0 or empty. The value before a repeated group says how often the group comes. If there are
// no values at all, write Message(kTick, {}), because Message(kTick) makes only the beginning (GameMessages.h).
inline Bytes Message(uint32_t id, const std::vector<MessageValue>& values = {}) {
    const auto channel = MsgChannelOpen(kGameChannel);
    const std::vector<MsgField>& fields = MsgChannelGetRecvDef(*channel, id)->fields;
    Bytes bytes = Bytes().U16(id);
    size_t used = 0, group = 0;
    uint32_t repeats = 1;
    auto next = [&] { return used < values.size() ? values[used++] : MessageValue(0); };
    auto number = [&](uint32_t value, uint32_t size) {
        if (size == 1)
            bytes.U8(value);
        else if (size == 2)
            bytes.U16(value);
        else
            bytes.U32(value);
    };
    for (; repeats; --repeats) {
        for (size_t i = group; i < fields.size() && repeats; ++i) {
            const MsgField& field = fields[i];
            if (field.kind == MsgField::kText) bytes.CountedText(next().text);
            if (field.kind == MsgField::kRepeat) {
                repeats = next().word;
                bytes.U8(repeats);
                group = i + 1;
            }
            if (field.kind == MsgField::kNumber || field.kind == MsgField::kBytes)
                for (uint32_t done = 0; done < field.wireSize; done += 4) number(next().word, field.wireSize - done);
            if (field.kind != MsgField::kList) continue;
            const Numbers list = next().list;
            bytes.U16(uint32_t(list.size()));
            for (uint32_t element : list) number(element, field.wireSize);
        }
        if (!repeats) break;
    }
    return bytes;
}

// The message about an agent that appears. The agent stands still, and looks along the x axis.
struct Spawn {
    AgentId id;
    Vec2 at = {};
    uint32_t value = 0;
    AgKind kind = AgKind::kPlainGadget;
    uint32_t side = 0;
    uint32_t flags = 0;
    float speed = 300;

    Bytes ToMessage() const {
        return Message(GameMessages::kAgentSpawned, {id, value, uint32_t(kind), flags, at.x, at.y, 0, 1.f, 0.f, 1,
                                                     speed, 1.f, 20.f, side, 10.f, 0, 0, AgGetServerTime()});
    }
};
