#include "Host/HostProcess.h"

#include <fcntl.h>
#include <malloc.h>
#include <poll.h>
#include <semaphore.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <deque>
#include <fstream>
#include <iterator>
#include <sstream>
#include <string_view>
#include <thread>

#include "Host/HostThread.h"

namespace {

constexpr auto kLockPause = std::chrono::milliseconds(20);

std::string LockPath(const std::string& name) { return HostUserFolder(HostFolder::kRuntime) + '/' + name + ".lock"; }

sem_t s_endRequests;

std::vector<char*> MakeArguments(const std::vector<std::string>& words) {
    std::vector<char*> arguments;
    for (const std::string& word : words) arguments.push_back(const_cast<char*>(word.c_str()));
    arguments.push_back(nullptr);
    return arguments;
}

// Ends the new process if the program couldn't be started, and reports the reason. 127 is the exit code that shells use
// in this case.
[[noreturn]] void Fail(int report) {
    int reason = errno;
    (void)!write(report, &reason, sizeof reason);  // without the "!", compilers warn about the unused result
    _exit(127);
}

// Turns the new process into the program, which inherits only the standard handles. SIGPIPE gets its default action
// again, because we ignore it.
[[noreturn]] void Execute(const std::vector<char*>& arguments, int report) {
    close_range(3, ~0u, CLOSE_RANGE_CLOEXEC);
    signal(SIGPIPE, SIG_DFL);
    execvp(arguments[0], arguments.data());
    Fail(report);
}

// One of a process's two output streams. Only whole lines are passed on, so that the two don't mix.
struct Stream {
    void Read(std::string& output) {
        char bytes[8192];
        ssize_t size = read(end, bytes, sizeof bytes);
        if (size < 0 && errno == EINTR) return;
        isOpen = size > 0;
        if (isOpen) rest.append(bytes, size_t(size));
        // The last line waits until it is complete, unless it is very long.
        const bool canWait = isOpen && rest.size() < sizeof bytes;
        const size_t length = canWait ? rest.rfind('\n') + 1 : rest.size();  // 0 if there is no '\n'
        output += rest.substr(0, length);
        rest.erase(0, length);
    }

    int end;  // the pipe's end to read from
    bool isOpen = true;
    std::string rest;
};

}  // namespace

struct HostLock {
    int descriptor;
};

HostError HostProcessStart(const std::vector<std::string>& words) {
    std::vector<char*> arguments = MakeArguments(words);
    int report[2];  // carries the reason if the start fails; closes when the new program starts
    if (pipe2(report, O_CLOEXEC) != 0) return HostErrorFromSystem(errno);
    pid_t child = fork();
    if (child == 0) {
        // The program is a grandchild, so nobody has to wait for its end, and it leaves no zombie. It has no terminal.
        pid_t grandchild = fork();
        if (grandchild < 0) Fail(report[1]);
        if (grandchild > 0) _exit(0);
        setsid();
        Execute(arguments, report[1]);
    }
    int reason = child < 0 ? errno : 0;
    close(report[1]);
    if (child > 0) {
        waitpid(child, nullptr, 0);
        (void)!read(report[0], &reason, sizeof reason);  // reads nothing if the program has started
    }
    close(report[0]);
    return HostErrorFromSystem(reason);
}

HostError HostProcessRun(const std::vector<std::string>& words, std::string& output,
                         const std::atomic<bool>& isCancelled, int& exitCode) {
    int out[2], errors[2], report[2];  // `report` works as in HostProcessStart
    if (pipe2(out, O_CLOEXEC) || pipe2(errors, O_CLOEXEC) || pipe2(report, O_CLOEXEC))
        return HostErrorFromSystem(errno);
    std::vector<char*> arguments = MakeArguments(words);
    pid_t child = fork();
    if (child == 0) {
        int nothing = open("/dev/null", O_RDONLY);
        dup2(nothing, STDIN_FILENO);
        dup2(out[1], STDOUT_FILENO);
        dup2(errors[1], STDERR_FILENO);
        Execute(arguments, report[1]);
    }
    int reason = child < 0 ? errno : 0;
    for (int end : {out[1], errors[1], report[1]}) close(end);
    if (child > 0) (void)!read(report[0], &reason, sizeof reason);
    close(report[0]);

    Stream streams[] = {{out[0]}, {errors[0]}};
    auto toPoll = [](const Stream& stream) { return pollfd{stream.isOpen ? stream.end : -1, POLLIN, 0}; };  // -1: skip
    while (streams[0].isOpen || streams[1].isOpen) {
        pollfd polled[] = {toPoll(streams[0]), toPoll(streams[1])};
        poll(polled, 2, 100);  // 100 ms, so that a cancellation is noticed
        for (int i = 0; i < 2; ++i)
            if (polled[i].revents) streams[i].Read(output);
        if (isCancelled) break;
    }
    for (int end : {out[0], errors[0]}) close(end);
    exitCode = -1;
    if (child < 0) return HostErrorFromSystem(reason);
    if (isCancelled) kill(child, SIGKILL);
    int status;
    waitpid(child, &status, 0);
    if (WIFEXITED(status)) exitCode = WEXITSTATUS(status);
    return HostErrorFromSystem(reason);
}

