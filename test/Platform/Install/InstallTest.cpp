#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>
#include <vector>

#include "Base/rtl/Log.h"
#include "Base/rtl/Product.h"
#include "Host/HostProcess.h"
#include "Host/HostText.h"
#include "Platform/Install/InFolder.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Install/InPlan.h"
#include "Platform/Install/OsInstance.h"
#include "Platform/Install/OsPatch.h"
#include "Platform/OsCmd.h"
#include "Platform/OsReg.h"
#include "Platform/Path.h"
#include "test/Host/FullDisk.h"
#include "test/Host/Screen.h"

namespace {

namespace fs = std::filesystem;
using Bytes = std::vector<uint8_t>;

constexpr const char* kTexts[] = {
    "Quellmark",
    "&Location",
    "&Folders",
    "Select installation folder",
    "Invalid folder name",
    "Error: unable to create folder.",
    "OK",
    "Cancel",
    "",
    "Web Site",
    "Support",
    "https://a.example/?100%",
    "https://b.example",
    "%u of %u",
    "Done",
};

// Gives each test an empty home folder.
class Install : public ::testing::Test {
protected:
    Install() {
        char name[] = "/tmp/install-XXXXXX";
        m_home = mkdtemp(name);
        for (const char* variable : {"XDG_CONFIG_HOME", "XDG_CONFIG_DIRS", "XDG_RUNTIME_DIR", "XDG_DATA_HOME", "HOME"})
            setenv(variable, m_home.c_str(), 1);
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        [[maybe_unused]] static const bool s_isReady = (InInstallInit(kTexts), true);
    }
    ~Install() { fs::remove_all(m_home); }

    std::string m_home;
};

Bytes ReadFile(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    std::ostringstream data;
    data << file.rdbuf();
    std::string text = std::move(data).str();
    return {text.begin(), text.end()};
}

void WriteFile(const fs::path& path, const Bytes& data = {}) {
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(data.data()), data.size());
}

// This test's own program, signed as a new version of the game. When it is started as such, it runs the game's first
// step, and then reports its path and its last argument.
constexpr char kReportVariable[] = "QM_TEST_REPORT";
constexpr char kEmptied[] = "emptied";

class NewVersion : public ::testing::Environment {
    void SetUp() override {
        const char* report = getenv(kReportVariable);
        if (!report) return;
        std::string line(4096, 0);
        std::ifstream("/proc/self/cmdline").read(line.data(), line.size());
        std::vector<char*> words;
        for (size_t at = 0; line[at]; at = line.find('\0', at) + 1) words.push_back(&line[at]);
        OsCmdStoreAndHidePassword(int(words.size()), words.data());
        // Empties the program's own file, as if another instance had installed the update earlier and cleaned up.
        if (OsCmdGetWords().back() == kEmptied) HostFileReplace(HostProgramPath(), {});
        if (OsPatchStartup()) std::ofstream(report) << line.c_str() << ' ' << OsCmdGetWords().back();
        _exit(0);
    }
};
const auto* s_newVersion = ::testing::AddGlobalTestEnvironment(new NewVersion);

constexpr HostSignatureKey kSecretKey = {1, 2, 3};

constexpr uint32_t kBuild = 5;

TEST_F(Install, TrustsNothingButSignedPrograms) {
    const Bytes self = ReadFile("/proc/self/exe");
    OsPatchSetPublicKey(HostPublicKey(kSecretKey));
    const Bytes good = OsPatchMakeSignedCopy(self, kBuild, kSecretKey);
    Bytes changed = good, passedOff = good;
    changed[5000] ^= 1;
    // Changes the build number, which is stored before the signature. The signature doesn't fit the new number.
    passedOff[passedOff.size() - sizeof(HostSignature) - sizeof kBuild] = kBuild + 1;
    const struct {
        const char* what;
        Bytes program;
        uint32_t build;
        bool isTrusted;
    } cases[] = {
        {"good", good, kBuild, true},
        {"announced as a newer one", good, kBuild + 1, false},
        {"passed off as a newer one", passedOff, kBuild + 1, false},
        {"changed", changed, kBuild, false},
        {"cut", {good.begin(), good.end() - 1}, kBuild, false},
        {"unsigned", self, kBuild, false},
        {"no program", OsPatchMakeSignedCopy(Bytes(100, '#'), kBuild, kSecretKey), kBuild, false},
    };
    for (const auto& [what, program, build, isTrusted] : cases)
        EXPECT_EQ(OsPatchIsTrusted(program, build), isTrusted) << what;

    const std::u16string target = TextFromHost(m_home + "/Qm.exe");
    EXPECT_FALSE(OsPatchApply(changed, kBuild, target.c_str()));
    EXPECT_FALSE(InInstallExe(changed, kBuild, target.c_str()));
    EXPECT_TRUE(fs::is_empty(m_home));
    OsPatchSetPublicKey({});
    EXPECT_FALSE(OsPatchIsTrusted(good, kBuild));
}

