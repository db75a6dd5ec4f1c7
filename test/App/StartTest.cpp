// The whole program, from its start to its end. The copies of the game that these tests start are this program, too.
#include <arpa/inet.h>
#include <dlfcn.h>

#include "App/MainCli.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Product.h"
#include "Net/File/FcApi.h"
#include "Net/Msg/Msg.h"
#include "Settings/Param.h"
#include "sample/servers/Common/SampleKey.h"
#include "test/App/Start.h"

namespace {

TEST_F(Start, FetchesTheContentOnce) {
    Install();
    QmServers servers({Content()});
    UsePort(servers.port);
    EXPECT_EQ(Wait(Launch("-image")), 0);
    servers.WaitFor("gone");
    EXPECT_NE(servers.log.find("file 175192,"), std::string::npos) << servers.log;
    servers.log.clear();
    EXPECT_EQ(Wait(Launch("-image")), 0);
    servers.WaitFor("gone");
    EXPECT_EQ(servers.log.find("bytes"), std::string::npos) << servers.log;
}

TEST_F(Start, AcceptsOnlyANewerProgramSignedWithTheAnnouncedNumber) {
    Install();
    constexpr uint32_t kOwn = BuildNumber(), kUnsigned = 0;
    const struct {
        const char* what;
        uint32_t announced, signedAs;
        bool isFetched, isTaken;
        bool hasKey = true;  // the program knows the publisher's key, without which it accepts no new version
    } cases[] = {
        {"newer, for a build without a key", kOwn + 2, kOwn + 2, false, false, false},
        {"unsigned", kOwn + 2, kUnsigned, true, false},
        {"mismatched", kOwn + 2, kOwn + 1, true, false},
        {"equal", kOwn, kOwn, false, false},
        {"lower", kOwn - 1, kOwn - 1, false, false},
        {"newer, under the number that was refused", kOwn + 2, kOwn + 2, true, true},
    };
    for (const auto& [what, announced, signedAs, isFetched, isTaken, hasKey] : cases) {
        if (hasKey)
            unsetenv("QM_KEYLESS");
        else
            setenv("QM_KEYLESS", "1", true);
        const std::string program = NewProgram(signedAs);
        QmServers servers({Content(), "Files.client=" + std::to_string(ProductFileId(announced))});
        UsePort(servers.port);
        EXPECT_EQ(Wait(Launch("-image")), 0);
        servers.WaitFor("gone");
        const size_t fetched = servers.log.find("file 4102,");
        EXPECT_EQ(fetched != std::string::npos, isFetched) << what << servers.log;
        EXPECT_EQ(servers.log.find("file 4102,", fetched + 1), std::string::npos) << what << servers.log;
        EXPECT_EQ(Read(m_folder / "Qm.tmp"), isTaken ? program : "") << what;
    }
}

// The publisher may go back to an old program, and sign it with a new number. Only that number counts.
TEST_F(Start, AnOldProgramWithANewNumberIsUpToDate) {
    Install();
    constexpr uint32_t kNewNumber = BuildNumber() + 3;
    const fs::path program = m_folder / "Qm.exe", copy = m_folder / "copy";
    fs::copy_file(program, copy);
    fs::rename(copy, program);
    const std::vector<uint8_t> trailer = OsPatchMakeSignedCopy({}, kNewNumber, kSecretKey);
    std::ofstream(program, std::ios::app | std::ios::binary) << std::string(trailer.begin(), trailer.end());
    NewProgram(kNewNumber);
    QmServers servers({Content(), "Files.client=" + std::to_string(ProductFileId(kNewNumber))});
    UsePort(servers.port);
    EXPECT_EQ(Wait(Launch("-image")), 0);
    servers.WaitFor("gone");
    EXPECT_EQ(servers.log.find("file 4102,"), std::string::npos) << servers.log;
}

TEST_F(Start, FetchesADamagedProgramAgain) {
    Install();
    const uint32_t id = ProductFileId(BuildNumber() + 1);
    const std::string program = NewProgram(BuildNumber() + 1);
    std::string noise;  // doesn't compress, so the archive stores it as it is
    for (uint32_t i = 0; i < 4000; ++i) noise += char(i * i >> 5);
    UseArchive(m_folder / "Qm.dat", [&] {  // as if an earlier run had fetched it
        FileSave(FileIdToName(id), noise.data(), uint32_t(noise.size()));
        ExeFileArchiveAlias(FileGetArchiveObject(nullptr), kFcClientProgram, id);
    });
    QmServers servers({Content(), "Files.client=" + std::to_string(id)});
    UsePort(servers.port);
    const std::string archive = Read(m_folder / "Qm.dat");
    const size_t at = archive.find(noise.substr(2000, 100));
    ASSERT_NE(at, archive.npos);
    std::fstream(m_folder / "Qm.dat", std::ios::in | std::ios::out | std::ios::binary).seekp(at) << "damage";
    EXPECT_EQ(Wait(Launch("-image")), 0);
    servers.WaitFor("gone");
    EXPECT_NE(servers.log.find("file 4102,"), std::string::npos) << servers.log;
    EXPECT_EQ(Read(m_folder / "Qm.tmp"), program);
}

// The player installs the library, and starts the game again.
TEST_F(Start, KeepsANewProgramForWhichALibraryIsMissing) {
    Install();
    constexpr uint32_t kNew = BuildNumber() + 1;
    std::string program = Read("/bin/true");
    program.replace(program.find("libc.so.6"), 9, "libc.so.x");
    NewProgram(kNew, program);
    QmServers servers({Content(), "Files.client=" + std::to_string(ProductFileId(kNew))});
    UsePort(servers.port);
    for (const bool isFetched : {true, false}) {
        servers.log.clear();
        servers.Hang();  // the program arrives while the window shows the progress
        const pid_t process = Launch();
        m_screen.Use("search --sync --onlyvisible --name Quellmark");
        servers.GoOn();
        EXPECT_EQ(Wait(process), 1);
        servers.WaitFor("gone");
        EXPECT_EQ(servers.log.find("file 4102,") != std::string::npos, isFetched) << servers.log;
    }
}

TEST_F(Start, WaitsWhileContentKeepsArrivingDamaged) {
    Install();
    constexpr uint32_t kFile = 20000;  // only fetched with -image
    std::ofstream(m_folder / "content" / std::to_string(kFile)) << "content";
    QmServers servers(
        {Content(), "Files.fault=checksum", "Files.faultFile=" + std::to_string(kFile), "Files.faults=3"});
    UsePort(servers.port);
    EXPECT_EQ(Wait(Launch("-image")), 0);
    UseArchive(m_folder / "Qm.dat", [] { EXPECT_TRUE(FileArchiveHasStream(nullptr, kFile, 0)); });
}

TEST_F(Start, InstallsTheProgramThatTheServersHave) {
    if (fs::space(m_folder).available < 4'000'000'000) GTEST_SKIP() << "too little room for the game";
    const std::string program = NewProgram(BuildNumber());
    const fs::path release = m_folder / "release";
    fs::rename(m_folder / "content/4102", release);
    QmServers servers({Content(), "Files.program=" + release.string()});
    UsePort(servers.port);
    pid_t process = Launch();
    m_screen.Use("search --sync --onlyvisible --name Quellmark");
    int status;
    while (waitpid(process, &status, WNOHANG) == 0) {  // the player agrees to everything
        m_screen.Use("key Return");
        usleep(100'000);
    }
    EXPECT_EQ(status, 0);
    EXPECT_NE(Read(m_folder / "quellmark/registry").find("Path=\"" + (m_folder / "Qm.exe").string()),
              std::string::npos);
    EXPECT_EQ(Read(m_folder / "Qm.tmp"), program);
}

TEST_F(Start, InstallsContentFromAllDiscs) {
    Install();
    fs::create_directories(m_folder / "disc/data");
    for (uint32_t disc : {1, 2}) {
        UseArchive(m_folder / (disc == 1 ? "disc/data/Qm.dat" : "disc/data/Qm2.dat"), [disc] {
            HFile file = FileOpenId(6000 + disc, kFileWrite);
            FileSetData(file, "disc", 4);
            HandleClose(file);
        });
    }
    QmServers servers({Content()});
    UsePort(servers.port);
    pid_t process = Launch("-update", "-image");
    int status;
    for (int disc = 1; waitpid(process, &status, WNOHANG) == 0; disc = 3 - disc) {  // the player swaps the discs
        std::ofstream(m_folder / "disc/next.ini") << "[CDROM]\nDisc = " << disc << ", 2\nChapter = 3\n";
        fs::rename(m_folder / "disc/next.ini", m_folder / "disc/CDROM.ini");
        usleep(700'000);
    }
    EXPECT_EQ(status, 0);
    UseArchive(m_folder / "Qm.dat", [] {
        for (uint32_t id : {6001, 6002, 13290}) EXPECT_TRUE(FileArchiveHasStream(nullptr, id, 0)) << id;
    });
    EXPECT_NE(Read(m_folder / "quellmark/registry").find("Chapter 3"), std::string::npos);
}

TEST_F(Start, EndsAtOnceWhenItIsToldTo) {
    Install();
    // A terminal that closes can tell its programs twice.
    for (const std::vector<int>& signals : {std::vector{SIGTERM}, {SIGHUP, SIGHUP}}) {
        pid_t process = Launch();
        m_screen.Use("search --sync --onlyvisible --name Quellmark");
        for (int signal : signals) {
            kill(process, signal);
            usleep(1000);
        }
        EXPECT_EQ(Wait(process), 0) << signals[0];
    }
    const fs::perms rights = fs::status(m_folder / "Qm.dat").permissions();
    EXPECT_EQ(rights & fs::perms::others_all, fs::perms::none) << "other users could read the key to the running game";
}

// The archive must not get the descriptor of a closed standard output, because libraries would write into it.
TEST_F(Start, HasStandardStreamsHoweverItIsStarted) {
    Install();
    const std::string program = m_folder / "Qm.exe";
    const pid_t process = fork();
    if (process == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        for (int handle : {0, 1, 2}) close(handle);
        execl(program.c_str(), program.c_str(), nullptr);
        _exit(127);
    }
    m_screen.Use("search --sync --onlyvisible --name Quellmark");
    for (const char* handle : {"1", "2"})
        EXPECT_EQ(fs::read_symlink(fs::path("/proc") / std::to_string(process) / "fd" / handle), "/dev/null");
    kill(process, SIGTERM);
    EXPECT_EQ(Wait(process), 0);
}

// The game sends its mail to a fixed port. If another program is using this port, the test is skipped.
TEST_F(Start, OffersToMailACrashReport) {
    const sockaddr_in address = {AF_INET, htons(ProductPort()), {inet_addr("127.0.0.9")}, {}};
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0), isOn = 1;
    setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &isOn, sizeof isOn);
    if (bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof address)) GTEST_SKIP() << "no port";
    listen(listener, 1);
    Install();
    const pid_t process = Launch();
    m_screen.Use("search --sync --onlyvisible --name Quellmark");
    kill(process, SIGSEGV);
    EXPECT_EQ(Wait(process), 1);
    auto mail = std::async(std::launch::async, [&] {
        char first = 0;
        const int peer = accept(listener, nullptr, nullptr);
        recv(peer, &first, 1, 0);
        close(peer);
        return int(first);
    });
    do m_screen.Use("search --onlyvisible --name Quellmark windowfocus keydown alt key s sleep 0.5 keyup alt");
    while (mail.wait_for(std::chrono::seconds(1)) != std::future_status::ready);
    EXPECT_EQ(mail.get(), 8);
    close(listener);
}

}  // namespace

