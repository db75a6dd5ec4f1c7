// What can happen in an evening of play: random keys and clicks, broken files, power cuts, and many travels. One seed
// determines all that is random. QM_SEED sets another one, and QM_SECONDS makes each test run longer:
//     QM_SEED=7 QM_SECONDS=1800 build/check/test-App --gtest_filter=Evening.*
#include <random>

#include "test/App/Player.h"

namespace {

using Clock = std::chrono::steady_clock;

uint32_t Setting(const char* name, uint32_t usual) {
    const char* text = getenv(name);
    return text ? uint32_t(std::stoul(text)) : usual;
}

class Chance {
public:
    uint32_t Below(uint32_t end) { return m_random() % end; }
    template <class Things>
    const auto& OneOf(const Things& things) {
        return things[Below(uint32_t(std::size(things)))];
    }

private:
    std::mt19937 m_random{Setting("QM_SEED", 1)};
};

// Types the text as single keys, because xdotool's "type" would take the actions after it as text, too.
std::string Keys(const std::string& text) {
    std::string keys = " key";
    for (char letter : text) keys += letter == ' ' ? " space" : letter == '/' ? " slash" : std::string{' ', letter};
    return keys + " Return";
}

// Someone who tries every key and button, and knows a few commands.
class Monkey {
public:
    explicit Monkey(Chance& chance) : m_chance(chance) {}

    std::string Act() {
        std::string actions;
        for (int i = 0; i < 12; ++i) actions += ActOnce();
        return actions;
    }

private:
    static constexpr const char* kKeys[] = {
        "a",     "b",    "c",   "d",    "e",     "f",      "g",      "h",     "i",     "j",      "k",
        "l",     "m",    "n",   "o",    "p",     "q",      "r",      "s",     "t",     "u",      "v",
        "w",     "x",    "y",   "z",    "0",     "1",      "2",      "3",     "4",     "5",      "6",
        "7",     "8",    "9",   "F1",   "F2",    "F3",     "F4",     "F5",    "F6",    "F7",     "F8",
        "F9",    "F10",  "F11", "F12",  "Tab",   "Return", "Escape", "space", "Up",    "Down",   "Left",
        "Right", "Home", "End", "Next", "Prior", "minus",  "equal",  "comma", "slash", "Delete", "grave"};
    static constexpr const char* kModifiers[] = {"", "", "", "", "", "shift+", "ctrl+", "alt+"};
    static constexpr const char* kWords[] = {"/travel 2",      "/travel 55",    "/scene party",   "/scene townsfolk",
                                             "/scene stylist", "/scene skills", "/scene guard",   "/scene tournaments",
                                             "/loot",          "/give staff",   "/scene storage", "quellmark"};
    static constexpr const char* kSizes[] = {"800 600", "640 480", "700 560", "400 600"};

    std::string Place() {
        return " mousemove " + std::to_string(m_chance.Below(800)) + ' ' + std::to_string(m_chance.Below(600));
    }
    std::string ActOnce() {
        const uint32_t choice = m_chance.Below(100);
        if (choice < 40) return std::string(" key ") + m_chance.OneOf(kModifiers) + m_chance.OneOf(kKeys);
        if (choice < 50) {
            const std::string key = m_chance.OneOf(kKeys);
            return " keydown " + key + " sleep 0.2 keyup " + key;
        }
        if (choice < 75) return Place() + " click " + std::to_string(1 + m_chance.Below(5));
        if (choice < 82) return Place() + " click --repeat 2 1";
        if (choice < 92) return Place() + " mousedown 1" + Place() + " sleep 0.1" + Place() + " mouseup 1";
        if (choice < 94) return std::string(" windowsize ") + m_chance.OneOf(kSizes);
        return " key Return" + Keys(m_chance.OneOf(kWords));
    }

    Chance& m_chance;
};

class Evening : public Road {
protected:
    // Returns whether the test has run for long enough. The time counts from the first call.
    bool IsOver() {
        if (!m_start) m_start = Clock::now();
        return Clock::now() - *m_start > std::chrono::seconds(Setting("QM_SECONDS", 20));
    }

