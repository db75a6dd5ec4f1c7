#include <gtest/gtest.h>

#include "Net/File/FcServer.h"

namespace {

constexpr uint32_t kNow = 100000;

struct Known {
    uint32_t list;
    uint32_t attemptAge;
    std::optional<uint32_t> latency;
};

// The index of the chosen server, or -1.
int Choose(const std::vector<Known>& known, int current) {
    std::vector<FcServer> servers(known.size());
    FcServerLists lists;
    for (size_t i = 0; i < known.size(); ++i) {
        servers[i].lastAttempt = kNow - known[i].attemptAge;
        servers[i].latency = known[i].latency;
        lists[known[i].list].InsertLast(&servers[i]);
    }
    FcServer* chosen = FcServerFindBetter(lists, current < 0 ? nullptr : &servers[size_t(current)], kNow);
    return chosen ? int(chosen - servers.data()) : -1;
}

}  // namespace

TEST(FcServer, TheQuickestServerIsTaken) {
    struct Case {
        const char* what;
        std::vector<Known> known;
        int current;
        int chosen;
    };
    for (const Case& c : {
             Case{"nobody is ready", {{0, 100, {}}}, -1, -1},
             Case{"the first of two equal ones", {{1, 100, 40}, {0, 100, 40}, {0, 100, 40}}, -1, 1},
             Case{"a slow one, if there is no other", {{0, 250, 250}}, -1, 0},
             Case{"a slow one must wait for the others", {{0, 250, 250}, {1, 250, {}}, {1, 20000, {}}}, -1, -1},
             Case{"a slow one, after two others have had time", {{0, 4000, 250}, {1, 4000, {}}, {1, 9000, {}}}, -1, 0},
             Case{"a quick one needn't wait", {{0, 250, 199}, {1, 250, {}}}, -1, 0},
             Case{"49 ms are no reason to change", {{0, 100, 100}, {0, 100, 51}}, 0, -1},
             Case{"50 ms are", {{0, 100, 100}, {0, 100, 50}}, 0, 1},
         })
        EXPECT_EQ(Choose(c.known, c.current), c.chosen) << c.what;
}
