#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "Base/crypt/BigNum.h"
#include "Net/Msg/MsgSampleKey.h"

namespace {

namespace fs = std::filesystem;
using Bytes = std::vector<uint8_t>;

class Sign : public ::testing::Test {
protected:
    Sign() {
        char name[] = "/tmp/sign-XXXXXX";
        m_folder = mkdtemp(name);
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

    fs::path m_folder, m_key;
};

TEST_F(Sign, MakesAKeyOnWhichGameAndServersAgree) {
    const std::string printed = Run(m_key);
    std::istringstream numbers(printed.substr(printed.find('{', printed.find("kServerKey")) + 1));
    MsgKeyParams params = MsgSampleKey();
    for (uint8_t& byte : params.serverPublic) {
        std::string word;
        numbers >> word;
        byte = uint8_t(std::stoul(word, nullptr, 16));
    }
    EXPECT_EQ(Run(m_key), printed) << "the second time, the keys are read";

    const MsgKeyExchange game = MsgKeyExchangeCompute(params, std::array<uint8_t, 20>{1, 2, 3});
    const BigNum shared = BigNumModExp(BigNumInitBytes(game.clientPublic),
                                       BigNumInitBytes(Read(m_folder / "key.servers")), BigNumInitBytes(params.prime));
    const Array<uint8_t> server = BigNumGetBytes(shared);
    EXPECT_TRUE(std::ranges::equal(game.secret, std::span(server).first(game.secret.size())));
}

TEST_F(Sign, RefusesProgramsThatTrustTheSample) {
    Run(m_key);
    const Bytes good = Read("/bin/true");
    Bytes trusting = good;  // contains the two halves of the sample's key in different places, as a compiler may do
    const auto key = MsgSampleKey().serverPublic;
    trusting.insert(trusting.end(), key.begin() + 32, key.end());
    trusting.insert(trusting.end(), 100, 0);
    trusting.insert(trusting.end(), key.begin(), key.begin() + 32);
    const struct {
        const char* what;
        const Bytes& program;
        std::string key;
        bool isSigned;
    } cases[] = {
        {"good", good, m_key, true},
        {"trusts the sample", trusting, m_key, false},
        {"signed with the servers' key", good, m_key.string() + ".servers", false},
    };
    const fs::path path = m_folder / "program";
    for (const auto& [what, program, key, isSigned] : cases) {
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(program.data()), program.size());
        EXPECT_EQ(Run(key + ' ' + path.string() + " 5"), isSigned ? "16777221\n" : "failed") << what;
        EXPECT_EQ(Read(path) != program, isSigned) << what;
    }
    EXPECT_EQ(Run(path), "failed") << "a program isn't a key";
    EXPECT_FALSE(fs::exists(m_folder / "program.servers"));
}

}  // namespace
