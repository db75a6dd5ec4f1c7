#include "sample/servers/FileContent.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Product.h"
#include "Base/rtl/Riff.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Map/MapFile.h"
#include "Engine/Model/Format/MdlChunks.h"
#include "Engine/Model/Format/MdlRead.h"
#include "Host/HostText.h"
#include "sample/pack/Content.h"
#include "sample/pack/SoundScript.h"
#include "sample/servers/Common/Bytes.h"

namespace {

constexpr uint32_t kFirstServed = 4096;  // files with lower ids aren't served: they belong to the player's computer
constexpr uint32_t kList = 4097;         // the dependency list
constexpr uint32_t kClient = 4102;       // the game's program
constexpr size_t kMaxSize = 0x3F00000;   // clients refuse larger files

using Reader = std::function<std::string()>;
using Readers = std::map<uint32_t, Reader>;  // by base id

std::string ReadArchived(HArchive archive, uint32_t id) {
    HFile file = FileArchiveOpenFile(archive, id, 0, kFileRead);
    uint32_t size;
    const void* data = FileGetData(file, size);
    std::string contents(static_cast<const char*>(data), size);
    FileReleaseData(file, data);
    HandleClose(file);
    return contents;
}

Readers FindReaders(const std::filesystem::path& path) {
    Readers readers;
    if (std::filesystem::is_directory(path)) {
        for (const ContentFile& file : ContentFind(path))
            if (file.stream == 0) readers[file.id] = [file] { return ContentCompile(file); };
    } else if (!path.empty()) {
        HArchive archive = FileArchiveOpen(path.u16string().c_str(), kFileRead);  // stays open for the readers
        if (!archive) throw std::runtime_error(path.string() + ": neither a folder nor an archive");
        Array<ArchiveListRecord> streams;
        ExeFileArchiveList(FileGetArchiveObject(archive), streams);
        for (const ArchiveListRecord& stream : streams)
            if (stream.stream == 0)
                readers[stream.lowestId] = [archive, id = stream.lowestId] { return ReadArchived(archive, id); };
    }
    readers.erase(readers.begin(), readers.lower_bound(kFirstServed));
    return readers;
}

// Returns an id that depends on the contents, so that clients fetch only files that have changed. It also depends on
// the base id, because files can be equal. These ids are above all base ids.
uint32_t MakeFileId(uint32_t baseId, const std::string& contents) {
    uint32_t check = CrcCompute(CrcCompute(0, contents.data(), contents.size()), &baseId, sizeof baseId);
    return 0x40000000 | (check & 0x3FFFFFFF);
}

std::vector<uint32_t> ToWords(const std::string& bytes) {
    std::vector<uint32_t> words(bytes.size() / 4);
    memcpy(words.data(), bytes.data(), words.size() * 4);
    return words;
}

// Finds the files that a file names: a model's or a map's textures, materials, sounds and models, and what a sound
// script plays.
std::vector<uint32_t> FindNamedFiles(const std::string& contents) {
    if (contents.starts_with(kContentNeedsMark)) return ToWords(contents.substr(kContentNeedsMark.size()));
    const ByteCursor bytes(reinterpret_cast<const uint8_t*>(contents.data()), contents.size());
    if (RiffGetType(bytes) == kRiffMap) return MapFindNeededFiles(bytes);
    // The file may be a model or a sound script. The code for the other kind finds nothing in it.
    const MdlChunks model(bytes);
    std::vector<uint32_t> ids = SoundScriptFindFiles(contents);
    for (MdlChunk chunk : {kMdlSourceTextureNamesChunk, kMdlSourceMaterialNamesChunk, kMdlSourceSoundNamesChunk,
                           kMdlSourceMergedChunk, kMdlSourceModelNamesChunk}) {
        ByteCursor names = model[chunk];
        if (uint32_t version; ByteCursorTake(names, version))
            for (const std::u16string& name : MdlReadNames(names)) ids.push_back(FileNameGetId(name.c_str()));
    }
    return ids;
}

// The list begins with a 0. Each file adds {file id, base id, base ids of the files that it needs, 0}.
std::string MakeList(HProfile settings, const Readers& readers) {
    Bytes list;
    list.U32(0);
    for (const auto& [baseId, read] : readers) {
        std::string contents = read();
        if (contents.empty() || contents.size() > kMaxSize) {
            LogPrintf(kLogProblem, "no file of this size can be sent: %u", baseId);
            continue;
        }
        list.U32(MakeFileId(baseId, contents)).U32(baseId);
        const std::u16string key = TextFromHost(std::to_string(baseId));
        for (uint32_t i = 0; uint32_t needed = ProfileGetUInt(settings, u"Needs", key.c_str(), 0, i); ++i)
            list.U32(needed);
        for (uint32_t named : FindNamedFiles(contents))
            if (readers.contains(named)) list.U32(named);
        list.U32(0);
    }
    return list.ToString();
}

}  // namespace

FileContent::FileContent(HProfile settings) {
    Readers readers = FindReaders(ProfileGetString(settings, u"Files", u"content", u""));
    for (uint32_t i = 0; const uint32_t id = ProfileGetUInt(settings, u"Files", u"lacks", 0, i); ++i) readers.erase(id);
    auto ownList = readers.extract(kList);
    if (const std::filesystem::path program = ProfileGetString(settings, u"Files", u"program", u""); !program.empty())
        readers[kClient] = [program] {
            std::ifstream file(program, std::ios::binary);
            return std::string{std::istreambuf_iterator<char>(file), {}};
        };
    auto client = readers.extract(kClient);
    std::string list = ownList ? std::invoke(ownList.mapped()) : MakeList(settings, readers);

    // Finds the file ids in the list. MakeList explains its format.
    std::vector<uint32_t> words = ToWords(list);
    for (size_t at = 1; at + 1 < words.size(); ++at) {
        const uint32_t fileId = words[at], baseId = words[at + 1];
        auto found = readers.find(baseId);
        if (found != readers.end()) files[fileId] = {baseId, found->second};
        while (at < words.size() && words[at]) ++at;  // to the 0 at the end of this file's entry
    }
    listId = ProfileGetUInt(settings, u"Files", u"list", MakeFileId(kList, list));
    files[listId] = {kList, [list] { return list; }};
    clientId = ProfileGetUInt(settings, u"Files", u"client", ProductFileId(BuildNumber()));
    if (client) files[clientId] = {kClient, client.mapped()};
    LogPrintf(kLogNotice, "%u files to serve", uint32_t(files.size()));
}

std::string FileContent::Read(uint32_t baseId) const {
    for (const auto& [id, file] : files)
        if (file.baseId == baseId) return file.read();
    return {};
}
