#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "Base/crypt/BigNum.h"
#include "Base/rtl/Product.h"
#include "Net/Msg/Msg.h"
#include "Net/Msg/MsgKey.h"
#include "sample/servers/Common/SampleKey.h"

namespace {

namespace fs = std::filesystem;
using Bytes = std::vector<uint8_t>;

class Sign : public ::testing::Test {
protected:
    Sign() {
        std::string name = fs::temp_directory_path() / "sign-XXXXXX";
        m_folder = mkdtemp(name.data());
        m_key = m_folder / "key";
    }
    ~Sign() override { fs::remove_all(m_folder); }

    // Returns what QmSign prints, or "failed".
    static std::string Run(const std::string& words) {
        const fs::path program = fs::read_symlink("/proc/self/exe").parent_path() / "QmSign";
        FILE* output = popen(("'" + program.string() + "' " + words + " 2>/dev/null").c_str(), "r");
        std::string text;
        for (int c; (c = fgetc(output)) != EOF;) text += char(c);
        return pclose(output) == 0 ? text : "failed";
    }
    static Bytes Read(const fs::path& path) {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    // Returns the key of this name from what QmSign has printed.
    static Bytes FindKey(const std::string& printed, const char* name, size_t size) {
        std::istringstream numbers(printed.substr(printed.find('{', printed.find(name)) + 1));
        Bytes key;
        for (std::string word; key.size() < size && numbers >> word;)
            key.push_back(uint8_t(std::stoul(word, nullptr, 16)));
        return key;
    }

    fs::path m_folder, m_key;
};

TEST_F(Sign, MakesAKeyOnWhichGameAndServersAgree) {
    const std::string printed = Run(m_key);
    MsgKeyParams params = MsgServerKeyParams();
    std::ranges::copy(FindKey(printed, "kServerKey", params.serverPublic.size()), params.serverPublic.begin());
    EXPECT_EQ(Run(m_key), printed) << "the second time, the keys are read";

    const MsgKeyExchange game = MsgKeyExchangeCompute(params, std::array<uint8_t, 20>{1, 2, 3});
    const fs::path serverKey = m_folder / "key.servers";
    const BigNum shared = BigNumModExp(BigNumInitBytes(game.clientPublic), BigNumInitBytes(Read(serverKey)),
                                       BigNumInitBytes(params.prime));
    const Array<uint8_t> server = BigNumGetBytes(shared);
    EXPECT_TRUE(std::ranges::equal(game.secret, std::span(server).first(game.secret.size())));

    fs::remove(serverKey);
    EXPECT_EQ(Run(m_key), "failed") << "a new key wouldn't fit the servers of the published games";
    EXPECT_FALSE(fs::exists(serverKey));
}

TEST_F(Sign, SignsOnlyProgramsThatPlayersCanUse) {
    const std::string keys = Run(m_key);
    const Bytes publisherKey = FindKey(keys, "kPublisherKey", 32), serverKey = FindKey(keys, "kServerKey", 64);
    const Bytes keyless = Read("/bin/true");
    auto join = [](Bytes program, const auto& key) {
        program.insert(program.end(), key.begin(), key.end());
        return program;
    };
    const Bytes updatable = join(keyless, publisherKey), good = join(updatable, serverKey);
    const struct {
        const char* what;
        Bytes program;
        std::string key;
        const char* build;
        std::string printed;
    } cases[] = {
        {"good", good, m_key, "5", std::to_string(ProductFileId(5)) + '\n'},
        {"trusts the sample's servers", join(good, kSamplePublicKey), m_key, "5", "failed"},
        {"accepts no new versions", join(keyless, serverKey), m_key, "5", "failed"},
        {"can't log in", updatable, m_key, "5", "failed"},
        {"looks for the servers in the sample's domain", join(good, std::string("quellmark.example")), m_key, "5",
         "failed"},
        {"tests the connection there", join(good, std::string("q\0u\0e\0l\0l\0m\0a\0r\0k\0.\0e\0x\0a\0m\0p\0l\0e", 33)),
         m_key, "5", "failed"},
        {"sends players to the sample's help", join(good, std::string("help.tovrenic.example")), m_key, "5", "failed"},
        {"a library", keyless, m_key, "0", ""},
        {"signed with the servers' key", good, m_key.string() + ".servers", "5", "failed"},
    };
    const fs::path path = m_folder / "program";
    for (const auto& [what, program, key, build, printed] : cases) {
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(program.data()), program.size());
        EXPECT_EQ(Run(key + ' ' + path.string() + ' ' + build), printed) << what;
        EXPECT_EQ(Read(path) == program, printed == "failed") << what;
    }
    EXPECT_EQ(Run(path), "failed") << "a program isn't a key";
    EXPECT_FALSE(fs::exists(m_folder / "program.servers"));
}

}  // namespace
