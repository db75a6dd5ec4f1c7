#include "Engine/Dx/DxDraw.h"

#include <algorithm>
#include <bit>

#include "Base/rtl/Assign.h"
#include "Engine/Dx/DxStage.h"
#include "Engine/Graphics/GrPerf.h"

namespace {

Array<DxDrawItem> s_items(256);
Array<const DxDrawItem*> s_order(256);

// Within a state group, items may be drawn in any order. So this puts items with the same vertex format together. It
// tells the first three formats apart; items with any other format come last, in their old order.
class FormatGroups {
public:
    uint32_t FindOrAdd(DxFvf format) {
        for (uint32_t i = 0; i < kOthers; ++i) {
            if (!m_formats[i]) m_formats[i] = format;
            if (m_formats[i] == format) return i;
        }
        return kOthers;
    }
    // Adds the items of a state group to the order in which they are drawn.
    static void AddToOrder(std::span<const DxDrawItem> items) {
        for (uint32_t group = 0; group <= kOthers; ++group)
            for (const DxDrawItem& item : items)
                if (item.group == group) s_order.Add(&item);
    }

private:
    static constexpr uint32_t kOthers = 3;
    DxFvf m_formats[kOthers] = {};  // 0: free
};

// Collects the items of a batch. Their geometry is uploaded before the first draw call, so that the device can draw
// without interruption.
void Gather(DxDevice& device, const GrCmdDrawBatch& batch) {
    s_items.Clear();
    s_order.Clear();
    const GrCmdBatchMaterial* material = nullptr;
    const GrCmdBatchTextureSet* textures = nullptr;
    const auto* start = reinterpret_cast<const uint8_t*>(&batch);
    FormatGroups groups;
    for (uint32_t at = batch.size; at < batch.totalBytes;) {
        const auto& command = *reinterpret_cast<const GrCommand*>(start + at);
        EdCheck(command.size >= sizeof(GrCommand) && command.size <= batch.totalBytes - at);
        at += command.size;
        auto add = [&](const GrDraw& draw, const DxGeometry& geometry) {
            if (!s_items.IsEmpty() && s_items.Last().draw->reorderGroup != draw.reorderGroup) groups = {};
            s_items.Add(&draw, material, textures, geometry, groups.FindOrAdd(geometry.format));
        };
        switch (command.op) {
            case GrOp::kBatchMaterial: material = &GrAs<GrCmdBatchMaterial>(command); break;
            case GrOp::kBatchTextureSet: textures = &GrAs<GrCmdBatchTextureSet>(command); break;
            case GrOp::kBatchDrawDynamic: {
                const auto& dynamic = GrAs<GrCmdBatchDrawDynamic>(command);
                add(dynamic.draw, DxBufferUploadDynamic(device, dynamic));
                break;
            }
            case GrOp::kBatchDrawGeoset: {
                const auto& geoset = GrAs<GrCmdBatchDrawGeoset>(command);
                add(geoset.draw, DxBufferUploadGeoset(device, material->descFlags, geoset));
                break;
            }
            default: EdCheck(false);
        }
    }
    for (uint32_t first = 0, last; first < s_items.Count(); first = last) {
        const uint32_t reorderGroup = s_items[first].draw->reorderGroup;
        for (last = first; last < s_items.Count() && s_items[last].draw->reorderGroup == reorderGroup;) ++last;
        FormatGroups::AddToOrder({&s_items[first], last - first});
    }
}

void SetDepthStates(DxDevice& device, const DxDrawItem& item, uint32_t pass, uint32_t flags) {
    constexpr uint32_t kCounting = kGrDescCountsUp | kGrDescCountsDown | kGrDescWhereCounted;
    const uint32_t descFlags = item.material->descFlags, materialFlags = item.draw->materialFlags;
    D3DCompare compare = D3DCMP_ALWAYS;
    bool isWritten = false;
    if (device.target.hasDepth) {
        // Later passes are drawn only where the first pass was drawn: at exactly the same depth. This isn't possible if
        // the material writes no depth.
        const bool isIndependent = !pass || flags & kDxPassTestsDepth || materialFlags & kGrMaterialKeepsDepth;
        compare = isIndependent ? D3DCMP_LESSEQUAL : D3DCMP_EQUAL;
        // Translucent items leave the depth unchanged, unless their triangles depend on the order but aren't sorted.
        const bool blends = descFlags & kGrDescTranslucent &&
                            (!(descFlags & kGrDescOrderDependent) || materialFlags & kGrMaterialSorts);
        isWritten = !(descFlags & kCounting) && !blends;
        if (flags & kDxPassSameDepth) {
            compare = D3DCMP_EQUAL;
            isWritten = false;
        }
    }
    if (descFlags & kGrDescNoDepthWrite || flags & kDxPassKeepsDepth) isWritten = false;
    if (materialFlags & kGrMaterialSameDepth) compare = D3DCMP_EQUAL;
    const bool isTested = !(descFlags & kGrDescNoDepthTest) && !(flags & kDxPassIgnoresDepth);
    DxSetRenderState(device, D3DRS_ZFUNC, compare);
    DxSetRenderState(device, D3DRS_ZWRITEENABLE, isWritten);
    DxSetRenderState(device, D3DRS_ZENABLE, isTested);
}

void BindTextures(DxDevice& device, const DxDrawItem& item, std::span<const DxStage> stages) {
    GrTextureId bound[kD3DStages];
    const std::span<const GrTextureId> textures = device.layer.textureSetGet(item.textures->set);
    for (size_t i = 0; i < stages.size(); ++i) {
        const int32_t index = stages[i].texture;
        // A material's file can name more textures than the material has. The stages for the missing ones stay empty.
        const bool exists = index >= 0 && uint32_t(index) < textures.size();
        bound[i] = exists ? textures[uint32_t(index)] : GrTextureId{};
    }
    DxTextureSetStages(device, {bound, stages.size()}, item.textures->depth);
}

void Draw(DxDevice& device, const DxGeometry& geometry) {
    DxBufferBindVertices(device, *geometry.vertices);
    const auto [firstVertex, vertexCount] = DxBufferGetRange(*geometry.vertices);
    D3DResult result;
    if (geometry.indices) {
        DxBufferBlock& block = *geometry.indices->owner;
        DxBufferTouch(device, block);
        const auto [firstIndex, indexCount] = DxBufferGetRange(*geometry.indices);
        result = device.DrawIndexed(block.buffer.get(), firstVertex, geometry.vertexCount, firstIndex, indexCount / 3);
    } else {
        result = device.direct3D->DrawPrimitive(D3DPT_TRIANGLELIST, firstVertex, vertexCount / 3);
    }
    if (result == D3DERR_DRIVERINTERNALERROR) DxDeviceRequestReset(device);
}

struct Counts {
    uint32_t draws = 0, textureSets = 0, firstPassTextureSets = 0;
};

// Draws one pass of consecutive items that share a material.
void DrawPass(DxDevice& device, std::span<const DxDrawItem* const> items, uint32_t pass, Counts& counts) {
    const std::span<const DxStage> stages = device.BeginPass(items[0]->material->material, pass).stages;
    GrTextureSetId bound;
    for (const DxDrawItem* item : items) {
        if (!item->geometry.vertices) continue;
        if (Assign(bound, item->textures->set)) {
            BindTextures(device, *item, stages);
            ++counts.textureSets;
            if (pass == 0) ++counts.firstPassTextureSets;
        }
        device.SetUpItem(*item, pass);
        Draw(device, item->geometry);
        ++counts.draws;
        if (device.needsReset) return;
    }
}

void DrawAll(DxDevice& device, Counts& counts) {
    const std::span<const DxDrawItem* const> items = {s_order.Data(), s_order.Count()};
    for (size_t first = 0, last; first < items.size(); first = last) {
        const GrMaterialDescId material = items[first]->material->material;
        for (last = first; last < items.size() && items[last]->material->material == material;) ++last;
        const uint32_t passCount = device.GetPassCount(material);
        for (uint32_t pass = 0; pass < passCount; ++pass) {
            DrawPass(device, items.subspan(first, last - first), pass, counts);
            if (device.needsReset || device.isLost) return;
        }
    }
}

}  // namespace

