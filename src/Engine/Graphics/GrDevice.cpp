#include "Engine/Graphics/GrDevice.h"

#include <memory>
#include <string>
#include <vector>

#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Engine/Graphics/GrBackEnd.h"
#include "Engine/Graphics/GrDebug.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrPerf.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Image/TextEffect.h"

namespace {

constexpr uint32_t kModes = 3, kSettings = uint32_t(GrDevSetting::kCount), kIdle = 3;

// What a device is made with needs no window: these capabilities of an adapter decide.
constexpr uint32_t kCapUnfit = 0x40000, kCapShaders = 0x800000;

// The bit that tells the back-end about a changed setting; 17 and above are its own to tell.
constexpr uint32_t kDirtyOf[kSettings] = {
    kGrDirtyColorDepth,
    0x4,
    kGrDirtyLockable,
    kGrDirtyFrameRate,
    kGrDirtyGamma,
    kGrDirtyAntiAliasing,
    kGrDirtyPosition,
    kGrDirtyPosition,
    kGrDirtyPresentation,
    kGrDirtyShaderLevel,
    kGrDirtySize,
    kGrDirtySize,
    kGrDirtyAnisotropy,
    kGrDirtyMipLevels,
    kGrDirtyShaderEffects,
    kGrDirtyPresentation,
    kGrDirtyPosition | kGrDirtySize,
};

struct Haze {
    GrArgb color = 0;
    float start = 0, end = 0;
    float low = 0, high = 0;
};

struct Setting {
    uint32_t value = 0;
    bool isPresent = false;
};

class Device : public GrIdObject {
public:
    explicit Device(GrBackEndKind kind) : GrIdObject(GrIdType::kDevice), backEnd(kind) {
        for (auto& mode : settings) mode[uint32_t(GrDevSetting::kShaderLevel)] = {3, true};
    }
    ~Device() override;

    GrDeviceId DeviceId() const { return {Id()}; }
    GrCommandBuffer& Buffer(uint32_t index) { return buffers[index == phase ? (index + 1) % 3 : index]; }
    template <class Command>
    Command& Add(size_t tail = 0) {
        return Buffer(kGrBufferDrawing).Add<Command>(tail);
    }

    GrBackEndKind backEnd;
    Setting settings[kModes][kSettings];
    GrDevMode mode = GrDevMode::kNone;
    uint32_t dirty = kGrDirtyAll;
    std::u16string title;

    GrCommandBuffer buffers[3];
    uint32_t phase = kIdle;  // which of them is being executed
    bool isFrameOpen = false;
    bool isSceneOpen = false;
    bool wasReset = false;  // since the last frame, which is then not shown
    uint32_t resets = 0;

    std::vector<Haze> haze = {{}};
    std::vector<Vec4> shaderConstants;
    GrRef<CIGrTexture> cursor;
    GrRef<CIGrTexture> renderTarget;
    uint32_t debugView = 0;
    std::unique_ptr<GrDebugView> debug;