TEST_F(Install, ReplacesTheRunningProgramAndStartsTheNewOne) {
    const std::string report = m_home + "/report";
    mkfifo(report.c_str(), 0600);
    setenv(kReportVariable, report.c_str(), 1);
    WriteFile(m_home + "/Qm.exe", {1, 2, 3});
    for (const char* left : {"/Qm.000", "/Qm.001", "/Qm.003"}) WriteFile(m_home + left);

    OsPatchSetPublicKey(HostPublicKey(kSecretKey));
    const Bytes program = OsPatchMakeSignedCopy(ReadFile("/proc/self/exe"), kBuild, kSecretKey);
    const std::u16string target = TextFromHost(m_home + "/Qm.exe");
    char words[3][20] = {"Qm.exe", "-password", "a \"secret\""};
    char* arguments[] = {words[0], words[1], words[2]};
    EXPECT_EXIT(
        {
            OsCmdStoreAndHidePassword(3, arguments);
            _exit(OsPatchApply(program, kBuild, target.c_str()));
        },
        ::testing::ExitedWithCode(1), "");

    Bytes told = ReadFile(report);
    EXPECT_EQ(std::string(told.begin(), told.end()), m_home + "/Qm.exe a \"secret\"");
    EXPECT_EQ(ReadFile(m_home + "/Qm.exe"), program);
    EXPECT_EQ(fs::file_size(m_home + "/Qm.tmp"), 0u);
    EXPECT_FALSE(fs::exists(m_home + "/Qm.000") || fs::exists(m_home + "/Qm.001"));
    EXPECT_TRUE(fs::exists(m_home + "/Qm.003"));
    unsetenv(kReportVariable);
}

TEST_F(Install, SaysSoWhenTheDiskHasNoRoomForTheNewVersion) {
    OsPatchSetPublicKey(HostPublicKey(kSecretKey));
    const Bytes program = OsPatchMakeSignedCopy(ReadFile("/proc/self/exe"), kBuild, kSecretKey), old = {1, 2, 3};
    WriteFile(m_home + "/Qm.exe", old);
    const std::u16string target = TextFromHost(m_home + "/Qm.exe");
    auto apply = [&] {
        FullDisk disk(100'000);
        OsPatchApply(program, kBuild, target.c_str());
    };
    EXPECT_EXIT(apply(), ::testing::ExitedWithCode(1), "Disk full!");
    EXPECT_EQ(ReadFile(m_home + "/Qm.exe"), old);
}

TEST_F(Install, SaysWhatTheSystemLacksForTheNewVersion) {
    OsPatchSetPublicKey(HostPublicKey(kSecretKey));
    const std::u16string target = TextFromHost(m_home + "/Qm.exe");
    const std::pair<std::string_view, const char*> cases[] = {
        {"libc.so.6", "too old:\n\nlibc.so.x => not found\n$"},
        {"GLIBC_2.34", "too old:\n\n.*GLIBC_2.3x' not found"},
        {"__libc_start_main", "too old:\n\nundefined symbol: __libc_start_maix"},
    };
    for (const auto& [needed, message] : cases) {
        Bytes program = ReadFile("/bin/true");
        std::ranges::search(program, needed).back() = 'x';
        program = OsPatchMakeSignedCopy(program, kBuild, kSecretKey);
        EXPECT_EXIT(_exit(OsPatchApply(program, kBuild, target.c_str())), ::testing::ExitedWithCode(true), message);
    }
}

TEST_F(Install, NeverPutsAnEmptyFileInPlaceOfTheProgram) {
    const std::string report = m_home + "/report", copy = m_home + "/Qm.tmp";
    setenv(kReportVariable, report.c_str(), 1);
    WriteFile(m_home + "/Qm.exe", {1, 2, 3});
    fs::copy_file("/proc/self/exe", copy);
    const std::atomic<bool> isCancelled = false;
    std::string output;
    int exitCode;
    EXPECT_EQ(HostProcessRun({copy, kEmptied}, output, isCancelled, exitCode), kHostOk);
    EXPECT_EQ(ReadFile(m_home + "/Qm.exe"), (Bytes{1, 2, 3}));
    EXPECT_TRUE(fs::exists(report));  // the copy has kept running
    unsetenv(kReportVariable);
}

TEST_F(Install, KeepsARunningProgramUnderAnotherName) {
    const std::string path = m_home + "/Qm.exe";
    fs::copy_file("/bin/sleep", path);
    pid_t process = fork();
    if (process == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        execl(path.c_str(), "sleep", "60", nullptr);
    }
    while (fs::read_symlink("/proc/" + std::to_string(process) + "/exe") != path) usleep(1000);
    const Bytes old = ReadFile(path), next = {1, 2, 3};
    EXPECT_EQ(OsPatchWrite(TextFromHost(path).c_str(), next), kHostOk);
    EXPECT_EQ(ReadFile(path), next);
    EXPECT_EQ(ReadFile(m_home + "/Qm.000"), old);
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);

    EXPECT_NE(OsPatchWrite(TextFromHost(m_home + "/none/Qm.exe").c_str(), next), kHostOk);
}

