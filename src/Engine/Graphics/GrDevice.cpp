#include "Engine/Graphics/GrDevice.h"

#include "Base/rtl/Assign.h"
#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrBackEnd.h"
#include "Engine/Graphics/GrDeviceData.h"
#include "Engine/Graphics/GrPerf.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Image/TextEffect.h"

namespace {

// This capability marks a reference device, which draws in software and is much too slow.
constexpr uint32_t kCapsReferenceDevice = 0x40000;

constexpr uint32_t kDefaultShaderLevel = 3;

// Returns the GrDeviceDirtyFlags that tell the back-end of a changed setting.
uint32_t DirtyFlagsOf(GrDevSetting setting) {
    switch (setting) {
        case GrDevSetting::kColorDepth: return kGrDirtyColorDepth;
        case GrDevSetting::kLockableBackBuffer: return kGrDirtyLockable;
        case GrDevSetting::kFrameRateLimit: return kGrDirtyFrameRate;
        case GrDevSetting::kGamma: return kGrDirtyGamma;
        case GrDevSetting::kAntiAliasing: return kGrDirtyAntiAliasing;
        case GrDevSetting::kLeft:
        case GrDevSetting::kTop: return kGrDirtyPosition;
        case GrDevSetting::kRefreshRate:
        case GrDevSetting::kVerticalSync: return kGrDirtyPresentation;
        case GrDevSetting::kShaderLevel: return kGrDirtyShaderLevel;
        case GrDevSetting::kWidth:
        case GrDevSetting::kHeight: return kGrDirtySize;
        case GrDevSetting::kAnisotropy: return kGrDirtyAnisotropy;
        case GrDevSetting::kSkippedMipLevels: return kGrDirtyMipLevels;
        case GrDevSetting::kShaderEffects: return kGrDirtyShaderEffects;
        case GrDevSetting::kBorderless: return kGrDirtyPosition | kGrDirtySize;
        default: return 0;  // comes from the back-end itself
    }
}

CIGrDevice* s_current;
uint32_t s_deviceCount;

// Applies changed settings unless a frame is open. Call this before you read settings, because the back-end may correct
// them when it applies them.
void ApplyIfIdle(CIGrDevice& device) {
    if (!device.IsFrameOpen() && !device.IsSubmitting()) device.ApplySettings();
}

GrBackEndKind Chosen(GrBackEndKind kind) { return kind == GrBackEndKind::kChoose ? GrDeviceSelectBackEnd() : kind; }

// Runs a single command at once, without the device's buffers. Queries about adapters don't even need a device.
template <class Command>
GrDdiResult ExecuteAlone(GrBackEndKind kind, GrDeviceId device, const Command& command) {
    GrCommandBuffer buffer;
    buffer.AddCopy(command);
    return GrBackEndGet(kind)(device, buffer.Bytes());
}

}  // namespace

CIGrDevice::CIGrDevice(GrBackEndKind kind) : GrIdObject(GrIdType::kDevice), backEnd(kind) {
    for (auto& ofMode : settings) ofMode[uint32_t(GrDevSetting::kShaderLevel)] = {kDefaultShaderLevel, true};
    static constexpr GrPerfSeries kSeries[] = {{u"Time", 0xFF4040FF}, {u"Smooth time", 0xFFFFFF00}};
    m_frameTimes = GrPerfGraphCreate(u"Frame Time (ms)", kSeries, 0, 100);
    if (!s_current) s_current = this;
    ++s_deviceCount;
}

CIGrDevice::~CIGrDevice() {
    IGrModelQueueReset(DeviceId());
    IGrFontEndFrame();
    Add<GrCmdDestroyDevice>();
    Submit();
    GrIdFreeDevice(DeviceId());
    HandleClose(m_frameTimes);
    if (s_current == this) s_current = nullptr;
    if (--s_deviceCount) return;
    GrTransShutdown();
    FntColorPurge(true);  // frees all colours, not only unused ones
}