    uint64_t lastFrame = 0;
    HGrPerfGraph frameTimes = nullptr;
};

Device* s_current;
uint32_t s_deviceCount;

Device* Find(HGrDevice handle) { return handle ? &GrObject<Device>(GrIdType::kDevice, handle) : s_current; }
Device& Get(HGrDevice handle) {
    Device* device = Find(handle);
    EdCheck(device);
    return *device;
}

GrBackEndKind Chosen(GrBackEndKind kind) { return kind == GrBackEndKind::kChoose ? GrDeviceSelectBackEnd() : kind; }

// Runs one command by itself, for adapters: no device is needed.
template <class Command>
GrDdiResult ExecuteAlone(GrBackEndKind kind, GrDeviceId device, const Command& filled) {
    GrCommandBuffer buffer;
    auto& command = buffer.Add<Command>();
    const GrCommand head = command;
    command = filled;
    static_cast<GrCommand&>(command) = head;
    return GrBackEndGet(kind)(device, buffer.Bytes());
}

// Hands everything written so far to the back-end. What it makes the layer write meanwhile lands in a later buffer.
bool Submit(Device& device) {
    EdCheck(device.phase == kIdle);
    GrIdSendTextureMarks(device.DeviceId());
    GrTextureFlushChanged();
    GrDdiResult result = GrDdiResult::kOk;
    for (device.phase = 0; device.phase < kIdle; ++device.phase) {
        GrCommandBuffer& buffer = device.buffers[device.phase];
        if (buffer.Bytes().empty()) continue;
        result = GrBackEndGet(device.backEnd)(device.DeviceId(), buffer.Bytes());
        buffer.Clear();
    }
    GrIdClearTextureMarks(device.DeviceId());
    return result == GrDdiResult::kOk;
}

bool ApplySettings(Device& device) {
    if (!device.dirty) return true;
    device.Add<GrCmdApplySettings>().changed = device.dirty;
    if (!Submit(device)) return false;
    device.dirty = 0;
    return true;
}

void BeginScene(Device& device) {
    device.isFrameOpen = true;
    if (device.isSceneOpen) return;
    ApplySettings(device);
    device.isSceneOpen = true;
}

bool EndScene(Device& device) {
    EdCheck(device.isSceneOpen);
    bool isDone = Submit(device);
    IGrModelQueueReset(device.DeviceId());
    GrLightSlotsEndScene();
    device.isSceneOpen = false;
    return isDone;
}

// State that is set between frames is lost with the next settings, and so sent again after them.
bool MarkIfOutside(Device& device, uint32_t dirty) {
    if (!device.isFrameOpen) device.dirty |= dirty;
    return device.isFrameOpen;
}

void SendHaze(Device& device) {
    const Haze& haze = device.haze.back();
    bool isInFrame = MarkIfOutside(device, kGrDirtyHaze);
    auto& distance = device.Add<GrCmdSetHaze>();
    distance.color = haze.color;
    distance.start = haze.start;
    distance.end = haze.end;
    distance.isInFrame = isInFrame;
}
void SendHazeHeight(Device& device) {
    const Haze& haze = device.haze.back();
    bool isInFrame = MarkIfOutside(device, kGrDirtyHaze);
    auto& height = device.Add<GrCmdSetHazeHeight>();
    height.low = haze.low;
    height.high = haze.high;
    height.isInFrame = isInFrame;
}

GrTextureId IdOf(const GrRef<CIGrTexture>& texture) { return texture ? texture->Id() : GrTextureId{}; }

// A steady frame time out of an uneven one: what is left out of one frame goes into the next ones. A long pause passes.
float SmoothFrameTime(float seconds) {
    static float s_average = 0.03f, s_carried = 0;
    if (seconds >= 0.25f) return seconds + std::exchange(s_carried, 0.0f);
    s_average += (seconds - s_average) * 0.125f;
    float result = s_carried * 0.125f + s_average;
    s_carried += seconds - result;
    return result;
}

void AddFrameTime(Device& device) {
    uint64_t now = TimeGetFileTime();
    float ms = float(now - device.lastFrame) * 0.0001f;
    device.lastFrame = now;
    const float samples[] = {ms, SmoothFrameTime(ms * 0.001f) * 1000};
    GrPerfGraphAddSample(device.frameTimes, samples);
}

Device::~Device() {
    IGrModelQueueReset(DeviceId());
    IGrFontEndFrame();
    Add<GrCmdDestroyDevice>();
    Submit(*this);
    GrIdFreeDevice(DeviceId());
    HandleCloseSafe(frameTimes);
    if (s_current == this) s_current = nullptr;
    if (--s_deviceCount) return;
    GrTransShutdown();
    FntColorPurge(true);
}

}  // namespace

