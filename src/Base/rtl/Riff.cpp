#include "Base/rtl/Riff.h"

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/Log.h"

namespace {

constexpr uint8_t kMagic[4] = {'f', 'f', 'v', 't'};
constexpr uint32_t kLastType = kRiffSound;

struct FileHeader {
    uint8_t magic[4];
    uint8_t type;
};
struct ChunkHeader {
    uint32_t id;
    uint32_t size;
};

struct Chunk {
    uint32_t id;
    HashNode<Chunk> node;
    std::span<const uint8_t> data;
    Array<uint8_t> written = Array<uint8_t>(256);  // what `data` refers to after RiffEndChunk
    uint32_t readers = 0;
    bool isOpen = false;  // being written: between RiffBeginChunk and RiffEndChunk
};

struct File : HandleObject {
    ~File() override {
        while (Chunk* chunk = chunks.First()) delete chunk;
    }
    Chunk* FindOrAdd(uint32_t id) {
        if (Chunk* chunk = chunks.Find(id)) return chunk;
        auto* chunk = new Chunk{.id = id};
        chunks.Insert(chunk);
        return chunk;
    }

    uint32_t type = 0;
    uint32_t flags = 0;
    Array<uint8_t> copy;  // the file's bytes, unless they are used in place
    Hash<Chunk, &Chunk::node, &Chunk::id> chunks;
};

File& Get(HRiff riff) {
    EdCheck(riff);
    return *HandleGet<File>(riff, 0);  // 0: these handles have no access key
}

void Parse(File& file, ByteCursor cursor) {
    ChunkHeader header;
    ByteCursor data;
    while (ByteCursorTake(cursor, header) && ByteCursorTakeBytes(cursor, header.size, data)) {
        if (data.empty())
            LogPrintfW(kLogNotice, u"Riff: Discarding zero byte chunk %u", header.id);
        else
            file.FindOrAdd(header.id)->data = data;  // if an id occurs twice, the last chunk counts
    }
}

}  // namespace

uint32_t RiffGetType(std::span<const uint8_t> file) {
    FileHeader header;
    if (!ByteCursorTake(file, header) || MemCompare(header.magic, kMagic, sizeof kMagic) != 0) return 0;
    return header.type <= kLastType ? header.type : 0;
}

HRiff RiffCreate(uint32_t type) {
    EdCheck(type >= 1 && type <= kLastType);
    auto* file = new File;
    file->type = type;
    file->flags = kRiffWritable;
    return HandleCreate<HRiff>(file, "HRiff", 0);
}

HRiff RiffOpen(uint32_t flags, std::span<const uint8_t> bytes) {
    uint32_t type = RiffGetType(bytes);
    EdCheck(type);
    auto* file = new File;
    file->type = type;
    file->flags = flags;
    if (!(flags & kRiffInPlace)) {
        file->copy.Append(bytes);
        bytes = file->copy;
    }
    Parse(*file, bytes.subspan(sizeof(FileHeader)));
    return HandleCreate<HRiff>(file, "HRiff", 0);
}

void RiffWrite(HRiff riff, Array<uint8_t>& out) {
    File& file = Get(riff);
    size_t size = sizeof(FileHeader);
    for (Chunk* chunk : file.chunks)
        if (!chunk->data.empty()) size += sizeof(ChunkHeader) + chunk->data.size();
    out.Reserve(out.Count() + uint32_t(size));

    out.Append(kMagic);
    out.Add(uint8_t(file.type));
    for (Chunk* chunk : file.chunks) {
        if (chunk->data.empty()) continue;
        const ChunkHeader header = {chunk->id, uint32_t(chunk->data.size())};
        out.Append(ByteCursorOf(header));
        out.Append(chunk->data);
    }
}

std::span<const uint8_t> RiffGetChunk(HRiff riff, uint32_t id) {
    Chunk* chunk = Get(riff).chunks.Find(id);
    if (!chunk) return {};
    EdCheck(!chunk->isOpen);
    if (!chunk->data.empty()) ++chunk->readers;
    return chunk->data;
}

void RiffReleaseChunk(HRiff riff, uint32_t id) {
    Chunk* chunk = Get(riff).chunks.Find(id);
    EdCheck(chunk && !chunk->isOpen && chunk->readers > 0);
    --chunk->readers;
}

Array<uint8_t>& RiffBeginChunk(HRiff riff, uint32_t id) {
    File& file = Get(riff);
    EdCheck(file.flags & (kRiffWritable | kRiffAddOnly));
    if (file.flags & kRiffAddOnly) EdCheck(!file.chunks.Find(id));
    Chunk* chunk = file.FindOrAdd(id);
    EdCheck(!chunk->isOpen && chunk->readers == 0);
    chunk->isOpen = true;
    chunk->data = {};
    chunk->written.Clear();
    return chunk->written;
}

void RiffEndChunk(HRiff riff, uint32_t id) {
    Chunk* chunk = Get(riff).chunks.Find(id);
    EdCheck(chunk && chunk->isOpen);
    chunk->isOpen = false;
    chunk->data = chunk->written;
}