DxDrawLights DxCollectLights(const DxDevice& device, const DxDrawItem& item) {
    DxDrawLights lights{};
    // Vertices that have their own colours aren't lit.
    const bool isLit = item.material->descFlags & kGrDescLit && !(item.geometry.format & D3DFVF_DIFFUSE);
    // Begins with the highest slot. If there are too many lights, those in the lowest slots are left out, but for their
    // ambient light.
    for (uint32_t mask = isLit ? item.draw->lightMask : 0; mask;) {
        const uint32_t slot = MathLog2Floor(mask);
        mask &= ~(1u << slot);
        const DxLight& light = device.lights[slot];
        Vec4AddAssign(lights.ambient, light.ambient);
        if (light.isPoint) {
            if (lights.pointCount < DxDrawLights::kMost) lights.point[lights.pointCount++] = &light;
        } else if (lights.directionalCount < DxDrawLights::kMost &&
                   !(item.draw->materialFlags & kGrMaterialOnlyPointLights)) {
            lights.directional[lights.directionalCount++] = &light;
        }
    }
    return lights;
}

void DxSetItemStates(DxDevice& device, const DxDrawItem& item, uint32_t pass, uint32_t flags) {
    const uint32_t descFlags = item.material->descFlags, materialFlags = item.draw->materialFlags;
    constexpr uint32_t kAlpha = 8, kAll = 15;
    DxSetRenderState(device, D3DRS_COLORWRITEENABLE,
                     flags & kDxPassNoColor     ? 0
                     : flags & kDxPassOnlyAlpha ? kAlpha
                                                : kAll);
    if (descFlags & kGrDescOverBlack)
        DxSetRenderState(device, D3DRS_TEXTUREFACTOR, 0);  // blends the first texture over black
    else if (descFlags & kGrDescReadsTint)
        DxSetRenderState(device, D3DRS_TEXTUREFACTOR, item.draw->color);
    DxSetRenderState(device, D3DRS_FOGENABLE, device.haze.isOn && !(materialFlags & kGrMaterialIgnoresHaze));
    DxSetRenderState(device, D3DRS_MULTISAMPLEANTIALIAS, !(materialFlags & kGrMaterialIsJagged));
    SetDepthStates(device, item, pass, flags);
}

