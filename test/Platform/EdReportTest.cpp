#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <mutex>
#include <sstream>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Product.h"
#include "Platform/EdReport.h"
#include "Platform/ExeIo.h"
#include "Platform/ExeThread.h"
#include "Platform/ExeWatchdog.h"
#include "Platform/Path.h"

namespace {

class CrashReport : public ::testing::Test {
protected:
    CrashReport() {
        char name[] = "/tmp/report.XXXXXX";
        m_folder = mkdtemp(name);
    }
    ~CrashReport() override { std::filesystem::remove_all(m_folder); }

    void Start() {
        EdReportStart();
        std::u16string folder(m_folder.begin(), m_folder.end());
        folder[folder.rfind('/') + 1] = 'R';  // the player may have spelt the path differently
        ExeSetReportFolder(folder.c_str());
    }
    // Returns the log of a process that ends with `crash`.
    std::string After(void (*crash)()) {
        auto run = [&] {
            Start();
            crash();
        };
        EXPECT_EXIT(run(), ::testing::ExitedWithCode(1), "");
        return Log();
    }
    std::string Log() { return Read("/" PUBLISHER ".log"); }
    std::string Read(const char* name) {
        std::stringstream text;
        text << std::ifstream(m_folder + name).rdbuf();
        return text.str();
    }

