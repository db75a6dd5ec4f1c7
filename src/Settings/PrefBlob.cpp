// Preferences as a blob: a version (u16), followed by sections. A section is a letter, the length of its contents
// (u16), and the contents. Most contents begin with a mask that has a bit for each id: it is set if the section has
// that preference. The values follow in the order of the ids.
#include "Base/rtl/BitStream.h"
#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/RtlMath.h"
#include "Settings/PrefData.h"

namespace {

// A bit for each id. `size` is how many bytes the highest id needs, rounded up to whole words.
struct IdMask {
    void Add(uint32_t id) {
        bytes[id / 8] |= uint8_t(1 << id % 8);
        size = std::max(size, 4 * (id / 32 + 1));
    }
    uint8_t bytes[32] = {};
    uint32_t size = 0;
};

bool HasId(ByteCursor mask, uint32_t id) { return mask[id / 8] >> id % 8 & 1; }

constexpr uint32_t kNoIndex = 0xFFFFFFFF;
template <class Match>
uint32_t FindIndex(uint32_t count, Match match) {
    for (uint32_t i = 0; i < count; ++i)
        if (match(i)) return i;
    return kNoIndex;
}
uint32_t FindFlag(PrefScope scope, uint32_t id) {
    return FindIndex(kPrefFlagCount,
                     [=](uint32_t i) { return PrefFlagGetDef(i).scope == scope && PrefFlagGetDef(i).id == id; });
}
uint32_t FindValue(PrefScope scope, uint32_t id) {
    return FindIndex(kPrefValueCount,
                     [=](uint32_t i) { return PrefValueGetDef(i).scope == scope && PrefValueGetDef(i).id == id; });
}
uint32_t FindWindow(PrefScope scope, uint32_t id) {
    return FindIndex(kPrefWindowCount,
                     [=](uint32_t i) { return PrefWindowGetScope(i) == scope && PrefWindowGetId(i) == id; });
}

template <class T>
void Add(Array<uint8_t>& out, T number) {
    out.Append(ByteCursorOf(number));
}

void WriteFlags(PrefScope scope, Array<uint8_t>& out) {
    IdMask present, set;
    for (uint32_t i = 0; i < kPrefFlagCount; ++i) {
        const PrefFlagDef& def = PrefFlagGetDef(i);
        if (def.scope != scope) continue;
        present.Add(def.id);
        if (PrefGetFlag(i)) set.Add(def.id);
    }
    out.Add(uint8_t(present.size));
    out.Append(present.bytes, present.size);
    out.Append(set.bytes, present.size);
}

bool ReadFlags(PrefScope scope, ByteCursor& cursor) {
    uint8_t size;
    ByteCursor present, set;
    if (!ByteCursorTake(cursor, size) || !ByteCursorTakeBytes(cursor, size, present) ||
        !ByteCursorTakeBytes(cursor, size, set))
        return false;
    for (uint32_t id = 0; id < 8u * size; ++id) {
        if (!HasId(present, id)) continue;
        if (uint32_t flag = FindFlag(scope, id); flag != kNoIndex) PrefAssignFlag(flag, HasId(set, id));
    }
    return true;
}

// Writes only the keys that the player has changed.
void WriteKeys(PrefScope, Array<uint8_t>& out) {
    const uint32_t countAt = out.Count();
    out.Add(uint8_t(0));
    for (uint32_t key = 0; key < kKeyCount; ++key) {
        if (PrefGetKeyBindings()[key] == ConstKeyGetTable()[key]) continue;
        out.Add(uint8_t(key));
        out.Add(uint8_t(PrefGetKeyBindings()[key]));
        ++out[countAt];
    }
}

bool ReadKeys(PrefScope scope, ByteCursor& cursor) {
    CommandsByKey bindings = PrefGetKeyBindings();
    uint8_t count;
    if (!ByteCursorTake(cursor, count)) return false;
    for (; count; --count) {
        struct {
            uint8_t key, command;
        } entry;
        if (!ByteCursorTake(cursor, entry) || entry.key >= kKeyCount) return false;
        // Only the low byte of a command is stored, so 0 to 5 mean the commands from 256 on. The exception is a key
        // without a command, which is stored with its own code.
        const bool isHigh = entry.command < kConstKeyCodes - 256 && entry.command != entry.key;
        bindings[entry.key] = isHigh ? entry.command + 256u : entry.command;
    }
    if (scope == PrefScope::kAccount) PrefAssignKeyBindings(bindings);  // the keys in a character's blob are skipped
    return true;
}

void WriteStrings(PrefScope scope, Array<uint8_t>& out) {
    for (uint32_t i = 0; i < kPrefStringCount; ++i) {
        if (PrefStringGetDef(i).scope != scope) continue;
        std::u16string_view text = PrefGetString(i);
        text = text.substr(0, 254);  // its size with the terminator must fit into a byte
        out.Add(uint8_t(text.size() + 1));
        for (char16_t c : text) Add(out, c);
        Add(out, char16_t(0));
    }
}

bool ReadStrings(PrefScope scope, ByteCursor& cursor) {
    for (uint32_t i = 0; i < kPrefStringCount; ++i) {
        if (PrefStringGetDef(i).scope != scope) continue;
        uint8_t count;
        ByteCursor units;
        if (!ByteCursorTake(cursor, count) || !ByteCursorTakeBytes(cursor, 2u * count, units)) return false;
        char16_t text[kPrefStringSize] = {};
        memcpy(text, units.data(), units.size());
        if (count) PrefAssignString(i, text);  // 0: keeps the current text; an empty one counts its terminator
    }
    return true;
}

// Writes a number in 4, 8, 16 or 32 bits, after two bits that say how many. The highest of 4, 8 or 16 bits is always 0.
void WriteNumber(BitWriter& writer, uint32_t number) {
    const uint32_t highestBit = MathLog2Floor(number);
    const uint32_t width = highestBit <= 2 ? 0 : highestBit <= 6 ? 1 : highestBit <= 14 ? 2 : 3;
    BitWriterWrite(writer, 2, width);
    BitWriterWrite(writer, 4u << width, number);
}

void WriteValues(PrefScope scope, Array<uint8_t>& out) {
    IdMask present;
    for (uint32_t i = 0; i < kPrefValueCount; ++i)
        if (PrefValueGetDef(i).scope == scope) present.Add(PrefValueGetDef(i).id);
    out.Add(uint8_t(present.size));
    out.Append(present.bytes, present.size);
    BitWriter writer;
    BitWriterInit(writer, out);
    for (uint32_t id = 0; id < 8 * present.size; ++id)
        if (HasId(present.bytes, id)) {
            uint32_t index = FindValue(scope, id);
            WriteNumber(writer, PrefValueToStored(index, PrefGetValue(index)));
        }
    BitWriterFlush(writer);
}

bool ReadValues(PrefScope scope, ByteCursor& cursor) {
    uint8_t size;
    ByteCursor present;
    if (!ByteCursorTake(cursor, size) || !ByteCursorTakeBytes(cursor, size, present)) return false;
    BitReader reader;
    BitReaderInit(reader, cursor);
    for (uint32_t id = 0; id < 8u * size; ++id) {
        if (!HasId(present, id)) continue;
        uint32_t width = BitReaderRead(reader, 2);
        uint32_t stored = BitReaderRead(reader, 4u << width);
        if (reader.isError) return false;
        if (uint32_t index = FindValue(scope, id); index != kNoIndex)
            PrefAssignValue(index, PrefValueFromStored(index, stored));
    }
    cursor = cursor.subspan(BitReaderBytesUsed(reader));
    return true;
}

// If one of these flags is set in a window's entry, its place and extent along this axis take two bytes instead of
// four.
constexpr uint8_t kCompactX = 0x20, kCompactY = 0x40;
// The edges of the screen to which a window keeps its distance. They are stored one bit lower than in PrefWindowFlags.
constexpr uint8_t kStoredEdges = 0x1E;
// The place and the extent of a window along one axis.
struct Axis {
    int32_t place;
    int32_t extent;
};

// The window keeps its distance to the left or top edge of the screen (`isNear`), to the right or bottom edge
// (`isFar`), or to neither. `start` and `end` are measured from that edge, so their difference is the extent. With
// neither, they are measured from the middle of the screen outwards, and their sum is the extent.
Axis ToAxis(float start, float end, bool isNear, bool isFar) {
    int32_t from = MathRoundInt(start), to = MathRoundInt(end);
    Axis axis = isNear ? Axis{from, to - from} : isFar ? Axis{to, from - to} : Axis{from, from + to};
    const auto extent = int16_t(axis.extent);  // an extent that is negative in 16 bits is stored as 0
    return {axis.place, std::max<int32_t>(extent, 0)};
}

void FromAxis(Axis axis, float& start, float& end, bool isNear, bool isFar) {
    auto place = float(axis.place), extent = float(axis.extent);
    if (isNear) {
        start = place;
        end = place + extent;
    } else if (isFar) {
        end = place;
        start = place + extent;
    } else {
        start = place;
        end = extent - place;
    }
}

// The limits are a little narrower than those of the two bytes.
bool IsCompact(Axis axis) { return axis.extent < 255 && axis.place >= -126 && axis.place <= 126; }

void WriteAxis(Array<uint8_t>& out, Axis axis) {
    if (IsCompact(axis)) {
        out.Add(uint8_t(axis.place));
        out.Add(uint8_t(axis.extent));
    } else {
        Add(out, int16_t(axis.place));
        Add(out, uint16_t(axis.extent));
    }
}

bool ReadAxis(ByteCursor& cursor, bool isCompact, Axis& axis) {
    if (isCompact) {
        struct {
            int8_t place;
            uint8_t extent;
        } small;
        if (!ByteCursorTake(cursor, small)) return false;
        axis = {small.place, small.extent};
    } else {
        struct {
            int16_t place;
            uint16_t extent;
        } large;
        if (!ByteCursorTake(cursor, large)) return false;
        axis = {large.place, large.extent};
    }
    return true;
}

template <class Match>
void WriteWindowsIf(Match match, PrefScope scope, Array<uint8_t>& out) {
    IdMask present;
    for (uint32_t i = 0; i < kPrefWindowCount; ++i)
        if (PrefWindowGetScope(i) == scope && match(i)) present.Add(PrefWindowGetId(i));
    out.Add(uint8_t(present.size));
    out.Append(present.bytes, present.size);
    for (uint32_t id = 0; id < 8 * present.size; ++id) {
        if (!HasId(present.bytes, id)) continue;
        const PrefWindowRecord window = PrefGetWindow(FindWindow(scope, id));
        Axis x = ToAxis(window.x1, window.x2, window.flags & kPrefWindowLeft, window.flags & kPrefWindowRight);
        Axis y = ToAxis(window.y1, window.y2, window.flags & kPrefWindowTop, window.flags & kPrefWindowBottom);
        auto bits = uint8_t((window.flags & kPrefWindowOpen) | (window.flags >> 1 & kStoredEdges));
        if (IsCompact(x)) bits |= kCompactX;
        if (IsCompact(y)) bits |= kCompactY;
        out.Add(bits);
        WriteAxis(out, x);
        WriteAxis(out, y);
    }
}

// Leaves out open windows that are where the interface puts them, unless they are closed by default. If the blob gets
// larger than the login server accepts, leaves out all windows in their default state, and then one more window in each
// round, from the end of the table.
void WriteWindows(PrefScope scope, Array<uint8_t>& out) {
    constexpr uint32_t kMostBytes = 1024;  // the login server accepts no more
    constexpr uint32_t kUsual = kPrefWindowOpen | kPrefWindowByForm;
    const uint32_t start = out.Count();
    auto isUnusual = [](uint32_t window) {
        return (PrefGetWindow(window).flags & PrefWindowGetDefault(window).flags & kUsual) != kUsual;
    };
    WriteWindowsIf(isUnusual, scope, out);
    for (uint32_t count = kPrefWindowCount; count && out.Count() > kMostBytes; --count) {
        out.SetCount(start);
        WriteWindowsIf([=](uint32_t window) { return window < count && !PrefIsWindowDefault(window); }, scope, out);
    }
}

bool ReadWindows(PrefScope scope, ByteCursor& cursor) {
    uint8_t size;
    ByteCursor present;
    if (!ByteCursorTake(cursor, size) || !ByteCursorTakeBytes(cursor, size, present)) return false;
    for (uint32_t id = 0; id < 8u * size; ++id) {
        if (!HasId(present, id)) continue;
        uint8_t bits;
        Axis x, y;
        if (!ByteCursorTake(cursor, bits) || !ReadAxis(cursor, bits & kCompactX, x) ||
            !ReadAxis(cursor, bits & kCompactY, y))
            return false;
        PrefWindowRecord window{(bits & kPrefWindowOpen) | uint32_t(bits & kStoredEdges) << 1};
        FromAxis(x, window.x1, window.x2, window.flags & kPrefWindowLeft, window.flags & kPrefWindowRight);
        FromAxis(y, window.y1, window.y2, window.flags & kPrefWindowTop, window.flags & kPrefWindowBottom);
        // The format has no bit for kPrefWindowByForm. Instead, a window has this flag if its place consists of zeros.
        if (PrefWindowRecordsEqual(window, {window.flags & kPrefWindowOpen})) window.flags |= kPrefWindowByForm;
        if (uint32_t index = FindWindow(scope, id); index != kNoIndex) PrefAssignWindow(index, window);
    }
    return true;
}

constexpr struct {
    char letter;
    void (*write)(PrefScope scope, Array<uint8_t>& out);
    bool (*read)(PrefScope scope, ByteCursor& cursor);  // false: the section is damaged
} kSections[] = {
    {'f', WriteFlags, ReadFlags},   {'k', WriteKeys, ReadKeys},       {'s', WriteStrings, ReadStrings},
    {'v', WriteValues, ReadValues}, {'w', WriteWindows, ReadWindows},
};

// Returns false if the blob is damaged.
bool ReadSections(PrefScope scope, ByteCursor cursor) {
    while (!cursor.empty()) {
        uint8_t letter;
        uint16_t size;
        if (!ByteCursorTake(cursor, letter) || !ByteCursorTake(cursor, size)) return false;
        // The size is only needed to skip an unknown section. The others end where `read` stops.
        auto section = std::ranges::find(kSections, char(letter), [](const auto& known) { return known.letter; });
        if (section == std::end(kSections))
            cursor = cursor.subspan(std::min<size_t>(size, cursor.size()));
        else if (!section->read(scope, cursor))
            return false;
    }
    return true;
}

// Windows that get their default place after a blob of this version was read, because they changed in the next one.
// Windows from blobs of still earlier versions keep their places.
constexpr struct {
    uint32_t version;
    uint32_t window;
} kResetWindows[] = {{4, 17}, {4, 55}, {5, 6}, {6, 72}, {7, 54}};

}  // namespace

