#include "Host/HostCrash.h"

#include <fcntl.h>
#include <net/if.h>
#include <netinet/in.h>
#include <signal.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <ucontext.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <ctime>

namespace {

constexpr size_t kHandlerStackSize = 256 * 1024;
constexpr int64_t kNearStack = 256 * 1024;  // a fault this near to the stack pointer is a stack overflow
constexpr greg_t kWriteFault = 2;           // a bit of the processor's error code
constexpr int kStopSignal = SIGURG;         // a signal that is ignored by default, and used for nothing else here

constexpr struct {
    int signal;
    HostFault fault;
} kFaults[] = {
    {SIGABRT, kHostFaultAbort}, {SIGTRAP, kHostFaultBreakpoint}, {SIGSEGV, kHostFaultMemory},
    {SIGBUS, kHostFaultPage},   {SIGILL, kHostFaultInstruction}, {SIGFPE, kHostFaultDivision},
};

void (*s_handler)(const HostCrash& crash);

HostRegisters FromContext(const void* context) {
    const greg_t* from = static_cast<const ucontext_t*>(context)->uc_mcontext.gregs;
    auto word = [&](int index) { return uint64_t(from[index]); };
    auto segments = word(REG_CSGSFS);  // 16 bits each: cs, gs, fs and ss
    return {.ax = word(REG_RAX),
            .bx = word(REG_RBX),
            .cx = word(REG_RCX),
            .dx = word(REG_RDX),
            .si = word(REG_RSI),
            .di = word(REG_RDI),
            .ip = word(REG_RIP),
            .sp = word(REG_RSP),
            .bp = word(REG_RBP),
            .r8 = word(REG_R8),
            .r9 = word(REG_R9),
            .r10 = word(REG_R10),
            .r11 = word(REG_R11),
            .r12 = word(REG_R12),
            .r13 = word(REG_R13),
            .r14 = word(REG_R14),
            .r15 = word(REG_R15),
            .flags = uint32_t(word(REG_EFL)),
            .cs = uint16_t(segments),
            .ss = uint16_t(segments >> 48),
            .ds = 0,  // 64-bit programs don't use ds and es
            .es = 0,
            .fs = uint16_t(segments >> 32),
            .gs = uint16_t(segments >> 16),
            .hasCalled = false};
}

void Handle(int signal, siginfo_t* info, void* context) {
    int error = errno;
    HostCrash crash{.fault = kHostFaultAbort,
                    .registers = FromContext(context),
                    .address = uint64_t(info->si_addr),
                    .isWrite = (static_cast<ucontext_t*>(context)->uc_mcontext.gregs[REG_ERR] & kWriteFault) != 0};
    for (const auto& row : kFaults)
        if (row.signal == signal) crash.fault = row.fault;
    const auto aboveStack = int64_t(crash.address - crash.registers.sp);
    const bool isNearStack = aboveStack >= -kNearStack && aboveStack < kNearStack;
    if (crash.fault == kHostFaultMemory && isNearStack) crash.fault = kHostFaultStack;
    s_handler(crash);
    errno = error;
}

// The thread that HostThreadStop is stopping, and its answer.
struct {
    std::atomic<uint32_t> id;  // 0: none, or it has answered
    std::atomic<bool> hasStopped;
    std::atomic<uint32_t> round;  // when it increases, all stopped threads continue
    HostRegisters registers;
} s_stop;

void SleepOneMs() {
    timespec oneMs{0, 1'000'000};
    nanosleep(&oneMs, nullptr);
}

void PauseThisThread(int, siginfo_t*, void* context) {
    int error = errno;
    uint32_t round = s_stop.round;  // read before the answer, after which HostThreadsContinue may come at any time
    uint32_t self = uint32_t(syscall(SYS_gettid));
    const bool isAsked = s_stop.id.compare_exchange_strong(self, 0);
    if (isAsked) {
        s_stop.registers = FromContext(context);
        s_stop.hasStopped = true;
        while (s_stop.round == round) SleepOneMs();
    }
    errno = error;
}

void Catch(int signal, void (*handler)(int, siginfo_t*, void*), int flags) {
    struct sigaction action {};
    action.sa_sigaction = handler;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | flags;
    sigaction(signal, &action, nullptr);
}

}  // namespace

void HostCrashCatch(void (*handler)(const HostCrash& crash)) {
    s_handler = handler;
    // With SA_NODEFER, the handler also learns of its own crashes.
    for (const auto& row : kFaults) Catch(row.signal, Handle, SA_NODEFER);
    signal(SIGPIPE, SIG_IGN);  // by default, this signal silently ends a process whose output nobody reads any more
}

