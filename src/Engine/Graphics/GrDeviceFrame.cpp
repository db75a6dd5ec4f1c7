// The frames of a device, and the state with which they are drawn (GrDevice.h).
#include <algorithm>

#include "Base/rtl/Time.h"
#include "Engine/Graphics/GrBackEnd.h"
#include "Engine/Graphics/GrDeviceData.h"
#include "Engine/Graphics/GrPerf.h"
#include "Engine/Image/TextEffect.h"

namespace {

// Between frames, the back-end may put a change off. This marks the change for the next ApplySettings.
void MarkUnlessInFrame(CIGrDevice& device, uint32_t dirty) {
    if (!device.IsFrameOpen()) device.dirty |= dirty;
}

void SendHaze(CIGrDevice& device) {
    const GrHaze& haze = device.haze.back();
    MarkUnlessInFrame(device, kGrDirtyHaze);
    auto& distance = device.Add<GrCmdSetHaze>();
    distance.color = haze.color;
    distance.start = haze.start;
    distance.end = haze.end;
    distance.isFrameOpen = device.IsFrameOpen();
}
void SendHazeHeight(CIGrDevice& device) {
    const GrHaze& haze = device.haze.back();
    MarkUnlessInFrame(device, kGrDirtyHaze);
    auto& height = device.Add<GrCmdSetHazeHeight>();
    height.low = haze.low;
    height.high = haze.high;
    height.isFrameOpen = device.IsFrameOpen();
}

GrTextureId IdOf(const GrRef<CIGrTexture>& texture) { return texture ? texture->Id() : GrTextureId{}; }

// Evens out the frame times: what is cut from one frame is carried over to the next ones. A long pause isn't cut, and
// takes in all that was carried over.
float SmoothFrameTime(float seconds) {
    constexpr float kLongPause = 0.25f;
    constexpr float kShare = 0.125f;  // how much of a deviation shows in a single frame
    static float s_average = 0.03f, s_carried = 0;
    if (seconds >= kLongPause) return seconds + std::exchange(s_carried, 0.0f);
    s_average += (seconds - s_average) * kShare;
    float result = s_carried * kShare + s_average;
    s_carried += seconds - result;
    return result;
}

}  // namespace

bool CIGrDevice::Submit() {
    EdCheck(!IsSubmitting());
    GrIdSendTextureMarks(DeviceId());
    GrTextureFlushChanged();
    GrDdiResult result = GrDdiResult::kOk;  // only the last buffer's result counts
    for (m_runningBuffer = 0; m_runningBuffer < kNoBuffer; ++m_runningBuffer) {
        GrCommandBuffer& buffer = m_buffers[m_runningBuffer];
        if (buffer.Bytes().empty()) continue;
        result = GrBackEndGet(backEnd)(DeviceId(), buffer.Bytes());
        buffer.Clear();
    }
    GrIdClearTextureMarks(DeviceId());
    return result == GrDdiResult::kOk;
}

bool CIGrDevice::ApplySettings() {
    if (!dirty) return true;
    Add<GrCmdApplySettings>().changed = dirty;
    if (!Submit()) return false;
    dirty = 0;
    return true;
}

void CIGrDevice::BeginScene() {
    m_isFrameOpen = true;
    if (m_isSceneOpen) return;
    ApplySettings();
    m_isSceneOpen = true;
}

bool CIGrDevice::EndScene() {
    EdCheck(m_isSceneOpen);
    const bool isDone = Submit();
    IGrModelQueueReset(DeviceId());
    GrLightSlotsEndScene();
    m_isSceneOpen = false;
    return isDone;
}

void CIGrDevice::EndFrame() {
    BeginScene();
    AddFrameTime();
    Add<GrCmdEndFrame>().skipPresent = std::exchange(wasReset, false);
    EndScene();
    m_isFrameOpen = false;
}

void CIGrDevice::AddFrameTime() {
    const uint64_t now = TimeGetFileTime();  // in units of 100 ns
    const float ms = float(now - m_lastFrameEnd) * 0.0001f;
    m_lastFrameEnd = now;
    const float samples[] = {ms, SmoothFrameTime(ms * 0.001f) * 1000};
    GrPerfGraphAddSample(m_frameTimes, samples);
}

