// The least that the device needs of modules that don't exist yet. Each line goes when its module comes.
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrMaterialData.h"

void GrTextureFlushChanged() {}

void IGrFontEndFrame() {}

void GrTextureBeginFrame() {}
void GrMaterialPollFiles() {}
void GrTextureRunPending() {}
void TickCubeTextureLoads() {}
void GrFontPurgeColors(bool) {}
GrMaterialDescId GrMaterialGetValidDesc(HGrMaterial) { return {}; }
std::unique_ptr<GrDebugView> GrDebugViewCreate(uint32_t) { return nullptr; }
CIGrTexture::~CIGrTexture() { m_data->DetachHandle(this); }
GrRef<CIGrMaterial> GrMaterialFromHandle(HGrMaterial material) {
    return GrRef(HandleGet<CIGrMaterial>(material, HandleKey("grmt")));
}
GrMaterialInfo GrMaterialGetInfo(CIGrMaterial&) { return {{1}, 0, {1}, 0, 2, 1, 0}; }
bool IGrMaterialIsReady(const CIGrMaterial&) { return true; }
void GrMaterialMarkTextures(CIGrMaterial&, GrDeviceId, uint32_t, float) {}