uint32_t PrefGetLatestBlobVersion(PrefScope scope) {
    EdCheck(scope != PrefScope::kLocal);
    return scope == PrefScope::kAccount ? 8 : 5;
}

void PrefWriteBlob(PrefScope scope, Array<uint8_t>& blob) {
    Add(blob, uint16_t(PrefGetLatestBlobVersion(scope)));
    for (const auto& section : kSections) {
        if (section.letter == 'k' && scope != PrefScope::kAccount) continue;
        blob.Add(uint8_t(section.letter));
        const uint32_t sizeAt = blob.Count();
        Add(blob, uint16_t(0));
        section.write(scope, blob);
        auto size = uint16_t(blob.Count() - sizeAt - sizeof(uint16_t));
        memcpy(&blob[sizeAt], &size, sizeof size);
    }
}

void PrefReadBlob(PrefScope scope, std::span<const uint8_t> blob) {
    uint16_t version;
    ByteCursor cursor = blob;
    Array<uint8_t> current;
    if (!ByteCursorTake(cursor, version) || !PrefUpgradeBlob(scope, blob, current)) return;
    if (!ReadSections(scope, ByteCursor(current).subspan(sizeof version)) || scope != PrefScope::kAccount) return;
    for (const auto& reset : kResetWindows)
        if (reset.version == version) PrefAssignWindow(reset.window, PrefWindowGetDefault(reset.window));
}

void PrefLoadAccount(std::span<const uint8_t> blob) { PrefReadBlob(PrefScope::kAccount, blob); }
void PrefLoadCharacter(std::span<const uint8_t> blob) { PrefReadBlob(PrefScope::kCharacter, blob); }
