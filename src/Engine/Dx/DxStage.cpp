#include "Engine/Dx/DxStage.h"

#include <bit>

namespace {

// Direct3D's names for the graphics layer's operations. D3DTOP_DISABLE marks those that no stage can do: materials that
// need them have to be drawn differently. Indexed by the operation.
constexpr struct {
    D3DTextureOp op;
    bool isSwapped = false;     // the arguments are swapped
    bool isComplement = false;  // the first argument is inverted
} kOps[] = {
    {D3DTOP_SELECTARG1},  // kGrBlendReplace
    {D3DTOP_DISABLE},
    {D3DTOP_DISABLE},
    {D3DTOP_ADD},  // kGrBlendAdd
    {D3DTOP_DISABLE},
    {D3DTOP_MODULATEALPHA_ADDCOLOR},
    {D3DTOP_ADDSMOOTH},
    {D3DTOP_BLENDTEXTUREALPHA},  // kGrBlendByAlpha
    {D3DTOP_DISABLE},
    {D3DTOP_DISABLE},
    {D3DTOP_DISABLE},
    {D3DTOP_BLENDTEXTUREALPHAPM},  // kGrBlendMultiplied
    {D3DTOP_DISABLE},
    {D3DTOP_MODULATE},                              // kGrBlendModulate
    {D3DTOP_MODULATE2X},                            // kGrBlendModulateTwice
    {.op = D3DTOP_MODULATE, .isComplement = true},  // kGrBlendDarken
    {D3DTOP_SELECTARG2},                            // kGrStageKeep
    {D3DTOP_DISABLE},
    {D3DTOP_DISABLE},
    {.op = D3DTOP_MODULATEALPHA_ADDCOLOR, .isSwapped = true},
    {D3DTOP_DISABLE},
    {D3DTOP_BLENDCURRENTALPHA},
    {.op = D3DTOP_BLENDCURRENTALPHA, .isSwapped = true},
    {D3DTOP_BUMPENVMAP},  // kGrStageBumpOp
};

// Blend codes that have no name in GrBlend, but need an alpha test of their own.
enum BlendCode : uint32_t {
    kReplacesTested = 1,
    kReplacesTestedInverted = 2,  // drops the pixels with much alpha
    kAddsToScaled = 5,            // the picture is multiplied by the alpha, and the pass is added
    kByInvertedAlpha = 8,
    kAddsByInvertedAlpha = 12,
};

// How a pass is blended with the picture. Indexed by the blend code. Only content uses the codes without a name.
constexpr struct {
    D3DBlend source, target;
    bool testsAlpha;
    DxHazeColor hazeColor = DxHazeColor::kOwn;
} kBlends[] = {
    {D3DBLEND_ONE, D3DBLEND_ZERO, false},                          // kGrBlendReplace
    {D3DBLEND_ONE, D3DBLEND_ZERO, true},                           // kReplacesTested
    {D3DBLEND_ONE, D3DBLEND_ZERO, true},                           // kReplacesTestedInverted
    {D3DBLEND_ONE, D3DBLEND_ONE, false, DxHazeColor::kBlack},      // kGrBlendAdd
    {D3DBLEND_SRCALPHA, D3DBLEND_ONE, true, DxHazeColor::kBlack},  // kGrBlendAddByAlpha
    {D3DBLEND_ONE, D3DBLEND_SRCALPHA, true, DxHazeColor::kBlack},  // kAddsToScaled
    {D3DBLEND_ONE, D3DBLEND_INVSRCCOLOR, false, DxHazeColor::kBlack},
    {D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA, true},  // kGrBlendByAlpha
    {D3DBLEND_INVSRCALPHA, D3DBLEND_SRCALPHA, true},  // kByInvertedAlpha
    {D3DBLEND_SRCCOLOR, D3DBLEND_INVSRCCOLOR, false, DxHazeColor::kBlack},
    {D3DBLEND_INVSRCCOLOR, D3DBLEND_SRCCOLOR, false, DxHazeColor::kWhite},
    {D3DBLEND_ONE, D3DBLEND_INVSRCALPHA, false, DxHazeColor::kBlack},    // kGrBlendMultiplied
    {D3DBLEND_INVSRCALPHA, D3DBLEND_ONE, true, DxHazeColor::kBlack},     // kAddsByInvertedAlpha
    {D3DBLEND_DESTCOLOR, D3DBLEND_ZERO, false, DxHazeColor::kWhite},     // kGrBlendModulate
    {D3DBLEND_DESTCOLOR, D3DBLEND_SRCCOLOR, false, DxHazeColor::kGray},  // kGrBlendModulateTwice
    {D3DBLEND_ZERO, D3DBLEND_INVSRCCOLOR, false, DxHazeColor::kBlack},   // kGrBlendDarken
    {D3DBLEND_ZERO, D3DBLEND_ONE, false},
    {D3DBLEND_ONE, D3DBLEND_ZERO, true},
    {D3DBLEND_ONE, D3DBLEND_ZERO, true},
    {D3DBLEND_SRCALPHA, D3DBLEND_ONE, true, DxHazeColor::kBlack},
    {D3DBLEND_ONE, D3DBLEND_SRCALPHA, true, DxHazeColor::kBlack},
    {D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA, true},
    {D3DBLEND_INVSRCALPHA, D3DBLEND_SRCALPHA, true},
    {D3DBLEND_ZERO, D3DBLEND_ZERO, false},
};

bool IsBump(const GrStageRecord& record) {
    return record.colorOp == kGrStageBumpOp || record.alphaOp == kGrStageBumpOp;
}

// Adds states to a list, unless they have their default values.
class ListWriter {
public:
    ListWriter(DxStateKind kind, uint32_t stage, DxStateList& list) : m_kind(kind), m_stage(stage), m_list(list) {}
    void Set(uint32_t state, uint32_t value) {
        uint32_t usual = ~value;  // a state without a default is always added
        DxStateGetDefault(m_kind, m_stage, state, usual);
        if (value != usual) m_list.push_back({state, value});
    }

private:
    DxStateKind m_kind;
    uint32_t m_stage;
    DxStateList& m_list;
};

// Compiles either the colour or the alpha of a stage. In `inputs`, each bit for the colour is followed by one for the
// alpha, so for the alpha, callers shift it down by one. `firstState` is D3DTSS_COLOROP or D3DTSS_ALPHAOP. The states
// for the two arguments follow it.
bool CompileHalf(ListWriter& list, uint32_t inputs, uint32_t op, uint32_t firstState) {
    if (op >= std::size(kOps) || kOps[op].op == D3DTOP_DISABLE) return false;
    constexpr uint32_t kSecondShift = 6;  // the bits of the second argument follow those of the first
    constexpr uint32_t kComplement = 0x40, kSecondComplement = kComplement << kSecondShift;
    auto argument = [&](uint32_t bits, bool isComplement) {
        uint32_t from = bits & kGrInputTextureColor ? D3DTA_TEXTURE
                        : bits & kGrInputLightColor ? D3DTA_DIFFUSE
                        : bits & kGrInputTintColor  ? D3DTA_TFACTOR
                                                    : D3DTA_CURRENT;
        return isComplement ? from | D3DTA_COMPLEMENT : from;
    };
    bool isComplement = inputs & kComplement;
    uint32_t first = argument(inputs, isComplement != kOps[op].isComplement);
    // The second argument can't be a texture: after the shift, kComplement is where kGrInputTextureColor would be.
    uint32_t second = argument(inputs >> kSecondShift & ~uint32_t(kGrInputTextureColor), inputs & kSecondComplement);
    if (kOps[op].isSwapped) std::swap(first, second);
    list.Set(firstState, kOps[op].op);
    list.Set(firstState + 1, first);
    list.Set(firstState + 2, second);
    return true;
}

void CompileSampler(const DxDevice& device, const GrStageRecord& record, ListWriter& list) {
    // With Direct3D 8, only materials can ask for anisotropic filtering, not the player.
    constexpr uint32_t kAlways = 1;
    bool isAnisotropic = device.backEnd.version != 8 && DxGetSetting(device, GrDevSetting::kAnisotropy) == kAlways;
    uint32_t most = DxMaxAnisotropy(device);
    list.Set(D3DSAMP_MAGFILTER, D3DTEXF_LINEAR);
    if ((record.flags & kGrStageAnisotropic || isAnisotropic) && most > 1 && !IsBump(record)) {
        list.Set(D3DSAMP_MINFILTER, D3DTEXF_ANISOTROPIC);
        list.Set(D3DSAMP_MAXANISOTROPY, most);
    } else {
        list.Set(D3DSAMP_MINFILTER, D3DTEXF_LINEAR);
    }
    bool blendsLevels = device.blendsMipLevels || record.flags & kGrStageBlendsLevels || isAnisotropic;
    list.Set(D3DSAMP_MIPFILTER, blendsLevels && !(record.flags & kGrStageOneLevel) ? D3DTEXF_LINEAR : D3DTEXF_POINT);
    if (record.flags & kGrStageSharper)
        list.Set(D3DSAMP_MIPMAPLODBIAS, std::bit_cast<uint32_t>(-0.5f));
    else if (record.flags & kGrStageSofter)
        list.Set(D3DSAMP_MIPMAPLODBIAS, std::bit_cast<uint32_t>(0.5f));
    if (record.texture < 0) return;
    if (record.flags & kGrStageClampU) list.Set(D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
    if (record.flags & kGrStageClampV) list.Set(D3DSAMP_ADDRESSV, D3DTADDRESS_CLAMP);
}

bool CompileStage(const DxDevice& device, const GrStageRecord& record, uint32_t index, DxStage& stage) {
    if (IsBump(record) && device.adapter.quirks & kDxNoBumpStage) return false;
    ListWriter states(DxStateKind::kStage, index, stage.states);
    if (!CompileHalf(states, record.inputs, record.colorOp, D3DTSS_COLOROP)) return false;
    if (record.alphaOp == kGrStageKeep)  // whatever its inputs are: argument 2 is then the current alpha
        states.Set(D3DTSS_ALPHAOP, D3DTOP_SELECTARG2);
    else if (!CompileHalf(states, record.inputs >> 1, record.alphaOp, D3DTSS_ALPHAOP))
        return false;
    ListWriter sampler(DxStateKind::kSampler, index, stage.samplerStates);
    CompileSampler(device, record, sampler);
    stage.texture = record.texture;
    return true;
}

void CompileRenderStates(const DxDevice& device, std::span<const GrStageRecord> stages, const GrStageRecord& end,
                         uint32_t descFlags, DxStagePass& pass) {
    ListWriter list(DxStateKind::kRender, 0, pass.states);
    const uint32_t code = end.colorOp;  // the record that ends a pass holds the blend code here
    const auto& blend = kBlends[code];
    pass.hazeColor = blend.hazeColor;
    if (code != 0) {
        list.Set(D3DRS_ALPHABLENDENABLE, 1);
        list.Set(D3DRS_SRCBLEND, blend.source);
        list.Set(D3DRS_DESTBLEND, blend.target);
    }
    // Some blend codes always need the alpha test. With Direct3D 8, materials can also ask for the test. There, blend
    // code kAddsByInvertedAlpha is tested only if the material asks for it.
    const bool canMaterialAsk = device.backEnd.version == 8;
    bool isTested = blend.testsAlpha;
    if (canMaterialAsk) isTested = descFlags & kGrDescTestsAlpha || (blend.testsAlpha && code != kAddsByInvertedAlpha);
    if (isTested) {
        // The alpha test drops pixels with too little alpha or, with some blend codes, those with too much. With
        // kAddsToScaled, it drops nothing.
        bool isSolid = false;  // decided by the last stage that changes the alpha
        for (const GrStageRecord& record : stages)
            if (record.alphaOp != kGrStageKeep) isSolid = record.flags & kGrStageOpaque;
        const bool replaces = code == kReplacesTested || code == kReplacesTestedInverted;
        const uint32_t least = code == kAddsToScaled ? 0 : isSolid ? 192 : replaces ? 128 : 1;
        const bool isInverted = code == kReplacesTestedInverted || code == kByInvertedAlpha ||
                                (canMaterialAsk && code == kAddsByInvertedAlpha);
        list.Set(D3DRS_ALPHATESTENABLE, 1);
        list.Set(D3DRS_ALPHAREF, isInverted ? 255 - least : least);
        list.Set(D3DRS_ALPHAFUNC, isInverted ? D3DCMP_LESSEQUAL : D3DCMP_GREATEREQUAL);
    }
    list.Set(D3DRS_CULLMODE, descFlags & kGrDescFrontClockwise          ? D3DCULL_CCW
                             : descFlags & kGrDescFrontCounterClockwise ? D3DCULL_CW
                                                                        : D3DCULL_NONE);
    constexpr uint32_t kCountUp = 4, kCountDown = 5;
    if (descFlags & kGrDescCountsUp) list.Set(D3DRS_STENCILPASS, kCountUp);
    if (descFlags & kGrDescCountsDown) list.Set(D3DRS_STENCILPASS, kCountDown);
    if (descFlags & kGrDescWhereCounted) list.Set(D3DRS_STENCILFUNC, D3DCMP_LESS);
    if (end.flags & kGrStageWireframe) list.Set(D3DRS_FILLMODE, D3DFILL_WIREFRAME);
}

}  // namespace

void DxSetPlainStates(DxDevice& device) {
    DxReplaceRenderStates(device, {{D3DRS_SRCBLEND, D3DBLEND_SRCALPHA},
                                   {D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA},
                                   {D3DRS_ALPHABLENDENABLE, 1},
                                   {D3DRS_CULLMODE, D3DCULL_NONE}});
    for (const auto& [state, value] :
         {DxStateValue{D3DRS_ZENABLE, 0}, {D3DRS_FOGENABLE, 0}, {D3DRS_COLORWRITEENABLE, 15}})
        DxSetRenderState(device, state, value);
    DxReplaceSamplerStates(device, 0, {});
    DxReplaceStageStates(device, 0, {{D3DTSS_COLORARG2, D3DTA_DIFFUSE}, {D3DTSS_ALPHAOP, D3DTOP_MODULATE}});
    DxReplaceStageStates(device, 1, {});
}

void DxApplyStages(DxDevice& device, const DxStagePass& pass) {
    const auto stageCount = uint32_t(pass.stages.size());
    DxReplaceRenderStates(device, pass.states);
    for (uint32_t i = 0; i < stageCount; ++i) {
        DxReplaceStageStates(device, i, pass.stages[i].states);
        DxReplaceSamplerStates(device, i, pass.stages[i].samplerStates);
    }
    // Empties the next stage, because the device combines all stages up to the first empty one.
    if (stageCount < kD3DStages) DxReplaceStageStates(device, stageCount, {});
}

void DxApplyHazeColor(DxDevice& device, DxHazeColor hazeColor) {
    if (!device.haze.isOn) return;
    const GrArgb colors[] = {device.haze.argb, 0, 0xFF7F7F7F, 0xFFFFFFFF};  // in the order of DxHazeColor
    DxSetRenderState(device, D3DRS_FOGCOLOR, colors[uint32_t(hazeColor)]);
}

int32_t DxTextureTransformIndexOf(const GrStageRecord& record) {
    if (record.texture < 0 || record.transform < 0) return -1;
    return record.flags & kGrStageBump ? record.transform | kDxTransformBump : record.transform;
}

bool DxCompileStages(const DxDevice& device, std::span<const GrStageRecord> records, uint32_t descFlags,
                     DxStagePass& pass) {
    const GrStageRecord& end = records.back();
    const std::span<const GrStageRecord> stages = records.first(records.size() - 1);
    if (end.colorOp >= std::size(kBlends)) return false;
    for (const GrStageRecord& record : stages) {
        const auto index = uint32_t(pass.stages.size());
        if (!CompileStage(device, record, index, pass.stages.emplace_back())) return false;
    }
    CompileRenderStates(device, stages, end, descFlags, pass);
    return true;
}
