#include "Engine/Dx9/Dx9Draw.h"

#include <algorithm>
#include <bit>

#include "Engine/Dx9/Dx9DrawItem.h"
#include "Engine/Graphics/GrPerf.h"

namespace {

Array<Dx9DrawItem> s_items(256);
Array<const Dx9DrawItem*> s_order(256);

// Within a state group the order is free: items of the first three vertex formats stand together.
class Group {
public:
    uint32_t Find(Dx9Fvf format) {
        for (uint32_t i = 0; i < kOthers; ++i) {
            if (m_formats[i] && m_formats[i] != format) continue;
            m_formats[i] = format;
            return i;
        }
        return kOthers;
    }
    static void Append(std::span<const Dx9DrawItem> items) {
        for (uint32_t group = 0; group <= kOthers; ++group)
            for (const Dx9DrawItem& item : items)
                if (item.group == group) s_order.Add(&item);
    }

private:
    static constexpr uint32_t kOthers = 3;
    Dx9Fvf m_formats[kOthers] = {};
};

// Everything is uploaded before the first drawing, so that the device can work without a break.
void Gather(Dx9Device& device, const GrCmdDrawBatch& batch) {
    s_items.Clear();
    s_order.Clear();
    const GrCmdBatchMaterial* material = nullptr;
    const GrCmdBatchTextureSet* textures = nullptr;
    const auto* start = reinterpret_cast<const uint8_t*>(&batch);
    Group group;
    for (uint32_t at = batch.size; at < batch.batchSize;) {
        const auto& command = *reinterpret_cast<const GrCommand*>(start + at);
        EdCheck(command.size >= sizeof(GrCommand) && command.size <= batch.batchSize - at);
        at += command.size;
        auto add = [&](const GrDraw& draw, const Dx9Geometry& geometry) {
            if (!s_items.IsEmpty() && s_items.Last().draw->stateGroup != draw.stateGroup) group = {};
            s_items.Add(&draw, material, textures, geometry, group.Find(geometry.format));
        };
        switch (command.op) {
            case GrOp::kBatchMaterial: material = &GrAs<GrCmdBatchMaterial>(command); break;
            case GrOp::kBatchTextureSet: textures = &GrAs<GrCmdBatchTextureSet>(command); break;
            case GrOp::kBatchDrawDynamic: {
                const auto& dynamic = GrAs<GrCmdBatchDrawDynamic>(command);
                add(dynamic.draw, Dx9BufferUploadDynamic(device, dynamic));
                break;
            }
            case GrOp::kBatchDrawGeoset: {
                const auto& geoset = GrAs<GrCmdBatchDrawGeoset>(command);
                add(geoset.draw, Dx9BufferUploadGeoset(device, material->descFlags, geoset));
                break;
            }
            default: EdCheck(false);
        }
    }
    for (uint32_t first = 0, last; first < s_items.Count(); first = last) {
        const uint32_t stateGroup = s_items[first].draw->stateGroup;
        for (last = first; last < s_items.Count() && s_items[last].draw->stateGroup == stateGroup;) ++last;
        Group::Append({&s_items[first], last - first});
    }
}

Dx9DrawLights SelectLights(const Dx9Device& device, const Dx9DrawItem& item) {
    Dx9DrawLights lights{};
    const bool isLit = item.material->descFlags & kGrDescLit && !(item.geometry.format & D3DFVF_DIFFUSE);
    for (uint32_t mask = isLit ? item.draw->lightMask : 0; mask;) {
        const uint32_t slot = MathLog2Floor(mask);
        mask &= ~(1u << slot);
        const Dx9Light& light = device.lights[slot];
        Vec4AddAssign(lights.ambient, light.ambient);
        auto& [directional, point] = lights.counts;
        if (light.isPoint) {
            if (point < Dx9DrawLights::kMost) lights.point[point++] = &light;
        } else if (directional < Dx9DrawLights::kMost && !(item.draw->createFlags & kGrMaterialOnlyPointLights)) {
            lights.directional[directional++] = &light;
        }
    }
    return lights;
}

void SetDepthStates(Dx9Device& device, const Dx9DrawItem& item, const Dx9Pass& pass, uint32_t passIndex) {
    constexpr uint32_t kSorted = kGrMaterialSortsByNearest | kGrMaterialSortsByMiddle | kGrMaterialSortsByFarthest;
    constexpr uint32_t kCounting = kGrDescCountsUp | kGrDescCountsDown | kGrDescWhereCounted;
    const uint32_t descFlags = item.material->descFlags, createFlags = item.draw->createFlags;
    D3DCompare compare = D3DCMP_ALWAYS;
    bool isWritten = false;
    if (device.target.hasDepth) {
        // Later passes lie exactly over the first.
        const bool isFirst = !passIndex || pass.flags & kDx9PassTestsDepth || createFlags & kGrMaterialKeepsDepth;
        compare = isFirst ? D3DCMP_LESSEQUAL : D3DCMP_EQUAL;
        const bool blends =
            descFlags & kGrDescTranslucent && (!(descFlags & kGrDescOrderDependent) || createFlags & kSorted);
        isWritten = !(descFlags & kCounting) && !blends;
    }
    if (descFlags & kGrDescNoDepthWrite || pass.flags & kDx9PassKeepsDepth) isWritten = false;
    if (createFlags & kGrMaterialSameDepth) compare = D3DCMP_EQUAL;
    const bool isTested = !(descFlags & kGrDescNoDepthTest) && !(pass.flags & kDx9PassIgnoresDepth);
    Dx9SetRenderState(device, D3DRS_ZFUNC, compare);
    Dx9SetRenderState(device, D3DRS_ZWRITEENABLE, isWritten);
    Dx9SetRenderState(device, D3DRS_ZENABLE, isTested);

    constexpr float kStep = -1.0f / 65535;
    const float bias = descFlags & kGrDescSplit ? float(passIndex) * kStep : 0.0f;
    Dx9SetRenderState(device, D3DRS_DEPTHBIAS, bias != 0 ? std::bit_cast<uint32_t>(bias) : 0);
}

void SetItemStates(Dx9Device& device, const Dx9DrawItem& item, const Dx9Pass& pass, uint32_t passIndex) {
    const uint32_t descFlags = item.material->descFlags, createFlags = item.draw->createFlags;
    constexpr uint32_t kAlpha = 8, kAll = 15;
    Dx9SetRenderState(device, D3DRS_COLORWRITEENABLE,
                      pass.flags & kDx9PassNoColor     ? 0
                      : pass.flags & kDx9PassOnlyAlpha ? kAlpha
                                                       : kAll);
    if (descFlags & kGrDescSecondA)
        Dx9SetRenderState(device, D3DRS_TEXTUREFACTOR, 0);
    else if (descFlags & kGrDescReadsA)
        Dx9SetRenderState(device, D3DRS_TEXTUREFACTOR, item.draw->color);
    Dx9SetRenderState(device, D3DRS_FOGENABLE, device.haze.isOn && !(createFlags & kGrMaterialIgnoresHaze));
    Dx9SetRenderState(device, D3DRS_MULTISAMPLEANTIALIAS, !(createFlags & kGrMaterialIsJagged));
    SetDepthStates(device, item, pass, passIndex);
}

void BindTextures(Dx9Device& device, const Dx9DrawItem& item, const Dx9Pass& pass) {
    GrTextureId bound[kD3DStages];
    const std::span<const GrTextureId> textures = device.layer.textureSetGet(item.textures->set);
    uint32_t count = 0;
    // Files can name more textures than their material has.
    for (const Dx9Stage& stage : pass.stages)
        bound[count++] = uint32_t(stage.texture) < textures.size() ? textures[uint32_t(stage.texture)] : GrTextureId{};
    Dx9TextureSetStages(device, {bound, count}, item.textures->depth);
}

void SetBumpMatrices(Dx9Device& device, const Dx9DrawItem& item, const Dx9Pass& pass) {
    const std::span<const Vec4> matrices = device.layer.modelGetBumpMatrices(item.draw->model, pass.transforms);
    for (uint32_t stage = 0; stage < pass.transforms.size(); ++stage) {
        if (pass.transforms[stage] == -1 || !(pass.transforms[stage] & kDx9TransformBump)) continue;
        const Vec4& matrix = matrices[stage];
        const float values[] = {matrix.x, matrix.y, matrix.z, matrix.w};
        for (uint32_t i = 0; i < 4; ++i)
            Dx9SetStageState(device, stage, D3DTSS_BUMPENVMAT00 + i,
                             std::bit_cast<uint32_t>(std::clamp(values[i], -1.0f, 1.0f)));
    }
}

void Draw(Dx9Device& device, const Dx9Geometry& geometry) {
    Dx9BufferBindVertices(device, *geometry.vertices);
    const auto [firstVertex, vertexCount] = Dx9BufferGetRange(*geometry.vertices);
    D3DResult result;
    if (geometry.indices) {
        Dx9BufferBindIndices(device, *geometry.indices);
        const auto [firstIndex, indexCount] = Dx9BufferGetRange(*geometry.indices);
        result = device.direct3D->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, firstVertex, geometry.vertexCount,
                                                       firstIndex, indexCount / 3);
    } else {
        result = device.direct3D->DrawPrimitive(D3DPT_TRIANGLELIST, firstVertex, vertexCount / 3);
    }
    if (result == D3DERR_DRIVERINTERNALERROR) Dx9DeviceRequestReset(device);
}

