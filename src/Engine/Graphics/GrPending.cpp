// The least that the device needs of modules that don't exist yet. Each line goes when its module comes.
#include "Engine/Graphics/GrInt.h"

void GrTextureFlushChanged() {}

void IGrFontEndFrame() {}

void GrTextureBeginFrame() {}
void GrTextureRunPending() {}
void TickCubeTextureLoads() {}
void GrFontPurgeColors(bool) {}
std::unique_ptr<GrDebugView> GrDebugViewCreate(uint32_t) { return nullptr; }
CIGrTexture::~CIGrTexture() { m_data->DetachHandle(this); }
uint32_t GrTextureGeneration() { return 1; }
