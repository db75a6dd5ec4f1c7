// A player's computer, for tests of the whole program. The game on it is the test program itself under another name.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <fstream>
#include <future>

#include "Base/rtl/Product.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Archive/Profile.h"
#include "Platform/Install/OsPatch.h"
#include "test/Host/Screen.h"
#include "test/QmServers.h"

namespace fs = std::filesystem;

constexpr HostSignatureKey kSecretKey = {1, 2, 3};

inline std::string Read(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Repeats `act` until the servers log `line`, because a test can't know when a screen is ready for input.
template <class Act>
std::string Until(QmServers& servers, const char* line, Act act) {
    auto found = std::async(std::launch::async, [&] { return servers.WaitFor(line); });
    do act();
    while (found.wait_for(std::chrono::seconds(1)) != std::future_status::ready);
    return found.get();
}

// A player's computer with the program and some file servers.
class Computer {
public:
    explicit Computer(const std::string& name = "start", const char* screenSize = "1280x720x24")
        : m_folder(fs::temp_directory_path() / (name + '.' + std::to_string(getpid()))), m_screen(screenSize) {
        fs::create_directories(m_folder / "content");
        fs::create_directories(m_folder / "quellmark");
        InstallProgram();
        for (const char* name : {"13290", "175191", "175192"}) std::ofstream(m_folder / "content" / name) << name;
        const std::string domain = std::string(".") + kServerDomain;
        std::ofstream(m_folder / "hosts") << "127.0.0.1 File1" << domain << " Auth1" << domain << '\n'
                                          << "127.0.0.9 Mail1" << domain << '\n';
        SitDown();
    }
    ~Computer() { fs::remove_all(m_folder); }

    // Makes this computer the one that the test uses from now on.
    void SitDown() const {
        m_screen.Choose();
        setenv("QM_HOSTS", (m_folder / "hosts").c_str(), 1);
        for (const char* variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_DOCUMENTS_DIR", "XDG_RUNTIME_DIR"})
            setenv(variable, m_folder.c_str(), 1);
    }

    std::string Content() const { return "Files.content=" + (m_folder / "content").string(); }
    // Puts a new version of the program on the file server: by default, one that does nothing. `build` 0: it isn't
    // signed.
    std::string NewProgram(uint32_t build, std::string program = Read("/bin/true")) {
        std::vector<uint8_t> file(program.begin(), program.end());
        if (build) file = OsPatchMakeSignedCopy(file, build, kSecretKey);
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
    // Stores the port in the archive, as if the game had found the servers there the last time.
    void UsePort(uint16_t port) {
        UseArchive(m_folder / "Qm.dat", [port] {
            HProfile settings = ProfileCreate();
            ProfileSetUInt(settings, u"File", u"ClientPort", port);
            ProfileSaveFile(settings, FileIdToName(1));
            HandleClose(settings);
        });
    }

    template <class... Text>
    pid_t Launch(Text... arguments) {
        return LaunchWith({arguments...});
    }
    pid_t LaunchWith(std::vector<std::string> arguments) {
        const std::string program = m_folder / "Qm.exe";
        // A low frame rate, because without a graphics card each frame keeps all processors busy.
        arguments.insert(arguments.begin(), {program, "-fps", "20"});
        std::vector<char*> words;
        for (std::string& argument : arguments) words.push_back(argument.data());
        words.push_back(nullptr);
        pid_t process = fork();
        if (process == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            execv(program.c_str(), words.data());
            _exit(127);
        }
        return process;
    }
    static int Wait(pid_t process) {
        int status = 0;
        waitpid(process, &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    const fs::path m_folder;
    Screen m_screen;

private:
    // Links the program instead of copying it, because it is large. The game never writes to its own program, but
    // replaces it.
    void InstallProgram() const {
        const fs::path program = fs::read_symlink("/proc/self/exe"), installed = m_folder / "Qm.exe";
        std::error_code error;
        fs::create_hard_link(program, installed, error);
        if (error) fs::copy_file(program, installed);  // the folder is on another disk
    }
};

class Start : public ::testing::Test, public Computer {};