CIGrDevice* GrDeviceFind(HGrDevice handle) {
    return handle ? &GrObject<CIGrDevice>(GrIdType::kDevice, handle) : s_current;
}
CIGrDevice& GrDeviceGet(HGrDevice handle) {
    CIGrDevice* device = GrDeviceFind(handle);
    EdCheck(device);
    return *device;
}

GrBackEndKind GrDeviceSelectBackEnd() {
    static GrBackEndKind s_chosen = GrBackEndKind::kChoose;  // kChoose: no adapter has answered yet
    if (s_chosen != GrBackEndKind::kChoose) return s_chosen;
    for (GrBackEndKind kind : {GrBackEndKind::kDx9, GrBackEndKind::kDx8}) {
        GrAdapterInfo info;
        if (!GrDeviceQueryAdapter(kind, 0, info) || info.caps & kCapsReferenceDevice) continue;
        if (kind == GrBackEndKind::kDx8 || info.caps & kGrCapsVertexShaders) return s_chosen = kind;
    }
    return GrBackEndKind::kDx8;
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
    auto* device = new CIGrDevice(Chosen(kind));
    if (copySettingsFrom) {
        const CIGrDevice& from = GrDeviceGet(copySettingsFrom);
        device->settings = from.settings;
        device->mode = from.mode;
        device->title = from.title;
    }
    auto& command = device->Add<GrCmdCreateDevice>();
    command.adapter = adapter;
    command.callbacks = &GrDdiGetCallbacks();
    if (!device->Submit()) {
        delete device;
        return nullptr;
    }
    return HandleCreate<HGrDevice>(device, "HGrDevice", HandleKey("grdv"));
}

void GrDevicePresent(HGrDevice handle) {
    CIGrDevice& device = GrDeviceGet(handle);
    device.Submit();
    ExecuteAlone(device.backEnd, device.DeviceId(), GrCmdResetDevice{});
    ++device.resets;
}

void GrDeviceSetCurrent(HGrDevice device) { s_current = &GrDeviceGet(device); }
bool GrDeviceExists() { return s_current != nullptr; }
GrDeviceId GrDeviceGetCurrentId() { return s_current ? s_current->DeviceId() : GrDeviceId{}; }
GrBackEndKind GrDeviceGetBackEnd(HGrDevice handle) {
    CIGrDevice* device = GrDeviceFind(handle);
    return device ? device->backEnd : GrBackEndKind::kNoDevice;
}

HostWindow* GrDeviceGetWindow(HGrDevice handle) {
    CIGrDevice& device = GrDeviceGet(handle);
    EdCheck(!device.IsSceneOpen());
    device.ApplySettings();
    HostWindow* window = nullptr;
    device.Add<GrCmdGetWindow>().window = &window;
    device.Submit();
    return window;
}

void GrDeviceSetTitle(HGrDevice handle, const char16_t* title) {
    CIGrDevice& device = GrDeviceGet(handle);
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
    CIGrDevice* device = GrDeviceFind(handle);
    if (!device) return 0;
    ApplyIfIdle(*device);
    return device->settings[uint32_t(mode)][uint32_t(setting)].value;
}

void GrDeviceSetModeSetting(HGrDevice handle, GrDevMode mode, GrDevSetting setting, uint32_t value) {
    // These are gaps in GrDevSetting. It has another gap at 1, but that number may be set, and has no effect.
    EdCheck(setting != GrDevSetting(22) && setting != GrDevSetting(23));
    GrDeviceIndexSetSetting(GrDeviceGet(handle).DeviceId(), mode, setting, value, kGrTellBackEnd);
}

GrDevMode GrDeviceGetMode(HGrDevice handle) {
    CIGrDevice* device = GrDeviceFind(handle);
    if (!device) return GrDevMode::kNone;
    ApplyIfIdle(*device);
    return device->mode;
}

