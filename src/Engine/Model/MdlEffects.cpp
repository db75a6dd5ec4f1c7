#include "Engine/Model/MdlEffects.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "Base/rtl/Log.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Model/Format/MdlFormat.h"
#include "Engine/Model/Model.h"
#include "Platform/Path.h"

// Reads the file as 32-bit words, many of which are offsets from their own position to a table. Words beyond the end
// read as 0, and clear `isWhole`.
class MdlEffectWords {
public:
    explicit MdlEffectWords(ByteCursor file) : m_file(file) {}

    template <class T = uint32_t>
    T At(size_t table, size_t index = 0) {
        const size_t offset = table + index * sizeof(T);
        ByteCursor rest = m_file.subspan(std::min(offset, m_file.size()));
        T value = {};
        isWhole &= ByteCursorTake(rest, value);
        return value;
    }
    // Returns the position to which the offset at this index leads.
    size_t Follow(size_t table, size_t index = 0) {
        return table + 4 * index + size_t(ptrdiff_t(At<int32_t>(table, index)));
    }
    ByteCursor Rest(size_t offset) const { return m_file.subspan(std::min(offset, m_file.size())); }

    bool isWhole = true;

private:
    ByteCursor m_file;
};

namespace {

constexpr uint32_t kMagic = 0x54454D56;  // "VMET"
constexpr uint32_t kVersion = 1;

// Where the header has its values, counted in 32-bit words.
enum : size_t {
    kVersionWord = 1,
    kBound = 2,  // the file has to be larger than this
    kFlags = 3,
    kIdCount = 4,
    kIds = 5,  // ids of the effects, in ascending order
    kEffects = 7,
    kFileCount = 8,
    kFiles = 9,       // material files that effects replace, in ascending order
    kMaterials = 10,  // for each effect, the materials that replace kFiles
    kConstantNames = 12,
    kTextureCount = 13,
    kTextures = 14,
    kColorCount = 15,
    kColors = 16,
    kVectors = 18,
};
enum : uint32_t { kHasNumbers = 1 };                           // file names are numbers, not paths
enum : uint32_t { kColorsModel = 1, kProjectsOntoModel = 2 };  // flags of an effect
enum : uint32_t { kColorSource, kTextureSource, kNoSource };   // where an effect's stage gets its texture
enum : uint32_t { kEffectTexture = 1, kOwnTexture = 2 };  // where the replacement of a material file gets a texture
enum : uint32_t { kFixed = 3, kAnimated = 4 };            // kinds of constants; others are ignored

// Binary search. Returns the index of the value, or none.
template <class Less>
std::optional<uint32_t> FindSorted(uint32_t count, Less isLess, auto isEqual) {
    uint32_t first = 0;
    for (uint32_t end = count; first < end;) {
        const uint32_t middle = first + (end - first) / 2;
        if (isLess(middle))
            first = middle + 1;
        else
            end = middle;
    }
    if (first == count || !isEqual(first)) return {};
    return first;
}

std::optional<uint32_t> FindNumber(MdlEffectWords& words, uint32_t count, size_t table, uint32_t number) {
    return FindSorted(
        count, [&](uint32_t i) { return words.At(table, i) < number; },
        [&](uint32_t i) { return words.At(table, i) == number; });
}

std::u16string TextAt(MdlEffectWords& words, size_t offset) {
    ByteCursor rest = words.Rest(offset);
    const std::optional<std::u16string> text = StrListNext(rest);
    words.isWhole &= text.has_value();
    return text.value_or(u"");
}

// Returns the folder with the files that are named by paths.
std::u16string ArtRoot() {
    const char* folder = std::getenv("ArtRoot");
    return folder ? std::filesystem::path(folder).u16string() : u"C:\\art\\";
}
std::u16string InArtRoot(const std::u16string& name) {
    char16_t path[kPathSize];
    PathJoin(path, ArtRoot().c_str(), name.c_str(), std::size(path));
    return path;
}

MdlEffectsFile s_archive, s_local;

}  // namespace

