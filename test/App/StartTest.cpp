// The whole program, from its start to its end. The copies that are started here are this program too.
#include <gtest/gtest.h>

#include <fstream>

#include "App/MainCli.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Archive/Profile.h"
#include "Platform/Install/OsPatch.h"
#include "test/Host/Screen.h"
#include "test/QmServers.h"

namespace fs = std::filesystem;

namespace {

constexpr HostKeyBytes kSecretKey = {1, 2, 3};

std::string Read(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// A player's computer with the program and some file servers.
class Start : public ::testing::Test {
protected:
    Start() {
        fs::create_directories(m_folder / "content");
        fs::create_directories(m_folder / "quellmark");
        fs::copy_file(fs::read_symlink("/proc/self/exe"), m_folder / "Qm.exe");
        for (const char* name : {"13290", "175191", "175192"}) std::ofstream(m_folder / "content" / name) << name;
        std::ofstream(m_folder / "hosts") << "127.0.0.1 File1.quellmark.example\n";
        setenv("QM_HOSTS", (m_folder / "hosts").c_str(), 1);
        for (const char* variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_DOCUMENTS_DIR", "XDG_RUNTIME_DIR"})
            setenv(variable, m_folder.c_str(), 1);
    }
    ~Start() override { fs::remove_all(m_folder); }

    std::string Content() const { return "Files.content=" + (m_folder / "content").string(); }
    // A new version of the program, which does nothing.
    std::string NewProgram(bool isSigned) {
        std::string program = Read("/bin/true");
        std::vector<uint8_t> file(program.begin(), program.end());
        if (isSigned) file = OsPatchSign(file, kSecretKey);
        program.assign(file.begin(), file.end());
        std::ofstream(m_folder / "content/4102", std::ios::binary) << program;
        return program;
    }

    void Install() {
        std::ofstream(m_folder / "quellmark/registry")
            << "[Software/Tovrenic/Quellmark]\nPath=\"" << (m_folder / "Qm.exe").string() << "\"\n"
            << "CD=\"" << (m_folder / "disc/data").string() << "\"\n";
    }
    template <class Use>
    static void UseArchive(const fs::path& path, Use use) {
        HArchive archive = FileArchiveOpen(path.u16string().c_str(), kFileRead | kFileWrite);
        FileArchiveSetDefault(archive);
        use();
        HandleClose(archive);
        ExeFileWaitIo(1);
    }
    // The archive tells where the servers were found the last time.
    void UsePort(uint16_t port) {
        UseArchive(m_folder / "Qm.dat", [port] {
            HProfile settings = ProfileCreate();
            ProfileSetUInt(settings, u"File", u"ClientPort", port);
            ProfileSaveFile(settings, FileIdToName(1));
            HandleClose(settings);
        });
    }

    pid_t Launch(const char* argument = nullptr, const char* another = nullptr) {
        const std::string program = m_folder / "Qm.exe";
        pid_t process = fork();
        if (process == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            execl(program.c_str(), program.c_str(), argument, another, nullptr);
            _exit(127);
        }
        return process;
    }
    static int Wait(pid_t process) {
        int status = 0;
        waitpid(process, &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    const fs::path m_folder = fs::temp_directory_path() / ("start." + std::to_string(getpid()));
    Screen m_screen;
};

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

TEST_F(Start, TakesANewProgramWhenItIsSigned) {
    Install();
    for (bool isSigned : {false, true}) {
        const std::string program = NewProgram(isSigned);
        QmServers servers({Content(), "Files.client=" + std::to_string(0x2000000 + isSigned)});
        UsePort(servers.port);
        EXPECT_EQ(Wait(Launch("-image")), 0);
        servers.WaitFor("gone");
        EXPECT_EQ(servers.log.find("file 175192,") != std::string::npos, !isSigned) << servers.log;
        EXPECT_EQ(Read(m_folder / "Qm.tmp"), isSigned ? program : "");
    }
}

TEST_F(Start, FetchesADamagedProgramAgain) {
    Install();
    std::string program;
    for (uint32_t i = 0; i < 4000; ++i) program += char(i * i >> 5);
    std::ofstream(m_folder / "content/4102", std::ios::binary) << program;
    QmServers servers({Content(), "Files.client=33554432"});
    UsePort(servers.port);
    for (int time = 0; time < 2; ++time) {
        servers.log.clear();
        EXPECT_EQ(Wait(Launch("-image")), 0);
        servers.WaitFor("gone");
        EXPECT_NE(servers.log.find("file 4102,"), std::string::npos) << servers.log;
        std::string archive = Read(m_folder / "Qm.dat");
        size_t at = archive.find(program.substr(2000, 100));
        ASSERT_NE(at, archive.npos);
        std::fstream(m_folder / "Qm.dat", std::ios::in | std::ios::out | std::ios::binary).seekp(at) << "damage";
    }
}

TEST_F(Start, InstallsTheProgramThatTheServersHave) {
    if (fs::space(m_folder).available < 4'000'000'000) GTEST_SKIP() << "too little room for the game";
    const std::string program = NewProgram(true);
    QmServers servers({Content()});
    UsePort(servers.port);
    pid_t process = Launch();
    m_screen.Use("search --sync --onlyvisible --name Quellmark");
    int status;
    while (waitpid(process, &status, WNOHANG) == 0) {  // the player agrees with everything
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
    for (int disc = 1; waitpid(process, &status, WNOHANG) == 0;
         disc = 3 - disc) {  // the player tries one and the other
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
    pid_t process = Launch();
    m_screen.Use("search --sync --onlyvisible --name Quellmark");
    kill(process, SIGTERM);
    EXPECT_EQ(Wait(process), 0);
}

}  // namespace

int main(int argc, char** argv) {
    if (fs::path(argv[0]).filename() == "Qm.exe") {
        OsPatchSetKey(HostPublicKey(kSecretKey));
        return MainRun(argc, argv);
    }
    ::testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