GrBackEndKind GrDeviceSelectBackEnd() {
    static const GrBackEndKind s_kind = [] {
        for (GrBackEndKind kind : {GrBackEndKind::kDx9, GrBackEndKind::kDx8}) {
            GrAdapterInfo info;
            if (!GrDeviceQueryAdapter(kind, 0, info) || info.caps & kCapUnfit) continue;
            if (kind == GrBackEndKind::kDx8 || info.caps & kCapShaders) return kind;
        }
        return GrBackEndKind::kDx8;
    }();
    return s_kind;
}

bool GrDeviceQueryAdapter(GrBackEndKind kind, uint32_t adapter, GrAdapterInfo& info) {
    info = {};
    GrCmdQueryAdapter command{};
    command.adapter = adapter;
    command.capacity = uint32_t(std::size(info.description));
    command.description = info.description;
    command.caps = &info.caps;
    command.videoMemory = &info.videoMemory;
    return ExecuteAlone(Chosen(kind), {0}, command) == GrDdiResult::kOk;
}

bool GrDeviceEnumMode(GrBackEndKind kind, uint32_t adapter, uint32_t index, GrDisplayMode& mode) {
    mode = {};
    GrCmdEnumMode command{};
    command.adapter = adapter;
    command.index = index;
    command.mode = &mode;
    return ExecuteAlone(Chosen(kind), {0}, command) == GrDdiResult::kOk;
}

HGrDevice GrDeviceCreate(GrBackEndKind kind, uint32_t adapter, HGrDevice copySettingsFrom) {
    EdCheck(PropIsInteractive());
    auto* device = new Device(Chosen(kind));
    ++s_deviceCount;
    if (copySettingsFrom) {
        const Device& from = Get(copySettingsFrom);
        std::copy(&from.settings[0][0], &from.settings[0][0] + kModes * kSettings, &device->settings[0][0]);
        device->mode = from.mode;
        device->title = from.title;
    }
    if (!s_current) s_current = device;
    static constexpr GrPerfSeries kSeries[] = {{u"Time", 0xFF4040FF}, {u"Smooth time", 0xFFFFFF00}};
    device->frameTimes = GrPerfGraphCreate(u"Frame Time (ms)", kSeries, 0, 100);

    auto& command = device->Add<GrCmdCreateDevice>();
    command.adapter = adapter;
    command.callbacks = &GrDdiGetCallbacks();
    if (!Submit(*device)) {
        delete device;
        return nullptr;
    }
    return HandleCreate<HGrDevice>(device, "HGrDevice", HandleKey("grdv"));
}

void GrDeviceSetCurrent(HGrDevice device) { s_current = &Get(device); }
bool GrDeviceExists() { return s_current != nullptr; }
GrDeviceId GrDeviceGetCurrentId() { return s_current ? s_current->DeviceId() : GrDeviceId{}; }
GrBackEndKind GrDeviceGetBackEnd(HGrDevice handle) {
    Device* device = Find(handle);
    return device ? device->backEnd : GrBackEndKind::kNoDevice;
}

HostWindow* GrDeviceGetWindow(HGrDevice handle) {
    Device& device = Get(handle);
    EdCheck(!device.isSceneOpen);
    ApplySettings(device);
    HostWindow* window = nullptr;
    device.Add<GrCmdGetWindow>().window = &window;
    Submit(device);
    return window;
}

void GrDeviceSetTitle(HGrDevice handle, const char16_t* title) {
    Device& device = Get(handle);
    device.title = title;
    device.dirty |= kGrDirtyTitle;
}

// Settings.

uint32_t GrDeviceGetSetting(HGrDevice handle, GrDevSetting setting) {
    GrDevMode mode = GrDeviceGetMode(handle);
    return mode == GrDevMode::kNone ? 0 : GrDeviceGetModeSetting(handle, mode, setting);
}

uint32_t GrDeviceGetModeSetting(HGrDevice handle, GrDevMode mode, GrDevSetting setting) {
    EdCheck(mode < GrDevMode::kNone && setting < GrDevSetting::kCount);
    Device* device = Find(handle);
    if (!device) return 0;
    if (!device->isFrameOpen && device->phase == kIdle) ApplySettings(*device);
    return device->settings[uint32_t(mode)][uint32_t(setting)].value;
}