void MdlEffectsFile::ModelEffectsInitialize(const char16_t* fileName) {
    EdCheck(fileName);
    Clear();
    if (!Read(fileName)) {
        m_file.clear();
        return LogPrintf(kLogProblem, "ModelEffectsInitialize() failed on file '%s'", FileNameForLog(fileName).c_str());
    }
    MdlEffectWords words(m_file);
    const size_t textures = words.Follow(0, kTextures), colors = words.Follow(0, kColors);
    for (uint32_t i = 0; i < words.At(0, kTextureCount) && words.isWhole; ++i)
        m_textures.push_back(GrTextureLoad(FileAt(words, textures + sizeof(uint32_t) * i).c_str()));
    for (uint32_t i = 0; i < words.At(0, kColorCount) && words.isWhole; ++i)
        m_colors.push_back(GrTextureCreateSolid(words.At(colors, i)));
}

bool MdlEffectsFile::Read(const char16_t* fileName) {
    m_file = FileLoad(fileName);
    MdlEffectWords words(m_file);
    constexpr size_t kTooSmall = 12;
    return m_file.size() > kTooSmall && words.At(0) == kMagic && words.At(0, kVersionWord) == kVersion &&
           words.At(0, kBound) < m_file.size() && words.isWhole;
}

void MdlEffectsFile::Clear() {
    for (HGrTexture texture : m_textures) HandleClose(texture);
    for (HGrTexture color : m_colors) HandleClose(color);
    m_textures.clear();
    m_colors.clear();
    m_file.clear();
}

bool MdlEffectsFile::UsesFileIds() const { return MdlEffectWords(m_file).At(0, kFlags) & kHasNumbers; }

// Reads a file name: a number, or an offset to a path. Empty: there is none.
std::u16string MdlEffectsFile::FileAt(MdlEffectWords& words, size_t offset) const {
    if (UsesFileIds()) {
        const uint32_t number = words.At(offset);
        return number ? std::u16string(FileIdToName(number)) : u"";
    }
    const std::u16string path = TextAt(words, words.Follow(offset));
    return path.empty() ? path : InArtRoot(path);
}

std::optional<MdlMaterialEffect> MdlEffectsFile::FindEffect(uint32_t id, uint32_t projectionTransformSlot) const {
    MdlEffectWords words(m_file);
    const auto number = FindNumber(words, words.At(0, kIdCount), words.Follow(0, kIds), id);
    if (!number) return {};
    // The record has the effect's flags, the number of its stages, and then an offset to each list of their values.
    const size_t record = words.Follow(words.Follow(0, kEffects), *number);
    const size_t ops = words.Follow(record, 2), sources = words.Follow(record, 3), indices = words.Follow(record, 4),
                 flags = words.Follow(record, 5), coordSets = words.Follow(record, 6);
    const uint32_t effectFlags = words.At(record);
    MdlMaterialEffect effect = {bool(effectFlags & kColorsModel), bool(effectFlags & kProjectsOntoModel), {}};
    const size_t count = std::min<size_t>(words.At(record, 1), kMdlMostStages);
    for (size_t i = 0; i < count; ++i) {
        GrMaterialStage stage = {.texture = nullptr,
                                 .op = MdlStageOp(words.At(ops, i)),
                                 .flags = MdlStageFlags(words.At(flags, i)),
                                 .coordSet = words.At<int32_t>(coordSets, i),
                                 .transform = effect.projectsOntoModel ? int32_t(projectionTransformSlot) : 0};
        const uint32_t source = words.At(sources, i), index = words.At(indices, i);
        if (source > kNoSource) return {};  // unknown
        if (source != kNoSource) {
            const std::vector<HGrTexture>& textures = source == kColorSource ? m_colors : m_textures;
            if (index >= textures.size()) return {};
            stage.texture = textures[index];
        }
        // A stage that doesn't show its texture has to apply the tint or the light.
        if (stage.coordSet < kMdlLowestCoordSet || stage.coordSet > kMdlHighestCoordSet ||
            (stage.flags & kGrStageHidesTexture && !(stage.flags & kGrStageSelector)))
            return {};
        effect.stages.push_back(stage);
    }
    if (!words.isWhole) return {};
    return effect;
}