void GrDeviceClear(HGrDevice handle, uint32_t flags, GrArgb color) {
    CIGrDevice& device = GrDeviceGet(handle);
    device.BeginScene();
    if (device.debug && device.debug->ClearsColor()) {
        flags |= kGrClearColor;
        color = 0x00000080;  // dark blue
    }
    auto& command = device.Add<GrCmdClear>();
    command.flags = flags;
    command.color = color;
}

void GrDeviceRenderModels(HGrDevice handle, std::span<const HGrModel> models, uint32_t flags) {
    CIGrDevice& device = GrDeviceGet(handle);
    device.BeginScene();
    IGrRenderModels(device.DeviceId(), models, flags, device.debug.get(), device.layerTriangles);
}

void GrDeviceRenderOrRepeat(HGrDevice handle, std::span<const HGrModel> models, GrKeptDrawing& drawing) {
    CIGrDevice& device = GrDeviceGet(handle);
    device.BeginScene();
    IGrRenderModels(device.DeviceId(), models, 0, device.debug.get(), device.layerTriangles, &drawing);
}

bool GrDeviceFlush(HGrDevice handle) {
    CIGrDevice& device = GrDeviceGet(handle);
    device.BeginScene();
    return device.EndScene();
}

void GrDeviceEndFrame(HGrDevice handle) {
    GrDeviceGet(handle).EndFrame();
    IGrFontEndFrame();
    GrLightStatsEndFrame();
    GrPerfEndFrame();
    GrMaterialPollFiles();
    GrTextureProcessPending();
    FntColorPurge(false);
}

uint32_t GrDeviceGetFrameCount(HGrDevice handle) {
    CIGrDevice* device = GrDeviceFind(handle);
    return device ? device->resets : 0;
}

void GrDeviceSetViewport(HGrDevice handle, const GrRect& r) {
    EdCheck(r.left >= 0 && r.right <= 1 && r.top >= 0 && r.bottom <= 1 && r.right >= r.left && r.bottom >= r.top);
    CIGrDevice& device = GrDeviceGet(handle);
    MarkUnlessInFrame(device, kGrDirtyViewport);
    auto& command = device.Add<GrCmdSetViewport>();
    command.fractions = r;
    command.isFrameOpen = device.IsFrameOpen();
}

void GrDeviceSetClipPlanes(HGrDevice handle, std::span<const GrPlane> planes) {
    CIGrDevice& device = GrDeviceGet(handle);
    MarkUnlessInFrame(device, kGrDirtyClipPlanes);
    auto& command = device.Add<GrCmdSetClipPlanes>(planes.size_bytes());
    command.isFrameOpen = device.IsFrameOpen();
    command.count = uint32_t(planes.size());
    std::copy(planes.begin(), planes.end(), GrTail<GrPlane>(command));
}

void GrDeviceSetRenderTarget(HGrDevice handle, HGrTexture texture, bool hasDepth) {
    CIGrDevice& device = GrDeviceGet(handle);
    if (texture)
        EdCheck(!device.IsSceneOpen());
    else
        EdCheck(hasDepth);  // the back buffer always has depth
    device.ApplySettings();
    device.Submit();  // ApplySettings submits only if settings have changed
    device.renderTarget = GrTextureFromHandle(texture);
    auto& command = device.Add<GrCmdSetRenderTarget>();
    command.texture = IdOf(device.renderTarget);
    command.hasDepth = hasDepth;
    device.BeginScene();
    if (!texture) device.EndScene();  // submits the command at once, so that the back buffer is the target again
}

bool GrDeviceCopyBackBuffer(HGrDevice handle, HGrTexture texture) {
    CIGrDevice& device = GrDeviceGet(handle);
    EdCheck(!device.IsSceneOpen() && texture);
    device.Add<GrCmdCopyBackBuffer>().texture = GrTextureFromHandle(texture)->Id();
    return device.Submit();
}