void HostSetEndRequestProc(void (*procedure)()) {
    sem_init(&s_endRequests, 0, 0);
    std::thread([procedure] {
        while (sem_wait(&s_endRequests) != 0) continue;
        procedure();
    }).detach();
    struct sigaction action {};
    action.sa_handler = [](int) { sem_post(&s_endRequests); };
    action.sa_flags = SA_RESTART;
    sigaction(SIGHUP, &action, nullptr);  // may come twice: from the shell, and from the system when the shell ends
    action.sa_flags |= int(SA_RESETHAND);
    for (int signal : {SIGTERM, SIGINT}) sigaction(signal, &action, nullptr);
}

HostError HostLockTake(const std::string& name, uint32_t waitMs, HostLock*& lock) {
    lock = nullptr;
    HostFolderCreateNew(HostUserFolder(HostFolder::kRuntime));
    int descriptor = open(LockPath(name).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (descriptor < 0) return HostErrorFromSystem(errno);
    // flock can only wait without a time limit, so this tries repeatedly.
    auto start = std::chrono::steady_clock::now();
    while (flock(descriptor, waitMs == kHostNoLimit ? LOCK_EX : LOCK_EX | LOCK_NB) != 0) {
        bool isOver = std::chrono::steady_clock::now() - start >= std::chrono::milliseconds(waitMs);
        const bool mayRetry = errno == EINTR || (errno == EWOULDBLOCK && !isOver);
        if (!mayRetry) {
            HostError error = HostErrorFromSystem(errno);
            close(descriptor);
            return error;
        }
        std::this_thread::sleep_for(kLockPause);
    }
    // Notes the owner for HostLockLastOwner. The lock works without this, too.
    const std::string owner = std::to_string(getpid());
    [[maybe_unused]] const bool isNoted =
        ftruncate(descriptor, 0) == 0 && write(descriptor, owner.c_str(), owner.size()) >= 0;
    lock = new HostLock{descriptor};
    return kHostOk;
}

void HostLockRelease(HostLock* lock) {
    close(lock->descriptor);
    delete lock;
}

int HostLockLastOwner(const std::string& name) {
    char owner[16] = {};
    int descriptor = open(LockPath(name).c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return 0;
    (void)!read(descriptor, owner, sizeof owner - 1);
    close(descriptor);
    return atoi(owner);
}

bool HostProcessIsGoneOrEnding(int process) {
    std::ifstream file("/proc/" + std::to_string(process) + "/stat");
    std::string text(std::istreambuf_iterator<char>(file), {});
    std::istringstream behindName(text.substr(text.rfind(')') + 1));
    const std::vector<std::string> fields(std::istream_iterator<std::string>(behindName), {});
    // The fields of /proc/PID/stat, counted from the one after the name.
    constexpr size_t kFlags = 6, kPendingSignals = 28;
    constexpr unsigned long kExiting = 4;  // Linux's PF_EXITING
    constexpr unsigned long kKilled = 1 << (SIGKILL - 1);
    if (fields.size() <= kPendingSignals) return true;  // the process doesn't exist any more
    return std::stoul(fields[kFlags]) & kExiting || std::stoul(fields[kPendingSignals]) & kKilled;
}

void HostOpenStandardHandles() {
    int handle = 0;  // open() returns the lowest free number
    while (handle >= 0 && handle <= STDERR_FILENO) handle = open("/dev/null", O_RDWR);
    close(handle);  // the first one that isn't a standard handle
}

void HostKeepFreedMemoryForReuse() {
    mallopt(M_MMAP_THRESHOLD, 32 << 20);   // the highest value that mallopt documents
    mallopt(M_TRIM_THRESHOLD, 256 << 20);  // gives memory back only when this much of it is free
    mallopt(M_TOP_PAD, 16 << 20);          // takes this much more than needed each time
}

void HostEnvironmentSet(const std::string& name, const char* value) {
    // Old lists and texts are kept for threads that are still reading them.
    static auto& s_lists = *new std::deque<std::vector<char*>>;
    static auto& s_texts = *new std::deque<std::string>;
    const std::string start = name + '=';
    std::vector<char*>& list = s_lists.emplace_back();
    for (char** variable = environ; *variable; ++variable)
        if (!std::string_view(*variable).starts_with(start)) list.push_back(*variable);
    if (value) list.push_back(s_texts.emplace_back(start + value).data());
    list.push_back(nullptr);
    environ = list.data();
}
