#include <gtest/gtest.h>

#include "Net/File/FcStream.h"

namespace {

using Bytes = std::vector<uint8_t>;

void AddMessage(Bytes& bytes, uint8_t sequence, uint8_t type, uint32_t size) {
    bytes.insert(bytes.end(), {sequence, type, uint8_t(size), uint8_t(size >> 8)});
    for (uint32_t i = 4; i < size; ++i) bytes.push_back(uint8_t(i * 7 + type));
}

// Feeds the stream piece by piece, and returns its events. Bytes that the stream hasn't used come again with the next
// piece.
std::string Read(const Bytes& bytes, size_t piece) {
    std::string events;
    FcStream stream;
    size_t begin = 0;
    for (size_t end = 0; end < bytes.size();) {
        end = std::min(end + piece, bytes.size());
        ByteCursor rest(bytes.data() + begin, end - begin);
        FcMessage message;
        for (FcStream::Event event; (event = stream.Next(rest, message)) != FcStream::Event::kNeedsMore;) {
            if (event == FcStream::Event::kBroken) return events + "broken";
            if (event == FcStream::Event::kSequenceAnswered) events += "new ";
            if (event == FcStream::Event::kMessage) {
                bool isIntact = true;
                for (size_t i = 0; i < message.body.size(); ++i)
                    isIntact &= message.body[i] == uint8_t((i + 4) * 7 + message.type);
                events +=
                    std::to_string(message.type) + ":" + std::to_string(message.body.size()) + (isIntact ? " " : "! ");
            }
        }
        begin = end - rest.size();
    }
    return events;
}

}  // namespace

TEST(FcStream, MessagesAreSplitCorrectlyHoweverTheyArrive) {
    Bytes bytes;
    AddMessage(bytes, 0xF1, 2, 32);
    AddMessage(bytes, 0xF2, 6, 1460);
    AddMessage(bytes, 0xF2, 6, 1461);
    AddMessage(bytes, 0xF2, 6, 32772);
    AddMessage(bytes, 0xF3, 9, 4);
    for (size_t piece : {size_t(1), size_t(3), size_t(1000), size_t(2920), bytes.size()})
        EXPECT_EQ(Read(bytes, piece), "2:28 new 6:1456 6:1457 6:32768 new 9:0 ") << piece;
}

TEST(FcStream, ImpossibleHeadersBreakTheStream) {
    struct Case {
        uint8_t sequence;
        uint32_t size;
    };
    for (Case c : {Case{0xF0, 4}, Case{0xF3, 4}, Case{0xF1, 3}, Case{0xF1, 32773}}) {
        Bytes bytes;
        AddMessage(bytes, c.sequence, 1, c.size);
        EXPECT_EQ(Read(bytes, 2920), "broken") << c.size;
    }
}

TEST(FcStream, TheSequenceNumberMayWrapAround) {
    Bytes bytes;
    for (uint32_t sequence = 0xF1; sequence <= 0x101; ++sequence) AddMessage(bytes, uint8_t(sequence), 9, 4);
    std::string events = Read(bytes, bytes.size());
    EXPECT_EQ(events.find("broken"), events.npos);
}
