// Players of the sample world, each at a computer of his own, with real keys and a real mouse.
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
    void StartAsKnown() { m_process = Launch(); }  // by the name that the game has saved

    // What the game's log says beyond notices.
    std::string Problems() const { return Read(ProblemsPath()); }
    double PicturesSeen() const { return double(fs::file_size(PicturesPath())); }
    pid_t Process() const { return m_process; }

    void Use(const std::string& actions) {
        SitDown();
        m_screen.Use("search --onlyvisible --name Quellmark windowfocus " + actions);
    }
    // Until the game server tells this of the character.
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
    // Through whatever the game asks and tells after a loss.
    void ComeBack() {
        Until(m_servers, (m_character + " is on the way").c_str(), [&] {
            Use("key ctrl+a type quellmark");
            Use("key Return");
        });
        Arrive(55);
    }
    void Arrive(int map) {
        m_servers.WaitFor(m_character + " has entered map " + std::to_string(map));
        // She would stop, and tells where she is: the loading screen is gone, and so is the chat, if keys that were
        // meant for the login have opened it. Steps could take her far on a busy machine.
        Do("key Escape", "sends 75");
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
    void Travel(int map) {
        Until(m_servers, (m_character + " has left").c_str(), [&] {
            Use("key Escape sleep 0.2 key Return sleep 0.5 type /travel");
            Use("key space type " + std::to_string(map));
            Use("key Return");
        });
        Arrive(map);
    }
    std::string ReadChat() {
        for (;;) {  // a busy machine can miss letters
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
    // A journey's end. The game's log has no problems but those that the journey caused on purpose.
    void GoHome(std::vector<std::string> causes = {}) {
        EXPECT_EQ(Quit(), 0);
        causes.insert(causes.end(), {"OnAccountLogin err=",  // a second Return takes the first one back
                                     "Portal forced off",    // the sample world has none
                                     // What a busy machine is late with.
                                     "queue congestion", "silent for too long", "Retrying auth server connection"});
        std::istringstream problems(Problems());
        for (std::string line; std::getline(problems, line);)
            EXPECT_TRUE(std::ranges::any_of(causes, [&](const std::string& cause) {
                return line.find(cause) != line.npos;
            })) << line;
    }
    std::vector<uintmax_t> PictureSizes() const {  // of the screenshots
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

    // In the place of those that run, and on their port.
    QmServers& StartServers(const std::string& setting = "Game.firstMap=1",
                            const std::string& more = "Game.firstMap=1") {
        const uint16_t port = m_servers ? m_servers->port : 0;
        return m_servers.emplace(std::vector<std::string>{
            kSample / "servers.ini", "Listen.port=" + std::to_string(port),
            "Files.content=" + (kSample / "content").string(), "Accounts.file=" + m_accounts.string(),
            "Game.scenes=" + (kSample / "scenes").string(), "Login.motd=" + (kSample / "news.ini").string(),
            "Game.trace=65,66,68,74,75,95,99,103", setting, more});
    }

    // As the login server keeps a character.
    MsSummary LastSeen(const std::string& character) const {
        std::string accounts = Read(m_accounts);
        std::erase(accounts, '\0');
        const std::string key = "summary=";
        const size_t begin = accounts.find(key, accounts.find("[Character " + character)) + key.size();
        std::vector<uint8_t> bytes;
        for (size_t i = begin; isxdigit(accounts[i]); i += 2)
            bytes.push_back(uint8_t(std::stoul(accounts.substr(i, 2), nullptr, 16)));
        return MsCliSummaryRead(bytes).value_or(MsSummary{});
    }

    std::optional<QmServers> m_servers;

private:
    const fs::path m_accounts = fs::temp_directory_path() / ("accounts." + std::to_string(getpid()));
};