    static void ExpectHealth(const Player& player, int status) {
        EXPECT_EQ(status, 0) << player.Problems() << Read(player.m_folder / PUBLISHER ".log");
    }
    // Returns whether the game is still running. If the monkey has hit the game's close button, the game must have
    // ended cleanly.
    static bool IsRunning(const Player& player) {
        int status;
        if (waitpid(player.Process(), &status, WNOHANG) == 0) return true;
        ExpectHealth(player, status);
        return false;
    }
    static void End(const Player& player) {
        kill(player.Process(), SIGTERM);
        int status;
        waitpid(player.Process(), &status, 0);
        // SIGTERM may kill a game that has just started, because it doesn't handle the signal yet.
        if (!WIFSIGNALED(status) || WTERMSIG(status) != SIGTERM) ExpectHealth(player, status);
    }

    Chance chance;

private:
    std::optional<Clock::time_point> m_start;
};

// If the monkey closes the game, or doesn't play for a minute, the test starts the game again.
TEST_F(Evening, SurvivesRandomInput) {
    constexpr std::chrono::seconds kLost(60);
    QmServers& servers = StartServers();
    Player ada(servers, "player", "Ada Lovelock");
    ada.Enter();
    auto lastPlayed = Clock::now();
    for (Monkey monkey(chance); !IsOver() && !HasFailure();) {
        ada.Use(monkey.Act());
        if (servers.SkipLog("sends ")) lastPlayed = Clock::now();
        const bool runs = IsRunning(ada);
        if (runs && Clock::now() - lastPlayed < kLost) continue;
        if (runs) End(ada);
        ada.Start({"-password", "quellmark", "-character", "Ada Lovelock"});
        servers.WaitFor("has logged in");
        ada.Do("key Return", "is on the way");
        lastPlayed = Clock::now();
    }
    End(ada);
}

// The game runs on when files are missing or damaged. If it can't do without one of them, it says so and exits.
TEST_F(Evening, SurvivesBrokenFiles) {
    constexpr int kRounds = 5;
    constexpr std::chrono::seconds kLongest(150);
    std::vector<std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(kSample / "content"))
        if (const uint32_t id = uint32_t(strtoul(entry.path().filename().c_str(), nullptr, 10)))
            files.push_back(std::to_string(id));
    std::ranges::sort(files);
    while (!IsOver() && !HasFailure()) {
        std::string broken = chance.OneOf(files);
        for (int more = 0; more < 3; ++more) broken += ',' + chance.OneOf(files);
        constexpr const char* kWays[][2] = {
            {"Files.lacks=", "Files.fault="},
            {"Files.faultFile=", "Files.fault=torn"},
            {"Files.faultFile=", "Files.fault=changed"},
        };
        const auto& [which, fault] = chance.OneOf(kWays);
        SCOPED_TRACE(std::string(fault) + " " + which + broken);
        QmServers& servers = StartServers(which + broken, fault);
        Player ada(servers, "player", "Ada Lovelock");
        const auto end = Clock::now() + kLongest;  // without the forms, for example, nobody can log in
        bool isInWorld = false;
        // A round ends when the character has walked, or the game has exited.
        for (int rounds = 0; rounds < kRounds && Clock::now() < end;) {
            const std::string logInAndPlay = Keys("quellmark") + " sleep 0.5 key Return";
            // In the world, these keys open windows. Escape first closes the chat, which would take them all.
            ada.Use((isInWorld ? "key Escape" : "key ctrl+a") + logInAndPlay +
                    " w keydown w sleep 0.5 keyup w key i k c space");
            const std::string log = servers.ReadLog();
            if (log.find("lacks the map") != log.npos) break;  // without it, nobody can walk
            if (log.find("has entered map") != log.npos) isInWorld = true;
            if (log.find("sends 65") != log.npos) ++rounds;
            if (IsRunning(ada)) continue;
            ++rounds;
            ada.Start();
            isInWorld = false;
        }
        End(ada);
    }
}