void GrDeviceSetModeSetting(HGrDevice handle, GrDevMode mode, GrDevSetting setting, uint32_t value) {
    EdCheck(setting != GrDevSetting(22) && setting != GrDevSetting(23));
    GrDeviceIndexSetSetting(Get(handle).DeviceId(), mode, setting, value, true);
}

GrDevMode GrDeviceGetMode(HGrDevice handle) {
    Device* device = Find(handle);
    if (!device) return GrDevMode::kNone;
    if (!device->isFrameOpen && device->phase == kIdle) ApplySettings(*device);
    return device->mode;
}

void GrDeviceSetMode(HGrDevice handle, GrDevMode mode) { GrDeviceIndexSetMode(Get(handle).DeviceId(), mode, true); }

bool GrDeviceApplySettings(HGrDevice handle) {
    Device& device = Get(handle);
    EdCheck(!device.isSceneOpen);
    return ApplySettings(device);
}

void GrDeviceClearCaps(HGrDevice handle, uint32_t mask) {
    Device& device = Get(handle);
    device.Add<GrCmdClearCaps>().mask = mask;
    Submit(device);
}

void GrDeviceSetImeState(HGrDevice handle, uint32_t operation, UserWord first, UserWord second) {
    Device& device = Get(handle);
    EdCheck(!device.isSceneOpen);
    ApplySettings(device);
    auto& command = device.Add<GrCmdIme>();
    command.operation = operation;
    command.first = first;
    command.second = second;
    Submit(device);
}

// Frames.

void GrDeviceClear(HGrDevice handle, uint32_t flags, GrArgb color) {
    Device& device = Get(handle);
    BeginScene(device);
    bool isForced = device.debug && device.debug->ClearsColor();
    auto& command = device.Add<GrCmdClear>();
    command.flags = isForced ? flags | kGrClearColor : flags;
    command.color = isForced ? 0x00000080 : color;
}

void GrDeviceRenderModels(HGrDevice handle, std::span<const HGrModel> models, uint32_t flags) {
    Device& device = Get(handle);
    BeginScene(device);
    IGrRenderModels(device.DeviceId(), models, flags, device.debug.get());
}

bool GrDeviceFlush(HGrDevice handle) {
    Device& device = Get(handle);
    BeginScene(device);
    return EndScene(device);
}

void GrDeviceEndFrame(HGrDevice handle) {
    Device& device = Get(handle);
    BeginScene(device);
    AddFrameTime(device);
    device.Add<GrCmdEndFrame>().skipPresent = std::exchange(device.wasReset, false);
    EndScene(device);
    device.isFrameOpen = false;

    IGrFontEndFrame();
    GrLightStatsEndFrame();
    GrPerfEndFrame();
    GrMaterialPollFiles();
    GrTextureEndFrame();
    FntColorPurge(false);
}

void GrDevicePresent(HGrDevice handle) {
    Device& device = Get(handle);
    Submit(device);
    ExecuteAlone(device.backEnd, device.DeviceId(), GrCmdResetDevice{});
    ++device.resets;
}

uint32_t GrDeviceGetFrameCount(HGrDevice handle) {
    Device* device = Find(handle);
    return device ? device->resets : 0;
}

void GrDeviceSetViewport(HGrDevice handle, const GrRect& r) {
    EdCheck(r.left >= 0 && r.right <= 1 && r.top >= 0 && r.bottom <= 1 && r.right >= r.left && r.bottom >= r.top);
    Device& device = Get(handle);
    bool isInFrame = MarkIfOutside(device, kGrDirtyViewport);
    auto& command = device.Add<GrCmdSetViewport>();
    command.fractions = r;
    command.isInFrame = isInFrame;
}