void GrDeviceReadBackBuffer(HGrDevice handle, ImgFormat format, ImgSize size, void* pixels) {
    EdCheck(pixels && !(ImgFmtGetFlags(format) & kImgFmtBlocks));
    CIGrDevice& device = GrDeviceGet(handle);
    if (device.IsSceneOpen()) device.EndScene();
    auto& command = device.Add<GrCmdReadBackBuffer>();
    command.to = {pixels, format, size, size.width * ImgFmtGetBitsPerPixel(format) / 8};
    command.copy = [](const GrPixels& to, const GrPixels& from) {
        if (!from.data) return MemZero(to.data, size_t(to.pitch) * to.size.height);
        ImgSize common = {std::min(to.size.width, from.size.width), std::min(to.size.height, from.size.height)};
        uint8_t *toLevel = static_cast<uint8_t*>(to.data), *fromLevel = static_cast<uint8_t*>(from.data);
        ImgBltConvert({to.format, common, 1, &toLevel, nullptr, &to.pitch},
                      {from.format, common, 1, &fromLevel, nullptr, &from.pitch});
    };
    device.Submit();
}

void GrDeviceSetCursor(HGrDevice handle, HGrTexture texture, int32_t hotX, int32_t hotY) {
    CIGrDevice& device = GrDeviceGet(handle);
    device.ApplySettings();
    device.Submit();  // ApplySettings submits only if settings have changed
    device.cursor = GrTextureFromHandle(texture);
    if (device.cursor) device.cursor->Data().EnsureLoaded();
    auto& command = device.Add<GrCmdSetCursor>();
    command.texture = IdOf(device.cursor);
    command.hotX = hotX;
    command.hotY = hotY;
}

void GrDeviceSetShaderConstant(HGrDevice handle, uint32_t constant, const Vec4& value) {
    std::vector<Vec4>& constants = GrDeviceGet(handle).shaderConstants;
    if (constant >= constants.size()) constants.resize(constant + 1);
    constants[constant] = value;
}
void GrDeviceSetShaderConstant(const char* name, const Vec4& value) {
    GrDeviceSetShaderConstant(nullptr, GrMaterialConstGet(name), value);
}

void GrDeviceSetHaze(HGrDevice handle, GrArgb color, float start, float end) {
    CIGrDevice& device = GrDeviceGet(handle);
    GrHaze& haze = device.haze.back();
    haze.color = color;
    haze.start = start;
    haze.end = end;
    SendHaze(device);
}
void GrDeviceSetHazeHeight(HGrDevice handle, float low, float high) {
    CIGrDevice& device = GrDeviceGet(handle);
    device.haze.back().low = low;
    device.haze.back().high = high;
    SendHazeHeight(device);
}
uint32_t GrDevicePushHaze(HGrDevice handle) {
    std::vector<GrHaze>& haze = GrDeviceGet(handle).haze;
    haze.push_back(haze.back());
    return uint32_t(haze.size());
}
void GrDevicePopHaze(HGrDevice handle) {
    CIGrDevice& device = GrDeviceGet(handle);
    EdCheck(device.haze.size() >= 2);
    device.haze.pop_back();
    SendHaze(device);
    SendHazeHeight(device);
}

void GrDevicePreloadTextures(HGrDevice handle, std::span<const HGrTexture> textures) {
    CIGrDevice& device = GrDeviceGet(handle);
    std::vector<GrTextureId> ids;
    for (HGrTexture texture : textures) ids.push_back(GrTextureFromHandle(texture)->Id());
    constexpr uint32_t kAll = 0xFFFFFFFF;
    GrIdMarkTextures(device.DeviceId(), ids, kAll);
    device.Submit();
}

bool GrDevicePrepareMaterial(HGrDevice handle, HGrMaterial material) {
    CIGrDevice& device = GrDeviceGet(handle);
    if (device.IsSceneOpen()) device.EndScene();
    device.ApplySettings();  // in case no frame has done this yet
    GrMaterialDescId desc = GrMaterialGetDescIfDrawable(material);
    if (!desc) return false;
    device.Add<GrCmdPrepareMaterial>().material = desc;
    return device.Submit();
}

void GrDeviceSetDebugView(HGrDevice handle, uint32_t view) {
    EdCheck(view <= 5);
    CIGrDevice& device = GrDeviceGet(handle);
    device.debug = GrDebugViewCreate(view);
    device.Buffer(kGrBufferTextures).Add<GrCmdPerfHud>().isOn = view == 1;  // runs before the drawing
    device.debugView = view;
}
uint32_t GrDeviceGetDebugView(HGrDevice handle) {
    CIGrDevice* device = GrDeviceFind(handle);
    return device ? device->debugView : 0;
}
