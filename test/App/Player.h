// Players of the sample world. Each has a computer, on which real keys and a real mouse operate the game.
#pragma once

#include <optional>

#include "Client/Mission/MsCliSummary.h"
#include "test/App/Start.h"

inline const fs::path kSample = fs::read_symlink("/proc/self/exe").parent_path() / "../../sample";

class Player : public Computer {
public:
    Player(QmServers& servers, std::string account, std::string character, const std::vector<std::string>& more = {})
        : Computer(account, "800x600x24"), m_servers(servers), m_account(account), m_character(character) {
        Install();
        UsePort(servers.port);
        Start(more);
    }
    void Start(std::vector<std::string> more = {}) {
        setenv("QM_PROBLEMS", ProblemsPath().c_str(), 1);
        setenv("QM_PICTURES", PicturesPath().c_str(), 1);
        more.insert(more.begin(), {"-email", m_account + "@example.com"});
        m_process = LaunchWith(more);
    }
    void StartAsKnown() { m_process = Launch(); }  // for when the game has already saved the account's name

    // The problems that the game has logged.
    std::string Problems() const { return Read(ProblemsPath()); }
    double PicturesSeen() const { return double(fs::file_size(PicturesPath())); }
    pid_t Process() const { return m_process; }

    void Use(const std::string& actions) {
        SitDown();
        m_screen.Use("search --onlyvisible --name Quellmark windowfocus " + actions);
    }
    // Repeats the actions until the game server's log says that the character has done `deed`.
    std::string Do(const std::string& actions, const std::string& deed) {
        return Until(m_servers, (m_character + ' ' + deed).c_str(), [&] { Use(actions); });
    }

    void LogIn() {
        Until(m_servers, (m_account + "@example.com has logged in").c_str(), [&] {
            Use("key ctrl+a type quellmark");
            Use("key Return");
        });
    }
    void SetOut() {
        LogIn();
        Do("key Return", "is on the way");
    }
    void Enter() {
        SetOut();
        Arrive(55);
    }
    // Returns to the world after a lost connection, past all messages and questions.
    void ComeBack() {
        Until(m_servers, (m_character + " is on the way").c_str(), [&] {
            Use("key ctrl+a type quellmark");
            Use("key Return");
        });
        Arrive(55);
    }
    void Arrive(int map) {
        m_servers.WaitFor(m_character + " has entered map " + std::to_string(map));
        // Presses Escape until the client reports that the character stands still. By then, the loading screen has
        // closed, and so has the chat, which keys for the login may have opened. A few steps would show this, too, but
        // on a busy machine they could lead far away.
        Do("key Escape", "sends 75");
    }
    // Tries again if the server doesn't hear the line. On a busy machine, the chat can open too late for the first
    // letters.
    void Say(const std::string& line) {
        Until(m_servers, (m_character + " sends 103").c_str(), [&] {
            Use("key Escape sleep 0.2 key Return sleep 0.5");
            std::istringstream words(line);
            for (std::string word; words >> word;) {
                Use("type " + word);
                if (!words.eof()) Use("key space");
            }
            Use("key Return");
        });
    }
    void Travel(int map) {
        Until(m_servers, (m_character + " has left").c_str(), [&] {
            Use("key Escape sleep 0.2 key Return sleep 0.5 type /travel");
            Use("key space type " + std::to_string(map));
            Use("key Return");
        });
        Arrive(map);
    }
    std::string ReadChat() {
        for (;;) {  // tries again, because letters can get lost on a busy machine
            Say("/scene developer");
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
    // Quits the game, and expects it to have logged no problems except `causes`, which the test provoked, and a few
    // harmless ones.
    void GoHome(std::vector<std::string> causes = {}) {
        EXPECT_EQ(Quit(), 0);
        causes.insert(causes.end(), {"OnAccountLogin err=",  // a second Return cancels the first login
                                     "Portal forced off",    // the sample world has no portal
                                     // The other problems come from delays on a busy machine.
                                     "queue congestion", "silent for too long", "Retrying auth server connection"});
        std::istringstream problems(Problems());
        for (std::string line; std::getline(problems, line);)
            EXPECT_TRUE(std::ranges::any_of(causes, [&](const std::string& cause) {
                return line.find(cause) != line.npos;
            })) << line;
    }
    std::vector<uintmax_t> PictureSizes() const {  // the screenshots' file sizes
        std::vector<uintmax_t> sizes;
        for (const auto& file : fs::recursive_directory_iterator(m_folder))
            if (file.path().parent_path().filename() == "Screens") sizes.push_back(file.file_size());
        return sizes;
    }

private:
    fs::path ProblemsPath() const { return m_folder / "problems"; }
    fs::path PicturesPath() const { return m_folder / "pictures"; }

    QmServers& m_servers;
    const std::string m_account, m_character;
    pid_t m_process;
};

class Road : public ::testing::Test {
protected:
    Road() { fs::copy_file(kSample / "accounts.ini", m_accounts); }
    ~Road() override { fs::remove(m_accounts); }

    // Replaces the servers that are running, on the same port.
    QmServers& StartServers(const std::string& setting = "Game.firstMap=1",
                            const std::string& more = "Game.firstMap=1") {
        const uint16_t port = m_servers ? m_servers->port : 0;
        return m_servers.emplace(std::vector<std::string>{
            kSample / "servers.ini", "Listen.port=" + std::to_string(port),
            "Files.content=" + (kSample / "content").string(), "Accounts.file=" + m_accounts.string(),
            "Game.scenes=" + (kSample / "scenes").string(), "Login.motd=" + (kSample / "news.ini").string(),
            "Game.trace=65,66,68,74,75,95,99,103", setting, more});
    }

    // The character's summary, as the login server has stored it.
    MsCharacterSummary LastSeen(const std::string& character) const {
        std::string accounts = Read(m_accounts);
        std::erase(accounts, '\0');
        const std::string key = "summary=";
        const size_t begin = accounts.find(key, accounts.find("[Character " + character)) + key.size();
        std::vector<uint8_t> bytes;
        for (size_t i = begin; isxdigit(accounts[i]); i += 2)
            bytes.push_back(uint8_t(std::stoul(accounts.substr(i, 2), nullptr, 16)));
        return MsCliSummaryRead(bytes).value_or(MsCharacterSummary{});
    }

    std::optional<QmServers> m_servers;

private:
    const fs::path m_accounts = fs::temp_directory_path() / ("accounts." + std::to_string(getpid()));
};
