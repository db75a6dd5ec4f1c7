// Loads the pieces of clusters.
#include <algorithm>

#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Model/MdlFile.h"
#include "Engine/Model/MdlStates.h"
#include "Engine/Model/ModelCluster.h"

namespace {

// Whether the material can show textures of a single model, which clusters don't have.
bool UsesSlot(const MdlMaterialBase& material) {
    return std::ranges::any_of(material.stages, [](const MdlStage& stage) { return stage.slot < kModelTextureSlots; });
}

// Returns true if the file can be a piece of a cluster. Clusters are drawn with a plain material of their own, so the
// material of the file has to look the same. A piece has one material, and one mesh with a single bone group.
bool CanBeClusterPiece(const ModelFileGeometry& geometry) {
    if (geometry.meshes.size() != 1 || geometry.meshes[0].groups.slotCounts.size() != 1 ||
        geometry.textureNames.empty() || geometry.materials.size() + geometry.shaderMaterials.size() != 1)
        return false;
    if (geometry.materials.empty()) return !UsesSlot(geometry.shaderMaterials[0]);
    const MdlMaterial& material = geometry.materials[0];
    const uint32_t otherFlags = material.createFlags & ~uint32_t(kGrMaterialTwoSided);
    if (UsesSlot(material) || otherFlags) return false;
    const MdlStage& stage = material.stages[0];
    const uint32_t otherStageFlags = stage.flags & ~uint32_t(kGrStageOpaque);
    return !otherStageFlags && stage.op == kGrBlendByAlpha;
}

// Returns the name of the piece's texture, or nothing if the file can't be a piece.
std::optional<std::u16string> ModelGetClusterInfo(const ModelFileGeometry& geometry) {
    const std::string name = FileNameForLog(geometry.name.c_str());
    if (!CanBeClusterPiece(geometry)) {
        LogPrintf(kLogProblem, "Model: GetClusterInfo failed on '%s' (undefined)", name.c_str());
        return {};
    }
    if (!geometry.materials.empty() && !(geometry.materials[0].createFlags & kGrMaterialTwoSided))
        LogPrintf(kLogNotice, "ClusterModel '%s' doesn't use GR_MATERIAL_DISABLE_CULLING", name.c_str());
    return MdlPathFrom(geometry.name, geometry.textureNames[0]);
}

}  // namespace

ModelClusterPieces ModelBuildClusters(std::span<const std::u16string> fileNames) {
    ModelClusterPieces clusters;
    std::vector<std::u16string> textures;
    for (const std::u16string& fileName : fileNames) {
        ModelClusterPiece& piece = clusters.pieces.emplace_back();
        const std::shared_ptr<ModelFileGeometry> geometry = ModelFileLoad(fileName.c_str(), kModelGeometry).geometry;
        const std::optional<std::u16string> texture =
            geometry->HasAnythingToDraw() ? ModelGetClusterInfo(*geometry) : std::nullopt;
        if (!texture) continue;
        // Names that stand for an id have to match exactly. In paths, case doesn't matter.
        auto isSame = [&](const std::u16string& known) {
            return FileNameGetId(known.c_str()) ? known == *texture : StrCmpIW(known.c_str(), texture->c_str()) == 0;
        };
        piece.texture = uint32_t(std::ranges::find_if(textures, isSame) - textures.begin());
        if (piece.texture == textures.size()) {
            textures.push_back(*texture);
            clusters.textures.push_back(GrTextureLoad(texture->c_str(), kGrTextureKeepsPixels));
        }
        const MdlMesh& mesh = geometry->meshes[0];
        piece.geoset = GrGeosetCreate(mesh.format, mesh.vertexCount, mesh.vertices.data(), mesh.levels[0], mesh.groups);
        piece.flags = (geometry->flags & kMdlIsCluster ? uint32_t(kModelClusterSways) : 0) |
                      (mesh.format & kGrFvfTextures ? uint32_t(kModelClusterHasCoordinates) : 0);
    }
    return clusters;
}
