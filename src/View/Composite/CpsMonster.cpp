// Composites of monsters, townspeople, and figures in windows. Most consist of one model file, some of several.
#include <map>
#include <tuple>

#include "Base/rtl/Log.h"
#include "Base/rtl/NameKey.h"
#include "Client/Char/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Archive/File.h"
#include "View/Composite/CpsBase.h"
#include "View/Composite/CpsTex.h"

namespace {

enum ClassFlags : uint32_t {
    kClassHasPieces = 0x4,
    kClassIsQuiet = 0x8000,  // in towns, even silent
};
constexpr uint32_t kSoundValueQuiet = NameKey("minipet");
constexpr size_t kMostPieces = 8;
constexpr uint32_t kStatsLayer = 1;  // only for statistics

// All characters of a class share the skin that was made for the first of them. The key includes the class's files,
// because each map numbers its classes differently. Never destroyed: textures may live to the end of the process.
auto& s_skins = *new std::map<std::tuple<OwnerCode, uint32_t, uint32_t>, Owned<HGrTexture>>;

std::vector<uint32_t> PiecesOf(AgentId agent) {
    std::vector<uint32_t> pieces;
    if (!(ChCliAgentGetCharRecord(agent).flags & kClassHasPieces)) return pieces;
    uint32_t cursor = 0;
    while (const uint32_t* file = CharCliCharacterEnumCompositeData(agent, cursor)) {
        pieces.push_back(*file);
        if (pieces.size() < kMostPieces) continue;
        // Also logged if there are exactly kMostPieces, and none is left out.
        LogPrintf(kLogNotice,
                  "CharCliCharacterEnumCompositeData() returned more than %u composite ids and the model geometry was "
                  "truncated.",
                  uint32_t(kMostPieces - 1));
        break;
    }
    return pieces;
}

HModel CpsModelCreate(uint32_t file, std::span<const uint32_t> pieces, const Vec3& position, uint32_t flags = 0,
                      std::span<const HGrTexture> textures = {}) {
    const FileName name = file ? FileIdToName(file) : FileName{};
    HModel model;
    if (pieces.empty()) {
        model = ModelCreate(name, position, flags, textures);
    } else {
        model = ModelCreateCombined(name, position, flags, textures);
        ModelCombineFileIds(model, pieces);
    }
    ModelSetLayer(model, kStatsLayer);
    return model;
}

class CICompositeModel : public CIComposite {
public:
    CICompositeModel(HModel model, bool takesPieces) : CIComposite(model), m_takesPieces(takesPieces) {}
    bool TakesPieces() const { return m_takesPieces; }

private:
    bool m_takesPieces;
};

HModel BuildMonster(AgentId agent, uint32_t file, std::span<const uint32_t> pieces, const Vec3& position,
                    HGrTexture skin) {
    const bool isQuiet = ChCliAgentGetCharRecord(agent).flags & kClassIsQuiet;
    const uint32_t flags = isQuiet && MsCliGetInstanceType() == kInstanceTown ? uint32_t(kModelIsSilent) : 0;
    const HModel model = CpsModelCreate(file, pieces, position, flags, {&skin, 1});
    if (isQuiet) ModelSetSoundValue(model, kSoundValueQuiet, 1);
    return model;
}

GrColorChange HueShift(uint32_t modelWord) {
    constexpr float kHueStep = 0.0628f;  // in radians: a hundredth of a turn
    auto byte = [&](uint32_t index) { return float(int8_t(modelWord >> 8 * index)); };
    return {.hue = byte(0) * kHueStep, .saturation = 1 + byte(1) * 0.01f, .value = 1 + byte(2) * 0.01f};
}

}  // namespace

CpsCreated<HComposite> CpsCreate(uint32_t modelFile, uint32_t geometryFile, const Vec3& position) {
    const bool hasPiece = geometryFile != 0;
    const HModel model = CpsModelCreate(modelFile, {&geometryFile, hasPiece ? 1u : 0u}, position);
    return CpsHandOut<HComposite>(new CICompositeModel(model, hasPiece), 1);
}

CpsCreated<HComposite> CpsMonsterCreate(AgentId agent, OwnerCode ownerCode, const Vec3& position) {
    const ChCliCharRecord& record = ChCliAgentGetOwnerRecord(ownerCode);  // not always the agent's current form
    const uint32_t modelWord = ChCliAgentGetModelWord(agent);  // three bytes for HueShift, and the scale in percent
    const std::vector<uint32_t> pieces = PiecesOf(agent);

    const std::tuple key(ownerCode, record.modelFile, record.skinFile);
    const auto known = s_skins.find(key);
    Owned<HGrTexture> skin;
    if (known != s_skins.end())
        skin.Reset(HandleDuplicate(known->second.Get()));
    else if (record.skinFile)
        skin.Reset(GrTextureLoad(FileIdToName(record.skinFile), kGrTextureIsWritable));
    const HModel model = BuildMonster(agent, record.modelFile, pieces, position, skin);

    const bool shiftsHue = modelWord & 0xFFFFFF;
    if (known == s_skins.end() && (shiftsHue || record.skinFile)) {
        const ModelTextures textures = ModelGetTexture(model, kCpsAtlasSkin);
        HandleCloseSafe(textures.mask);
        if (textures.own) {
            if (shiftsHue) GrTextureAdjustColor(textures.own, HueShift(modelWord));
            s_skins[key].Reset(textures.own);
        } else if (shiftsHue) {
            LogPrintf(
                kLogProblem,
                "Monster class %u specifies a hue shift but model does not use MODEL_TEX_BLITID_SKIN.  FileId=%x.",
                ownerCode, record.modelFile);
        }
    }

    const uint32_t percent = modelWord >> 24;
    const float scale = percent ? float(percent) / 100 : 1;  // 0 stands for the normal size
    if (scale != 1) ModelSetScale(model, scale);
    return CpsHandOut<HComposite>(new CICompositeModel(model, !pieces.empty()), scale);
}

void CpsLinkAgentGeometry(HComposite monster, AgentId agent) {
    EdCheck(monster && agent);
    const auto* composite = dynamic_cast<CICompositeModel*>(HandleGet<CIComposite>(monster, kCpsKey));
    const std::vector<uint32_t> pieces = PiecesOf(agent);
    if (composite && composite->TakesPieces() && !pieces.empty()) ModelCombineFileIds(composite->Model(), pieces);
}

void CpsMonsterSkinsClear() { s_skins.clear(); }
