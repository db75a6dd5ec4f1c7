#include "sample/pack/Effects.h"

#include <algorithm>
#include <bit>
#include <map>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"
#include "sample/pack/Blob.h"
#include "sample/pack/Lines.h"
#include "sample/pack/ModelFile.h"

namespace {

using Names = std::map<std::string, uint32_t>;
// The words of the text format, and their codes. Some of the operations have no name in GrBlend.
const Names kEffectFlags = {{"colored", 1}, {"projected", 2}};
const Names kOps = {{"replace", kGrBlendReplace},
                    {"cut", 1},
                    {"add", kGrBlendAdd},
                    {"add-by-alpha", kGrBlendAddByAlpha},
                    {"screen", 6},
                    {"blend", kGrBlendByAlpha},
                    {"blend-inverse", 8},
                    {"modulate", kGrBlendModulate},
                    {"modulate-twice", kGrBlendModulateTwice}};

enum : uint32_t { kColor, kPicture, kNothing };                // where a stage gets its texture
enum : uint32_t { kEffectPicture = 1, kReplacedTexture = 2 };  // where a replacement gets a texture
enum : uint32_t { kFixed = 3, kAnimated = 4 };                 // kinds of constants

struct Stage {
    uint32_t op, source;
    uint32_t index;  // in m_colors or m_pictures, depending on the source
    uint32_t flags = 0;
    int32_t coordSet = 0;
};
struct Texture {
    uint32_t kind, index;  // the index is one in m_pictures, or among the textures of the replaced material
};
struct Constant {
    uint32_t name;  // its index in m_names
    uint32_t kind;
    uint32_t value;  // the index of a vector, or of an animated constant of the replaced material
};
struct Replacement {
    uint32_t newFile;
    std::vector<Texture> textures;
    std::vector<Constant> constants;
};
struct Effect {
    uint32_t flags = 0;
    std::vector<Stage> stages;
    std::map<uint32_t, Replacement> replacements;  // by the material file that is replaced
};

// Adds a value to a list that doesn't have it yet. Returns its index.
template <class T>
uint32_t AddOnce(std::vector<T>& list, const T& value) {
    const auto found = std::ranges::find(list, value);
    if (found != list.end()) return uint32_t(found - list.begin());
    list.push_back(value);
    return uint32_t(list.size() - 1);
}

class Parser : LineReader {
public:
    explicit Parser(const std::string& source) { ParseLines(source); }
    std::string Write();

private:
    uint32_t ReadNamedValue(const Names& names) {
        const std::string name = Read<std::string>();
        const auto found = names.find(name);
        if (found == names.end()) Refuse("unknown: " + name);
        return found->second;
    }
    uint32_t ReadId() { return uint32_t(std::stoul(Read<std::string>(), nullptr, 0)); }
    uint32_t ReadColor() {
        const std::string digits = Read<std::string>();
        if (digits.find_first_not_of("0123456789ABCDEF") != digits.npos || (digits.size() != 6 && digits.size() != 8))
            Refuse("no such colour: " + digits);
        return uint32_t(std::stoul(digits, nullptr, 16)) | (digits.size() == 6 ? 0xFF000000 : 0);
    }

    void ParseLine(const std::string& word, const std::string&) override {
        if (word == "effect") return ReadEffect();
        if (!m_effect) Refuse("a line with \"effect\" comes first");
        if (word == "stage") return ReadStage();
        if (word == "replace") return ReadReplacement();
        if (!m_replacement) Refuse("no such line: " + word);
        if (word == "texture")
            ReadTexture();
        else if (word == "constant")
            ReadConstant();
        else if (word == "animated")
            m_replacement->constants.push_back({AddOnce(m_names, Read<std::string>()), kAnimated, Read<uint32_t>()});
        else
            Refuse("no such line: " + word);
    }

    void ReadEffect() {
        m_effect = &m_effects[ReadId()];
        m_replacement = nullptr;
        while (HasMoreWords()) m_effect->flags |= ReadNamedValue(kEffectFlags);
    }

    void ReadStage() {
        Stage stage = {.op = ReadNamedValue(kOps)};
        stage.source = ReadNamedValue({{"color", kColor}, {"picture", kPicture}, {"nothing", kNothing}});
        if (stage.source == kColor) stage.index = AddOnce(m_colors, ReadColor());
        if (stage.source == kPicture) stage.index = AddOnce(m_pictures, Read<uint32_t>());
        for (std::string word; m_words >> word;) {
            if (word == "lit")
                stage.flags = kGrStageModulates | kGrStageColorFromLight | kGrStageAlphaFromLight;
            else if (word == "tinted")
                stage.flags = kGrStageModulates | kGrStageColorFromTint | kGrStageAlphaFromTint;
            else if (word == "coordinates")
                stage.coordSet = Read<int32_t>();
            else
                Refuse("unknown: " + word);
        }
        m_effect->stages.push_back(stage);
    }

