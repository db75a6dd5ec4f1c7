// What the modules of the graphics layer ask of one another, besides their public headers.
#pragma once

#include <memory>

#include "Engine/Graphics/GrDdi.h"
#include "Engine/Graphics/GrKept.h"

// A device's command buffers run in the order 0, 1, 2. Whoever writes while one of them is being executed gets the
// next.
enum GrBuffer : uint32_t { kGrBufferReleases, kGrBufferTextures, kGrBufferDrawing };
GrCommandBuffer& GrDeviceGetBuffer(GrDeviceId device, GrBuffer buffer);
uint32_t GrDeviceIndexGetShaderLevel(GrDeviceId device);
std::span<const Vec4> GrDeviceIndexGetShaderConstants(GrDeviceId device);
bool GrDeviceIndexGetSetting(GrDeviceId device, GrDevSetting setting, uint32_t& value);
bool GrDeviceIndexGetMode(GrDeviceId device, GrDevMode& mode);
const char16_t* GrDeviceIndexGetTitle(GrDeviceId device);
void GrDeviceIndexSetSetting(GrDeviceId device, GrDevMode mode, GrDevSetting setting, uint32_t value, bool isChange);
void GrDeviceIndexSetMode(GrDeviceId device, GrDevMode mode, bool isChange);
void GrDeviceIndexNotifyReset(GrDeviceId device);

// Steps of a device's frame and submit, in the modules that have one.
void GrTextureFlushChanged();  // tells back-ends which regions of textures changed
void IGrModelQueueReset(GrDeviceId device);
void GrLightSlotsEndScene();
void IGrFontEndFrame();
void GrLightStatsEndFrame();
void GrPerfEndFrame();
void GrMaterialPollFiles();
void GrTextureEndFrame();  // files that were read, and edits for which there was no time

GrMaterialDescId GrMaterialGetValidDesc(HGrMaterial material);  // none: it can't be drawn

// What back-ends ask about materials.
std::span<const GrTextureId> DdiTextureSetGet(GrTextureSetId set);
GrPassInfo DdiMaterialGetPass(GrMaterialDescId material, uint32_t pass, uint32_t* counts, GrStageRecord* records);
GrMaterialChunk DdiMaterialGetChunk(GrMaterialDescId material, uint32_t tag);
bool DdiMaterialIsFileBased(GrMaterialDescId material);
GrProgramCode DdiPixelProgramGet(GrPixelProgramId program);
GrProgramCode DdiVertexProgramGet(GrVertexProgramId program);

GrPerfGraphInfo GrPerfGraphDescribe(GrPerfGraphId graph);
void GrPerfGraphSetToggles(GrPerfGraphId graph, uint32_t toggles);

// Writes a list of models into a device's buffer; its scene is open.
class GrDebugView;  // null: none
void IGrRenderModels(GrDeviceId device, std::span<const HGrModel> models, uint32_t flags, const GrDebugView* debug,
                     GrLayerTotals& layerTriangles, GrKeptDrawing* drawing = nullptr);