TEST_F(Install, KeepsThePasswordOutOfTheLog) {
    static std::string s_log;
    char words[3][20] = {"Qm.exe", "-password", "secret"};
    char* arguments[] = {words[0], words[1], words[2]};
    OsCmdStoreAndHidePassword(3, arguments);
    LogCallback keep = [](int, const char16_t* text) { s_log += TextToHost(text); };
    LogAddCallback(keep);
    EXPECT_FALSE(OsPatchLaunch(TextFromHost(m_home + "/none.exe").c_str()));
    LogRemoveCallback(keep);
    EXPECT_NE(s_log.find("none.exe"), std::string::npos);
    EXPECT_EQ(s_log.find("secret"), std::string::npos);
}

TEST_F(Install, InstallsAndLeavesNothingBehind) {
    const std::string report = m_home + "/report", folder = m_home + "/My \"$Games\"/Quellmark";
    mkfifo(report.c_str(), 0600);
    setenv(kReportVariable, report.c_str(), 1);
    OsPatchSetPublicKey(HostPublicKey(kSecretKey));
    const Bytes program = OsPatchMakeSignedCopy(ReadFile("/proc/self/exe"), kBuild, kSecretKey);
    const std::u16string path = TextFromHost(folder + "/Qm.exe");
    EXPECT_EXIT(_exit(InInstallExe(program, kBuild, path.c_str())), ::testing::ExitedWithCode(1), "");
    ReadFile(report);  // waits until the new program runs and reports

    char16_t recorded[kPathSize];
    EXPECT_TRUE(InInstallGetPath(recorded, kPathSize));
    EXPECT_EQ(recorded, path);
    EXPECT_EQ(fs::status(folder + "/Qm.exe").permissions() & fs::perms::others_write, fs::perms::none);
    std::string menu = m_home + "/applications/quellmark.desktop";
    Bytes entry = ReadFile(menu);
    EXPECT_NE(std::string(entry.begin(), entry.end()).find("/My \\\\\"\\\\$Games\\\\\"/"), std::string::npos);

    EXPECT_EQ(InInstallGetTerritory(), -1);
    InInstallSetTerritory(2);
    EXPECT_EQ(InInstallGetTerritory(), 2);
    for (const char* file : {"/Qm.dat", "/" PUBLISHER ".log", "/other.log"}) WriteFile(folder + file);
    setenv("SDL_VIDEODRIVER", "none", 1);  // hides the message, because nobody is there to read it
    InUninstall();
    EXPECT_FALSE(InInstallGetPath(recorded, kPathSize));
    EXPECT_EQ(InInstallGetTerritory(), -1);
    EXPECT_FALSE(fs::exists(menu));
    for (const fs::directory_entry& left : fs::directory_iterator(folder))
        EXPECT_EQ(left.path().filename(), "other.log");
}

TEST_F(Install, PutsTheOldVersionBackWhenAStepFails) {
    struct Failure : InStep {
        bool Do() override { return false; }
        void Undo() override { ADD_FAILURE() << "this step was never done"; }
    };
    const char16_t* key = u"Software/Quellmark";
    const Bytes next = {4, 5};
    auto plan = [&] {
        InPlan steps;
        steps.push_back(InMakeFolder(m_home + "/Games/Quellmark"));
        steps.push_back(InWriteFile(m_home + "/Games/Quellmark/Qm.exe", next, HostFileUse::kProgram));
        steps.push_back(InMakeKey(key));
        steps.push_back(InSetText(key, u"Path", u"new"));
        steps.push_back(std::make_unique<Failure>());
        return steps;
    };
    InPlan first = plan();
    EXPECT_FALSE(InPlanDo(first));
    EXPECT_FALSE(fs::exists(m_home + "/Games"));
    EXPECT_FALSE(OsRegHasKey({HostHive::kUser, key}));

    fs::create_directories(m_home + "/Games/Quellmark");
    WriteFile(m_home + "/Games/Quellmark/Qm.exe", {1, 2, 3});
    OsRegSetString({HostHive::kUser, key}, u"Path", u"old");
    InPlan second = plan();
    EXPECT_FALSE(InPlanDo(second));
    EXPECT_EQ(ReadFile(m_home + "/Games/Quellmark/Qm.exe"), (Bytes{1, 2, 3}));
    char16_t path[10];
    OsRegGetString({HostHive::kUser, key}, u"Path", 10, path);
    EXPECT_EQ(TextToHost(path), "old");

    InPlan third = plan();
    third.back()->isOptional = true;
    EXPECT_TRUE(InPlanDo(third));
    EXPECT_EQ(std::distance(fs::directory_iterator(m_home + "/Games/Quellmark"), {}), 1);
}

