// Converts blobs of earlier versions. In the oldest ones, sections don't say how long they are, so every kind of
// section that they had must be known here.
#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/UpgradeChain.h"
#include "Settings/PrefData.h"

namespace {

template <class T>
void Add(Array<uint8_t>& out, T number) {
    out.Append(ByteCursorOf(number));
}

// Copies `size` bytes as they are.
bool Copy(ByteCursor& cursor, size_t size, Array<uint8_t>& out) {
    ByteCursor bytes;
    if (!ByteCursorTakeBytes(cursor, size, bytes)) return false;
    out.Append(bytes);
    return true;
}

// Copies a count and that many entries.
bool CopyList(ByteCursor& cursor, size_t entrySize, Array<uint8_t>& out) {
    return !cursor.empty() && Copy(cursor, 1 + cursor[0] * entrySize, out);
}

// How many bytes of a window's entry follow its flags.
size_t PlaceSize(uint8_t flags) {
    constexpr uint8_t kCompactX = 0x20, kCompactY = 0x40;  // this axis takes two bytes instead of four
    return (flags & kCompactX ? 2 : 4) + (flags & kCompactY ? 2 : 4);
}

// Converts the contents of a section. Returns false if they can't be read.
using SectionStep = bool(char letter, ByteCursor& cursor, Array<uint8_t>& out);

enum class Sizes { kNone, kWritten };

// Converts a blob to the next version. If sizes are written, the new sections say how long they are, and empty ones are
// left out.
template <SectionStep kStep, Sizes kSizes>
bool Upgrade(std::span<const uint8_t> blob, void*, Array<uint8_t>& out) {
    ByteCursor cursor = blob;
    uint16_t version;
    if (!ByteCursorTake(cursor, version)) return false;
    Add(out, uint16_t(version + 1));
    while (!cursor.empty()) {
        uint8_t letter;
        ByteCursorTake(cursor, letter);
        Array<uint8_t> section;
        if (!kStep(char(letter), cursor, section)) return false;
        const bool writesSize = kSizes == Sizes::kWritten;
        if (writesSize && section.IsEmpty()) continue;
        out.Add(letter);
        if (writesSize) Add(out, uint16_t(section.Count()));
        out.Append(section);
    }
    return true;
}

// For versions that only moved some windows (kResetWindows in PrefBlob.cpp).
bool RaiseVersion(std::span<const uint8_t> blob, void*, Array<uint8_t>& out) {
    out.Append(blob);
    ++out[0];  // the low byte of the version
    return true;
}

// Steps that upgrade the account's blob.

bool Account1(char letter, ByteCursor& cursor, Array<uint8_t>& out) {
    if (letter == 'k') return CopyList(cursor, 2, out);
    uint16_t flags;
    if (letter != 'f' || !ByteCursorTake(cursor, flags)) return false;
    Add(out, uint16_t(0x78));                              // the mask: the blob has the ids 3 to 6
    Add(out, uint16_t((flags & 0x38) | (~flags & 0x40)));  // id 6 now means the opposite
    return true;
}

bool Account2(char letter, ByteCursor& cursor, Array<uint8_t>& out) {
    if (letter == 'k') return CopyList(cursor, 2, out);
    if (letter != 'f') return false;
    out.Add(uint8_t(2));  // the size of each mask
    return Copy(cursor, 4, out);
}

bool Account3(char letter, ByteCursor& cursor, Array<uint8_t>& out) {
    // Flags, keys and the text all begin with a count, and have two bytes for each.
    if (letter == 'f' || letter == 'k' || letter == 's') return CopyList(cursor, 2, out);
    constexpr uint32_t kFirstClosed = 44, kLastClosed = 72;  // closed once, even if open by default
    uint8_t size;
    ByteCursor present;
    if (letter != 'w' || !ByteCursorTake(cursor, size) || !ByteCursorTakeBytes(cursor, size, present)) return false;
    out.Add(size);
    out.Append(present);
    for (uint32_t id = 0; id < 8u * size; ++id) {
        if (!(present[id / 8] >> id % 8 & 1)) continue;
        uint8_t flags;
        if (!ByteCursorTake(cursor, flags)) return false;
        const size_t placeSize = PlaceSize(flags);
        for (uint32_t window = kFirstClosed; window <= kLastClosed; ++window)
            if (PrefWindowGetId(window) == id) flags &= uint8_t(~kPrefWindowOpen);
        out.Add(flags);
        if (!Copy(cursor, placeSize, out)) return false;
    }
    return true;
}

// Steps that upgrade the character's blob.

// Version 2 had no sections: only flags, followed by the keys.
bool Character2(std::span<const uint8_t> blob, void*, Array<uint8_t>& out) {
    ByteCursor cursor = blob;
    uint16_t version;
    uint8_t flags;
    if (!ByteCursorTake(cursor, version) || !ByteCursorTake(cursor, flags) || cursor.size() / 2 > 255) return false;
    Add(out, uint16_t(version + 1));
    out.Add(uint8_t('f'));
    Add(out, uint16_t((flags & 7) << 3));  // ids 3 to 5
    const size_t keys = cursor.size() / 2;
    if (keys == 0) return true;
    out.Add(uint8_t('k'));
    out.Add(uint8_t(keys));
    return Copy(cursor, 2 * keys, out);
}

bool Character3(char letter, ByteCursor& cursor, Array<uint8_t>& out) {
    if (letter == 'k') return CopyList(cursor, 2, out);
    uint16_t flags;
    if (letter != 'f' || !ByteCursorTake(cursor, flags)) return false;
    Add(out, flags);  // the mask: the blob only has the flags that are set
    Add(out, flags);
    return true;
}

// Drops the keys and the windows, which belong to the account from version 5 on.
bool Character4(char letter, ByteCursor& cursor, Array<uint8_t>& out) {
    Array<uint8_t> dropped;
    uint8_t count;
    switch (letter) {
        case 'f':
            out.Add(uint8_t(2));  // the size of each mask
            return Copy(cursor, 4, out);
        case 'k': return CopyList(cursor, 2, dropped);
        case 'w':
            if (!ByteCursorTake(cursor, count)) return false;
            for (; count; --count)
                // A window's entry is its id, its flags and its place.
                if (cursor.size() < 2 || !Copy(cursor, 2 + PlaceSize(cursor[1]), dropped)) return false;
            return true;
        default: return false;
    }
}

// The steps, by the version that they convert. Null: this version can't be converted.
constexpr UpgradeStep kAccountSteps[] = {nullptr,
                                         Upgrade<Account1, Sizes::kNone>,
                                         Upgrade<Account2, Sizes::kNone>,
                                         Upgrade<Account3, Sizes::kWritten>,
                                         RaiseVersion,
                                         RaiseVersion,
                                         RaiseVersion,
                                         RaiseVersion};
constexpr UpgradeStep kCharacterSteps[] = {nullptr, nullptr, Character2, Upgrade<Character3, Sizes::kNone>,
                                           Upgrade<Character4, Sizes::kWritten>};

}  // namespace

bool PrefUpgradeBlob(PrefScope scope, std::span<const uint8_t> blob, Array<uint8_t>& out) {
    ByteCursor cursor = blob;
    uint16_t version;
    const uint32_t current = PrefGetLatestBlobVersion(scope);
    if (!ByteCursorTake(cursor, version) || version > current) return false;
    std::span<const UpgradeStep> steps =
        scope == PrefScope::kAccount ? std::span<const UpgradeStep>(kAccountSteps) : kCharacterSteps;
    return UpgradeChainApply(blob, version, current, steps, nullptr, out) == current;
}
