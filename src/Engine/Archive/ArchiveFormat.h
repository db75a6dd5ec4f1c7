// The format of the data archive: a single file that holds numbered files, each with one or more streams.
//
// The header says where the master file table (MFT) is, and the table says where everything else is. Each part has an
// extent of its own, which begins at a sector. Only the header is ever overwritten in place, and only as the last step.
// So after a power cut at any moment, either the old tables or the new ones are valid.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kArchiveSectorSize = 512;  // for archives that this program creates
constexpr uint32_t kArchiveMaxSectorSize = 65536;

enum ArchiveHeaderFlags : uint32_t {
    kArchiveDirty = 1,   // there may be changes that the tables don't have yet; the tables are valid all the same
    kArchiveRepair = 2,  // a stream is damaged: check all streams when the archive is opened next
};
constexpr char kArchiveMagic[4] = {'3', 'T', 'V', '\x1A'};
struct ArchiveHeader {
    char magic[4];
    uint32_t headerSize;
    uint32_t sectorSize;
    uint32_t check;  // CRC-32 of the fields above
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
    uint16_t tailRecordsLength;  // how many of the stored bytes are tail records
    uint8_t flags;
    uint8_t stream;
    uint32_t next;   // the entry of the file's next stream, or 0
    uint32_t check;  // CRC-32 of the stored bytes
};
struct MftHead {  // stored in place of the table's first entry
    uint32_t magic;
    uint32_t generation;
    uint32_t reserved;
    uint32_t count;
    uint64_t reserved2;
};
constexpr uint32_t kMftMagic = 0x1A74664D;

// The entries with a fixed meaning. Those from kMftFirstFile on belong to files; the rest are unused.
enum MftIndex : uint32_t { kMftHeader = 1, kMftDirectory = 2, kMftTable = 3, kMftFirstFile = 16 };

struct ArchiveDirSlot {
    uint32_t fileId;  // 0: a free slot
    uint32_t base;    // the file's first entry; several ids may name one file
};

// A stream can end with tail records, which say how its contents are stored. Readers skip a record of an unknown type
// if the type is below kStreamTailMustUnderstand. Otherwise, they can't read the stream.
struct StreamTailHead {
    uint16_t size;  // of the whole record
    uint16_t type;
};
constexpr uint16_t kStreamTailMustUnderstand = 0x8000;
constexpr uint16_t kStreamTailCompression = 0x8001;  // the record ends with the length of the unpacked contents
struct StreamTailCompression {
    StreamTailHead record;
    uint32_t length;
};

// A stream in the list of an archive's contents.
struct ArchiveListRecord {
    uint64_t offset;
    uint32_t size;  // the size of the stored bytes, which may be packed
    uint8_t stream;
    uint32_t lowestId;   // the lowest id that names the file
    uint32_t highestId;  // the highest id that names the file
};

static_assert(sizeof(ArchiveHeader) == 32 && sizeof(MftEntry) == 24 && sizeof(MftHead) == sizeof(MftEntry));
