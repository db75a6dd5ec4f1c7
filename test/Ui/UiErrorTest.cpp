#include "Ui/Kit/UiError.h"
#include "test/Engine/Frame/FrameTest.h"
#include "test/Ui/CodedText.h"

namespace {

using UiErrors = FrameTestOn<RecorderTest>;

TEST_F(UiErrors, SayWhatHasFailedAndWhy) {
    SocketAddress server, lastGame;
    ASSERT_TRUE(ExeAddrParse(server, u"10.0.0.7", 6112));
    ASSERT_TRUE(ExeAddrParse(lastGame, u"10.0.0.8", 6112));
    constexpr uint32_t kHour = 60, kYear = 8760 * kHour;
    using enum GcPosted;
    const struct {
        UiError error;
        const char* text;
        uint32_t shownCode = 0;  // 0: the error's own code
    } cases[] = {
        {{kFriend, 0}, "(1272)"},
        {{kFriend, 11}, "(1265)"},
        {{kFriend, 128}, "(81872 (81862))"},
        {{kLogin, 11, u"Ada", server}, "(1241 (1265) 10.0.0.7:6112)"},
        {{kLogin, 21, u"Ada"}, "(1277 Ada)"},
        {{kFriend, 21, u"Ada"}, "(1272)"},
        {{.request = kLogin, .code = 8, .region = 2}, "(1295 (2578) (17))"},
        {{.request = kLogin, .code = 8, .server = server, .region = 2}, "(1296 (2578) 10.0.0.7:6112 (17))"},
        {{.request = kCharacterSelected, .code = 8, .region = 4}, "(1295 (2579) (17))"},
        {{kTicket, 19}, "(1289)"},
        {{.request = kTicket, .code = 19, .isReturning = true}, "(1290)"},
        {{kTicket, 7, u"", server, lastGame}, "(38864 (1257) 10.0.0.7:6112 10.0.0.8:6112)"},
        {{kTicket, 7, u"", server, server}, "(1241 (1257) 10.0.0.7:6112)"},
        {{kTicket, 7, u"", {}, lastGame}, "(1241 (1257) 10.0.0.8:6112)"},
        {{kTicket, 9, u"", server, lastGame}, "(1241 (1283) 10.0.0.7:6112)"},
        {{kCharacterPaidRename, 232, u"Bo"}, "(88054 Bo)"},

        {{.request = kLogin, .code = 45}, "(1271)"},
        {{.request = kLogin, .code = 45, .minutes = 59, .reason = 7}, "(1316 1)"},
        {{.request = kLogin, .code = 45, .minutes = kYear - kHour, .reason = 16}, "(1328 8759)"},
        {{.request = kLogin, .code = 45, .minutes = kYear - kHour + 1, .reason = 16}, "(1311)"},
        {{.request = kLogin, .code = 45, .minutes = kHour + 1, .reason = 99}, "(1323 2)"},
        {{.request = kLogin, .code = 45, .minutes = ~0u, .reason = 99}, "(1310)"},
        {{.request = kLogin, .code = 45, .minutes = kHour, .reason = 25}, "(79423 1(81877))"},

        {{.request = kStorePayment, .code = 173}, "(40825)"},
        {{.request = kStoreCheckout, .code = 175, .storeCode = 1346}, "(81472)", 1751346},
        {{.request = kStoreValue, .code = 179, .storeCode = 1050}, "(1272)", 1791050},
    };
    for (const auto& c : cases) {
        uint32_t code;
        EXPECT_EQ(ReadCoded(UiErrorText(c.error, code)), c.text);
        EXPECT_EQ(code, c.shownCode ? c.shownCode : c.error.code) << c.text;
    }
    EXPECT_EQ(ReadCoded(UiErrorWithCode(7, TextEncodeId(1257))), "(1240 (1257) 007)");
}

}  // namespace