void GrDeviceSetClipPlanes(HGrDevice handle, std::span<const GrPlane> planes) {
    Device& device = Get(handle);
    bool isInFrame = MarkIfOutside(device, kGrDirtyClipPlanes);
    auto& command = device.Add<GrCmdSetClipPlanes>(planes.size_bytes());
    command.isInFrame = isInFrame;
    command.count = uint32_t(planes.size());
    std::copy(planes.begin(), planes.end(), GrTail<GrPlane>(command));
}

void GrDeviceSetRenderTarget(HGrDevice handle, HGrTexture texture, bool hasDepth) {
    Device& device = Get(handle);
    EdCheck(texture ? !device.isSceneOpen : hasDepth);
    ApplySettings(device);
    Submit(device);
    device.renderTarget = GrTextureFromHandle(texture);
    auto& command = device.Add<GrCmdSetRenderTarget>();
    command.texture = IdOf(device.renderTarget);
    command.hasDepth = hasDepth;
    BeginScene(device);
    if (!texture) EndScene(device);  // the way back takes effect at once
}

bool GrDeviceCopyBackBuffer(HGrDevice handle, HGrTexture texture) {
    Device& device = Get(handle);
    EdCheck(!device.isSceneOpen && texture);
    device.Add<GrCmdCopyBackBuffer>().texture = GrTextureFromHandle(texture)->Id();
    return Submit(device);
}

void GrDeviceReadBackBuffer(HGrDevice handle, ImgFormat format, ImgSize size, void* pixels) {
    EdCheck(pixels && !(ImgFmtGetFlags(format) & kImgFmtBlocks));
    Device& device = Get(handle);
    if (device.isSceneOpen) EndScene(device);
    auto& command = device.Add<GrCmdReadBackBuffer>();
    command.to = {pixels, format, size, size.width * ImgFmtGetBitsPerPixel(format) / 8};
    command.copy = [](const GrPixels& to, const GrPixels& from) {
        if (!from.data) return MemZero(to.data, size_t(to.pitch) * to.size.height);
        ImgSize common = {std::min(to.size.width, from.size.width), std::min(to.size.height, from.size.height)};
        uint8_t *toLevel = static_cast<uint8_t*>(to.data), *fromLevel = static_cast<uint8_t*>(from.data);
        ImgBltConvert({to.format, common, 1, &toLevel, nullptr, &to.pitch},
                      {from.format, common, 1, &fromLevel, nullptr, &from.pitch});
    };
    Submit(device);
}

void GrDeviceSetCursor(HGrDevice handle, HGrTexture texture, int32_t hotX, int32_t hotY) {
    Device& device = Get(handle);
    ApplySettings(device);
    Submit(device);
    device.cursor = GrTextureFromHandle(texture);
    if (device.cursor) device.cursor->Data().EnsureLoaded();
    auto& command = device.Add<GrCmdSetCursor>();
    command.texture = IdOf(device.cursor);
    command.hotX = hotX;
    command.hotY = hotY;
}

void GrDeviceSetShaderConstant(HGrDevice handle, uint32_t constant, const Vec4& value) {
    std::vector<Vec4>& constants = Get(handle).shaderConstants;
    if (constant >= constants.size()) constants.resize(constant + 1);
    constants[constant] = value;
}

void GrDeviceSetHaze(HGrDevice handle, GrArgb color, float start, float end) {
    Device& device = Get(handle);
    Haze& haze = device.haze.back();
    haze.color = color, haze.start = start, haze.end = end;
    SendHaze(device);
}
void GrDeviceSetHazeHeight(HGrDevice handle, float low, float high) {
    Device& device = Get(handle);
    device.haze.back().low = low;
    device.haze.back().high = high;
    SendHazeHeight(device);
}
uint32_t GrDevicePushHaze(HGrDevice handle) {
    std::vector<Haze>& haze = Get(handle).haze;
    haze.push_back(Haze(haze.back()));
    return uint32_t(haze.size());
}
void GrDevicePopHaze(HGrDevice handle) {
    Device& device = Get(handle);
    EdCheck(device.haze.size() >= 2);
    device.haze.pop_back();
    SendHaze(device);
    SendHazeHeight(device);
}

