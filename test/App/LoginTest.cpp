// A player's way from the login to the characters and back, with real keys and a real mouse.
#include <optional>

#include "test/App/Start.h"

namespace {

// Places in the window of 1280 x 720 pixels.
const std::string kCloseButton = "1260 17";
const std::string kLogOutButton = "80 684";  // below the characters

class Login : public Start {
protected:
    Login() {
        Install();
        // The servers write to accounts.ini, so they get a copy.
        fs::copy_file(m_sample / "accounts.ini", m_folder / "accounts.ini");
    }

    std::vector<std::string> World(const std::string& setting) const {
        return {"Files.content=" + (m_sample / "content").string(),
                "Accounts.file=" + (m_folder / "accounts.ini").string(), setting};
    }
    auto LogIn(const char* password) {
        return [this, password] {
            m_screen.Use("search --onlyvisible --name Quellmark windowfocus");
            m_screen.Use(std::string("type ") + password);
            m_screen.Use("key Return");
        };
    }
    // Clicks the close button in the game's upper right corner until the game ends. The button has to work on every
    // screen.
    int Close(pid_t process) {
        int status = 0;
        do m_screen.Use("mousemove " + kCloseButton + " click 1 sleep 1");
        while (waitpid(process, &status, WNOHANG) == 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

private:
    const fs::path m_sample = fs::read_symlink("/proc/self/exe").parent_path() / "../../sample";
};

TEST_F(Login, LeadsToTheCharactersAndBack) {
    QmServers servers(World("Listen.port=0"));
    UsePort(servers.port);
    pid_t process = Launch("-email", "player@example.com");
    Until(servers, "wrong name or password", LogIn("open"));
    for (int time = 0; time < 2; ++time) {
        Until(servers, "player@example.com has logged in", LogIn("quellmark"));
        Until(servers, "player@example.com has logged out",
              [&] { m_screen.Use("mousemove " + kLogOutButton + " click 1"); });
    }
    EXPECT_EQ(Close(process), 0);
}

TEST_F(Login, PlaysItsMusic) {
    const fs::path heard = m_folder / "heard";
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", heard.c_str(), 1);
    QmServers servers(World("Listen.port=0"));
    UsePort(servers.port);
    pid_t process = Launch();
    unsetenv("SDL_AUDIODRIVER");

    // The music has to play for seven seconds without a click or a gap of 10 ms. This is longer than the welcome sound,
    // and longer than a stream's buffer.
    constexpr size_t kSecond = 2 * 44100, kWanted = 7 * kSecond;
    size_t unbroken = 0;
    for (int tries = 0; tries < 120 && unbroken < kWanted; ++tries) {
        m_screen.Use("search --onlyvisible --name Quellmark windowfocus sleep 0.5");
        const std::string bytes = Read(heard);
        const std::span samples(reinterpret_cast<const int16_t*>(bytes.data()), bytes.size() / 2);
        unbroken = 0;
        for (size_t i = 2, zeros = 0; i < samples.size(); ++i) {
            zeros = samples[i] ? 0 : zeros + 1;
            unbroken = zeros > kSecond / 100 || std::abs(samples[i] - samples[i - 2]) > 1200 ? 0 : unbroken + 1;
        }
    }
    EXPECT_GE(unbroken, kWanted);
    EXPECT_EQ(Close(process), 0);
}

TEST_F(Login, AsksForTheSecurityCard) {
    QmServers servers(World("Listen.port=0"));
    UsePort(servers.port);
    pid_t process = Launch("-email", "card@example.com");
    Until(servers, "card@example.com has logged in", LogIn("quellmark"));
    // `Until` may type the password one time too many. The security card takes the password as a wrong answer, and the
    // login comes back.
    int tries = 0;
    Until(servers, "Ida Marsh is on the way", [&] { LogIn(++tries % 7 ? "123" : "quellmark")(); });
    EXPECT_EQ(Close(process), 0);
    process = Launch("-email", "card@example.com");
    Until(servers, "card@example.com has logged in", LogIn("quellmark"));
    EXPECT_EQ(Close(process), 0);
}

TEST_F(Login, WorksAgainAfterTheServersWereSilentAndRestarted) {
    std::optional<QmServers> servers(World("Login.fault=silent"));
    const uint16_t port = servers->port;
    UsePort(port);
    pid_t process = Launch("-email", "player@example.com");
    servers->WaitFor("login 127.0.0.1");
    LogIn("quellmark")();
    servers.emplace(World("Listen.port=" + std::to_string(port)));
    Until(*servers, "player@example.com has logged in", LogIn("quellmark"));
    kill(process, SIGTERM);
    EXPECT_EQ(Wait(process), 0);
}

}  // namespace
