#include <gtest/gtest.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "Base/rtl/EdAssert.h"
#include "Host/HostFile.h"
#include "Platform/ExeIo.h"
#include "Platform/ExeTimer.h"
#include "Platform/Path.h"

namespace {

struct Done {
    ExeIoKind kind;
    UserWord user;
    int result;
    bool operator==(const Done&) const = default;
};
std::vector<Done> s_done;  // only read this when all requests have ended

void Note(ExeIoFile*, ExeIoKind kind, const ExeIoCompletion& done, UserWord&) {
    s_done.push_back({kind, done.user, done.result});
}

// A folder of its own for each test.
class ExeIoFiles : public testing::Test {
protected:
    ExeIoFiles() {
        std::string name = (std::filesystem::temp_directory_path() / "exeio-XXXXXX").string();
        m_folder = mkdtemp(name.data());
        s_done.clear();
    }
    ~ExeIoFiles() override {
        ExeIoSetDisk(nullptr);
        std::filesystem::remove_all(m_folder);
    }

    std::string Path(const char* name) const { return m_folder + "/" + name; }
    ExeIoFile* Open(const std::string& path, uint32_t flags, int& error, ExeIoCompletionProc completion = Note) {
        char16_t wide[kPathSize];
        PathFromHost(wide, path, kPathSize);
        return ExeIoFileOpen(wide, completion, error, flags, 0);
    }
    ExeIoFile* Create(const char* name) {
        int error = -1;
        ExeIoFile* file = Open(Path(name), kExeIoWrite, error);
        EXPECT_EQ(error, kExeIoNone);
        return file;
    }

private:
    std::string m_folder;
};

std::string Contents(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST_F(ExeIoFiles, DoesWhatIsQueuedInItsOrder) {
    ExeIoFile* file = Create("a");
    std::string read(8, '?');
    ExeIoFileWrite(file, "0123456789", 0, 10, 0, 0);
    ExeIoFileFlush(file, kExeIoNotify, 6, 1);
    ExeIoFileRead(file, read.data(), 2, 8, kExeIoNotify, 2);
    ExeIoFileWrite(file, "x", 7, 1, kExeIoNotify, 3);
    uint32_t last = ExeIoFileBarrier(file, kExeIoNotify, 4);
    ExeIoFileClose(file);

    EXPECT_TRUE(ExeIoFileWait(last, kExeNoLimit));
    EXPECT_EQ(read, std::string("2345\0\0\0\0", 8)) << "bytes behind the end read as zeros";
    EXPECT_EQ(Contents(Path("a")), std::string("012345\0x", 8));
    EXPECT_EQ(s_done, (std::vector<Done>{{ExeIoKind::kFlush, 1, 0},
                                         {ExeIoKind::kRead, 2, 0},
                                         {ExeIoKind::kWrite, 3, 0},
                                         {ExeIoKind::kBarrier, 4, 0}}));
}

TEST_F(ExeIoFiles, OpensOnlyWhatItMay) {
    std::filesystem::create_directory(Path("folder"));
    ExeIoFile* held = Create("held");
    std::string program = std::filesystem::read_symlink("/proc/self/exe");  // a running program can't be written to
    const struct {
        std::string path;
        uint32_t flags;
        bool opens;
        int error;
    } cases[] = {
        {Path("missing"), 0, false, kExeIoNotFound},
        {Path("missing"), kExeIoWrite | kExeIoMustExist, false, kExeIoNotFound},
        {Path("no-folder/a"), kExeIoWrite, false, kExeIoBadPath},
        {Path("folder"), 0, false, kExeIoDenied},
        {Path("held"), 0, false, kExeIoShared},
        {program, kExeIoWrite, false, kExeIoShared},
        {program, 0, true, kExeIoShared},
        {program, kExeIoReadOnly, true, kExeIoShared},
        {Path("new"), kExeIoWrite, true, kExeIoNone},
        {Path("NEW"), 0, true, kExeIoNone},
    };
    for (const auto& [path, flags, opens, expected] : cases) {
        int error = -1;
        ExeIoFile* file = Open(path, flags, error);
        EXPECT_EQ(file != nullptr, opens) << path << flags;
        EXPECT_EQ(error, expected) << path << flags;
        if (file) ExeIoFileClose(file);
    }
    ExeIoFileClose(held);
}

TEST_F(ExeIoFiles, AFileClosedByItsLastCompletionIsFreeAtOnce) {
    static std::atomic<bool> s_isClosed;
    s_isClosed = false;
    auto close = [](ExeIoFile* file, ExeIoKind, const ExeIoCompletion&, UserWord&) {
        ExeIoFileClose(file);
        s_isClosed = true;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    };
    int error;
    ExeIoFileBarrier(Open(Path("a"), kExeIoWrite, error, close), kExeIoNotify, 0);
    while (!s_isClosed) std::this_thread::yield();
    ExeIoFileClose(Create("a"));
}

TEST_F(ExeIoFiles, GoesOnWhenTheDiskDoesLessThanAskedFor) {
    static int s_calls;
    static auto inSteps = [](size_t size) { return std::min(size, size_t(3)); };
    static constexpr ExeIoDisk kSlow = {
        .read = [](int file, void* to, size_t size, uint64_t at) { return HostFileRead(file, to, inSteps(size), at); },
        .write = [](int file, const void* from, size_t size, uint64_t at) -> int64_t {
            if (++s_calls % 2) return HostFileWrite(file, from, inSteps(size), at);
            errno = EINTR;
            return -1;
        },
        .flush = HostFileFlush,
        .truncate = HostFileTruncate,
    };
    ExeIoSetDisk(&kSlow);
    ExeIoFile* file = Create("a");
    char read[10];
    EXPECT_TRUE(ExeIoFileWriteNow(file, "0123456789", 0, 10));
    EXPECT_TRUE(ExeIoFileReadNow(file, read, 0, 10));
    EXPECT_EQ(std::string(read, 10), "0123456789");
    ExeIoFileClose(file);
}

int64_t FailToRead(int, void*, size_t, uint64_t) {
    errno = EIO;
    return -1;
}
template <int error>
int64_t FailToWrite(int, const void*, size_t, uint64_t) {
    errno = error;
    return -1;
}

TEST_F(ExeIoFiles, ALostWriteShowsInTheNextFlush) {
    static constexpr ExeIoDisk kBroken = {FailToRead, FailToWrite<EIO>, HostFileFlush, HostFileTruncate};
    ExeIoFile* file = Create("a");
    ExeIoSetDisk(&kBroken);
    char read[2] = {'?', '?'};
    EXPECT_FALSE(ExeIoFileReadNow(file, read, 0, 2));
    EXPECT_EQ(read[1], 0);
    ExeIoFileFlush(file, kExeIoNotify, kExeIoKeepSize, 1);
    ExeIoFileWrite(file, "a", 0, 1, 0, 0);
    ExeIoFileFlush(file, kExeIoNotify, kExeIoKeepSize, 2);
    EXPECT_TRUE(ExeIoFileWait(ExeIoFileFlush(file, kExeIoNotify, kExeIoKeepSize, 3), kExeNoLimit));
    EXPECT_EQ(s_done, (std::vector<Done>{{ExeIoKind::kFlush, 1, kExeIoNone},
                                         {ExeIoKind::kFlush, 2, kExeIoBadPath},
                                         {ExeIoKind::kFlush, 3, kExeIoNone}}));
    ExeIoFileClose(file);
}

using ExeIoFilesDeathTest = ExeIoFiles;

TEST_F(ExeIoFilesDeathTest, AFullDiskEndsTheProgram) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    static constexpr ExeIoDisk kFull = {HostFileRead, FailToWrite<EDQUOT>, HostFileFlush, HostFileTruncate};
    auto write = [&] {
        ExeIoSetDisk(&kFull);
        ExeIoFile* file = Create("a");
        ExeIoFileWait(ExeIoFileWrite(file, "a", 0, 1, 0, 0), kExeNoLimit);
        std::_Exit(0);
    };
    EXPECT_EXIT(write(), testing::ExitedWithCode(1), "Disk full!");
}

// If a completion waited for a timer whose procedure waits for a file, neither would ever end.
TEST_F(ExeIoFilesDeathTest, ACompletionMustNotWaitForATimer) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    auto destroyTimer = [](ExeIoFile*, ExeIoKind, const ExeIoCompletion&, UserWord&) {
        ExeTimer* timer;
        ExeTimerCreate(
            timer, [](UserWord) { return kExeTimerNever; }, kExeTimerNever, 0, nullptr);
        ExeTimerDestroy(timer, kExeTimerWait);
    };
    auto run = [&] {
        int error;
        ExeIoFile* file = Open(Path("a"), kExeIoWrite, error, destroyTimer);
        ExeIoFileWait(ExeIoFileBarrier(file, kExeIoNotify, 0), kExeNoLimit);
        std::_Exit(0);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(1), "AssertCanWait");
}