void GrDeviceSetMode(HGrDevice handle, GrDevMode mode) {
    GrDeviceIndexSetMode(GrDeviceGet(handle).DeviceId(), mode, kGrTellBackEnd);
}

bool GrDeviceFillsScreen(HGrDevice handle) {
    return GrDeviceGetMode(handle) == GrDevMode::kFullScreen || GrDeviceGetSetting(handle, GrDevSetting::kBorderless);
}

bool GrDeviceApplySettings(HGrDevice handle) {
    CIGrDevice& device = GrDeviceGet(handle);
    EdCheck(!device.IsSceneOpen());
    return device.ApplySettings();
}

void GrDeviceClearCaps(HGrDevice handle, uint32_t mask) {
    CIGrDevice& device = GrDeviceGet(handle);
    device.Add<GrCmdClearCaps>().mask = mask;
    device.Submit();
}

void GrDeviceSetImeState(HGrDevice handle, GrImeOperation operation, UserWord first, UserWord second) {
    CIGrDevice& device = GrDeviceGet(handle);
    EdCheck(!device.IsSceneOpen());
    device.ApplySettings();
    auto& command = device.Add<GrCmdIme>();
    command.operation = operation;
    command.first = first;
    command.second = second;
    device.Submit();
}

// For the layer's own modules and for the back-ends.

GrCommandBuffer& GrDeviceGetBuffer(GrDeviceId id, GrBuffer buffer) { return GrIdGet<CIGrDevice>(id).Buffer(buffer); }

std::span<const Vec4> GrDeviceIndexGetShaderConstants(GrDeviceId id) { return GrIdGet<CIGrDevice>(id).shaderConstants; }

bool GrDeviceIndexGetSetting(GrDeviceId id, GrDevSetting setting, uint32_t& value) {
    CIGrDevice& device = GrIdGet<CIGrDevice>(id);
    EdCheck(device.mode < GrDevMode::kNone && setting < GrDevSetting::kCount);
    const CIGrDevice::Setting& found = device.settings[uint32_t(device.mode)][uint32_t(setting)];
    if (found.isPresent) value = found.value;
    return found.isPresent;
}

bool GrDeviceIndexGetMode(GrDeviceId id, GrDevMode& mode) {
    mode = GrIdGet<CIGrDevice>(id).mode;
    return mode < GrDevMode::kNone;
}

const char16_t* GrDeviceIndexGetTitle(GrDeviceId id) {
    const std::u16string& title = GrIdGet<CIGrDevice>(id).title;
    return title.empty() ? u"Untitled" : title.c_str();
}

void GrDeviceIndexSetSetting(GrDeviceId id, GrDevMode mode, GrDevSetting setting, uint32_t value, bool tellBackEnd) {
    EdCheck(mode < GrDevMode::kNone && setting < GrDevSetting::kCount);
    CIGrDevice& device = GrIdGet<CIGrDevice>(id);
    device.settings[uint32_t(mode)][uint32_t(setting)] = {value, true};
    if (tellBackEnd && mode == device.mode) device.dirty |= DirtyFlagsOf(setting);
}

void GrDeviceIndexSetMode(GrDeviceId id, GrDevMode mode, bool tellBackEnd) {
    EdCheck(mode < GrDevMode::kNone);
    CIGrDevice& device = GrIdGet<CIGrDevice>(id);
    if (Assign(device.mode, mode) && tellBackEnd) device.dirty = kGrDirtyAll;
}

void GrDeviceIndexNotifyReset(GrDeviceId id) {
    CIGrDevice& device = GrIdGet<CIGrDevice>(id);
    device.wasReset = true;
    ++device.resets;
}

uint32_t GrDeviceIndexGetShaderLevel(GrDeviceId id) {
    uint32_t level = kDefaultShaderLevel;
    GrDeviceIndexGetSetting(id, GrDevSetting::kShaderLevel, level);
    return level;
}
