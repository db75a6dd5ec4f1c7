#include "sample/pack/Pack.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <stdexcept>

#include "Base/rtl/Log.h"
#include "Engine/Archive/ExeFile.h"
#include "Platform/ExeIo.h"
#include "sample/pack/Content.h"

namespace {

namespace fs = std::filesystem;

constexpr size_t kMaxSize = 0x7F000000;  // of a file, in bytes: a little below 2 GB

// An open archive. The constructor throws if it can't be opened, and says why.
class Archive {
public:
    Archive(const fs::path& path, uint32_t flags) {
        int error;
        m_handle = FileArchiveOpen(path.u16string().c_str(), flags, &error);
        if (m_handle) return;
        throw std::runtime_error(path.string() + ": " +
                                 (error == kExeIoShared        ? "another program has it open"
                                  : error == kExeFileNoArchive ? "not an archive"
                                  : error == kExeIoNotFound    ? "no such file"
                                                               : "can't be opened"));
    }
    ~Archive() {
        HandleClose(m_handle);
        ExeFileWaitIo(1);  // until not a single byte is left to be written
    }
    operator HArchive() const { return m_handle; }

private:
    HArchive m_handle;
};

std::string Read(HArchive archive, uint32_t id, uint8_t stream) {
    HFile file = FileArchiveOpenFile(archive, id, stream, kFileRead);
    if (!file) throw std::runtime_error("the archive has no file " + std::to_string(id) + ":" + std::to_string(stream));
    uint32_t size;
    const void* data = FileGetData(file, size);
    std::string bytes(static_cast<const char*>(data), size);
    FileReleaseData(file, data);
    HandleClose(file);
    return bytes;
}

// If a file has several ids, this lists it under the lowest one.
std::vector<ArchiveListRecord> List(HArchive archive) {
    Array<ArchiveListRecord> streams;
    ExeFileArchiveList(FileGetArchiveObject(archive), streams);
    std::vector<ArchiveListRecord> sorted(streams.begin(), streams.end());
    std::ranges::sort(sorted, {},
                      [](const ArchiveListRecord& record) { return std::pair(record.lowestId, record.stream); });
    return sorted;
}

}  // namespace

void PackFolder(const fs::path& folder, const fs::path& archive) {
    std::vector<ContentFile> files = ContentFind(folder);
    fs::path unfinished = archive;
    unfinished += ".new";
    fs::remove(unfinished);
    {
        Archive packed(unfinished, kFileWrite);
        FileArchiveSetAutoCommit(packed, false);
        for (const ContentFile& file : files) {
            std::string bytes = ContentCompile(file);
            if (bytes.size() > kMaxSize) throw std::runtime_error(file.path.string() + ": too large");
            HFile to = FileArchiveOpenFile(packed, file.id, file.stream, kFileWrite);
            FileSetData(to, bytes.data(), uint32_t(bytes.size()));
            HandleClose(to);
        }
        FileArchiveFlush(packed);
    }
    fs::rename(unfinished, archive);
}

void PackList(const fs::path& archive, std::ostream& out) {
    Archive packed(archive, kFileRead);
    for (const ArchiveListRecord& record : List(packed))
        out << record.lowestId << ' ' << int(record.stream) << ' '
            << Read(packed, record.lowestId, record.stream).size() << '\n';
}

void PackExtract(const fs::path& archive, const std::string& number, const fs::path& to) {
    uint32_t id = 0, stream = 0;
    int end = 0;  // the index after the last number that was read
    std::sscanf(number.c_str(), "%u%n:%u%n", &id, &end, &stream, &end);
    if (id == 0 || stream > 255 || number[end]) throw std::runtime_error("no such number: " + number);
    std::string bytes = Read(Archive(archive, kFileRead), id, uint8_t(stream));
    std::ofstream file(to, std::ios::binary);
    if (!file.write(bytes.data(), std::streamsize(bytes.size())).flush())
        throw std::runtime_error(to.string() + ": can't be written");
}

bool PackCheck(const fs::path& archive, std::ostream& out) {
    // The archive code only reports damage in the log, so this reads each file and collects the log's lines. Callbacks
    // of the log can't capture variables, so it is a static one.
    static std::string s_found;
    s_found.clear();
    LogCallback note = [](int level, const char16_t* text) {
        if (level > kLogTrace) s_found += fs::path(text).string() + "\n";
    };
    LogAddCallback(note);
    {
        Archive packed(archive, kFileRead);
        for (const ArchiveListRecord& record : List(packed)) Read(packed, record.lowestId, record.stream);
    }
    LogRemoveCallback(note);
    out << s_found;
    return s_found.empty();
}
