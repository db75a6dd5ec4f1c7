// Support for the crash report. It runs in a broken process, so nothing here allocates or waits for a lock.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

struct HostRegisters {
    uint64_t ax, bx, cx, dx, si, di, ip, sp, bp, r8, r9, r10, r11, r12, r13, r14, r15;
    uint32_t flags;
    uint16_t cs, ss, ds, es, fs, gs;
    bool hasCalled;  // the function is in a call, and ip is the return address
};

// Crash reports contain these numbers, so they must not change.
enum HostFault : uint32_t {
    kHostFaultAbort = 0x40000015,
    kHostFaultBreakpoint = 0x80000003,
    kHostFaultMemory = 0xC0000005,
    kHostFaultPage = 0xC0000006,  // a mapped file was truncated
    kHostFaultInstruction = 0xC000001D,
    kHostFaultDivision = 0xC0000094,
    kHostFaultStack = 0xC00000FD,  // stack overflow
};

struct HostCrash {
    HostFault fault;
    HostRegisters registers;
    uint64_t address;  // for kHostFaultMemory: the address that couldn't be accessed
    bool isWrite;
};
// Sets the function to call when the program crashes. It runs on the thread that failed, on a separate stack. When it
// returns, the thread continues.
void HostCrashCatch(void (*handler)(const HostCrash& crash));

// The stack for a thread's crash handler. Each thread holds one while it runs, so that even a stack overflow can be
// reported.
class HostCrashHandlerStack {
public:
    HostCrashHandlerStack();
    ~HostCrashHandlerStack();
    HostCrashHandlerStack(const HostCrashHandlerStack&) = delete;

private:
    void* m_memory;
    void* m_before;  // the stack that the thread had for this until now, or null
    size_t m_sizeBefore;
};

bool HostMemoryRead(uint64_t address, void* to, size_t size);  // false: not all of it can be read
HostRegisters HostRegistersHere();                             // the registers of the calling function
bool HostRegistersUnwind(HostRegisters& registers);  // moves on to the caller's registers; false: there is no caller

// Stops another thread, and gets its registers. Returns false if the thread doesn't respond.
bool HostThreadStop(uint32_t id, HostRegisters& registers);
void HostThreadsContinue();  // all threads that HostThreadStop has stopped

struct HostThreadState {
    uint32_t id;
    HostRegisters registers;
};
// Writes a core file with the threads, their stacks, and the memory that these point to. The thread that failed has to
// be the first. The memory may include a password, so only the file's owner can read the file. Works only once per
// process.
void HostCoreWrite(const char* path, std::span<const HostThreadState> threads);

void HostLogAppend(const char* path, std::string_view text);  // only the file's owner can read it
// Gets this machine's IPv4 addresses, and returns how many there are.
uint32_t HostIpAddresses(std::span<uint32_t> addresses);

// Starts another instance of this program, with one argument. The texts become its standard input.
void HostStartAgain(const char* argument, std::span<const std::string_view> input);
