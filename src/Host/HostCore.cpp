// Writes a core file for debuggers: notes with the threads' registers, then pages of memory.
#include <elf.h>
#include <fcntl.h>
#include <link.h>
#include <sys/procfs.h>
#include <sys/user.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "Host/HostCrash.h"

extern "C" const char __executable_start[];  // defined by the linker

namespace {

constexpr uint64_t kPage = 4096, kMostStack = 256 * kPage, kLongestName = 256;
constexpr int kMostLibraries = 1024;

// The memory pages to write, sorted by address.
class Pages {
public:
    // Adds the page that contains the address. Returns false if it can't be read, or if there is no room for it.
    bool Add(uint64_t address) {
        address &= ~(kPage - 1);
        uint64_t* end = m_pages + m_count;
        uint64_t* at = std::lower_bound(m_pages, end, address);
        if (at != end && *at == address) return true;
        char byte;
        if (m_count == kMostPages || !HostMemoryRead(address, &byte, 1)) return false;
        std::copy_backward(at, end, end + 1);
        *at = address;
        ++m_count;
        return true;
    }
    std::span<const uint64_t> All() const { return {m_pages, m_count}; }

private:
    static constexpr size_t kMostPages = 4096;
    uint64_t m_pages[kMostPages];
    size_t m_count;
};
Pages s_pages;  // empty at first, as static memory is 0

void AddStack(const HostRegisters& registers) {
    uint64_t at = registers.sp;
    while (at < registers.sp + kMostStack && s_pages.Add(at)) at += kPage;  // Add fails where the stack's memory ends
}

// Adds the memory that the most used registers and the top of the stack point to.
void AddTargets(const HostRegisters& r) {
    uint64_t words[512] = {};
    HostMemoryRead(r.sp, words, sizeof words);
    for (uint64_t value : {r.ax, r.bx, r.cx, r.dx, r.si, r.di, r.ip}) s_pages.Add(value);
    for (uint64_t value : words) s_pages.Add(value);
}

// Adds the dynamic linker's list of libraries. Debuggers need it to follow calls through libraries.
void AddLibraries() {
    // Adds the page of every entry, as the table can span two pages.
    for (const ElfW(Dyn)* entry = _DYNAMIC;; ++entry)
        if (!s_pages.Add(reinterpret_cast<uint64_t>(entry)) || entry->d_tag == DT_NULL) break;
    // The list's head can span two pages, too.
    for (const r_debug* edge : {&_r_debug, &_r_debug + 1}) s_pages.Add(reinterpret_cast<uint64_t>(edge));
    link_map library;
    auto at = reinterpret_cast<uint64_t>(_r_debug.r_map);
    // Limits the number of libraries, because a damaged list may have no end.
    for (int left = kMostLibraries; left && HostMemoryRead(at, &library, sizeof library); --left) {
        const uint64_t name = reinterpret_cast<uint64_t>(library.l_name);
        for (uint64_t address : {at, at + sizeof library, name, name + kLongestName}) s_pages.Add(address);
        at = reinterpret_cast<uint64_t>(library.l_next);
    }
}

class Notes {
public:
    void Add(uint32_t type, const void* data, size_t size) {
        const struct {
            Elf64_Nhdr header;
            char owner[8];
        } start = {{sizeof "CORE", Elf64_Word(size), type}, "CORE"};
        const size_t whole = sizeof start + (size + 3) / 4 * 4;
        if (whole > sizeof bytes - length) return;
        std::memcpy(bytes + length, &start, sizeof start);
        std::memcpy(bytes + length + sizeof start, data, size);
        length += whole;
    }

    char bytes[64 << 10];
    size_t length;
};
Notes s_notes;  // empty at first, as static memory is 0

void AddThread(const HostThreadState& thread) {
    const HostRegisters& r = thread.registers;
    user_regs_struct registers = {};
    registers.rax = r.ax, registers.rbx = r.bx, registers.rcx = r.cx, registers.rdx = r.dx;
    registers.rsi = r.si, registers.rdi = r.di, registers.rsp = r.sp, registers.rbp = r.bp;
    registers.r8 = r.r8, registers.r9 = r.r9, registers.r10 = r.r10, registers.r11 = r.r11;
    registers.r12 = r.r12, registers.r13 = r.r13, registers.r14 = r.r14, registers.r15 = r.r15;
    registers.eflags = r.flags, registers.cs = r.cs, registers.ss = r.ss;
    // A return address can belong to the next line, or even to the next function. The byte before it is in the call.
    registers.rip = r.hasCalled ? r.ip - 1 : r.ip;
    elf_prstatus status = {};
    status.pr_pid = pid_t(thread.id);
    std::memcpy(&status.pr_reg, &registers, sizeof registers);
    s_notes.Add(NT_PRSTATUS, &status, sizeof status);
}

// Adds the auxiliary vector, from which debuggers learn where the program was loaded.
void AddStartValues() {
    char values[1024];
    const int file = open("/proc/self/auxv", O_RDONLY | O_CLOEXEC);
    const ssize_t size = read(file, values, sizeof values);
    close(file);
    if (size > 0) s_notes.Add(NT_AUXV, values, size_t(size));
}

}  // namespace

void HostCoreWrite(const char* path, std::span<const HostThreadState> threads) {
    unlink(path);  // other users may be able to read an older file
    const int file = open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (file < 0) return;
    auto put = [file](const void* data, size_t size) {
        [[maybe_unused]] const ssize_t written = write(file, data, size);
    };

    // The most important memory comes first, as there may not be room for everything.
    s_pages.Add(reinterpret_cast<uint64_t>(__executable_start));  // the program's ELF header
    for (const HostThreadState& thread : threads) {
        AddThread(thread);
        AddStack(thread.registers);
    }
    AddLibraries();
    for (const HostThreadState& thread : threads) AddTargets(thread.registers);
    AddStartValues();

    const std::span<const uint64_t> pages = s_pages.All();
    const Elf64_Ehdr header = {.e_ident = {ELFMAG0, ELFMAG1, ELFMAG2, ELFMAG3, ELFCLASS64, ELFDATA2LSB, EV_CURRENT},
                               .e_type = ET_CORE,
                               .e_machine = EM_X86_64,
                               .e_version = EV_CURRENT,
                               .e_phoff = sizeof header,
                               .e_ehsize = sizeof header,
                               .e_phentsize = sizeof(Elf64_Phdr),
                               .e_phnum = Elf64_Half(1 + pages.size())};
    put(&header, sizeof header);
    uint64_t offset = sizeof header + header.e_phnum * sizeof(Elf64_Phdr);
    const Elf64_Phdr notes = {.p_type = PT_NOTE, .p_offset = offset, .p_filesz = s_notes.length};
    put(&notes, sizeof notes);
    offset += s_notes.length;
    for (uint64_t page : pages) {
        const Elf64_Phdr piece = {.p_type = PT_LOAD,
                                  .p_flags = PF_R | PF_W,
                                  .p_offset = offset,
                                  .p_vaddr = page,
                                  .p_filesz = kPage,
                                  .p_memsz = kPage,
                                  .p_align = 1};
        put(&piece, sizeof piece);
        offset += kPage;
    }
    put(s_notes.bytes, s_notes.length);
    for (uint64_t page : pages) {
        static char s_copy[kPage];
        HostMemoryRead(page, s_copy, kPage);
        put(s_copy, kPage);
    }
    close(file);
}