    void ReadReplacement() {
        const uint32_t oldFile = Read<uint32_t>();
        ReadNamedValue({{"with", 0}});  // refuses any other word
        m_replacement = &m_effect->replacements[oldFile];
        *m_replacement = {.newFile = Read<uint32_t>()};
    }
    void ReadTexture() {
        const uint32_t kind = ReadNamedValue({{"picture", kEffectPicture}, {"own", kReplacedTexture}});
        const uint32_t number = Read<uint32_t>();
        m_replacement->textures.push_back({kind, kind == kEffectPicture ? AddOnce(m_pictures, number) : number});
    }
    void ReadConstant() {
        const uint32_t name = AddOnce(m_names, Read<std::string>());
        m_replacement->constants.push_back({name, kFixed, uint32_t(m_vectors.size() / 4)});
        for (int i = 0; i < 4; ++i) m_vectors.push_back(std::bit_cast<uint32_t>(Read<float>()));
    }

    std::map<uint32_t, Effect> m_effects;
    Effect* m_effect = nullptr;
    Replacement* m_replacement = nullptr;
    std::vector<uint32_t> m_pictures, m_colors, m_vectors;
    std::vector<std::string> m_names;
};

// Appends a column of a table to the file, and lets the word at `from` point to it.
template <class Row, class Value>
void AddColumn(Blob& blob, uint32_t from, const std::vector<Row>& rows, Value value) {
    blob.PointHere(from);
    for (const Row& row : rows) blob.Add(uint32_t(value(row)));
}

void AddEffect(Blob& blob, const Effect& effect) {
    const uint32_t record = blob.Add(effect.flags);
    blob.Add(uint32_t(effect.stages.size()));
    blob.Add(std::vector<uint32_t>(5));  // pointers to the columns
    AddColumn(blob, record + 8, effect.stages, [](const Stage& s) { return ModelWriteStageOp(s.op); });
    AddColumn(blob, record + 12, effect.stages, [](const Stage& s) { return s.source; });
    AddColumn(blob, record + 16, effect.stages, [](const Stage& s) { return s.index; });
    AddColumn(blob, record + 20, effect.stages, [](const Stage& s) { return ModelWriteStageFlags(s.flags); });
    AddColumn(blob, record + 24, effect.stages, [](const Stage& s) { return s.coordSet; });
}

void FillReplacement(Blob& blob, uint32_t entry, const Replacement& replacement) {
    blob.Set(entry, replacement.newFile);
    blob.Set(entry + 4, uint32_t(replacement.textures.size()));
    AddColumn(blob, entry + 8, replacement.textures, [](const Texture& t) { return t.kind; });
    AddColumn(blob, entry + 12, replacement.textures, [](const Texture& t) { return t.index; });
    blob.Set(entry + 16, uint32_t(replacement.constants.size()));
    AddColumn(blob, entry + 20, replacement.constants, [](const Constant& c) { return c.name; });
    AddColumn(blob, entry + 24, replacement.constants, [](const Constant& c) { return c.kind; });
    AddColumn(blob, entry + 28, replacement.constants, [](const Constant& c) { return c.value; });
}

std::string Parser::Write() {
    constexpr uint32_t kVersion = 1, kFilesAreNumbers = 1, kHeaderWords = 19, kEntryWords = 8;
    // Where the header has its lists (a length and a pointer), and its other pointers.
    constexpr uint32_t kIds = 16, kFiles = 32, kPictures = 52, kColors = 60;
    constexpr uint32_t kEffects = 28, kReplacements = 40, kNames = 48, kVectors = 72;
    std::vector<uint32_t> ids, oldFiles;  // of the effects, and of the materials that they replace
    std::vector<const Effect*> effects;
    for (const auto& [id, effect] : m_effects) {
        ids.push_back(id);
        effects.push_back(&effect);
        for (const auto& [oldFile, replacement] : effect.replacements) AddOnce(oldFiles, oldFile);
    }
    std::ranges::sort(oldFiles);

    Blob blob;
    blob.Add(std::vector<uint32_t>(kHeaderWords));
    auto addList = [&](uint32_t at, const std::vector<uint32_t>& words) {
        blob.Set(at, uint32_t(words.size()));
        blob.PointHere(at + 4);
        blob.Add(words);
    };
    blob.Set(0, ByteCursorTag("VMET"));
    blob.Set(4, kVersion);
    blob.Set(12, kFilesAreNumbers);  // instead of paths
    addList(kIds, ids);
    addList(kFiles, oldFiles);
    addList(kPictures, m_pictures);
    addList(kColors, m_colors);
    blob.PointHere(kVectors);
    blob.Add(m_vectors);
    blob.PointToNewTable(kEffects, effects.size(), [&](size_t i) { AddEffect(blob, *effects[i]); });
    // Each effect has an entry for each file. The entries of files that it doesn't replace stay empty.
    blob.PointToNewTable(kReplacements, effects.size(), [&](size_t i) {
        const uint32_t entries = blob.Size();
        blob.Add(std::vector<uint32_t>(kEntryWords * oldFiles.size()));
        for (const auto& [oldFile, replacement] : effects[i]->replacements) {
            const auto index = uint32_t(std::ranges::find(oldFiles, oldFile) - oldFiles.begin());
            FillReplacement(blob, entries + 4 * kEntryWords * index, replacement);
        }
    });
    blob.PointToNewTable(kNames, m_names.size(), [&](size_t i) { blob.AddText(m_names[i]); });
    return std::move(blob.bytes);
}

}  // namespace

std::string EffectsCompile(const std::string& source) { return Parser(source).Write(); }
