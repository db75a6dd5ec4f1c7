#include "sample/servers/Common/ClientMessage.h"

#include <algorithm>
#include <sstream>
#include <stdexcept>

namespace {

ClientLayouts ReadLayouts(const std::string& text) {
    ClientLayouts layouts;
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        size_t colon = word.find(':');
        layouts[uint32_t(std::stoul(word))] = word.substr(colon + 1);
    }
    return layouts;
}

struct NotAllHere {};

class Reader {
public:
    explicit Reader(ByteCursor data) : rest(data) {}

    std::vector<uint8_t> Bytes(size_t size) {
        ByteCursor bytes;
        if (!ByteCursorTakeBytes(rest, size, bytes)) throw NotAllHere();
        return {bytes.begin(), bytes.end()};
    }
    uint32_t Number(size_t size) {
        uint32_t number = 0, shift = 0;
        for (uint8_t byte : Bytes(size)) {
            number |= uint32_t(byte) << shift;
            shift += 8;
        }
        return number;
    }
    // Reads how many elements a text or a list has.
    uint32_t Count(uint32_t most) {
        const uint32_t count = Number(2);
        if (count > most) throw std::runtime_error("a text or a list is too long");
        return count;
    }
    ClientMessage::Field Field(char letter) {
        switch (letter) {
            case '1':
            case '2':
            case '4': return {.number = Number(size_t(letter - '0'))};
            case '8': return {.bytes = Bytes(8)};
            case 'k': return {.bytes = Bytes(16)};
            case 'd': return {.bytes = Bytes(20)};
            case 'e': return {.bytes = Bytes(256)};
            case 'b': return {.bytes = Bytes(Number(2))};
            case 'h': return {.bytes = Bytes(2 * Number(2))};
            case 'w': return {.bytes = Bytes(4 * Number(2))};
            case 'p': return {.bytes = Bytes(4 * Count(16))};
        }
        ClientMessage::Field text;  // for the letter t
        for (uint32_t left = Count(255); left; --left) text.text += char16_t(Number(2));
        return text;
    }

    ByteCursor rest;
};

}  // namespace

std::array<float, 2> ClientMessage::Point(size_t field) const {
    std::array<uint8_t, 8> bytes;
    std::copy_n(Bytes(field).begin(), bytes.size(), bytes.begin());
    return std::bit_cast<std::array<float, 2>>(bytes);
}

Id128 ClientMessage::Id(size_t field) const {
    Id128 id;
    std::copy_n(Bytes(field).begin(), id.size(), id.begin());
    return id;
}

const ClientLayouts& LoginLayouts() {
    static const ClientLayouts s_layouts = ReadLayouts(
        "0:4 1:tt 2:4k 4:44dttt 5:44ddt 7:4t 9:4tb 10:4t 11:4444 12:44t 13:4 14:4 15:bk 17:t 18:44dtttt 19:44 22:4 "
        "23:4 24:4t 25:44dd 26:44tt 29:44 31:444444tttttttttttttttt 32:4b 33:44 34:4 35:4 36:4tt 37:44444k 38:1 39:4 "
        "40:4ttttttt 41:444444 42:4tt 43:4ww 45:4 48:4 50:4t 51:4444t 52:444 53:4 54:444444etttttttttttttww 55:4tt "
        "56:4kktt");
    return s_layouts;
}

const ClientLayouts& GameLayouts() {
    static const ClientLayouts s_layouts = ReadLayouts(
        "0:4 1: 2:41 3:4 4: 5:41 6: 7: 8: 10:4 11: 12: 13:444 15:444 16:4ww 18:4 19:4 20: 22:41 23:44 24:44 25:4 27:4 "
        "28:44 30:484 31:84 32:4444 33:444 34:2 35:2 36:1 37:44 38:44 39:14 40:44 41:444 42:41 43:4441 44: 45:4 46:4 "
        "47:4p 48:41 50: 51:4 52:4 53:44 54:1 55:4 56:41w 57:414 58:4tt 59:4w 60:41111121 61:41 62:4w 63:4 64:4 "
        "65:8484 66:84 67:41 68:44 69:41 70:4 71:1 72:4 73:b 74:4441 75:84 76:84 77:4 78:14w4w 79:1 80:114w4w "
        "81:14wb4wb 82:1t 83:121 84:4121 85:41 86:44 87:4 88:4 89:24 90:44 91:4 92: 93: 94:4 95:4444 96:4w 97:44444 "
        "98:4444 99:11 100:t 101:t1 102: 103:t4 104:4 105:441 106:4121 107:2 108:4 109:4w 110:41 111:44 112:44 113:44 "
        "114:44 115:4 116:1r14 117:421 118:2 119:11 120:4421 122:244 123: 124: 125: 126:1 127:44 128:421 129:4 130:14 "
        "131:24 132: 133: 134:1 135:11 136:2 137:22h111 138:111 139: 140: 141: 142:t8 143: 144:21 145:4 147: 148:k "
        "149:11 150:b 151:2 152:1 153:1 154:421 156: 157: 158: 159:1 160:2 161:2 162:2 163:2 164:2 165:t 166: 167: "
        "168:1t 169:1 170:241 171: 172:2 173:2 174:1t2 175: 176:2 177:2 178:1 179:1 180:k1 181:21211 182:1 183:4t "
        "184:4t 185:4t1 186:4k1 187:4k1 188:4t 189:42 190:4t 191:4 192:4 193:4t 194:4t 195:41t");
    return s_layouts;
}

std::optional<ClientMessage> TakeMessage(ByteCursor& data, const ClientLayouts& layouts) {
    Reader reader(data);
    try {
        ClientMessage message = {.id = reader.Number(2), .fields = {}};
        auto layout = layouts.find(message.id);
        if (layout == layouts.end()) throw std::runtime_error("there is no message " + std::to_string(message.id));
        size_t repeat = layout->second.find('r');
        for (char letter : layout->second.substr(0, repeat)) message.fields.push_back(reader.Field(letter));
        if (repeat != std::string::npos) {
            for (uint32_t left = reader.Number(1); left; --left)
                for (char letter : layout->second.substr(repeat + 1)) message.fields.push_back(reader.Field(letter));
        }
        data = reader.rest;
        return message;
    } catch (const NotAllHere&) {
        return {};
    }
}
