#include "Engine/Dx9/Dx9Ddi.h"

#include <memory>
#include <thread>

#include "Engine/Dx9/Dx9Dev.h"

namespace {

using enum GrDdiResult;

// Never destroyed: the process may end on another thread than the one that draws.
Array<std::unique_ptr<Dx9Device>>& s_devices = *new Array<std::unique_ptr<Dx9Device>>(64);
std::thread::id s_owner;  // one thread draws, until the last device is gone

void GiveUpThread() {
    while (!s_devices.IsEmpty() && !s_devices.Last()) s_devices.RemoveLast();
    if (s_devices.IsEmpty()) s_owner = {};
}

GrDdiResult CreateDevice(GrDeviceId id, const GrCmdCreateDevice& command) {
    if (id.value >= s_devices.Count()) s_devices.SetCount(id.value + 1);
    s_devices[id.value] = std::make_unique<Dx9Device>();
    s_devices[id.value]->id = id;
    return Dx9DeviceCreate(*s_devices[id.value], command);
}

void ReleaseObject(Dx9Device& device, const GrCmdReleaseObject& command) {
    switch (command.type) {
        case GrIdType::kGeoset: return Dx9BufferReleaseIndices(device, command.id);
        case GrIdType::kVertices: return Dx9BufferReleaseVertices(device, command.id);
        case GrIdType::kPerfGraph: return Dx9PerfOverlayRemove(device, {command.id});
        case GrIdType::kMaterialDesc: return Dx9ReleaseMaterial(device, command.id);
        case GrIdType::kTexture: return Dx9TextureRelease(device, {command.id});
        default: EdCheck(false);
    }
}

GrDdiResult GetWindow(const Dx9Device& device, const GrCmdGetWindow& command) {
    if (!Dx9GetDirect3D()) return kNoDirect3D;
    *command.window = device.window.host;
    return kOk;
}

GrDdiResult Run(GrDeviceId id, const GrCommand& command) {
    // These need no device.
    switch (command.op) {
        case GrOp::kCreateDevice: return CreateDevice(id, GrAs<GrCmdCreateDevice>(command));
        case GrOp::kEnumMode: return Dx9EnumMode(GrAs<GrCmdEnumMode>(command));
        case GrOp::kQueryAdapter: return Dx9QueryAdapter(GrAs<GrCmdQueryAdapter>(command));
        default: break;
    }
    EdCheck(id.value < s_devices.Count() && s_devices[id.value]);
    Dx9Device& device = *s_devices[id.value];
    switch (command.op) {
        case GrOp::kClear: return Dx9Clear(device, GrAs<GrCmdClear>(command));
        case GrOp::kSetClipPlanes: Dx9SetClipPlanes(device, GrAs<GrCmdSetClipPlanes>(command)); return kOk;
        case GrOp::kDestroyWindow: Dx9WindowDestroy(device); return kOk;
        case GrOp::kCopyBackBuffer: return Dx9CopyBackBuffer(device, GrAs<GrCmdCopyBackBuffer>(command));
        case GrOp::kSetCursor: return Dx9SetCursor(device, GrAs<GrCmdSetCursor>(command));
        case GrOp::kDestroyDevice: s_devices[id.value] = nullptr; return kOk;
        case GrOp::kClearCaps: return Dx9ClearCaps(device, GrAs<GrCmdClearCaps>(command));
        case GrOp::kGetDescription: Dx9GetDescription(device, GrAs<GrCmdGetDescription>(command)); return kOk;
        case GrOp::kGetWindow: return GetWindow(device, GrAs<GrCmdGetWindow>(command));
        case GrOp::kSetHaze: Dx9SetHaze(device, GrAs<GrCmdSetHaze>(command)); return kOk;
        case GrOp::kSetHazeHeight: Dx9SetHazeHeight(device, GrAs<GrCmdSetHazeHeight>(command)); return kOk;
        case GrOp::kIme: Dx9Ime(GrAs<GrCmdIme>(command)); return kOk;
        case GrOp::kResetDevice: return Dx9ResetCommand(device);
        case GrOp::kPerfHud: Dx9PerfOverlayShow(device, GrAs<GrCmdPerfHud>(command)); return kOk;
        case GrOp::kEndFrame: return Dx9EndFrame(device, GrAs<GrCmdEndFrame>(command));
        case GrOp::kReadBackBuffer: return Dx9ReadBackBuffer(device, GrAs<GrCmdReadBackBuffer>(command));
        case GrOp::kApplySettings:
            return Dx9DeviceApplySettings(device, GrAs<GrCmdApplySettings>(command).changed) ? kOk : kNotApplied;
        case GrOp::kSetRenderTarget: return Dx9SetRenderTarget(device, GrAs<GrCmdSetRenderTarget>(command));
        case GrOp::kSetViewport: return Dx9SetViewport(device, GrAs<GrCmdSetViewport>(command));
        case GrOp::kDrawBatch: return Dx9DrawBatch(device, GrAs<GrCmdDrawBatch>(command));
        case GrOp::kReleaseObject: ReleaseObject(device, GrAs<GrCmdReleaseObject>(command)); return kOk;
        case GrOp::kSetLight: Dx9SetLight(device, GrAs<GrCmdSetLight>(command)); return kOk;
        case GrOp::kPerfSample: Dx9PerfOverlayAddSample(device, GrAs<GrCmdPerfSample>(command)); return kOk;
        case GrOp::kPrepareMaterial: return Dx9PrepareMaterial(device, GrAs<GrCmdPrepareMaterial>(command));
        case GrOp::kMarkTextures: Dx9TextureMark(device, GrAs<GrCmdMarkTextures>(command)); return kOk;
        case GrOp::kUpdateTexture: Dx9TextureUpdateRect(device, GrAs<GrCmdUpdateTexture>(command)); return kOk;
        case GrOp::kBatchTextureSet:
        case GrOp::kBatchDrawDynamic:
        case GrOp::kBatchDrawGeoset: EdAssert("Encountered draw command outside of draw batch");
        case GrOp::kBatchMaterial:
        case GrOp::kCreateDevice:
        case GrOp::kQueryAdapter:
        case GrOp::kEnumMode: break;
    }
    return kUnknown;
}

}  // namespace

GrDdiResult Dx9DdiExecute(GrDeviceId device, std::span<const uint8_t> commands) {
    if (s_owner == std::thread::id()) s_owner = std::this_thread::get_id();
    EdCheck(s_owner == std::this_thread::get_id());
    GrDdiResult result = kOk;
    while (!commands.empty()) {
        const auto& command = *reinterpret_cast<const GrCommand*>(commands.data());
        const uint32_t size = command.op == GrOp::kDrawBatch ? GrAs<GrCmdDrawBatch>(command).batchSize : command.size;
        EdCheck(size >= sizeof(GrCommand) && size <= commands.size());
        result = Run(device, command);
        // These two are the back-end's own business: it makes the device anew with the next scene.
        if (result == kDeviceLost || result == kDriverError) result = kOk;
        commands = commands.subspan(size);
    }
    GiveUpThread();
    return result;
}