// Whenever the game is killed, it starts again, and still has what it had saved.
TEST_F(Evening, SurvivesPowerCuts) {
    QmServers& servers = StartServers();
    Player ada(servers, "player", "Ada Lovelock");
    do {
        const auto end = Clock::now() + std::chrono::milliseconds(chance.Below(12'000));
        while (Clock::now() < end) ada.Use("key ctrl+a" + Keys("quellmark") + " key Return w sleep 0.3");
        kill(ada.Process(), SIGKILL);
        Computer::Wait(ada.Process());
        ada.Start();
        servers.SkipLog();
    } while (!IsOver());
    ada.Enter();
    ExpectHealth(ada, ada.Quit());
    ada.StartAsKnown();
    ada.Enter();
    ExpectHealth(ada, ada.Quit());
}

// The game's clock first wraps around when the machine's milliseconds reach a multiple of 2^16, so within 66 seconds.
Clock::time_point NextWrap() {
    constexpr std::chrono::milliseconds kPeriod(0x10000);
    const auto now = Clock::now().time_since_epoch();
    return Clock::time_point(now - now % kPeriod + kPeriod);
}

TEST_F(Evening, PlaysOnWhileTheClockWraps) {
    constexpr std::chrono::seconds kWayToTheField(45), kAround(3);
    QmServers& servers = StartServers();
    if (NextWrap() - Clock::now() < kWayToTheField) std::this_thread::sleep_until(NextWrap());
    const auto wrap = NextWrap();
    Player ada(servers, "player", "Ada Lovelock");
    ada.Enter();
    if (Clock::now() < wrap) ada.Travel(2);
    if (Clock::now() > wrap - kAround) GTEST_SKIP() << "the machine is too busy";
    std::this_thread::sleep_until(wrap - kAround);
    ada.Do("key 1", "sends 74");
    ada.Do("keydown w", "sends 65");
    std::this_thread::sleep_until(wrap + kAround);
    ada.Use("keyup w");
    ada.Do("key 1 sleep 1", "sends 74");  // the skill has recharged
    ada.Do("keydown w sleep 0.5 keyup w", "sends 65");
    ada.Say("Ahoy");
    ada.Travel(55);
    ada.GoHome();
}

struct Burden {
    double megabytes, files, seconds;  // `seconds`: processor time per frame while the character stands idle
};
Burden Weigh(const Player& player) {
    const fs::path about = "/proc/" + std::to_string(player.Process());
    auto secondsUsed = [&] {
        const std::string stat = Read(about / "stat");
        std::istringstream words(stat.substr(stat.rfind(')') + 2));
        std::string skipped;
        for (int i = 0; i < 11; ++i) words >> skipped;
        double user, system;
        words >> user >> system;
        return (user + system) / double(sysconf(_SC_CLK_TCK));
    };
    sleep(3);  // lets the game finish what it does after a travel
    const double before = secondsUsed(), picturesBefore = player.PicturesSeen();
    sleep(4);
    const double used = secondsUsed() - before, pictures = player.PicturesSeen() - picturesBefore;
    double pages, resident;
    std::istringstream(Read(about / "statm")) >> pages >> resident;
    const auto files = std::distance(fs::directory_iterator(about / "fd"), {});
    return {resident * 4096 / 1e6, double(files), used / pictures};
}

// With QM_TRAVELS=50, this test takes as long as a real evening.
TEST_F(Evening, UsesNoMoreResourcesAfterManyTravels) {
    setenv("ASAN_OPTIONS", "quarantine_size_mb=1", 1);
    QmServers& servers = StartServers();
    Player ada(servers, "player", "Ada Lovelock");
    ada.Enter();
    std::optional<Burden> first;
    const uint32_t travels = Setting("QM_TRAVELS", 8), rest = std::max(travels / 5, 4u);
    for (uint32_t travel = 0; travel < travels; ++travel) {
        const int map = travel % 2 ? 55 : 2;
        ada.Travel(map);
        if (travel == 3) first = Weigh(ada);  // the caches are full by now
        if (travel % rest == rest - 1 && map == 55) {
            ada.Do("key F12 sleep 1 key Return", "has left");
            ada.Enter();
        }
        servers.SkipLog();
    }
    const Burden last = Weigh(ada);
    RecordProperty("burden", std::to_string(first->megabytes) + " MB, then " + std::to_string(last.megabytes));
    EXPECT_LT(last.megabytes, first->megabytes * 1.1 + 5);
    EXPECT_LE(last.files, first->files);
    EXPECT_LT(last.seconds, first->seconds * 1.5 + 0.0025);
    ExpectHealth(ada, ada.Quit());
}

}  // namespace