void GrDevicePreloadTextures(HGrDevice handle, std::span<const HGrTexture> textures) {
    Device& device = Get(handle);
    std::vector<GrTextureId> ids;
    for (HGrTexture texture : textures) ids.push_back(GrTextureFromHandle(texture)->Id());
    GrIdMarkTextures(device.DeviceId(), ids, 0xFFFFFFFF);
    Submit(device);
}

bool GrDevicePrepareMaterial(HGrDevice handle, HGrMaterial material) {
    Device& device = Get(handle);
    EdCheck(!device.isSceneOpen);
    GrMaterialDescId desc = GrMaterialGetValidDesc(material);
    if (!desc) return false;
    device.Add<GrCmdPrepareMaterial>().material = desc;
    return Submit(device);
}

void GrDeviceSetDebugView(HGrDevice handle, uint32_t view) {
    EdCheck(view <= 5);
    Device& device = Get(handle);
    device.debug = GrDebugViewCreate(view);
    device.Buffer(kGrBufferTextures).Add<GrCmdPerfHud>().isOn = view == 1;
    device.debugView = view;
}
uint32_t GrDeviceGetDebugView(HGrDevice handle) {
    Device* device = Find(handle);
    return device ? device->debugView : 0;
}

// For the layer's own modules and for the back-ends.

GrCommandBuffer& GrDeviceGetBuffer(GrDeviceId id, GrBuffer buffer) { return GrIdGet<Device>(id).Buffer(buffer); }

std::span<const Vec4> GrDeviceIndexGetShaderConstants(GrDeviceId id) { return GrIdGet<Device>(id).shaderConstants; }

bool GrDeviceIndexGetSetting(GrDeviceId id, GrDevSetting setting, uint32_t& value) {
    Device& device = GrIdGet<Device>(id);
    EdCheck(device.mode < GrDevMode::kNone && setting < GrDevSetting::kCount);
    const Setting& found = device.settings[uint32_t(device.mode)][uint32_t(setting)];
    if (found.isPresent) value = found.value;
    return found.isPresent;
}

bool GrDeviceIndexGetMode(GrDeviceId id, GrDevMode& mode) {
    mode = GrIdGet<Device>(id).mode;
    return mode < GrDevMode::kNone;
}

const char16_t* GrDeviceIndexGetTitle(GrDeviceId id) {
    const std::u16string& title = GrIdGet<Device>(id).title;
    return title.empty() ? u"Untitled" : title.c_str();
}

void GrDeviceIndexSetSetting(GrDeviceId id, GrDevMode mode, GrDevSetting setting, uint32_t value, bool isChange) {
    EdCheck(mode < GrDevMode::kNone && setting < GrDevSetting::kCount);
    Device& device = GrIdGet<Device>(id);
    device.settings[uint32_t(mode)][uint32_t(setting)] = {value, true};
    if (isChange && mode == device.mode) device.dirty |= kDirtyOf[uint32_t(setting)];
}

void GrDeviceIndexSetMode(GrDeviceId id, GrDevMode mode, bool isChange) {
    EdCheck(mode < GrDevMode::kNone);
    Device& device = GrIdGet<Device>(id);
    if (std::exchange(device.mode, mode) != mode && isChange) device.dirty = kGrDirtyAll;
}

void GrDeviceIndexNotifyReset(GrDeviceId id) {
    Device& device = GrIdGet<Device>(id);
    device.wasReset = true;
    ++device.resets;
}

uint32_t GrDeviceIndexGetShaderLevel(GrDeviceId id) {
    uint32_t level = 3;
    GrDeviceIndexGetSetting(id, GrDevSetting::kShaderLevel, level);
    return level;
}