TEST_F(Install, TestsWhetherAFolderCanBeUsed) {
    fs::create_directories(m_home + "/empty");
    WriteFile(m_home + "/file");
    struct {
        std::string path;
        HostError expected;
    } cases[] = {
        {"", kHostBadPath},
        {m_home + "/new/folder", kHostOk},
        {m_home + "/empty", kHostOk},
        {m_home + "/file", kHostExists},
        {m_home + "/file/below", kHostBadPath},
    };
    for (const auto& [name, expected] : cases) {
        char16_t path[kPathSize];
        PathFromHost(path, name, kPathSize);
        EXPECT_EQ(InFolderTestPath(path), expected) << name;
    }
    EXPECT_TRUE(fs::is_empty(m_home + "/new/folder"));
}

TEST_F(Install, SaysThatAFolderIsInvalid) {
    Screen screen;
    std::atomic<bool> isClosed = false;
    std::thread player([&] {
        const char* find = "timeout 9 xdotool search --sync --onlyvisible --name 'Invalid folder name' >/dev/null";
        EXPECT_EQ(std::system(find), 0);
        while (!isClosed) screen.Use("search --onlyvisible --name . windowfocus key Return sleep 0.2");
    });
    char16_t path[kPathSize] = u"";
    EXPECT_FALSE(InFolderValidate(path));
    isClosed = true;
    player.join();
}

// The keyboard has a thread of its own, because the dialog doesn't return before the player closes it.
TEST_F(Install, LetsThePlayerChooseAFolder) {
    fs::create_directories(m_home + "/Games/Old");
    Screen screen;
    char16_t path[kPathSize] = u"/nowhere";
    std::thread player([&] {
        screen.Use("search --sync --onlyvisible --name Select windowfocus --sync");
        // In the same command, xdotool would fail when the window closes, and never release the key.
        screen.Use("key Escape");
    });
    EXPECT_FALSE(InFolderBrowse(path));
    player.join();

    player = std::thread([&] {
        // Tab moves to the tree of folders. There the first Down selects the home folder, and the second one the folder
        // "Games".
        screen.Use("search --sync --onlyvisible --name Select windowfocus --sync key --delay 30 Tab Down Down Return");
    });
    EXPECT_TRUE(InFolderBrowse(path));
    player.join();
    EXPECT_EQ(PathToHost(path), m_home + "/Games/Quellmark");
    EXPECT_FALSE(fs::exists(PathToHost(path)));  // the dialog only tests whether the folder could be made
}

TEST_F(Install, LetsOneGameRunAtATime) {
    unsetenv("DISPLAY");
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    pid_t first = fork();
    if (first == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        char result = char(OsSingleInstance(u"Test"));
        (void)!write(ready[1], &result, 1);
        pause();
    }
    char result = -1;
    (void)!read(ready[0], &result, 1);
    EXPECT_EQ(OsInstance(result), OsInstance::kOnly);
    EXPECT_EQ(OsSingleInstance(u"Test"), OsInstance::kUnknown);  // without a screen there is no window to show
    kill(first, SIGKILL);
    waitpid(first, nullptr, 0);
    EXPECT_EQ(OsSingleInstance(u"Test"), OsInstance::kOnly);
}

// The next game has to wait while the system removes the killed one and its window.
TEST_F(Install, AGameThatWasJustKilledDoesntBlockTheNext) {
    Screen screen;
    const pid_t first = fork();
    if (first == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        OsSingleInstance(u"Test");
        char16_t path[kPathSize] = u"/nowhere";
        InFolderBrowse(path);  // opens a window, no matter which
        _exit(0);
    }
    screen.Use("search --sync --onlyvisible --name Select");
    std::thread system([first] {
        usleep(300'000);
        kill(first, SIGKILL);
    });
    EXPECT_EQ(OsSingleInstance(u"Test"), OsInstance::kOnly);
    system.join();
    waitpid(first, nullptr, 0);
}

}  // namespace