std::optional<MdlReplacementMaterial> MdlEffectsFile::FindMaterial(uint32_t effectId,
                                                                   const std::u16string& replacedFile,
                                                                   const std::u16string& modelFile) const {
    MdlEffectWords words(m_file);
    const auto effect = FindNumber(words, words.At(0, kIdCount), words.Follow(0, kIds), effectId);
    if (!effect) {
        LogPrintf(kLogProblem, "no effect found for 0x%x", effectId);
        return {};
    }
    const uint32_t count = words.At(0, kFileCount);
    const size_t files = words.Follow(0, kFiles);
    auto read = [&](std::optional<uint32_t> file) { return file ? ReadMaterial(words, *effect, *file) : std::nullopt; };
    if (UsesFileIds()) {
        const uint32_t number = FileNameGetId(replacedFile.c_str());
        const std::optional<MdlReplacementMaterial> material = read(FindNumber(words, count, files, number));
        if (!material) LogPrintf(kLogNotice, "binary material 0x%x lacks effect entry for for 0x%x", number, effectId);
        return material;
    }
    char16_t path[kPathSize];
    if (!OsPathRelative(path, ArtRoot().c_str(), replacedFile.c_str(), std::size(path))) {
        LogPrintf(kLogNotice, "unable to create effect key for model %s", FileNameForLog(modelFile.c_str()).c_str());
        return {};
    }
    StrLowerW(path, std::size(path));
    std::u16string name = path;
    std::ranges::replace(name, u'/', u'\\');
    constexpr std::u16string_view kThisFolder = u".\\";  // relative paths begin with it, but those in the file don't
    name.erase(0, kThisFolder.size());
    auto compare = [&](uint32_t i) { return StrCmpIW(TextAt(words, words.Follow(files, i)).c_str(), name.c_str()); };
    const std::optional<MdlReplacementMaterial> material = read(FindSorted(
        count, [&](uint32_t i) { return compare(i) < 0; }, [&](uint32_t i) { return compare(i) == 0; }));
    if (!material)
        LogPrintf(kLogNotice, "binary material '%s' lacks effect entry for 0x%x", FileNameForLog(name.c_str()).c_str(),
                  effectId);
    return material;
}

std::optional<MdlReplacementMaterial> MdlEffectsFile::ReadMaterial(MdlEffectWords& words, uint32_t effect,
                                                                   uint32_t file) const {
    constexpr size_t kEntrySize = 32;
    // The entry has the file, then the number of textures with offsets to two lists, and the number of constants with
    // offsets to three.
    const size_t entry = words.Follow(words.Follow(0, kMaterials), effect) + kEntrySize * file;
    MdlReplacementMaterial material = {.file = FileAt(words, entry)};
    const size_t kinds = words.Follow(entry, 2), numbers = words.Follow(entry, 3);
    for (uint32_t i = 0; i < words.At(entry, 1) && words.isWhole; ++i) {
        const uint32_t kind = words.At(kinds, i), number = words.At(numbers, i);
        if (kind != kOwnTexture && (kind != kEffectTexture || number >= m_textures.size())) return {};
        material.textures.push_back({kind == kOwnTexture ? nullptr : m_textures[number], number});
    }
    const size_t constantNames = words.Follow(entry, 5), constantKinds = words.Follow(entry, 6),
                 values = words.Follow(entry, 7);
    for (uint32_t i = 0; i < words.At(entry, 4) && words.isWhole; ++i) {
        const uint32_t value = words.At(values, i);  // fixed: index of a vector; animated: number of the constant
        if (words.At(constantKinds, i) == kAnimated) material.animatedConstants.push_back(value);
        if (words.At(constantKinds, i) != kFixed) continue;
        const size_t names = words.Follow(0, kConstantNames);
        ByteCursor rest = words.Rest(words.Follow(names, words.At(constantNames, i)));
        const std::optional<std::string> name = StrListNextA(rest);
        if (!name) return {};
        const uint32_t constant = GrMaterialConstGet(name->c_str());
        material.fixedConstants.push_back({constant, words.At<Vec4>(words.Follow(0, kVectors), value)});
    }
    if (!words.isWhole || material.file.empty()) return {};
    return material;
}

const MdlEffectsFile& MdlGetArchiveEffects() { return s_archive; }
const MdlEffectsFile& MdlGetLocalEffects() { return s_local; }

void ModelEffectsStartup(uint32_t file, const char16_t* localFile) {
    s_archive.Clear();
    s_local.Clear();
    if (file) s_archive.ModelEffectsInitialize(FileIdToName(file));
    if (localFile) s_local.ModelEffectsInitialize(localFile);
}