void DxSetBumpMatrices(DxDevice& device, const DxDrawItem& item, std::span<const int32_t> transforms) {
    const std::span<const Vec4> matrices = device.layer.modelGetBumpMatrices(item.draw->model, transforms);
    for (uint32_t stage = 0; stage < transforms.size(); ++stage) {
        const bool hasTransform = transforms[stage] != -1;  // -1 contains all flags, too
        if (!hasTransform || !(transforms[stage] & kDxTransformBump)) continue;
        const Vec4& matrix = matrices[stage];
        const float values[] = {matrix.x, matrix.y, matrix.z, matrix.w};
        for (uint32_t i = 0; i < 4; ++i)
            DxSetStageState(device, stage, D3DTSS_BUMPENVMAT00 + i,
                            std::bit_cast<uint32_t>(std::clamp(values[i], -1.0f, 1.0f)));
    }
}

void DxSetLight(DxDevice& device, const GrCmdSetLight& command) {
    EdCheck(command.slot < kDxLights);
    auto color = [](const GrBgr& from) { return Vec4{from.r, from.g, from.b, 0}; };
    // An infinite near range means that the light reaches everywhere.
    device.lights[command.slot] = {.isPoint = command.isPoint != 0,
                                   .place = command.place,
                                   .diffuse = color(command.diffuse),
                                   .ambient = color(command.ambient),
                                   .range = std::min(command.farRange, kDxFarthestLight),
                                   .isEverywhere = command.nearRange >= kDxFarthestLight};
    device.ApplyLight(command.slot);
}

GrDdiResult DxDrawBatch(DxDevice& device, const GrCmdDrawBatch& batch) {
    // After a failure, the rest of the scene isn't drawn.
    if (device.isInScene && (device.isLost || device.needsReset)) return GrDdiResult::kOk;
    if (GrDdiResult result = DxBeginSceneIfNeeded(device); result != GrDdiResult::kOk) return result;
    Gather(device, batch);
    if (device.needsReset) return GrDdiResult::kDriverError;
    if (s_order.IsEmpty()) return GrDdiResult::kOk;

    device.batchView.isInBatch = true;
    Counts counts;
    DrawAll(device, counts);
    DxBufferUnbindVertices(device);
    DxTextureResetStages(device);
    device.OnEndBatch();
    device.batchView.isInBatch = false;
    device.batchView.view = {};  // the camera may have moved by the next batch
    device.layer.perfAddCount(kGrPerfDraws, counts.draws);
    device.layer.perfAddCount(kGrPerfTextureSets, counts.textureSets);
    device.layer.perfAddCount(kGrPerfTextureSetsFirstPass, counts.firstPassTextureSets);
    return device.needsReset ? GrDdiResult::kDriverError : GrDdiResult::kOk;
}
