// A visit to the sample world with real keys and a real mouse, and a second player who is there too.
#include "test/App/Start.h"

namespace {

const fs::path kSample = fs::read_symlink("/proc/self/exe").parent_path() / "../../sample";

class Player : public Computer {
public:
    Player(QmServers& servers, std::string account, std::string character)
        : Computer(account, "800x600x24"), m_servers(servers), m_account(account), m_character(character) {
        Install();
        UsePort(servers.port);
        m_process = Launch("-email", (account + "@example.com").c_str());
    }

    void Use(const std::string& actions) {
        SitDown();
        m_screen.Use("search --onlyvisible --name Quellmark windowfocus " + actions);
    }
    // Until the game server tells this of the character.
    std::string Do(const std::string& actions, const std::string& deed) {
        return Until(m_servers, (m_character + ' ' + deed).c_str(), [&] { Use(actions); });
    }

    void Enter() {
        Until(m_servers, (m_account + "@example.com has logged in").c_str(), [&] {
            Use("type quellmark");
            Use("key Return");
        });
        Do("key Return", "is chosen");
        Arrive(55);
    }
    void Arrive(int map) {
        m_servers.WaitFor(m_character + " has entered map " + std::to_string(map));
        Do("keydown s sleep 0.3 keyup s", "sends 75");  // the loading screen is gone
    }
    void Say(const std::string& line) {
        Use("key Return sleep 0.5");
        std::istringstream words(line);
        for (std::string word; words >> word;) {
            Use("type " + word);
            if (!words.eof()) Use("key space");
        }
        Use("key Return");
        m_servers.WaitFor(m_character + " sends 103");
    }
    std::string ReadChat() {
        Say("/scene developer");
        for (;;) {
            Use("sleep 1 key Return sleep 0.5 type /.chatDump");
            Use("key Return sleep 1");
            for (const auto& file : fs::recursive_directory_iterator(m_folder))
                if (file.path().parent_path().filename() == "ChatDumps" && file.file_size()) return Read(file.path());
        }
    }
    int Quit() {
        kill(m_process, SIGTERM);
        return Wait(m_process);
    }

private:
    QmServers& m_servers;
    const std::string m_account, m_character;
    pid_t m_process;
};

int NorthIn(const std::string& line) { return std::stoi(line.substr(line.rfind(',') + 1)); }

TEST(Road, LeadsIntoTheWorldAndOutAgain) {
    const fs::path accounts = fs::temp_directory_path() / ("accounts." + std::to_string(getpid()));
    fs::copy_file(kSample / "accounts.ini", accounts);
    QmServers servers({kSample / "servers.ini", "Listen.port=0", "Files.content=" + (kSample / "content").string(),
                       "Accounts.file=" + accounts.string(), "Game.scenes=" + (kSample / "scenes").string(),
                       "Login.motd=" + (kSample / "news.ini").string(), "Game.trace=65,66,68,75,103"});
    Player ada(servers, "player", "Ada Lovelock");
    ada.Enter();
    ada.Do("keydown a sleep 0.3 keyup a", "sends 68");
    ada.Do("keydown w sleep 0.5 keyup w", "sends 65");
    ada.Do("mousemove 470 330 click 1", "sends 66");
    {
        Player bram(servers, "second", "Bram Holt");
        bram.Enter();
        ada.Say("Ahoy");
        std::string chat = bram.ReadChat();
        std::erase(chat, '\0');
        EXPECT_NE(chat.find("Ahoy"), std::string::npos) << chat;
        EXPECT_EQ(bram.Quit(), 0);
    }

    ada.Say("/travel 2");
    ada.Arrive(2);
    ada.Say("/travel 55");
    ada.Arrive(55);

    ada.Do("keydown e", "sends 65");  // towards the quay, which stops her
    ada.Use("sleep 5 keyup e");
    const int north = NorthIn(ada.Do("sleep 2 key F12 sleep 1 key Return", "has left"));
    EXPECT_LT(north, -700);
    EXPECT_GT(north, -1200) << "that is in the sea";
    ada.Enter();
    EXPECT_EQ(ada.Quit(), 0);
    EXPECT_NEAR(NorthIn(servers.WaitFor("Ada Lovelock has left")), north, 100);
    fs::remove(accounts);
}

}  // namespace
