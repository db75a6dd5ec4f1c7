#include "Host/HostSignature.h"
#include "Platform/Install/OsPatch.h"
#include "test/Net/Client/GcClient.h"

namespace {

class GcPortal : public GcClient {
protected:
    GcPortal() {
        auto path = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "libPortalForTests.so";
        std::ifstream file(path, std::ios::binary);
        std::string bytes(std::istreambuf_iterator<char>(file), {});
        HostSignatureKey secret = {1};
        OsPatchSetPublicKey(HostPublicKey(secret));
        m_library = OsPatchMakeSignedCopy({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()},
                                          kOsPatchBuildOfAnyLibrary, secret);
    }
    void Store() { s_player->Write(376457, {m_library.begin(), m_library.end()}); }

    std::vector<uint8_t> m_library;
};

TEST_F(GcPortal, LogsInWithItsTokens) {
    Store();
    QmServers servers({WriteAccounts()});
    Start(servers, {.wantsPortal = true});
    struct Case {
        const char16_t* account;
        uint32_t result;
    };
    for (auto [account, result] :
         {Case{u"one", 0}, Case{u"refused", 242}, Case{u"none", 244}, Case{u"both", kGcChooseAccount}})
        EXPECT_EQ(LogIn(account, u"secret"), result);

    ASSERT_EQ(GcPortalGameAccounts().size(), 2u);
    GcPortalChooseAccount(GcPortalGameAccounts()[0]);
    EXPECT_EQ(Await<GcLoginResult>(GcPosted::kLogin).result, 0u);
}

TEST_F(GcPortal, IsOffUnlessItsMakersHaveSignedIt) {
    m_library[1000] ^= 1;
    Store();
    QmServers servers({WriteAccounts()});
    Start(servers, {.wantsPortal = true});
    EXPECT_FALSE(GcUsesPortal());
    EXPECT_EQ(CountLogged(u"Portal forced off due to .dll init failure."), 1u);
    EXPECT_EQ(LogIn(), 0u);
}

}  // namespace
