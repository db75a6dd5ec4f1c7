#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <thread>

#include "Host/HostProcess.h"
#include "Host/HostWindow.h"
#include "test/Host/Screen.h"

namespace {

class Process : public ::testing::Test {
protected:
    void SetUp() override {
        char name[] = "/tmp/process-XXXXXX";
        m_folder = mkdtemp(name);
        setenv("XDG_RUNTIME_DIR", m_folder.c_str(), 1);
    }
    void TearDown() override { std::filesystem::remove_all(m_folder); }

    std::string m_folder;
};

TEST_F(Process, StartsProgramsWithUnchangedArguments) {
    const std::string pipe = m_folder + "/pipe";
    mkfifo(pipe.c_str(), 0600);
    const std::string argument = "a \"b\" $HOME;\n" + std::string(2000, 'x');
    EXPECT_EQ(HostProcessStart({"sh", "-c", "printf %s \"$1\" > \"$0\"", pipe, argument}), kHostOk);
    std::ifstream stream(pipe);
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(stream), {}), argument);

    EXPECT_EQ(HostProcessStart({m_folder + "/missing"}), kHostNotFound);
    EXPECT_EQ(HostProcessStart({m_folder}), kHostDenied);
}

TEST_F(Process, CanChangeTheEnvironmentWhileAnotherThreadReadsIt) {
    std::atomic<bool> isOver = false;
    std::thread reader([&] {
        while (!isOver) getenv("QM_MISSING");
    });
    for (int i = 0; i < 500; ++i) HostEnvironmentSet("QM_" + std::to_string(i), "set");
    EXPECT_STREQ(getenv("QM_499"), "set");
    for (int i = 0; i < 500; ++i) HostEnvironmentSet("QM_" + std::to_string(i), nullptr);
    EXPECT_EQ(getenv("QM_499"), nullptr);
    isOver = true;
    reader.join();
}

TEST_F(Process, CollectsWhatAProgramWrites) {
    std::atomic<bool> isCancelled = false;
    std::string output;
    int exitCode;
    EXPECT_EQ(HostProcessRun({"sh", "-c", "echo one; echo two >&2; printf end; exit 3"}, output, isCancelled, exitCode),
              kHostOk);
    EXPECT_EQ(exitCode, 3);
    EXPECT_EQ(output.size(), 11u);  // the two streams may arrive in any order
    EXPECT_EQ(HostProcessRun({m_folder + "/missing"}, output, isCancelled, exitCode), kHostNotFound);

    std::thread user([&] { isCancelled = true; });
    EXPECT_EQ(HostProcessRun({"sleep", "1000"}, output, isCancelled, exitCode), kHostOk);
    user.join();
    EXPECT_EQ(exitCode, -1);
}

TEST_F(Process, KeepsALockForItselfAlone) {
    HostLock *lock, *second;
    EXPECT_EQ(HostLockTake("test", 0, lock), kHostOk);
    EXPECT_EQ(HostLockLastOwner("test"), getpid());
    EXPECT_EQ(HostLockTake("test", 30, second), kHostInUse);
    EXPECT_EQ(HostProcessStart({"sleep", "2"}), kHostOk);  // the child must not inherit the lock
    HostLockRelease(lock);
    EXPECT_EQ(HostLockTake("test", 0, lock), kHostOk);
    HostLockRelease(lock);

    setenv("XDG_RUNTIME_DIR", "/dev/null", 1);
    EXPECT_EQ(HostLockTake("test", 0, lock), kHostBadPath);
}

TEST_F(Process, RecognisesADeadProcessThatIsStillListed) {
    const pid_t other = fork();
    if (other == 0)
        for (;;) pause();
    EXPECT_FALSE(HostProcessIsGoneOrEnding(other));
    kill(other, SIGKILL);
    siginfo_t end;
    waitid(P_PID, id_t(other), &end, WEXITED | WNOWAIT);  // the process is dead, but still listed
    EXPECT_TRUE(HostProcessIsGoneOrEnding(other));
    waitpid(other, nullptr, 0);
    EXPECT_TRUE(HostProcessIsGoneOrEnding(other));
}

TEST_F(Process, FindsTheWindowOfAnotherRun) {
    unsetenv("DISPLAY");
    EXPECT_EQ(HostProcessRaiseWindow(getpid()), HostRaise::kNoScreen);
    Screen screen;
    HostWindow* window = HostWindowCreate("Test", {0, 0, 100, 100}, kHostWindowHidden);
    ASSERT_TRUE(window);
    EXPECT_EQ(HostProcessRaiseWindow(getpid()), HostRaise::kNoWindow);
    HostWindowShow(window);
    EXPECT_EQ(HostProcessRaiseWindow(getpid()), HostRaise::kDone);
    EXPECT_EQ(HostProcessRaiseWindow(getppid()), HostRaise::kNoWindow);
    HostWindowClose(window);
}

}  // namespace