struct Counts {
    uint32_t draws = 0, textureSets = 0, firstTextureSets = 0;
};

// A pass over a run of items that share a material.
void DrawPass(Dx9Device& device, std::span<const Dx9DrawItem* const> items, const Dx9Pass& pass, uint32_t passIndex,
              Counts& counts) {
    Dx9BeginPass(device, pass);
    GrTextureSetId bound;
    for (const Dx9DrawItem* item : items) {
        if (!item->geometry.vertices) continue;
        if (std::exchange(bound, item->textures->set) != item->textures->set) {
            BindTextures(device, *item, pass);
            ++counts.textureSets;
            counts.firstTextureSets += passIndex == 0;
        }
        const Dx9DrawLights lights = SelectLights(device, *item);
        const std::span<const Dx9Constant> constants =
            Dx9BindVertexShader(device, pass, item->draw->createFlags, item->geometry.format, lights.counts);
        SetItemStates(device, *item, pass, passIndex);
        Dx9SetView(device, item->draw->view);
        Dx9SendConstants(device, *item, pass, lights, constants);
        if (pass.pixelShader) Dx9SendPixelConstants(device, *item, lights, *pass.pixelShader);
        if (pass.flags & kDx9PassBump) SetBumpMatrices(device, *item, pass);
        Draw(device, item->geometry);
        ++counts.draws;
        if (device.needsReset) return;
    }
}