// Writes the problems that the game logs into a file, for tests that check them. The environment variable QM_PROBLEMS
// holds the file's path.
static void WriteProblem(int level, const char16_t* text) {
    if (level < kLogProblem) return;
    static std::ofstream s_file(getenv("QM_PROBLEMS"), std::ios::app);
    s_file << fs::path(text).string() << std::endl;
}

// Replaces SDL's function, and adds a byte to a file for each frame, so that tests can count frames. The environment
// variable QM_PICTURES holds the file's path.
struct SDL_Window;
extern "C" void SDL_GL_SwapWindow(SDL_Window* window) {
    static const auto s_show = reinterpret_cast<decltype(&SDL_GL_SwapWindow)>(dlsym(RTLD_NEXT, "SDL_GL_SwapWindow"));
    s_show(window);
    if (!getenv("QM_PICTURES")) return;
    static std::ofstream s_file(getenv("QM_PICTURES"), std::ios::app);
    s_file.put('.').flush();
}

int main(int argc, char** argv) {
    if (fs::path(argv[0]).filename() == "Qm.exe") {
        MsgSetServerKey(kSamplePublicKey);
        OsPatchSetPublicKey(getenv("QM_KEYLESS") ? HostSignatureKey() : HostPublicKey(kSecretKey));
        for (const auto& [id, variable] : {std::pair(kParamRecord, "QM_RECORD"), {kParamPlayback, "QM_PLAYBACK"}})
            if (const char* path = getenv(variable))  // the command line has no options for recordings
                std::ranges::copy(fs::path(path).u16string(), const_cast<char16_t*>(ParamGetString(id)));
        if (getenv("QM_PROBLEMS")) LogAddCallback(WriteProblem);
        return MainRunClient(argc, argv);
    }
    ::testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
