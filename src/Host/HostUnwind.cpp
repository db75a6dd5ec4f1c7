// Unwinds the stack, from a function to its caller. Most libraries keep no frame pointers, but all have tables for
// exceptions (.eh_frame), which say for each instruction where the caller's registers are saved.
#include <dlfcn.h>

#include <algorithm>
#include <cstring>

#include "Host/HostCrash.h"

namespace {

constexpr uint64_t kLargestFrame = 16 << 20;  // larger ones come from a damaged stack
constexpr int kMostSearchedWords = 4096;      // to find a return address on a damaged stack

// The registers, in the order of their numbers in the tables. The last one is the return address.
constexpr uint64_t HostRegisters::*kRegisters[] = {
    &HostRegisters::ax,  &HostRegisters::dx,  &HostRegisters::cx,  &HostRegisters::bx,  &HostRegisters::si,
    &HostRegisters::di,  &HostRegisters::bp,  &HostRegisters::sp,  &HostRegisters::r8,  &HostRegisters::r9,
    &HostRegisters::r10, &HostRegisters::r11, &HostRegisters::r12, &HostRegisters::r13, &HostRegisters::r14,
    &HostRegisters::r15, &HostRegisters::ip};
constexpr size_t kCount = std::size(kRegisters), kReturnRegister = kCount - 1;

bool ReadWord(uint64_t address, uint64_t& word) { return HostMemoryRead(address, &word, sizeof word); }

struct Reader {
    template <class T>
    T Take() {
        T value;
        std::memcpy(&value, at, sizeof value);
        at += sizeof value;
        return value;
    }
    uint64_t Unsigned() {  // LEB128: seven bits per byte, the lowest first
        uint64_t value = 0;
        for (int shift = 0;; shift += 7) {
            const auto byte = Take<uint8_t>();
            value |= uint64_t(byte & 0x7F) << shift;
            if (byte < 0x80) return value;
        }
    }
    int64_t Signed() {  // the highest of the bits is the sign
        const uint8_t* start = at;
        const uint64_t value = Unsigned();
        const bool isNegative = at[-1] & 0x40;
        const auto bits = 7 * (at - start);
        return int64_t(isNegative && bits < 64 ? value | ~uint64_t(0) << bits : value);
    }
    Reader Part(uint64_t size) {  // takes the next `size` bytes
        const uint8_t* start = at;
        at += size;
        return {start, at};
    }

