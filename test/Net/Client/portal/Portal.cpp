// An account portal for tests, as a library that the game loads. The account's name says what happens: how many
// accounts of the game belong to it, or the error of its login.
#include <cstdint>
#include <string>

namespace {

struct Record {
    uint16_t error;
    uint64_t words[2];
};
using Notify = void (*)(uint32_t notice, const void* data);

Notify s_notify;
std::u16string s_account;
const char16_t* s_names[] = {u"playerone", u"other"};
constexpr uint8_t kUser[16] = {0xe1, 0xc2, 0xdd, 0xb2, 0x74, 0x5f, 0xac, 0x95,
                               0xbd, 0x10, 0xb3, 0x60, 0x38, 0xf3, 0x53, 0x35};

}  // namespace

#define EXPORT extern "C" __attribute__((visibility("default")))

EXPORT void PortalInitialize() {}
EXPORT void PortalInitializeWithParams(uint32_t, uint32_t, const void*, const char16_t*) {}
EXPORT void PortalStartCleanup() {}
EXPORT void PortalDestroy() {}
EXPORT void PortalRegisterNotify(Notify notify, uint32_t) { s_notify = notify; }
EXPORT void PortalLogin(const char16_t* account, const char16_t*, const char16_t*) {
    s_account = account;
    Record record = {.error = uint16_t(s_account == u"refused" ? 42 : 0), .words = {}};
    s_notify(0, &record);
}
EXPORT void PortalLoginSecondaryAuth() {}
EXPORT const void* PortalGetUserId() { return kUser; }
EXPORT uint32_t PortalGetGameAccountList(Record* record) {
    record->words[0] = reinterpret_cast<uint64_t>(s_names);
    record->words[1] = s_account == u"none" ? 0 : s_account == u"both" ? 2 : 1;
    return 0;
}
EXPORT void PortalListGameAccounts(const char16_t*) {
    Record record = {};
    PortalGetGameAccountList(&record);
    s_notify(4, &record);
}
EXPORT void PortalRequestGameToken(const char16_t*, const char16_t*) {
    Record record = {.error = 0, .words = {1, 2}};
    s_notify(2, &record);
}
EXPORT uint32_t PortalCancelLogin(uint32_t) { return 0; }
