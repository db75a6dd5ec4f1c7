#include "Engine/Map/Zones/ZnCluster.h"

#include "Base/rtl/Assign.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Zones/ZnAtlas.h"
#include "Engine/Model/ModelCluster.h"
#include "Engine/Terrain/Terrain.h"

namespace IZones {
namespace {

constexpr uint32_t kHeightAndPlace = 0x120;  // codes for GrModelCreateMerged: what the wind needs in sets 1 and 2

// Classes that are too large get the smallest place.
uint32_t SizeClassOf(const ModelSlot& slot) {
    return slot.textureSizeClass <= kLargestSlotClass ? slot.textureSizeClass : 0;
}

// Makes a white card, which replaces a model that can't be loaded.
HGrGeoset MakeCard() {
    struct Vertex {
        Vec3 position, normal;
        Vec2 texture;
    };
    constexpr Vec3 kUp = {0, 0, -1};
    constexpr Vertex kVertices[] = {{{-16, 0, 0}, kUp, {0, 1}},
                                    {{-16, 0, -32}, kUp, {0, 0}},
                                    {{16, 0, 0}, kUp, {1, 1}},
                                    {{16, 0, -32}, kUp, {1, 0}}};
    constexpr uint16_t kIndices[] = {0, 1, 2, 2, 1, 3};
    return GrGeosetCreate(kGrFvfPosition | kGrFvfNormal | kGrFvfTexture0, 4, kVertices, kIndices);
}

HGrTexture MakeWhite(ImgSize size) {
    // A DXT3 block: alpha 255, and white as the first colour.
    constexpr uint8_t kBlock[16] = {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
    ImgPicture picture(kImgDxt3, size, 1);
    auto* bytes = reinterpret_cast<uint8_t*>(picture.levels[0]);
    for (size_t i = 0; i < ImgCalcLevelBytes(kImgDxt3, size, 0); ++i) bytes[i] = kBlock[i % sizeof kBlock];
    return GrTextureCreate(std::move(picture), kGrTextureKeepsPixels);
}

}  // namespace

ClusterMaker::ClusterMaker(std::span<const ModelSlot> slots, bool isBright)
    : m_models(slots.size()), m_materials(isBright) {
    std::vector<size_t> used;
    std::vector<std::u16string> names;
    for (size_t i = 0; i < slots.size(); ++i) {
        if (!slots[i].isUsed) continue;
        used.push_back(i);
        names.push_back(slots[i].name);
    }
    if (used.empty()) return;

    ModelClusterPieces loaded = ModelBuildClusters(names);
    std::vector<uint32_t> classes(loaded.textures.size());
    for (size_t i = 0; i < used.size(); ++i) {
        ModelClusterPiece& piece = loaded.pieces[i];
        if (!piece.geoset) {
            piece = {MakeCard(), uint32_t(classes.size())};
            loaded.textures.push_back(MakeWhite(SizeOfClass(SizeClassOf(slots[used[i]]))));
            classes.emplace_back();  // set below
        }
        classes[piece.texture] = SizeClassOf(slots[used[i]]);
    }

    AtlasLayout layout = ZnAtlasPack(classes);
    m_atlas.Reset(GrTextureCreateEmpty(kImgDxt3, layout.size, 0, kGrTextureIsWritable));
    for (size_t i = 0; i < classes.size(); ++i) {
        ImgSize size = SizeOfClass(classes[i]);  // crops textures that are larger than their slots
        GrTextureBlt(m_atlas, layout.places[i], Owned(loaded.textures[i]), {0, 0, size.width, size.height});
    }
    auto width = float(layout.size.width), height = float(layout.size.height);
    for (size_t i = 0; i < used.size(); ++i) {
        const ModelClusterPiece& piece = loaded.pieces[i];
        ImgSize size = SizeOfClass(SizeClassOf(slots[used[i]]));
        ImgPoint place = layout.places[piece.texture];
        m_models[used[i]] = {Owned(piece.geoset),
                             {{float(size.width) / width, 0, float(place.x) / width},
                              {0, float(size.height) / height, float(place.y) / height}},
                             bool(piece.flags & kModelClusterSways)};
    }
}

Cluster ClusterMaker::Make(std::span<const ClusterPlant> plants, HGrTexture groundLight) {
    Cluster cluster;
    std::vector<GrModelMergedPart> parts;
    for (const auto& [slot, position, forward, up] : plants) {
        const ClusterModel& model = m_models[slot - 1];
        // The matrix is the same as for single models (ModelMakePlacementMatrix).
        Vec3 right = Vec3Cross(forward, up);
        parts.push_back({model.geoset,
                         {{-right.x, right.y, -right.z, position.x},
                          {-forward.x, forward.y, -forward.z, position.y},
                          {-up.x, up.y, -up.z, position.z}},
                         {model.toAtlas[0], model.toAtlas[1]},
                         !model.sways});
        cluster.sways |= model.sways;
    }
    Owned material(m_materials.Make(m_atlas, groundLight, cluster));  // may clear `cluster.sways`
    cluster.model.Reset(GrModelCreateMerged(parts, material, cluster.sways ? kHeightAndPlace : 0));
    GrModelSetPartColor(cluster.model, 0, 0xFFFFFFFF);
    GrModelSetLayer(cluster.model, kPlantStatsLayer);
    GrTransPush(kGrStackWorld);
    GrTransLoadIdentity(kGrStackWorld);
    GrModelSetTransform(cluster.model, 0);
    GrTransPop(kGrStackWorld);
    return cluster;
}

void Cluster::Draw(uint8_t alphaNow, std::vector<HGrModel>& drawn) {
    if (Assign(alpha, alphaNow)) GrModelSetPartColor(model, 0, GrArgb(alpha) << 24 | 0xFFFFFF);
    if (!alpha) return;
    if (hasGroundLight) {
        GrTransLoadIdentity(kGrStackTexture);
        GrTransScaleOffset(kGrStackTexture, {1 / kTrnChunkSize, -1 / kTrnChunkSize, 1}, {0, 1, 0});
        GrTransTranslate(kGrStackTexture, {-chunkCorner.x, -chunkCorner.y, 0});
        GrTransMultiplyInverseView(kGrStackTexture);
        GrModelCaptureTransform(model, 0);
    }
    drawn.push_back(model);
}

}  // namespace IZones
