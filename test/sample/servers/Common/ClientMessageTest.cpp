#include <gtest/gtest.h>

#include "sample/servers/Common/ClientMessage.h"
#include "sample/servers/Common/GameMessages.h"

namespace {

using namespace GameMessages;

TEST(ClientMessage, HoldsNoMoreThanTheClientsOfOtherPlayersCanTake) {
    const struct {
        Bytes start;    // up to the text or list
        uint32_t most;  // elements in the text or list
    } cases[] = {
        {Message(kAnnounce).U32(1), 255},
        {Message(kDrawOnCompass).U32(1), 16},
    };
    for (const auto& [start, most] : cases) {
        SCOPED_TRACE(most);
        const Bytes longest = Bytes(start).U16(most), tooLong = Bytes(start).U16(most + 1);
        ByteCursor data = longest;
        EXPECT_FALSE(TakeMessage(data, GameLayouts())) << "the rest has yet to arrive";
        data = tooLong;
        EXPECT_THROW(TakeMessage(data, GameLayouts()), std::runtime_error);
    }
}

}  // namespace