    const uint8_t* at;
    const uint8_t* end = nullptr;
};

struct Function {
    uint64_t start;
    Reader common, own;  // instructions: `common` for many functions, `own` for this one alone
    bool isSignalFrame;  // called by a signal, so its caller may have been interrupted at any instruction
};

// Finds the function that contains the address. Each library has an index of its functions, sorted by their start.
bool FindFunction(uint64_t address, Function& function) {
    struct Row {
        int32_t start, description;  // offsets from the start of the index
    };
    struct Index {
        uint8_t versionAndEncodings[4];
        int32_t descriptions;  // where they begin; not needed, as each row leads to its own
        uint32_t count;
        Row rows[1];
    };
    constexpr uint8_t kUsual[] = {1, 0x1B, 0x03, 0x3B};  // version 1, with numbers of 4 bytes as in Index and Row
    dl_find_object library;
    if (_dl_find_object(reinterpret_cast<void*>(address), &library) != 0 || !library.dlfo_eh_frame) return false;
    const auto* base = static_cast<const uint8_t*>(library.dlfo_eh_frame);
    const auto& index = *static_cast<const Index*>(library.dlfo_eh_frame);
    if (!std::ranges::equal(index.versionAndEncodings, kUsual)) return false;
    const auto offset = int64_t(address - uint64_t(base));
    const Row* next = std::upper_bound(index.rows, index.rows + index.count, offset,
                                       [](int64_t to, const Row& row) { return to < row.start; });
    if (next == index.rows) return false;
    const Row* row = next - 1;

    // Each description begins with its size. In a function's own one (FDE), the distance back to the common one (CIE)
    // follows.
    Reader own{base + row->description};
    own = own.Part(own.Take<uint32_t>());
    Reader common{own.at};
    common.at -= own.Take<int32_t>();
    own.Take<int32_t>();  // skips the function's start, which is also in the index
    function.start = uint64_t(base + row->start);
    if (address - function.start >= own.Take<uint32_t>()) return false;
    own.Part(own.Unsigned());  // skips data that only exceptions need

    common = common.Part(common.Take<uint32_t>());
    common.Part(5);  // skips a mark and the version
    const auto* features = reinterpret_cast<const char*>(common.at);
    common.Part(std::strlen(features) + 1);
    // Skips three numbers that are the same in all libraries: the alignments 1 and -8, and kReturnRegister.
    for (int i = 0; i < 3; ++i) common.Unsigned();
    common.Part(common.Unsigned());  // skips details of the features
    function.common = common;
    function.own = own;
    function.isSignalFrame = std::strchr(features, 'S');
    return features[0] == 'z';  // only then do the skipped details have a size
}

// DWARF's call frame instructions. Those above 0x3F have an operand in their lower 6 bits. The frame's address is that
// of its upper end.
enum Instruction : uint8_t {
    kAdvance = 0x40,  // the next instructions apply after this many more bytes of code
    kAdvance8 = 0x02,
    kAdvance16 = 0x03,
    kAdvance32 = 0x04,
    kSaved = 0x80,       // a register is saved this many words below the frame's address
    kSavedWhere = 0x10,  // a register is saved where a formula says
    kKept = 0xC0,        // the initial rule for a register applies again
    kLost = 0x07,        // a register isn't saved
    kRemember = 0x0A,
    kRecall = 0x0B,
    kFrame = 0x0C,  // the frame's address, as a register plus an offset
    kFrameRegister = 0x0D,
    kFrameOffset = 0x0E,
    kFrameWhere = 0x0F,
    kArguments = 0x2E,  // the size of the arguments on the stack; not needed here
    kNothing = 0x00,
};

// Where a register is saved, or what the frame's address is.
struct Place {
    bool isKnown = false;
    int64_t offset = 0;
    Reader formula = {};  // if not empty, used instead of the offset
};
struct Rules {
    uint64_t frameRegister = 0;
    Place frame;
    Place saved[kCount];
    bool hasCaller = true;
};

// Executes the instructions that apply at `address`. The first of them apply from `reached` on. Returns false at an
// unknown instruction or register.
bool Execute(Reader code, uint64_t reached, uint64_t address, Rules& rules) {
    const Rules first = rules;
    Rules remembered;
    auto formula = [&] { return Place{true, 0, code.Part(code.Unsigned())}; };
    while (code.at < code.end && reached <= address) {
        const auto byte = code.Take<uint8_t>();
        const bool hasNumber = byte > 0x3F;
        const uint8_t number = byte & 0x3F;
        const auto instruction = Instruction(hasNumber ? byte - number : byte);
        if (hasNumber && instruction != kAdvance && number >= kCount) return false;
        switch (instruction) {
            case kAdvance: reached += number; break;
            case kAdvance8: reached += code.Take<uint8_t>(); break;
            case kAdvance16: reached += code.Take<uint16_t>(); break;
            case kAdvance32: reached += code.Take<uint32_t>(); break;
            case kSaved: rules.saved[number] = {true, -8 * int64_t(code.Unsigned())}; break;
            case kSavedWhere:
                if (const uint64_t saved = code.Unsigned(); saved < kCount)
                    rules.saved[saved] = formula();
                else
                    return false;
                break;
            case kKept: rules.saved[number] = first.saved[number]; break;
            case kLost:
                if (code.Unsigned() == kReturnRegister) rules.hasCaller = false;  // no caller needs the others
                break;
            case kRemember: remembered = rules; break;
            case kRecall: rules = remembered; break;
            case kFrame: rules.frameRegister = code.Unsigned(); [[fallthrough]];
            case kFrameOffset: rules.frame = {true, int64_t(code.Unsigned())}; break;
            case kFrameRegister: rules.frameRegister = code.Unsigned(); break;
            case kFrameWhere: rules.frame = formula(); break;
            case kArguments: code.Unsigned(); break;
            case kNothing: break;
            default: return false;
        }
    }
    return rules.frameRegister < kCount;
}

// Computes a formula, such as "the word at bp - 8, plus 16". Returns false if it contains other operations, or memory
// that can't be read.
bool Evaluate(Reader formula, const HostRegisters& registers, uint64_t& value) {
    constexpr uint8_t kFromRegister = 0x70, kPlus = 0x23, kRead = 0x06;
    while (formula.at < formula.end) {
        const auto byte = formula.Take<uint8_t>();
        if (byte >= kFromRegister && byte < kFromRegister + kCount) {
            value = registers.*kRegisters[byte - kFromRegister] + uint64_t(formula.Signed());
        } else if (byte == kPlus) {
            value += formula.Unsigned();
        } else {
            const bool isRead = byte == kRead && ReadWord(value, value);
            if (!isRead) return false;
        }
    }
    return true;
}

bool Resolve(const Place& place, uint64_t base, const HostRegisters& registers, uint64_t& address) {
    address = base + uint64_t(place.offset);  // a formula begins with this value
    return !place.formula.at || Evaluate(place.formula, registers, address);
}

bool GoToCaller(const Function& function, const Rules& rules, HostRegisters& registers) {
    const HostRegisters called = registers;
    uint64_t frame, address;
    if (!Resolve(rules.frame, called.*kRegisters[rules.frameRegister], called, frame)) return false;
    registers.sp = frame;
    for (size_t i = 0; i < kCount; ++i) {
        if (!rules.saved[i].isKnown) continue;
        const bool isRead =
            Resolve(rules.saved[i], frame, called, address) && ReadWord(address, registers.*kRegisters[i]);
        if (!isRead) return false;
    }
    registers.hasCalled = !function.isSignalFrame;
    if (function.isSignalFrame) return true;    // a signal can run on another stack
    return frame - called.sp <= kLargestFrame;  // if the frame is below, the difference wraps to a huge one
}

}  // namespace

bool HostRegistersUnwind(HostRegisters& registers) {
    // Looks up the byte before a return address. If the function ends with the call, the address itself is already
    // behind the function.
    const uint64_t address = registers.hasCalled ? registers.ip - 1 : registers.ip;
    Function function;
    Rules rules;
    // The common instructions don't depend on the address, so they get 0.
    const bool hasRules = FindFunction(address, function) && Execute(function.common, 0, 0, rules) &&
                          Execute(function.own, function.start, address, rules);
    if (hasRules) {
        if (!rules.hasCaller) return false;
        HostRegisters caller = registers;
        if (GoToCaller(function, rules, caller) && caller.ip) {
            registers = caller;
            return true;
        }
    }
    // After a jump to an invalid address, or with a damaged stack, looks on the stack for the next word that points
    // into a function.
    registers.hasCalled = true;
    for (int words = 0; words < kMostSearchedWords && ReadWord(registers.sp, registers.ip); ++words) {
        registers.sp += sizeof registers.ip;
        if (FindFunction(registers.ip - 1, function)) return true;
    }
    return false;
}
