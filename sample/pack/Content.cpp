#include "sample/pack/Content.h"

#include <algorithm>
#include <charconv>
#include <fstream>
#include <memory>
#include <random>
#include <sstream>
#include <stdexcept>

#include "Base/rtl/Owned.h"
#include "Base/rtl/Riff.h"
#include "Const/Const.h"
#include "Const/ConstFont.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Archive/File.h"
#include "Engine/Map/MapData.h"
#include "Engine/Model/Format/MdlFormat.h"
#include "sample/pack/Composites.h"
#include "sample/pack/ContentCache.h"
#include "sample/pack/Effects.h"
#include "sample/pack/Fonts.h"
#include "sample/pack/Ground.h"
#include "sample/pack/Lines.h"
#include "sample/pack/Map.h"
#include "sample/pack/Material.h"
#include "sample/pack/Model.h"
#include "sample/pack/Picture.h"
#include "sample/pack/Sound.h"
#include "sample/pack/SoundScript.h"
#include "sample/pack/Texts.h"

namespace {

namespace fs = std::filesystem;

[[noreturn]] void Refuse(const fs::path& path, const std::string& reason) {
    throw std::runtime_error(path.string() + ": " + reason);
}

constexpr std::string_view kStream = "-stream";
constexpr std::string_view kBackupEndings[] = {"~", ".bak", ".orig", ".rej"};

uint32_t ParseNumber(const fs::path& path, const std::string& digits, uint32_t highest) {
    uint32_t number = 0;
    auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (digits.empty() || error != std::errc() || number > highest) Refuse(path, "no such number: " + digits);
    return number;
}

// Reads a file of hexadecimal digits as bytes. Comments go from '#' to the end of a line.
std::string CompileHex(const fs::path& path, uint32_t) {
    std::string source = ContentRead(path);
    std::string digits;
    std::istringstream lines(source);
    for (std::string line; std::getline(lines, line);) {
        line.erase(std::min(line.find('#'), line.size()));
        std::ranges::copy_if(line, std::back_inserter(digits), [](uint8_t c) { return !std::isspace(c); });
    }
    if (digits.size() % 2 || !std::ranges::all_of(digits, [](uint8_t c) { return std::isxdigit(c); }))
        Refuse(path, "these are not pairs of hexadecimal digits");
    std::string bytes;
    for (size_t at = 0; at < digits.size(); at += 2) bytes += char(std::stoi(digits.substr(at, 2), nullptr, 16));
    return bytes;
}

std::string CompileMaterial(const fs::path& path) {
    return MaterialCompile(ContentRead(path), [&](const std::string& name) {
        return ContentRead(path.parent_path() / "shared" / (name + ".txt"));
    });
}
std::string CompileEffects(const fs::path& path) { return EffectsCompile(ContentRead(path)); }
std::string CompileComposites(const fs::path& path) { return CompositesCompile(ContentRead(path)); }
std::string CompileDress(const fs::path& path, uint32_t fileIndex) try {
    return PictureCompileDress(path, fileIndex);
} catch (const std::exception& error) {
    Refuse(path, error.what());
}
std::string CompileSound(const fs::path& path) { return SoundSynthesize(ContentRead(path)); }
std::string CompileScript(const fs::path& path) { return SoundScriptCompile(ContentRead(path)); }
std::string CompileModelText(const fs::path& path, const std::string& source) {
    return ModelCompile(source, [&](const std::string& name) {
        const fs::path other = path.parent_path() / name;
        // A piece that the model wears is included as text, although pieces have a compiler.
        return other.extension() == ".piece" ? ContentRead(other) : ContentCompile({.path = other});
    });
}
std::string CompileModel(const fs::path& path) { return CompileModelText(path, ContentRead(path)); }
// A .piece file, such as a coat, is compiled into two models: one fits men, the other women.
std::string CompilePiece(const fs::path& path, uint32_t fileIndex) try {
    return CompileModelText(path, (fileIndex ? "include woman\n" : "include man\n") + ContentRead(path));
} catch (const std::exception& error) {
    Refuse(path, error.what());
}
std::string CompileGround(const fs::path& path) { return GroundCompileTexture(ContentRead(path)); }

// Sets up a temporary default archive, from which the engine can read models.
class ScratchArchive {
public:
    ScratchArchive() {
        if (!m_archive) Refuse(m_path, "can't be made");
        FileArchiveSetDefault(m_archive);
        fs::remove(m_path);  // the open file stays usable, and is gone even if the program gets killed
    }
    ~ScratchArchive() {
        FileArchiveSetDefault(m_before);
        m_archive.Reset();
        ExeFileWaitIo(1);  // until everything is written
    }

private:
    fs::path m_path = fs::temp_directory_path() / ("qm-pack-" + std::to_string(std::random_device()()) + ".dat");
    Owned<HArchive> m_before{FileArchiveOpenDefault()};
    Owned<HArchive> m_archive{FileArchiveOpen(m_path.u16string().c_str(), kFileRead | kFileWrite)};
};

// Compiles a map. The compiler needs the models that stand on it, from other subfolders of the content.
std::string CompileMap(const fs::path& path) {
    const ScratchArchive models;
    auto include = [&](const std::string& name) { return ContentRead(path.parent_path() / (name + ".txt")); };
    auto provide = [&](std::span<const uint32_t> needed) {
        for (const ContentFile& file : ContentFind(fs::absolute(path).parent_path().parent_path()))
            if (file.path.extension() == ".model" && std::ranges::count(needed, file.id)) {
                const std::string bytes = ContentCompile(file);
                FileSave(FileIdToName(file.id), bytes.data(), uint32_t(bytes.size()));
            }
    };
    return MapCompile(ContentRead(path), {include, provide});
}

// Compiles a minimap, whose source holds the path of its map.
std::string CompileMinimap(const fs::path& path) {
    const std::string line = ContentRead(path);
    const fs::path map = path.parent_path() / line.substr(0, line.find('\n'));
    auto include = [&](const std::string& name) { return ContentRead(map.parent_path() / (name + ".txt")); };
    return MapCompileMinimap(ContentRead(map), {include, nullptr});
}

std::string CompileNeeds(const fs::path& path, uint32_t) {
    std::string list(kContentNeedsMark);
    std::istringstream lines(ContentRead(path));
    for (std::string folder; std::getline(lines, folder);) {
        if (folder.empty() || folder[0] == '#') continue;
        for (const ContentFile& file : ContentFind(path.parent_path() / folder))
            list.append(reinterpret_cast<const char*>(&file.id), sizeof file.id);
    }
    return list;
}

// Returns a table of constants as it is. Throws an exception if the game can't read one of the rows: it would leave out
// the whole table.
std::string CheckTable(const fs::path& path) {
    const std::string text = ContentRead(path);
    const std::optional<ContentFile> file = ContentParseName(path);
    const bool isNumberOfTable =
        file && file->id >= uint32_t(ConstFile::kFirst) && file->id < uint32_t(ConstFile::kEnd);
    if (!isNumberOfTable) throw std::runtime_error("there is no table with this number");
    if (const std::string mistake = ConstFindMistake(ConstFile(file->id), text); !mistake.empty())
        throw std::runtime_error(mistake);
    return text;
}

// Calls a compiler that makes a single file of each source. If it fails, the error message begins with the file's path.
template <std::string (*Compile)(const fs::path&)>
std::string CompileSingle(const fs::path& path, uint32_t) {
    try {
        return Compile(path);
    } catch (const std::exception& error) {
        Refuse(path, error.what());
    }
}

// Compilers for sources that the game can't read as they are, by file extension.
struct Compiler {
    const char* extension;
    std::string (*compile)(const fs::path& path, uint32_t fileIndex);
    uint32_t fileCount = 1;  // the number of files that each source is compiled into
    bool isCached = true;    // the result only depends on the sources, and on the code in this folder
};
const Compiler kCompilers[] = {
    // A .needs file also depends on which files exist, and the check of a table on the columns that the game knows.
    {.extension = ".needs", .compile = CompileNeeds, .isCached = false},
    {.extension = ".tsv", .compile = CompileSingle<CheckTable>, .isCached = false},
    {".hex", CompileHex},
    {".composites", CompileSingle<CompileComposites>},
    {".dress", CompileDress, kPictureDressFiles},
    {".effects", CompileSingle<CompileEffects>},
    {".ground", CompileSingle<CompileGround>},
    {".map", CompileSingle<CompileMap>},
    {".mat", CompileSingle<CompileMaterial>},
    {".minimap", CompileSingle<CompileMinimap>},
    {".model", CompileSingle<CompileModel>},
    {".piece", CompilePiece, 2},
    {".picture", CompileSingle<PictureCompile>},
    {".script", CompileSingle<CompileScript>},
    {".sound", CompileSingle<CompileSound>},
    {".texts", TextsCompile, kTextsFiles},
    {".font", FontsCompile, uint32_t(ConstFontGetRanges().size())},
};
const Compiler* FindCompiler(const fs::path& path) {
    auto found = std::ranges::find_if(kCompilers, [&](const Compiler& c) { return path.extension() == c.extension; });
    return found == std::end(kCompilers) ? nullptr : found;
}

}  // namespace

