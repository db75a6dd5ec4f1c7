#include "Ui/Kit/UiError.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "Net/Client/GcTravel.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiLanguage.h"

namespace {

constexpr GcPosted kAnyRequest{0};
constexpr TextId kTextGame = 17, kTextOther = 1272;
constexpr uint32_t kAccountClosed = 45;

// `part` is for texts with a gap: the text that fills it, or kSubject to fill it with the subject of the request.
constexpr TextId kNothing = 0, kSubject = kTextNone;
struct ErrorText {
    GcPosted request;
    uint32_t code;
    TextId text;
    TextId part = kNothing;
};
constexpr ErrorText kErrors[] = {
    // Accounts and logins.
    {GcPosted::kAccountCreated, 22, 1270, kSubject},
    {GcPosted::kLogin, 18, 1280},
    {GcPosted::kLogin, 21, 1277, kSubject},
    {GcPosted::kLogin, 32, 1261},
    {GcPosted::kLogin, 224, 81871},
    {GcPosted::kLogin, 225, 81873, 81864},
    {GcPosted::kLogin, 226, 82873},
    {GcPosted::kLogin, 227, 89055},
    {GcPosted::kAccountName, 22, 1270, kSubject},
    {GcPosted::kAccountName, 70, 1252},
    {GcPosted::kPasswordReset, 21, 1277, kSubject},
    {GcPosted::kPasswordReset, 67, 1278, kSubject},
    {GcPosted::kPasswordReset, 68, 1269},

    // Characters and their names.
    {GcPosted::kCharacterRenamed, 25, 1273, kSubject},
    {GcPosted::kCharacterRenamed, 29, 1274, kSubject},
    {GcPosted::kCharacterRenamed, 31, 1275, kSubject},
    {GcPosted::kCharacterPaidRename, 25, 1273, kSubject},
    {GcPosted::kCharacterPaidRename, 29, 1274, kSubject},
    {GcPosted::kCharacterPaidRename, 31, 1275, kSubject},
    {GcPosted::kCharacterPaidRename, 232, 88054, kSubject},
    {GcPosted::kCharacterPaidRename, 235, 87738, kSubject},

    // Entering a map.
    {GcPosted::kTicket, 19, 1289},
    {GcPosted::kTicket, 33, 1291},

    // The store.
    {GcPosted::kStoreValue, 173, 40825},
    {GcPosted::kStoreValue, 174, 41252},

    // Any request.
    {kAnyRequest, 3, 1262},
    {kAnyRequest, 4, 1262},
    {kAnyRequest, kGcUnreachable, 1258},
    {kAnyRequest, 6, 1255},
    {kAnyRequest, kGcConnectionLost, 1257},
    {kAnyRequest, 9, 1283},
    {kAnyRequest, kGcListTooLong, 1262},
    {kAnyRequest, 11, 1265},
    {kAnyRequest, 12, 1256},
    {kAnyRequest, 13, 1262},
    {kAnyRequest, 15, 1262},
    {kAnyRequest, 16, 1262},
    {kAnyRequest, 17, 1279},
    {kAnyRequest, 19, 1262},
    {kAnyRequest, 20, 1262},
    {kAnyRequest, 24, 1262},
    {kAnyRequest, kGcNoLoginServer, 1264},
    {kAnyRequest, 34, 1302},
    {kAnyRequest, 35, 1282},
    {kAnyRequest, 40, 1262},
    {kAnyRequest, 41, 1266},
    {kAnyRequest, 42, 1262},
    {kAnyRequest, 43, 1267},
    {kAnyRequest, 44, 1268},
    {kAnyRequest, kAccountClosed, 1271},
    {kAnyRequest, 46, 1262},
    {kAnyRequest, 47, 1281},
    {kAnyRequest, 48, 1262},
    {kAnyRequest, 49, 1263},
    {kAnyRequest, 50, 1262},
    {kAnyRequest, 56, 1262},
    {kAnyRequest, 57, 1262},
    {kAnyRequest, kGcLoginServerUnreachable, 1253},
    {kAnyRequest, 72, 1262},
    {kAnyRequest, 93, 1284},
    {kAnyRequest, 94, 1299},
    {kAnyRequest, 95, 1300},
    {kAnyRequest, 102, 1244},
    {kAnyRequest, 103, 1243},
    {kAnyRequest, 104, 1246},
    {kAnyRequest, 105, 1247},
    {kAnyRequest, 107, 1254},
    {kAnyRequest, 109, 1262},
    {kAnyRequest, 116, 1288},
    {kAnyRequest, 119, 1250},
    {kAnyRequest, 120, 1248},
    {kAnyRequest, 121, 1249},
    {kAnyRequest, 122, 1251},
    {kAnyRequest, 125, 1297},
    {kAnyRequest, 126, 1298},
    {kAnyRequest, 127, 1262},
    {kAnyRequest, 128, 81872, 81862},
    {kAnyRequest, 133, 1245},
    {kAnyRequest, 140, 1306},
    {kAnyRequest, 141, 1305},
    {kAnyRequest, 164, 1259},
    {kAnyRequest, 165, 1260},
    {kAnyRequest, 167, 31413, 31412},
    {kAnyRequest, 180, 61773},
    {kAnyRequest, 181, 41983},
    {kAnyRequest, 186, 47358},
    {kAnyRequest, 207, 59815},
    {kAnyRequest, 223, 81475},
    {kAnyRequest, 241, 1262},
};

// The texts for closed accounts, by reason: one if the account is closed for some hours, and one if it is closed for
// good.
constexpr struct ClosedText {
    uint32_t reason;
    TextId forHours, forGood;
} kAccountClosedTexts[] = {
    {1, 1319, 1310},   {2, 1321, 1310},   {4, 1322, 1315},   {5, 1318, 1309},   {6, 1317, 1308},    {7, 1316, 1307},
    {10, 1320, 1310},  {12, 1324, 1310},  {13, 1325, 1310},  {14, 1326, 1310},  {15, 1327, 1310},   {16, 1328, 1311},
    {17, 1329, 1312},  {18, 1330, 1313},  {19, 1331, 1314},  {20, 1323, 81870}, {21, 1333, 1310},   {22, 1334, 1310},
    {25, 79423, 1310}, {26, 1323, 81875}, {27, 1323, 81874}, {28, 85985, 1310}, {29, 88053, 88053}, {30, 88053, 88053},
};
constexpr ClosedText kAccountClosedOtherwise = {0, 1323, 1310};

// Ranges of the store's own codes. `text` belongs to the first code of a range, and the next texts to the next codes.
constexpr struct {
    uint32_t first, last;
    TextId text;
} kStoreTexts[] = {
    {1001, 1008, 39379}, {1009, 1021, 39388}, {1022, 1022, 38529}, {1023, 1032, 39401}, {1036, 1049, 39411},
    {1051, 1071, 39425}, {1072, 1072, 40463}, {1073, 1078, 39446}, {1079, 1080, 38534}, {1081, 1082, 39452},
    {1083, 1087, 39372}, {1088, 1089, 39454}, {1090, 1090, 39377}, {1091, 1092, 39456}, {1093, 1093, 39378},
    {1094, 1110, 39458}, {1111, 1111, 39387}, {1112, 1125, 39475}, {1126, 1126, 40833}, {1129, 1129, 78168},
    {1131, 1131, 38529}, {1132, 1132, 77601}, {1133, 1133, 77643}, {1175, 1175, 58887}, {1187, 1187, 68153},
    {1188, 1188, 77602}, {1189, 1189, 81086}, {1190, 1203, 81326}, {1204, 1204, 81088}, {1205, 1238, 81340},
    {1239, 1240, 81089}, {1241, 1252, 81374}, {1253, 1253, 81091}, {1254, 1255, 81386}, {1256, 1257, 81092},
    {1258, 1288, 81388}, {1289, 1289, 81094}, {1290, 1296, 81419}, {1297, 1297, 81095}, {1298, 1322, 81426},
    {1323, 1323, 81096}, {1324, 1338, 81451}, {1339, 1339, 81087}, {1340, 1346, 81466},
};

const ErrorText* Find(GcPosted request, uint32_t code) {
    const auto* found =
        std::ranges::find_if(kErrors, [&](const ErrorText& row) { return row.request == request && row.code == code; });
    return found == std::end(kErrors) ? nullptr : found;
}

CodedString Encode(const ErrorText& row, const char16_t* subject) {
    if (row.part == kNothing) return TextEncodeId(row.text);
    if (row.part == kSubject) return TextEncodeFormat(row.text, {{kStr1, subject}});
    return TextEncodeFormat(row.text, {{kCoded1, TextEncodeId(row.part)}});
}

CodedString EncodeAccountClosed(uint32_t minutes, uint32_t reason) {
    constexpr uint32_t kLongestHours = 8759;  // a year or more counts as for good
    constexpr TextId kTextAskSupport = 79423, kTextSupport = 81877;
    if (!minutes) return UiErrorCodeText(kAccountClosed);
    uint32_t hours = minutes / 60;
    if (minutes % 60 != 0) ++hours;
    const auto* found = std::ranges::find(kAccountClosedTexts, reason, &ClosedText::reason);
    const ClosedText& texts = found == std::end(kAccountClosedTexts) ? kAccountClosedOtherwise : *found;
    if (hours > kLongestHours) return TextEncodeId(texts.forGood);
    if (texts.forHours == kTextAskSupport)
        return TextEncodeFormat(kTextAskSupport, {{kNum1, hours}, {kCoded1, TextEncodeId(kTextSupport)}});
    return TextEncodeFormat(texts.forHours, {{kNum1, hours}});
}

std::u16string AddressText(const SocketAddress& server) {
    char16_t text[32] = {};
    if (server.address) ExeAddrToString(server, text, std::size(text), ExeAddrFormat::kHostAndPort);
    return text;
}

CodedString ServerIsFullText(int32_t region, const std::u16string& address) {
    constexpr TextId kTextRegionIsFull = 1295, kTextServerIsFull = 1296;
    const CodedString place = TextEncodeId(UiRegionTextId(region)), game = TextEncodeId(kTextGame);
    if (address.empty()) return TextEncodeFormat(kTextRegionIsFull, {{kCoded1, place}, {kCoded2, game}});
    return TextEncodeFormat(kTextServerIsFull, {{kCoded1, place}, {kStr2, address.c_str()}, {kCoded3, game}});
}

// Returns null if the store has no text of its own for this code.
CodedString StoreText(uint32_t storeCode) {
    for (const auto& range : kStoreTexts)
        if (storeCode >= range.first && storeCode <= range.last)
            return TextEncodeId(range.text + storeCode - range.first);
    return nullptr;
}

}  // namespace

