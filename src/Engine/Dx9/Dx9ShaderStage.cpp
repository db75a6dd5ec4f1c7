// Materials that bring no shaders are drawn from their texture stages: each becomes states of the device.
#include <algorithm>
#include <bit>
#include <optional>

#include "Engine/Dx9/Dx9Dev.h"

namespace {

constexpr uint32_t kMostPasses = 8, kMostRecords = 7;
constexpr uint32_t kPlainAlpha = 16;  // as operation: the alpha so far goes on
constexpr uint32_t kBumpOp = 23;

// The graphics layer's operations. Those that the device can't do are left to other ways of drawing the material.
constexpr struct {
    D3DTextureOp op;
    bool isSwapped = false;     // the arguments change places
    bool isComplement = false;  // the first counts from the other end
} kOps[] = {
    {D3DTOP_SELECTARG1},
    {D3DTOP_DISABLE},
    {D3DTOP_DISABLE},
    {D3DTOP_ADD},
    {D3DTOP_DISABLE},
    {D3DTOP_MODULATEALPHA_ADDCOLOR},
    {D3DTOP_ADDSMOOTH},
    {D3DTOP_BLENDTEXTUREALPHA},
    {D3DTOP_DISABLE},
    {D3DTOP_DISABLE},
    {D3DTOP_DISABLE},
    {D3DTOP_BLENDTEXTUREALPHAPM},
    {D3DTOP_DISABLE},
    {D3DTOP_MODULATE},
    {D3DTOP_MODULATE2X},
    {D3DTOP_MODULATE, false, true},
    {D3DTOP_SELECTARG2},
    {D3DTOP_DISABLE},
    {D3DTOP_DISABLE},
    {D3DTOP_MODULATEALPHA_ADDCOLOR, true},
    {D3DTOP_DISABLE},
    {D3DTOP_BLENDCURRENTALPHA},
    {D3DTOP_BLENDCURRENTALPHA, true},
    {D3DTOP_BUMPENVMAP},
};

// How a pass is laid over the picture, by its blend code.
constexpr struct {
    D3DBlend source, target;
    bool testsAlpha;
    Dx9PassHaze haze = Dx9PassHaze::kOwn;
} kBlends[] = {
    {D3DBLEND_ONE, D3DBLEND_ZERO, false},
    {D3DBLEND_ONE, D3DBLEND_ZERO, true},
    {D3DBLEND_ONE, D3DBLEND_ZERO, true},
    {D3DBLEND_ONE, D3DBLEND_ONE, false, Dx9PassHaze::kBlack},
    {D3DBLEND_SRCALPHA, D3DBLEND_ONE, true, Dx9PassHaze::kBlack},
    {D3DBLEND_ONE, D3DBLEND_SRCALPHA, true, Dx9PassHaze::kBlack},
    {D3DBLEND_ONE, D3DBLEND_INVSRCCOLOR, false, Dx9PassHaze::kBlack},
    {D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA, true},
    {D3DBLEND_INVSRCALPHA, D3DBLEND_SRCALPHA, true},
    {D3DBLEND_SRCCOLOR, D3DBLEND_INVSRCCOLOR, false, Dx9PassHaze::kBlack},
    {D3DBLEND_INVSRCCOLOR, D3DBLEND_SRCCOLOR, false, Dx9PassHaze::kWhite},
    {D3DBLEND_ONE, D3DBLEND_INVSRCALPHA, false, Dx9PassHaze::kBlack},
    {D3DBLEND_INVSRCALPHA, D3DBLEND_ONE, true, Dx9PassHaze::kBlack},
    {D3DBLEND_DESTCOLOR, D3DBLEND_ZERO, false, Dx9PassHaze::kWhite},
    {D3DBLEND_DESTCOLOR, D3DBLEND_SRCCOLOR, false, Dx9PassHaze::kGray},
    {D3DBLEND_ZERO, D3DBLEND_INVSRCCOLOR, false, Dx9PassHaze::kBlack},
    {D3DBLEND_ZERO, D3DBLEND_ONE, false},
    {D3DBLEND_ONE, D3DBLEND_ZERO, true},
    {D3DBLEND_ONE, D3DBLEND_ZERO, true},
    {D3DBLEND_SRCALPHA, D3DBLEND_ONE, true, Dx9PassHaze::kBlack},
    {D3DBLEND_ONE, D3DBLEND_SRCALPHA, true, Dx9PassHaze::kBlack},
    {D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA, true},
    {D3DBLEND_INVSRCALPHA, D3DBLEND_SRCALPHA, true},
    {D3DBLEND_ZERO, D3DBLEND_ZERO, false},
};

// Keeps a state out of the list when it is the default anyway.
class ListWriter {
public:
    ListWriter(DxStateKind kind, uint32_t stage, DxStateList& list) : m_kind(kind), m_stage(stage), m_list(list) {}
    void Set(uint32_t state, uint32_t value) {
        uint32_t usual = ~value;
        DxStateGetDefault(m_kind, m_stage, state, usual);
        if (value != usual) m_list.push_back({state, value});
    }

private:
    DxStateKind m_kind;
    uint32_t m_stage;
    DxStateList& m_list;
};

// One half of a stage, colour or alpha. The alpha's bits lie one above the colour's.
bool CompileHalf(ListWriter& list, uint32_t inputs, uint32_t op, uint32_t firstState) {
    if (op >= std::size(kOps) || kOps[op].op == D3DTOP_DISABLE) return false;
    constexpr uint32_t kComplement = 0x40, kSecondComplement = 0x1000;
    auto argument = [&](uint32_t bits, bool isComplement) {
        uint32_t from = bits & kGrInputTextureColor ? D3DTA_TEXTURE
                        : bits & kGrInputBColor     ? D3DTA_DIFFUSE
                        : bits & kGrInputAColor     ? D3DTA_TFACTOR
                                                    : D3DTA_CURRENT;
        return isComplement ? from | D3DTA_COMPLEMENT : from;
    };
    bool isComplement = inputs & kComplement;
    uint32_t first = argument(inputs, isComplement != kOps[op].isComplement);
    uint32_t second = argument(inputs >> 6 & ~uint32_t(kGrInputTextureColor), inputs & kSecondComplement);
    if (kOps[op].isSwapped) std::swap(first, second);
    list.Set(firstState, kOps[op].op);
    list.Set(firstState + 1, first);
    list.Set(firstState + 2, second);
    return true;
}

void CompileSampler(const Dx9Device& device, const GrStageRecord& record, ListWriter& list) {
    bool isAnisotropic = DxGetSetting(device, GrDevSetting::kAnisotropy) == 1;
    bool isBump = record.colorOp == kBumpOp || record.alphaOp == kBumpOp;
    uint32_t most = DxMaxAnisotropy(device);
    list.Set(D3DSAMP_MAGFILTER, D3DTEXF_LINEAR);
    if ((record.flags & kGrStageAnisotropic || isAnisotropic) && most > 1 && !isBump) {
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

bool IsProjected(const GrStageRecord& record) { return record.flags & kGrStageProjected && record.coordSet < 0; }

uint32_t CoordsOf(const GrStageRecord& record) {
    if (record.texture < 0) return kDx9NoCoords;
    constexpr uint32_t kGenerated[] = {kDx9CoordPosition | kDx9CoordViewSpace, kDx9CoordNormal | kDx9CoordViewSpace,
                                       kDx9CoordEye | kDx9CoordViewSpace | kDx9CoordReflected};
    bool isGenerated = record.coordSet < 0;
    uint32_t coords = isGenerated ? kGenerated[std::min(-record.coordSet, 3) - 1] : uint32_t(record.coordSet) & 7;
    if (IsProjected(record)) coords |= kDx9CoordProjected;
    if (record.transform >= 0)
        coords |= record.flags & kGrStageNoCoords ? kDx9CoordTransform3 : kDx9CoordTransform2;
    else if (isGenerated)
        coords |= kDx9CoordThree;
    return coords;
}

bool CompileStage(const Dx9Device& device, const GrStageRecord& record, uint32_t index, Dx9Stage& stage) {
    bool isBump = record.colorOp == kBumpOp || record.alphaOp == kBumpOp;
    if (isBump && device.adapter.quirks & kDxNoBumpStage) return false;
    ListWriter states(DxStateKind::kStage, index, stage.states);
    if (!CompileHalf(states, record.inputs, record.colorOp, D3DTSS_COLOROP)) return false;
    if (record.alphaOp == kPlainAlpha)
        states.Set(D3DTSS_ALPHAOP, D3DTOP_SELECTARG2);
    else if (!CompileHalf(states, record.inputs >> 1, record.alphaOp, D3DTSS_ALPHAOP))
        return false;
    if (IsProjected(record)) states.Set(D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_PROJECTED);
    ListWriter sampler(DxStateKind::kSampler, index, stage.samplerStates);
    CompileSampler(device, record, sampler);
    stage.texture = record.texture;
    return true;
}

void CompileRenderStates(std::span<const GrStageRecord> stages, const GrStageRecord& end, uint32_t descFlags,
                         Dx9Pass& pass) {
    ListWriter list(DxStateKind::kRender, 0, pass.states);
    uint32_t code = end.colorOp;
    const auto& blend = kBlends[code];
    pass.haze = blend.haze;
    if (code != 0) {
        list.Set(D3DRS_ALPHABLENDENABLE, 1);
        list.Set(D3DRS_SRCBLEND, blend.source);
        list.Set(D3DRS_DESTBLEND, blend.target);
    }
    if (blend.testsAlpha) {
        // What is too faint isn't drawn at all; of some materials, what is too strong.
        bool isSolid = false;
        for (const GrStageRecord& record : stages)
            if (record.alphaOp != kPlainAlpha) isSolid = record.flags & kGrStageOpaque;
        uint32_t least = code == 5 ? 0 : isSolid ? 192 : code == 1 || code == 2 ? 128 : 1;
        bool isInverted = code == 2 || code == 8;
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
    if (end.flags & kGrStageSplit) list.Set(D3DRS_FILLMODE, D3DFILL_WIREFRAME);
}

std::optional<Dx9Pass> Compile(const Dx9Device& device, std::span<const GrStageRecord> records, uint32_t descFlags,
                               bool isFirst) {
    const GrStageRecord& end = records.back();
    const std::span<const GrStageRecord> stages = records.first(records.size() - 1);
    if (end.pixelProgram || end.vertexProgram || end.colorOp >= std::size(kBlends)) return {};

    Dx9Pass pass;
    if (!isFirst && descFlags & (kGrDescTranslucent | kGrDescSplit)) pass.flags |= kDxPassTestsDepth;
    if (descFlags & (kGrDescNoColor | kGrDescCountsUp | kGrDescCountsDown))
        pass.flags |= kDxPassNoColor;
    else if (descFlags & kGrDescOnlyAlpha)
        pass.flags |= kDxPassOnlyAlpha;
    for (const GrStageRecord& record : stages) {
        constexpr uint32_t kReadsLight = (kGrInputBColor | kGrInputBAlpha) | (kGrInputBColor | kGrInputBAlpha) << 6;
        if (record.flags & (kGrStageColorFromB | kGrStageAlphaFromB) || record.inputs & kReadsLight)
            pass.lighting = kDx9VsMainLight;
        if (record.flags & kGrStageLit) pass.flags &= ~uint32_t(kDxPassTestsDepth);
        bool hasTransform = record.texture >= 0 && record.transform >= 0, isBump = record.flags & kGrStageBump;
        if (hasTransform) pass.flags |= isBump ? kDxPassTransforms | kDxPassBump : uint32_t(kDxPassTransforms);
        pass.coords.push_back(CoordsOf(record));
        pass.transforms.push_back(!hasTransform ? -1 : isBump ? record.transform | kDxTransformBump : record.transform);
        if (!CompileStage(device, record, uint32_t(pass.stages.size()), pass.stages.emplace_back())) return {};
    }
    CompileRenderStates(stages, end, descFlags, pass);
    return pass;
}

}  // namespace

Dx9Material Dx9ShaderStageCreate(Dx9Device& device, GrMaterialDescId material) {
    Dx9Material passes;
    uint32_t counts[kMostPasses] = {};  // of the records in each pass
    const uint32_t mostStages = device.adapter.textureStages;
    for (bool isLast = false; !isLast;) {
        // When a pass is too much for the device, the graphics layer splits the material further.
        uint32_t index = uint32_t(passes.size());
        if (index == kMostPasses) return {};
        std::optional<Dx9Pass> pass;
        for (uint32_t limit = std::min(mostStages + 1, kMostRecords); !pass; --limit) {
            if (limit == 0) return {};
            GrStageRecord records[kMostRecords + 1];
            counts[index] = limit;
            const GrPassInfo info = device.layer.materialGetPass(material, index, counts, records);
            if (!info.isWhole) return {};
            isLast = info.isLast;
            if (counts[index] - 1 <= mostStages)
                pass = Compile(device, {records, counts[index]}, info.descFlags, index == 0);
        }
        passes.push_back(std::move(*pass));
    }
    return passes;
}