std::optional<ContentFile> ContentParseName(const fs::path& path) {
    const std::string fullName = path.filename().string();
    if (std::ranges::any_of(kBackupEndings, [&](auto ending) { return fullName.ends_with(ending); })) return {};
    std::string name = path.stem().string();
    size_t numberEnd = name.find_first_not_of("0123456789");
    if (numberEnd == 0 || (numberEnd != name.npos && name[numberEnd] != '-')) return {};
    size_t streamAt = name.rfind(kStream);
    std::string stream = streamAt == name.npos ? "0" : name.substr(streamAt + kStream.size());
    // If no number follows "-stream", it belongs to the file's title.
    if (stream.empty() || stream.find_first_not_of("0123456789") != stream.npos) stream = "0";

    ContentFile file = {ParseNumber(path, name.substr(0, numberEnd), kHighestFileId), 0, path};
    if (file.id == 0) Refuse(path, "the numbers begin with 1");
    file.stream = uint8_t(ParseNumber(path, stream, 255));
    return file;
}

std::vector<ContentFile> ContentFind(const fs::path& folder) {
    std::vector<ContentFile> files;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
        const std::optional<ContentFile> first = ContentParseName(entry.path());
        if (!first || !entry.is_regular_file()) continue;
        const Compiler* compiler = FindCompiler(entry.path());
        const uint32_t fileCount = compiler ? compiler->fileCount : 1;
        for (uint32_t fileIndex = 0; fileIndex < fileCount; ++fileIndex)
            files.push_back({first->id + fileIndex, first->stream, first->path, fileIndex});
    }
    auto number = [](const ContentFile& file) { return std::pair(file.id, file.stream); };
    std::ranges::sort(files, {}, number);
    auto twice = std::ranges::adjacent_find(files, {}, number);
    if (twice != files.end()) Refuse(twice->path, "has the same number as " + twice[1].path.string());
    return files;
}

