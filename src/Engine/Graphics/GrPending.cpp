// The least that the device needs of modules that don't exist yet. Each line goes when its module comes.
#include "Engine/Graphics/GrInt.h"

void GrTextureFlushChanged() {}
void IGrModelQueueReset(GrDeviceId) {}
void GrLightSlotsEndScene() {}
void IGrFontEndFrame() {}
void GrLightStatsEndFrame() {}
void GrTextureBeginFrame() {}
void GrMaterialPollFiles() {}
void GrTextureRunPending() {}
void TickCubeTextureLoads() {}
void GrFontPurgeColors(bool) {}
GrMaterialDescId GrMaterialGetValidDesc(HGrMaterial) { return {}; }
void IGrRenderModels(GrDeviceId, GrCommandBuffer&, std::span<const HGrModel>, uint32_t, bool) {}
std::unique_ptr<GrDebugView> GrDebugViewCreate(uint32_t) { return nullptr; }
CIGrTexture::~CIGrTexture() { m_data->DetachHandle(this); }
