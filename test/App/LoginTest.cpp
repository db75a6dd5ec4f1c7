// The whole road of a player, with real keys and a real mouse, from the login to the characters and back.
#include <chrono>
#include <future>

#include "test/App/Start.h"

namespace {

// Does it again and again until the servers tell that it worked: nobody knows when a screen is ready for it.
template <class Act>
void Until(QmServers& servers, const char* line, Act act) {
    auto found = std::async(std::launch::async, [&] { return servers.WaitFor(line); });
    do act();
    while (found.wait_for(std::chrono::seconds(1)) != std::future_status::ready);
    found.get();
}

TEST_F(Start, PlayersLogInAndOut) {
    Install();
    const fs::path sample = fs::read_symlink("/proc/self/exe").parent_path() / "../../sample";
    const fs::path accounts = m_folder / "accounts.ini";  // the servers write there
    fs::copy_file(sample / "accounts.ini", accounts);
    QmServers servers({"Files.content=" + (sample / "content").string(), "Accounts.file=" + accounts.string()});
    UsePort(servers.port);
    pid_t process = Launch("-email", "player@example.com");
    auto logIn = [&](const char* password) {
        return [this, password] {
            m_screen.Use("search --onlyvisible --name Quellmark windowfocus");
            m_screen.Use(std::string("type ") + password);
            m_screen.Use("key Return");
        };
    };
    Until(servers, "wrong name or password", logIn("open"));
    for (int time = 0; time < 2; ++time) {
        Until(servers, "player@example.com has logged in", logIn("quellmark"));
        Until(servers, "Ada Lovelock is chosen", [&] { m_screen.Use("key Return"); });
        Until(servers, "player@example.com has logged out", [&] { m_screen.Use("mousemove 474 515 click 1"); });
    }
    kill(process, SIGTERM);
    EXPECT_EQ(Wait(process), 0);
}

}  // namespace