    std::string m_folder;
};

int Count(const std::string& text, const std::string& part) {
    int count = 0;
    for (size_t at = 0; (at = text.find(part, at)) != text.npos; at += part.size()) ++count;
    return count;
}

int* volatile s_nowhere = reinterpret_cast<int*>(16);

[[gnu::noinline]] int UseUpTheStack(volatile int* before) {
    volatile int more[1024];
    more[0] = *before;
    return *before < 0 ? 0 : UseUpTheStack(more) + more[0];
}

TEST_F(CrashReport, SaysWhatHappened) {
    struct {
        const char* expected;
        void (*crash)();
    } cases[] = {
        {"Assertion: \r\nEdError(12)\r\n", [] { EdAssert("", nullptr, 12); }},
        {"Assertion: Two things\r\nThing.cpp(7)\r\n", [] { EdAssert("Two\nthings", "Thing.cpp", 7); }},
        {"Exception: c0000005 \r\nMemory at address 00000010 could not be written\r\n", [] { *s_nowhere = 1; }},
        {"Exception: c0000005 \r\nMemory at address 00000010 could not be read\r\n", [] { std::exit(*s_nowhere); }},
        {"Exception: c00000fd \r\n",
         [] {
             volatile int start = 0;
             UseUpTheStack(&start);
         }},
        {"Exception: 80000003 \r\n", [] { asm volatile("int3; int3"); }},
        {"Exception: 40000015 \r\n", [] { std::abort(); }},
    };
    for (const auto& [expected, crash] : cases) {
        std::string log = After(crash);
        EXPECT_NE(log.find(std::string("*--> Crash <--*\r\n") + expected), log.npos) << log.substr(0, 300);
        EXPECT_EQ(Count(log, "*--> Crash <--*\r\n"), 1);
        for (const char* section : {"System", "Code", "Trace", "Stack", "Error Logs"})
            EXPECT_NE(log.find(std::string("*--> ") + section), log.npos) << section;
        EXPECT_GE(Count(log, "Pc:"), 3) << log;
        std::filesystem::remove(m_folder + "/" PUBLISHER ".log");
    }
}

// Without the program's address, nobody could find the functions in a report's traces.
extern "C" const char __executable_start[];
TEST_F(CrashReport, SaysWhereTheProgramWasLoaded) {
    const std::string title = "*--> Program loaded at <--*\r\n", log = After([] { *s_nowhere = 1; });
    const size_t at = log.find(title);
    ASSERT_NE(at, log.npos) << log;
    const std::string address = log.substr(at + title.size(), 16);
    EXPECT_EQ(std::strtoull(address.c_str(), nullptr, 16), reinterpret_cast<uint64_t>(__executable_start)) << address;
}

// A trace has to lead to one of these functions. They have a section of their own, whose addresses are known.
#define TRACED [[gnu::noinline, gnu::section("traced")]]
extern "C" const char __start_traced[], __stop_traced[];
bool LeadsToTraced(const std::string& log) {
    for (size_t at = 0; (at = log.find("Pc:", at)) != log.npos; ++at) {
        const auto* address = reinterpret_cast<const char*>(std::stoull(log.substr(at + 3, 16), nullptr, 16));
        if (address > __start_traced && address < __stop_traced) return true;
    }
    return false;
}

std::mutex s_held;
HostEvent* s_isRunning = HostEventCreate();
TRACED void WaitForMutex() {
    HostEventSet(s_isRunning);
#ifdef __SANITIZE_THREAD__  // holds back the signal that stops a thread which waits for a mutex
    HostEventWait(HostEventCreate(), kHostNoLimit);
#endif
    s_held.lock();
    s_held.unlock();
}
void LetAThreadWait() {
    s_held.lock();
    auto wait = [](ExeThreadRecord&) -> uint32_t {
        WaitForMutex();
        return 0;
    };
    ThreadCreate(wait, 0, u"Waiting");
    HostEventWait(s_isRunning, kHostNoLimit);
    ExeSleep(100);
}

TRACED void CallNowhere() {
    reinterpret_cast<void (*)()>(s_nowhere)();
    asm volatile("");  // without this, the call would be the last instruction, and leave no trace
}

[[gnu::noinline]] void ReturnToNowhere() {
    auto* volatile frame = static_cast<int* volatile*>(__builtin_frame_address(0));
    frame[0] = s_nowhere;
    frame[1] = s_nowhere;
}
[[gnu::noinline]] void BreakTheStack() {
    ReturnToNowhere();
    asm volatile("");
}
TRACED void CallWhatBreaksTheStack() {
    BreakTheStack();
    asm volatile("");
}

TEST_F(CrashReport, TracesLeadThroughLibrariesAndPastBrokenFrames) {
    auto reportDeadlock = [] {
        LetAThreadWait();
        EdReportDeadlock();
        std::_Exit(1);
    };
    void (*const kCases[])() = {reportDeadlock, CallNowhere, CallWhatBreaksTheStack};
    for (const auto& crash : kCases) {
        const std::string log = After(crash);
        EXPECT_TRUE(LeadsToTraced(log)) << log;
        std::filesystem::remove(m_folder + "/" PUBLISHER ".log");
    }
}

// The call is this function's last instruction, so the return address is already behind the function.
[[gnu::noinline]] void FailHere() { EdAssert("Boom"); }

TEST_F(CrashReport, LeavesADumpThatADebuggerReads) {
    After([] {
        LetAThreadWait();
        FailHere();
    });
    const std::string dump = m_folder + "/Crash.dmp";
    EXPECT_EQ(std::filesystem::status(dump).permissions(), std::filesystem::perms(0600));
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    const std::string command = "gdb -batch -nx -ex 'thread apply all bt' " + program + ' ' + dump;
    EXPECT_EQ(std::system((command + " >" + m_folder + "/bt 2>&1").c_str()), 0);
    const std::string traces = Read("/bt");
    for (const char* name : {"FailHere", "WaitForMutex"}) EXPECT_NE(traces.find(name), traces.npos) << traces;
}

TEST_F(CrashReport, IgnoresOtherBreakpoints) {
    auto run = [&] {
        Start();
        asm volatile("int3; nop");
        std::_Exit(3);
    };
    EXPECT_EXIT(run(), ::testing::ExitedWithCode(3), "");
    EXPECT_EQ(Log(), "");
}

TEST_F(CrashReport, NeedsNoHeap) {
    std::string log = After([] {
        rlimit none{1, 1};
        setrlimit(RLIMIT_AS, &none);
        for (;;) MemAlloc(1 << 20, 0, "Hungry.cpp", 5);
    });
    EXPECT_NE(log.find("Assertion: Out of memory\r\nHungry.cpp(5)"), log.npos) << log.substr(0, 300);
}

TEST_F(CrashReport, ContainsWhatTheProgramLogged) {
    std::string log = After([] {
        LogCursorOpen(0);
        for (const char* text : {"a", "a", "b", "a", "c", "d", "e", "a"}) LogPrintf(kLogNotice, "message %s", text);
        EdLogLine("Map", "number 7");
        EdAssert("");
    });
    EXPECT_EQ(Count(log, "(1) message a\r\n"), 2) << "a message is repeated only after many others";
    EXPECT_EQ(Count(log, "(1) message"), 6);
    EXPECT_NE(log.find("*--> Map <--*\r\nnumber 7\r\n"), log.npos);
}

TEST_F(CrashReport, OfALongRunEndsWithTheLatestMessages) {
    std::string log = After([] {
        LogCursorOpen(0);
        for (int i = 0; i < 20'000; ++i) LogPrintf(kLogNotice, "message %u of very many that nobody will read", i);
        EdLogLine("Map", "number 7");
        EdAssert("");
    });
    EXPECT_EQ(log.find("(1) message 0 "), log.npos);
    EXPECT_NE(log.find("(1) message 19999 "), log.npos);
    EXPECT_NE(log.find("*--> Map <--*\r\nnumber 7\r\n"), log.npos);
}

TEST_F(CrashReport, IsWrittenWhenNobodyReadsTheOutputAnyMore) {
    std::string log = After([] {
        int ends[2];
        if (pipe(ends) != 0) std::_Exit(2);
        dup2(ends[1], STDERR_FILENO);
        for (int end : ends) close(end);
        EdAssert("Boom");
    });
    EXPECT_NE(log.find("Assertion: Boom\r\n"), log.npos);
}

TEST_F(CrashReport, ShowsWhatTheOtherThreadsDid) {
    std::string log = After([] {
        static HostEvent* s_isRunning = HostEventCreate();
        ThreadCreate(
            [](ExeThreadRecord&) -> uint32_t {
                HostEventSet(s_isRunning);
                for (;;) HostEventWait(HostEventCreate(), kHostNoLimit);
            },
            0, u"Other");
        HostEventWait(s_isRunning, kHostNoLimit);
        EdAssert("Boom");
    });
    EXPECT_EQ(Count(log, "*--> Crash <--*\r\n"), 1);
    EXPECT_EQ(Count(log, "*--> OtherThread 0x"), 1);
    EXPECT_EQ(Count(log, "*--> Stack <--*\r\n"), 2);
}

TEST_F(CrashReport, ShowsEveryNamedThreadAndLetsItGoOn) {
    auto run = [&] {
        Start();
        HostEvent* event = HostEventCreate();
        auto wait = [](ExeThreadRecord& self) -> uint32_t {
            HostEventWait(reinterpret_cast<HostEvent*>(self.data), kHostNoLimit);
            return 2;
        };
        HostThread* threads[] = {ThreadCreate(wait, UserWord(event), u"First"),
                                 ThreadCreate(wait, UserWord(event), u"Second")};
        // Asks for several reports, because the first one may come before both threads run.
        int reports = 0;
        for (const char* name : {"FirstThread", "SecondThread"})
            while (Log().find(name) == std::string::npos && ++reports < 300) ExeWatchdogStop(1);
        HostEventSet(event);
        uint32_t exitCodes[2] = {};
        for (int i = 0; i < 2; ++i) HostThreadWait(threads[i], kHostNoLimit, &exitCodes[i]);
        std::_Exit(int(exitCodes[0] + exitCodes[1]));
    };
    EXPECT_EXIT(run(), ::testing::ExitedWithCode(4), "");
    std::string log = Log();
    EXPECT_NE(log.find("*--> Crash <--*\r\nCheck Deadlock\r\n"), log.npos);
    EXPECT_NE(log.find("*--> FirstThread 0x"), log.npos);
    EXPECT_NE(log.find("*--> SecondThread 0x"), log.npos);
}

TEST(CrashReportFolder, CantChangeAfterItsFirstUse) {
    char16_t program[kPathSize];
    char16_t folder[kPathSize];
    PathGetModuleDir(program, kPathSize);
    ExeGetReportFolder(folder, kPathSize);
    EXPECT_EQ(std::u16string(folder), program);
    ExeSetReportFolder(u"/elsewhere");
    ExeGetReportFolder(folder, kPathSize);
    EXPECT_EQ(std::u16string(folder), program);
}

}  // namespace
