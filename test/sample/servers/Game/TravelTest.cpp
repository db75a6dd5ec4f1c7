#include <gtest/gtest.h>

#include "sample/servers/Game/Travel.h"
#include "test/Client/LocalGame.h"

namespace {

using namespace GameMessages;

TEST(Travel, LeadsOnlyToKnownPlacesAndListsThem) {
    struct Case {
        const char16_t* line;
        bool isPlace;
    };
    for (const auto& [line, isPlace] : {Case{u"travel 2", true},
                                        {u"observe 3", true},
                                        {u"travel 0", false},  // map 0 is for character creation
                                        {u"travel 9", false},
                                        {u"travel harbour", false},
                                        {u"observe harbour", false}}) {
        SCOPED_TRACE(std::filesystem::path(line));
        LocalServer server(55);
        LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
        ada.told.clear();
        ada.Command(line);
        EXPECT_EQ(ada.Get<Travel>().IsLeaving(), isPlace);
        const Bytes answer = Message(kLinePiece).CountedText(EncodeText(100348, u"1, 2, 3, 4, 55, 796"));
        EXPECT_EQ(ada.CountTold(answer), !isPlace);
    }
}

}  // namespace