// Some libraries call exit when the display disappears. Then the program still has to end, without reporting an error.
TEST_F(ExeIoFilesDeathTest, ALibraryMayEndTheProgramFromTheGameThread) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    auto run = [&] {
        static ExeTimer* s_timer;
        ExeTimerCreate(
            s_timer, [](UserWord) { return kExeTimerNever; }, kExeTimerNever, 0, nullptr);
        ExePollerAdd([](uint32_t) -> uint32_t { std::exit(3); });
        ExeRunMain();
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(1), "^$");
}

TEST_F(ExeIoFilesDeathTest, TheEndLosesNoQueuedWrite) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    static std::string s_path = Path("a");
    static std::atomic<uint32_t> s_queued = 0;
    auto writeToTheEnd = [&] {
        EdSetReporter([](const char*, const char*, int) {  // called by the first write after the shutdown
            std::_Exit(Contents(s_path).size() == s_queued ? 7 : 8);
        });
        ExeIoFile* file = Create("a");
        std::thread([=] {
            for (;; ++s_queued) {
                ExeIoFileWrite(file, "a", s_queued, 1, 0, 0);
                ExeSleep(1);
            }
        }).detach();
        while (!s_queued) ExeSleep(1);
        ExeIoShutdown();
        ExeSleep(kExeNoLimit);
    };
    EXPECT_EXIT(writeToTheEnd(), testing::ExitedWithCode(7), "");
}

TEST(ExePoller, RestsUntilItsTimeOrAWakeUp) {
    static std::atomic<int> s_calls = 0;
    static std::atomic<uint32_t> s_wait;
    s_calls = 0;
    s_wait = kExeNoLimit;
    ExePollerProc poller = [](uint32_t) {
        ++s_calls;
        s_calls.notify_all();
        return s_wait.load();
    };
    ExePollerAdd(poller);
    s_calls.wait(0);
    ExeSleep(30);
    int calls = s_calls;
    EXPECT_LE(calls, 2);  // two calls if the thread already calls the poller before ExePollerAdd wakes it

    s_wait = 10;
    ExePollersCallNow();
    s_calls.wait(calls);
    s_calls.wait(calls + 1);
    ExePollerRemove(poller);
}

}  // namespace
