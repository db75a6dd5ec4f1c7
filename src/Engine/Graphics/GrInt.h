// The functions that the modules of the graphics layer offer to one another, besides their public headers.
#pragma once

#include <memory>

#include "Engine/Graphics/GrDdi.h"
#include "Engine/Graphics/GrKept.h"

// A device's command buffers, in the order in which they run. Commands that are written to a buffer while it runs go
// into the next one.
enum GrBuffer : uint32_t { kGrBufferReleases, kGrBufferTextures, kGrBufferDrawing };
GrCommandBuffer& GrDeviceGetBuffer(GrDeviceId device, GrBuffer buffer);
// These functions take a device's id, like back-ends, and not its handle.
uint32_t GrDeviceIndexGetShaderLevel(GrDeviceId device);
std::span<const Vec4> GrDeviceIndexGetShaderConstants(GrDeviceId device);
bool GrDeviceIndexGetSetting(GrDeviceId device, GrDevSetting setting, uint32_t& value);
bool GrDeviceIndexGetMode(GrDeviceId device, GrDevMode& mode);
const char16_t* GrDeviceIndexGetTitle(GrDeviceId device);
// `tellBackEnd`: see kGrTellBackEnd.
void GrDeviceIndexSetSetting(GrDeviceId device, GrDevMode mode, GrDevSetting setting, uint32_t value, bool tellBackEnd);
void GrDeviceIndexSetMode(GrDeviceId device, GrDevMode mode, bool tellBackEnd);
void GrDeviceIndexNotifyReset(GrDeviceId device);

// The device calls these when it submits commands, or ends a scene or a frame.
void GrTextureFlushChanged();  // tells back-ends which regions of textures changed
void IGrModelQueueReset(GrDeviceId device);
void GrLightSlotsEndScene();
void IGrFontEndFrame();
void GrLightStatsEndFrame();
void GrPerfEndFrame();
void GrMaterialPollFiles();
void GrTextureProcessPending();  // gives textures the files that have arrived, and makes pending edits

GrMaterialDescId GrMaterialGetDescIfDrawable(HGrMaterial material);  // none: the material can't be drawn

// For back-ends, through GrDdiCallbacks.
std::span<const GrTextureId> DdiTextureSetGet(GrTextureSetId set);
GrPassInfo DdiMaterialGetPass(GrMaterialDescId material, uint32_t pass, uint32_t* counts, GrStageRecord* records);
GrMaterialChunk DdiMaterialGetChunk(GrMaterialDescId material, uint32_t tag);
bool DdiMaterialIsFileBased(GrMaterialDescId material);
GrProgramCode DdiPixelProgramGet(GrPixelProgramId program);
GrProgramCode DdiVertexProgramGet(GrVertexProgramId program);

GrPerfGraphInfo GrPerfGraphDescribe(GrPerfGraphId graph);
void GrPerfGraphSetToggles(GrPerfGraphId graph, uint32_t toggles);

// Writes the commands that draw a list of models into a device's buffer. The device's scene must be open. `debug` is
// null if there is no debug view.
class GrDebugView;
void IGrRenderModels(GrDeviceId device, std::span<const HGrModel> models, uint32_t flags, const GrDebugView* debug,
                     GrLayerTotals& layerTriangles, GrKeptDrawing* drawing = nullptr);