CodedString UiErrorText(const UiError& error, uint32_t& code) {
    constexpr uint32_t kFull = 8, kNoPlace = 19, kStoreRefused = 175, kStoreFailed = 179;
    constexpr TextId kTextNoWayBack = 1290, kTextWithServer = 1241, kTextWithTwoServers = 38864;
    code = error.code;
    GcPosted request = error.request;
    // All requests to the store have the same texts.
    if (request == GcPosted::kStorePayment || request == GcPosted::kStoreCheckout) request = GcPosted::kStoreValue;

    const std::u16string address = AddressText(error.server);
    CodedString text = nullptr;
    if (error.code == kFull && (request == GcPosted::kLogin || request == GcPosted::kCharacterSelected))
        return ServerIsFullText(error.region, address);
    if (error.code == kAccountClosed && request == GcPosted::kLogin)
        text = EncodeAccountClosed(error.minutes, error.reason);
    else if (error.code == kNoPlace && request == GcPosted::kTicket && error.isReturning)
        text = TextEncodeId(kTextNoWayBack);
    else if (request == GcPosted::kStoreValue && (error.code == kStoreRefused || error.code == kStoreFailed)) {
        text = StoreText(error.storeCode);
        code = error.storeCode + error.code * 10000;  // such as 1751001 for 175 and 1001
    } else if (const ErrorText* row = Find(request, error.code))
        text = Encode(*row, error.subject);
    if (!text) text = UiErrorCodeText(code);  // kTextOther for a combined number
    const std::u16string lastGame = error.code == kGcConnectionLost ? AddressText(error.lastGame) : u"";
    if (!address.empty() && !lastGame.empty() && address != lastGame)
        return TextEncodeFormat(kTextWithTwoServers,
                                {{kCoded1, text}, {kStr2, address.c_str()}, {kStr3, lastGame.c_str()}});
    const std::u16string& only = address.empty() ? lastGame : address;
    return only.empty() ? text : TextEncodeFormat(kTextWithServer, {{kCoded1, text}, {kStr2, only.c_str()}});
}

CodedString UiErrorCodeText(uint32_t code) {
    const ErrorText* row = Find(kAnyRequest, code);
    return row ? Encode(*row, u"") : TextEncodeId(kTextOther);
}

CodedString UiErrorWithCode(uint32_t code, CodedString text) {
    constexpr TextId kTextWithCode = 1240;
    char16_t digits[16];
    StrPrintfW(digits, std::size(digits), u"%03u", code);
    return TextEncodeFormat(kTextWithCode, {{kCoded1, text}, {kStr2, digits}});
}
