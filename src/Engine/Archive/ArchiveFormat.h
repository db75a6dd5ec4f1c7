// The bytes of the data archive: one file that holds numbered files, each made of one or more streams.
//
// The header says where the table is, and the table where everything else is. Each thing lies in an extent of its own,
// which begins at a sector. Only the header is ever written in place, last of all, so a cut of power at any moment
// leaves the old tables or the new ones.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kArchiveSectorSize = 512;  // of every archive that this program makes
constexpr uint32_t kArchiveMaxSectorSize = 65536;

enum ArchiveHeaderFlags : uint32_t {
    kArchiveDirty = 1,   // changes newer than the tables may exist
    kArchiveRepair = 2,  // a stream was found damaged: the next open checks them all
};
constexpr char kArchiveMagic[4] = {'3', 'T', 'V', '\x1A'};
struct ArchiveHeader {
    char magic[4];
    uint32_t headerSize;
    uint32_t sectorSize;
    uint32_t check;  // of the fields above
    uint64_t tableOffset;
    uint32_t tableSize;
    uint32_t flags;
};

enum MftEntryFlags : uint8_t {
    kMftUsed = 1,
    kMftBase = 2,  // a file's first stream
};
struct MftEntry {
    uint64_t offset;
    uint32_t size;
    uint16_t tailLength;  // how many of these bytes are tail records
    uint8_t flags;
    uint8_t stream;
    uint32_t next;  // the entry of the file's next stream, or 0
    uint32_t check;
};
struct MftHead {  // in place of the first entry
    uint32_t magic;
    uint32_t generation;
    uint32_t reserved;
    uint32_t count;
    uint64_t reserved2;
};
constexpr uint32_t kMftMagic = 0x1A74664D;

// What the first entries hold. Files have the others.
enum MftIndex : uint32_t { kMftHeader = 1, kMftDirectory = 2, kMftTable = 3, kMftFirstFile = 16 };

struct ArchiveDirSlot {
    uint32_t fileId;  // 0: a free slot
    uint32_t base;    // the file's first entry; several ids may name one file
};

// A stream's tail records follow its body. Types below kArchiveTailRequired may be skipped.
struct ArchiveTailRecord {
    uint16_t size;  // of the whole record
    uint16_t type;
};
constexpr uint16_t kArchiveTailRequired = 0x8000;
constexpr uint16_t kArchiveTailCompressed = 0x8001;  // followed by the length of the contents as 32 bits
struct ArchiveTailCompressed {
    ArchiveTailRecord record;
    uint32_t length;
};

// What a list of the archive's contents says of each stream.
struct ArchiveListRecord {
    uint64_t offset;
    uint32_t size;  // as stored
    uint8_t stream;
    uint32_t lowestId;  // of those that name the file
    uint32_t highestId;
};

static_assert(sizeof(ArchiveHeader) == 32 && sizeof(MftEntry) == 24 && sizeof(MftHead) == sizeof(MftEntry));
