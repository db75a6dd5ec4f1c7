#include "Engine/Dx/DxDdi.h"

#include <algorithm>
#include <memory>
#include <thread>

#include "Engine/Dx/DxDev.h"

namespace {

using enum GrDdiResult;

// The array is never destroyed, because the process may end on a different thread from the one that draws.
Array<std::unique_ptr<DxDevice>>& s_devices = *new Array<std::unique_ptr<DxDevice>>(64);
std::thread::id s_owner;  // the only thread that may draw, until the last device is destroyed

// Lets another thread draw when the last device is gone.
void ClearOwnerIfNoDevices() {
    while (!s_devices.IsEmpty() && !s_devices.Last()) s_devices.RemoveLast();
    if (s_devices.IsEmpty()) s_owner = {};
}

GrDdiResult CreateDevice(DxBackEnd& backEnd, GrDeviceId id, const GrCmdCreateDevice& command) {
    if (id.value >= s_devices.Count()) s_devices.SetCount(id.value + 1);
    s_devices[id.value] = backEnd.createDevice();
    s_devices[id.value]->id = id;
    return DxDeviceInit(*s_devices[id.value], command);
}

void ReleaseObject(DxDevice& device, const GrCmdReleaseObject& command) {
    switch (command.type) {
        case GrIdType::kGeoset: return DxBufferReleaseIndices(device, command.id);
        case GrIdType::kVertices: return DxBufferReleaseVertices(device, command.id);
        case GrIdType::kPerfGraph: return DxPerfHudRemove(device, {command.id});
        case GrIdType::kTexture: return DxTextureDestroy(device, {command.id});
        default: return device.ReleaseObject(command.type, command.id);
    }
}

GrDdiResult PrepareMaterial(DxDevice& device, const GrCmdPrepareMaterial& command) {
    if (!device.direct3D) return kNoDevice;
    if (device.isLost) return kDeviceLost;
    const uint32_t passCount = device.GetPassCount(command.material);  // compiles a new material
    return passCount ? kOk : kFailed;
}

GrDdiResult GetWindow(const DxDevice& device, const GrCmdGetWindow& command) {
    if (!DxGetDirect3D(device.backEnd)) return kNoDirect3D;
    *command.window = device.window.host;
    return kOk;
}

GrDdiResult EnumMode(DxBackEnd& backEnd, const GrCmdEnumMode& command) {
    const auto* first = std::ranges::find_if(s_devices, [](const auto& device) { return device != nullptr; });
    return DxEnumMode(backEnd, first == s_devices.end() ? nullptr : first->get(), command);
}

GrDdiResult Run(DxBackEnd& backEnd, GrDeviceId id, const GrCommand& command) {
    // These commands need no device.
    switch (command.op) {
        case GrOp::kCreateDevice: return CreateDevice(backEnd, id, GrAs<GrCmdCreateDevice>(command));
        case GrOp::kEnumMode: return EnumMode(backEnd, GrAs<GrCmdEnumMode>(command));
        case GrOp::kQueryAdapter: return DxQueryAdapter(backEnd, GrAs<GrCmdQueryAdapter>(command));
        default: break;
    }
    EdCheck(id.value < s_devices.Count() && s_devices[id.value]);
    DxDevice& device = *s_devices[id.value];
    switch (command.op) {
        case GrOp::kClear: return DxClear(device, GrAs<GrCmdClear>(command));
        case GrOp::kSetClipPlanes: DxSetClipPlanes(device, GrAs<GrCmdSetClipPlanes>(command)); return kOk;
        case GrOp::kDestroyWindow: DxWindowDestroy(device); return kOk;
        case GrOp::kCopyBackBuffer: return DxCopyBackBuffer(device, GrAs<GrCmdCopyBackBuffer>(command));
        case GrOp::kSetCursor: return DxSetCursor(device, GrAs<GrCmdSetCursor>(command));
        case GrOp::kDestroyDevice: s_devices[id.value] = nullptr; return kOk;
        case GrOp::kClearCaps: return DxDisableCaps(device, GrAs<GrCmdClearCaps>(command));
        case GrOp::kGetDescription: DxDescribeChip(device, GrAs<GrCmdGetDescription>(command)); return kOk;
        case GrOp::kGetWindow: return GetWindow(device, GrAs<GrCmdGetWindow>(command));
        case GrOp::kSetHaze: DxSetHaze(device, GrAs<GrCmdSetHaze>(command)); return kOk;
        case GrOp::kSetHazeHeight: DxSetHazeHeight(device, GrAs<GrCmdSetHazeHeight>(command)); return kOk;
        case GrOp::kIme: DxRunImeCommand(GrAs<GrCmdIme>(command)); return kOk;
        case GrOp::kResetDevice: return DxDeviceResetUnlessLost(device);
        case GrOp::kPerfHud: DxPerfHudSetVisible(device, GrAs<GrCmdPerfHud>(command)); return kOk;
        case GrOp::kEndFrame: return DxEndFrame(device, GrAs<GrCmdEndFrame>(command));
        case GrOp::kReadBackBuffer: return DxReadBackBuffer(device, GrAs<GrCmdReadBackBuffer>(command));
        case GrOp::kApplySettings:
            return DxDeviceApplySettings(device, GrAs<GrCmdApplySettings>(command).changed) ? kOk : kNotApplied;
        case GrOp::kSetRenderTarget: return DxSetRenderTarget(device, GrAs<GrCmdSetRenderTarget>(command));
        case GrOp::kSetViewport: return DxSetViewport(device, GrAs<GrCmdSetViewport>(command));
        case GrOp::kDrawBatch: return DxDrawBatch(device, GrAs<GrCmdDrawBatch>(command));
        case GrOp::kReleaseObject: ReleaseObject(device, GrAs<GrCmdReleaseObject>(command)); return kOk;
        case GrOp::kSetLight: DxSetLight(device, GrAs<GrCmdSetLight>(command)); return kOk;
        case GrOp::kPerfSample: DxPerfHudAddSample(device, GrAs<GrCmdPerfSample>(command)); return kOk;
        case GrOp::kPrepareMaterial: return PrepareMaterial(device, GrAs<GrCmdPrepareMaterial>(command));
        case GrOp::kMarkTextures: DxTextureMark(device, GrAs<GrCmdMarkTextures>(command)); return kOk;
        case GrOp::kUpdateTexture: DxTextureUpdateRect(device, GrAs<GrCmdUpdateTexture>(command)); return kOk;
        case GrOp::kBatchTextureSet:
        case GrOp::kBatchDrawDynamic:
        case GrOp::kBatchDrawGeoset: EdAssert("Encountered draw command outside of draw batch");
        case GrOp::kBatchMaterial:  // outside a batch, treated like an unknown command
        case GrOp::kCreateDevice:
        case GrOp::kQueryAdapter:
        case GrOp::kEnumMode: break;
    }
    EdCheck(backEnd.version == 9);  // the Direct3D 9 back-end ignores unknown commands; for Direct3D 8, they are fatal
    return kUnknown;
}

}  // namespace

GrDdiResult DxDdiExecute(DxBackEnd& backEnd, GrDeviceId device, std::span<const uint8_t> commands) {
    if (s_owner == std::thread::id()) s_owner = std::this_thread::get_id();
    EdCheck(s_owner == std::this_thread::get_id());
    GrDdiResult result = kOk;
    while (!commands.empty()) {
        const auto& command = *reinterpret_cast<const GrCommand*>(commands.data());
        // For a batch, `command.size` doesn't include the items that follow.
        const uint32_t size = command.op == GrOp::kDrawBatch ? GrAs<GrCmdDrawBatch>(command).totalBytes : command.size;
        EdCheck(size >= sizeof(GrCommand) && size <= commands.size());
        result = Run(backEnd, device, command);
        // The back-end recovers from these two errors, so callers needn't know of them.
        if (result == kDeviceLost || result == kDriverError) result = kOk;
        commands = commands.subspan(size);
    }
    ClearOwnerIfNoDevices();
    return result;
}
