// For the crash report, which runs in a broken process: nothing here allocates or waits for a lock.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

struct HostRegisters {
    uint64_t ax, bx, cx, dx, si, di, ip, sp, bp, r8, r9, r10, r11, r12, r13, r14, r15;
    uint32_t flags;
    uint16_t cs, ss, ds, es, fs, gs;
    bool hasCalled;  // ip is where a call will go on
};

// Failures have the numbers by which the program has always known them.
enum HostFault : uint32_t {
    kHostFaultAbort = 0x40000015,
    kHostFaultBreakpoint = 0x80000003,
    kHostFaultMemory = 0xC0000005,
    kHostFaultPage = 0xC0000006,  // a mapped file has lost its end
    kHostFaultInstruction = 0xC000001D,
    kHostFaultDivision = 0xC0000094,
    kHostFaultStack = 0xC00000FD,  // used up
};

struct HostCrash {
    HostFault fault;
    HostRegisters registers;
    uint64_t address;  // of kHostFaultMemory
    bool isWrite;
};
// Called on the thread that failed, on a stack of its own. When it returns, the thread goes on.
void HostCrashCatch(void (*handler)(const HostCrash& crash));

// Each thread holds one while it runs, so that it can report even a stack that is used up.
class HostCrashStack {
public:
    HostCrashStack();
    ~HostCrashStack();
    HostCrashStack(const HostCrashStack&) = delete;

private:
    void* m_memory;
    void* m_before;
    size_t m_sizeBefore;
};

bool HostMemoryRead(uint64_t address, void* to, size_t size);  // false: not all of it can be read
HostRegisters HostRegistersHere();                             // of the function that calls this
bool HostRegistersUnwind(HostRegisters& registers);            // to the caller's; false: there is none

// Stops another thread where it is, and tells where. False: it doesn't answer.
bool HostThreadStop(uint32_t id, HostRegisters& registers);
void HostThreadsContinue();  // all that were stopped

// A core file with the threads, the failing one first, their stacks, and what these point to. That can be a password:
// only the file's owner can read it. Once in a process's life.
struct HostThreadState {
    uint32_t id;
    HostRegisters registers;
};
void HostCoreWrite(const char* path, std::span<const HostThreadState> threads);

void HostLogAppend(const char* path, std::string_view text);  // only its owner can read the file
uint32_t HostAddresses(std::span<uint32_t> addresses);        // this machine's IPv4 addresses; their count

// Starts this program once more, with one argument and with the texts as its standard input.
void HostStartAgain(const char* argument, std::span<const std::string_view> input);