std::string ContentRead(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) Refuse(path, "can't be read");
    const std::string bytes = {std::istreambuf_iterator<char>(file), {}};
    ContentCacheNoteRead(path, bytes);
    return bytes;
}

std::string ContentCompile(const ContentFile& file) {
    const Compiler* compiler = FindCompiler(file.path);
    if (!compiler) return ContentRead(file.path);
    if (!compiler->isCached) return compiler->compile(file.path, file.fileIndex);
    return ContentCacheGet(file, [&] { return compiler->compile(file.path, file.fileIndex); });
}

ContentMapGround ContentComputeMapGround(uint32_t mapFile, const std::function<std::string(uint32_t id)>& readFile) {
    const auto load = [&](uint32_t id) {
        const std::string bytes = readFile(id);
        return std::vector<uint8_t>(bytes.begin(), bytes.end());
    };
    const std::vector<uint8_t> file = load(mapFile);
    if (RiffGetType(file) != kRiffMap) return {};

    const ScratchArchive models;
    for (uint32_t id : MapFindNeededFiles(file)) {
        const std::vector<uint8_t> needed = load(id);
        const bool isModel = RiffGetType(needed) == kRiffModel || RiffGetType(needed) == kRiffModelWithImpostor;
        if (isModel) FileSave(FileIdToName(id), needed.data(), uint32_t(needed.size()));
    }
    BloatContext context;
    MsProgress progress;
    Array<uint8_t> expanded;
    if (!MapDataBloat(FileIdToName(mapFile), file, MapKind::kClient, MsForm::kBloated, context, progress, expanded))
        return {};
    const Owned riff(RiffOpen(kRiffInPlace, expanded));
    const auto getLayer = [&](MapLayer layer) {
        const ByteCursor bytes = RiffGetChunk(riff, MapChunkId(layer, MsForm::kBloated));
        return std::vector<uint8_t>(bytes.begin(), bytes.end());
    };
    // Shares the terrain, because a std::function only takes functions that can be copied.
    const auto depthAt = [terrain = std::shared_ptr<const TrnTerrain>(std::move(context.terrain))](Vec2 place) {
        constexpr float kLeastRadius = 1;  // the ground is always measured under a disc
        float z = 0;
        TrnQueryAltitude(*terrain, {place, kLeastRadius}, z);
        return z;
    };
    return {getLayer(MapLayer::kPath), depthAt, getLayer(MapLayer::kPathEngine)};
}
