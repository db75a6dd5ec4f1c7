#include <gtest/gtest.h>

#include "Net/File/FcConnection.h"

TEST(FcConnection, TheWindowFollowsFourAnswersInARow) {
    struct Case {
        uint32_t size;
        std::vector<uint32_t> answers;  // how many ms each answer takes; up to 100 is quick, from 200 on it is slow
        uint32_t expected;
    };
    for (const Case& c : {
             Case{16384, {100, 50, 0, 100}, 32768},
             Case{16384, {0, 0, 0}, 16384},
             Case{16384, {0, 0, 0, 150, 0, 0, 0}, 16384},
             Case{16384, {0, 0, 0, 200, 0, 0, 0, 0}, 32768},
             Case{32768, {0, 0, 0, 0, 0, 0, 0, 0}, 32768},
             Case{1024, {200, 300, 200, 200}, 512},
             Case{512, {200, 200, 200, 200}, 512},
         }) {
        FcReceiveWindow window(c.size, 100);
        for (uint32_t ms : c.answers) window.OnAnswer(ms);
        EXPECT_EQ(window.Size(), c.expected);
    }
}