HostCrashHandlerStack::HostCrashHandlerStack()
    : m_memory(mmap(nullptr, kHandlerStackSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0)) {
    stack_t stack{.ss_sp = m_memory, .ss_flags = 0, .ss_size = kHandlerStackSize}, before{};
    sigaltstack(&stack, &before);
    m_before = before.ss_flags & SS_DISABLE ? nullptr : before.ss_sp;
    m_sizeBefore = before.ss_size;
}

HostCrashHandlerStack::~HostCrashHandlerStack() {
    stack_t before{.ss_sp = m_before, .ss_flags = m_before ? 0 : SS_DISABLE, .ss_size = m_sizeBefore};
    sigaltstack(&before, nullptr);
    munmap(m_memory, kHandlerStackSize);
}

bool HostMemoryRead(uint64_t address, void* to, size_t size) {
    iovec local{to, size}, remote{reinterpret_cast<void*>(address), size};
    return process_vm_readv(getpid(), &local, 1, &remote, 1, 0) == ssize_t(size);
}

[[gnu::noinline]] HostRegisters HostRegistersHere() {
    ucontext_t context{};
    getcontext(&context);
    HostRegisters here = FromContext(&context);
    here.hasCalled = true;
    HostRegistersUnwind(here);  // from this function to the calling one
    return here;
}

bool HostThreadStop(uint32_t id, HostRegisters& registers) {
    Catch(kStopSignal, PauseThisThread, SA_RESTART);
    s_stop.hasStopped = false;
    s_stop.id = id;
    if (syscall(SYS_tgkill, getpid(), id, kStopSignal) != 0) return false;
    for (int ms = 0; ms < 1000 && !s_stop.hasStopped; ++ms) SleepOneMs();
    // Takes the request back if the thread hasn't seen it yet. If it gets the signal later, it simply continues.
    const bool isTakenBack = s_stop.id.compare_exchange_strong(id, 0);
    if (isTakenBack) return false;
    while (!s_stop.hasStopped) SleepOneMs();  // the thread is about to store its registers
    registers = s_stop.registers;
    return true;
}

void HostThreadsContinue() { ++s_stop.round; }

void HostLogAppend(const char* path, std::string_view text) {
    int file = open(path, O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (file < 0) return;
    while (!text.empty()) {
        ssize_t done = write(file, text.data(), text.size());
        if (done < 0 && errno == EINTR) continue;
        if (done <= 0) break;
        text.remove_prefix(size_t(done));
    }
    close(file);
}

uint32_t HostIpAddresses(std::span<uint32_t> addresses) {
    ifreq entries[32];
    ifconf list{};
    list.ifc_len = sizeof entries;
    list.ifc_req = entries;
    int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    uint32_t count = 0;
    if (socket >= 0 && ioctl(socket, SIOCGIFCONF, &list) == 0) {
        for (size_t i = 0; i < size_t(list.ifc_len) / sizeof(ifreq) && count < addresses.size(); ++i) {
            uint32_t address = reinterpret_cast<const sockaddr_in&>(entries[i].ifr_addr).sin_addr.s_addr;
            if (address != htonl(INADDR_LOOPBACK)) addresses[count++] = address;
        }
    }
    if (socket >= 0) close(socket);
    return count;
}

void HostStartAgain(const char* argument, std::span<const std::string_view> input) {
    int file = memfd_create("report", MFD_CLOEXEC);
    if (file < 0) return;
    for (std::string_view text : input)
        if (write(file, text.data(), text.size()) < 0) break;
    lseek(file, 0, SEEK_SET);
    // Unlike fork, _Fork doesn't wait for locks, which a broken process may never release.
    if (_Fork() != 0) {  // in this process, or if there is no new one
        close(file);
        return;
    }
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);  // signals that are blocked here would stay blocked in the new program
    setsid();                                  // the new process survives when the terminal closes
    // The new process inherits no open files. If our output goes to a pipe, for example, its reader waits until every
    // process has closed it.
    int nowhere = open("/dev/null", O_WRONLY);
    dup2(file, STDIN_FILENO);
    dup2(nowhere, STDOUT_FILENO);
    dup2(nowhere, STDERR_FILENO);
    close_range(STDERR_FILENO + 1, ~0u, 0);
    const char* arguments[] = {"Qm.exe", argument, nullptr};  // the first one is the program's name
    execv("/proc/self/exe", const_cast<char**>(arguments));
    _exit(1);
}
