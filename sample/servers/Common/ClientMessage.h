// What the game's clients send to the login and game servers, read without the client's own tables.
#pragma once

#include <array>
#include <bit>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Base/rtl/ByteCursor.h"

using Id128 = std::array<uint8_t, 16>;  // identifies an account or a character

struct ClientMessage {
    struct Field {
        uint32_t number = 0;
        std::u16string text;
        std::vector<uint8_t> bytes;  // a block of bytes, or the bytes of a list of numbers
    };

    uint32_t Number(size_t field) const { return fields.at(field).number; }
    const std::u16string& Text(size_t field) const { return fields.at(field).text; }
    const std::vector<uint8_t>& Bytes(size_t field) const { return fields.at(field).bytes; }
    float Float(size_t field) const { return std::bit_cast<float>(Number(field)); }
    std::array<float, 2> Point(size_t field) const;
    Id128 Id(size_t field) const;

    uint32_t id;
    std::vector<Field> fields;
};

// The layouts of messages, by message id, with a letter for each field:
//     1, 2, 4     a number of this many bytes
//     8, k, d, e  8, 16, 20 or 256 bytes
//     t           a text of up to 255 characters
//     b, h, w     a list of numbers of 1, 2 or 4 bytes each
//     p           a list of up to 16 points of 4 bytes each
//     r           how many times the rest repeats, in one byte
// The limits protect other players: the servers pass texts and points on, and a client ends its connection when it gets
// more.
using ClientLayouts = std::map<uint32_t, std::string>;
const ClientLayouts& LoginLayouts();
const ClientLayouts& GameLayouts();

// Takes the first message from `data`. Returns nothing if it hasn't arrived completely. Throws std::runtime_error if
// the message doesn't exist, or if it breaks a limit.
std::optional<ClientMessage> TakeMessage(ByteCursor& data, const ClientLayouts& layouts);