void DrawAll(Dx9Device& device, Counts& counts) {
    const std::span<const Dx9DrawItem* const> items = {s_order.Data(), s_order.Count()};
    for (size_t first = 0, last; first < items.size(); first = last) {
        const GrMaterialDescId material = items[first]->material->material;
        for (last = first; last < items.size() && items[last]->material->material == material;) ++last;
        const Dx9Material& passes = Dx9GetMaterialObject(device, material);
        for (uint32_t pass = 0; pass < passes.size(); ++pass) {
            DrawPass(device, items.subspan(first, last - first), passes[pass], pass, counts);
            if (device.needsReset || device.isLost) return;
        }
    }
}

}  // namespace

void Dx9SetLight(Dx9Device& device, const GrCmdSetLight& command) {
    EdCheck(command.slot < kDx9Lights);
    constexpr float kFarthest = 1e19f;  // its square is still a number
    auto color = [](const GrBgr& from) { return Vec4{from.r, from.g, from.b, 0}; };
    device.lights[command.slot] = {command.isPoint != 0, command.place, color(command.diffuse), color(command.ambient),
                                   std::min(command.farRange, kFarthest)};
}

GrDdiResult Dx9DrawBatch(Dx9Device& device, const GrCmdDrawBatch& batch) {
    if (device.isInScene && (device.isLost || device.needsReset)) return GrDdiResult::kOk;
    if (GrDdiResult result = Dx9DeviceBeginScene(device); result != GrDdiResult::kOk) return result;
    Gather(device, batch);
    if (device.needsReset) return GrDdiResult::kDriverError;
    if (s_order.IsEmpty()) return GrDdiResult::kOk;

    device.draw.isInBatch = true;
    Counts counts;
    DrawAll(device, counts);
    Dx9BufferUnbind(device);
    Dx9TextureResetStages(device);
    Dx9UnbindShaders(device);
    device.draw.isInBatch = false;
    device.draw.view = {};
    device.layer.perfAddCount(kGrPerfDraws, counts.draws);
    device.layer.perfAddCount(kGrPerfTextureSets, counts.textureSets);
    device.layer.perfAddCount(kGrPerfTextureSetsFirstPass, counts.firstTextureSets);
    return device.needsReset ? GrDdiResult::kDriverError : GrDdiResult::kOk;
}
