// The material behind the handle, for the modules that draw it.
#pragma once

#include "Engine/Graphics/GrDdi.h"
#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrMaterial.h"

// The record of a material. Different materials can share the textures, or the description of how stages combine them.
class GrTextureSet;
class GrMaterialDesc;
class CIGrMaterial : public HandleObject {
public:
    GrRef<GrTextureSet> textures;
    GrRef<GrMaterialDesc> desc;
    uint32_t materialFlags = 0;
    uint32_t sortOrder = 0;
    bool isHeaderRead = true;  // false until a material's file has been read
    bool isValid = true;
};

struct GrMaterialInfo {
    GrMaterialDescId desc;
    uint32_t descFlags;  // GrMaterialDescFlags
    GrTextureSetId textureSet;
    uint32_t materialFlags;   // GrMaterialFlags
    uint32_t sortOrder;       // GrSortOrder, 1 to 16
    uint32_t coordSets;       // how many sets of texture coordinates the material needs
    uint32_t transformCount;  // how many texture transforms it needs
};

GrRef<CIGrMaterial> GrMaterialFromHandle(HGrMaterial material);
// Like GrMaterialCreate, but keeps all stages. GrMaterialCreate drops those below a stage that replaces them, but they
// may be visible in another pass.
GrRef<CIGrMaterial> IGrMaterialCreate(std::span<const GrMaterialStage> stages, uint32_t flags, uint32_t sortOrder = 0);
GrMaterialInfo GrMaterialGetInfo(CIGrMaterial& material);  // reads its file first, if it has one
bool IGrMaterialIsReady(const CIGrMaterial& material);
// Marks the textures that the material needs at this shader level.
void GrMaterialMarkTextures(CIGrMaterial& material, GrDeviceId device, uint32_t shaderLevel);
