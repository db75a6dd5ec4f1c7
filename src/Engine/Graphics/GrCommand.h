// The command stream: everything that the graphics layer asks of a back-end. A buffer holds records one after another.
// Each begins with its size and its kind, so that a back-end can step from one to the next. The stream never leaves the
// process.
#pragma once

#include <cstring>
#include <new>
#include <span>

#include "Base/rtl/Array.h"
#include "Engine/Graphics/GrDevice.h"

enum class GrOp : uint32_t {
    kClear = 0,
    kSetClipPlanes = 1,
    kDestroyWindow = 2,
    kCopyBackBuffer = 3,
    kSetCursor = 4,
    kDestroyDevice = 5,
    kClearCaps = 6,
    kGetDescription = 7,
    kGetWindow = 8,
    kSetHaze = 9,
    kSetHazeHeight = 10,
    kIme = 11,
    kCreateDevice = 12,
    kResetDevice = 13,
    kPerfHud = 14,
    kEndFrame = 15,
    kReadBackBuffer = 16,
    kApplySettings = 17,
    kSetRenderTarget = 18,
    kSetViewport = 20,
    kDrawBatch = 21,
    kBatchTextureSet = 22,  // kinds 22 to 25 appear only inside a batch
    kBatchDrawDynamic = 23,
    kBatchDrawGeoset = 24,
    kBatchMaterial = 25,
    kQueryAdapter = 26,
    kEnumMode = 27,
    kReleaseObject = 28,
    kSetLight = 29,
    kPerfSample = 30,
    kPrepareMaterial = 32,
    kMarkTextures = 33,
    kUpdateTexture = 34,
};

// The result of a command, or of a whole buffer.
enum class GrDdiResult : uint32_t {
    kOk = 0,
    kNotApplied = 1,  // the settings couldn't be applied
    kDeviceLost = 2,
    kDriverError = 3,
    kNoDevice = 4,
    kNoDirect3D = 5,
    kBadIndex = 6,
    kFailed = 7,
    kOutOfVideoMemory = 8,
    kUnknown = 9,
};

struct alignas(8) GrCommand {
    uint32_t size;  // of the whole record, in bytes
    GrOp op;
};
template <GrOp Op>
struct GrCommandOf : GrCommand {
    static constexpr GrOp kOp = Op;
};

// Several commands can be sent within a frame or between two frames. Within a frame, `isFrameOpen` is 1, and the
// back-end applies the change at once. Between frames, the back-end may wait for the next GrCmdApplySettings.
struct GrCmdClear : GrCommandOf<GrOp::kClear> {
    uint32_t flags;  // GrClearFlags
    GrArgb color;
};
struct GrCmdSetClipPlanes : GrCommandOf<GrOp::kSetClipPlanes> {
    uint32_t isFrameOpen;
    uint32_t count;  // how many GrPlane follow
};
struct GrCmdDestroyWindow : GrCommandOf<GrOp::kDestroyWindow> {};
struct GrCmdCopyBackBuffer : GrCommandOf<GrOp::kCopyBackBuffer> {
    GrTextureId texture;
};
struct GrCmdSetCursor : GrCommandOf<GrOp::kSetCursor> {
    GrTextureId texture;  // none: no cursor
    int32_t hotX, hotY;
};
struct GrCmdDestroyDevice : GrCommandOf<GrOp::kDestroyDevice> {};
struct GrCmdClearCaps : GrCommandOf<GrOp::kClearCaps> {
    uint32_t mask;  // GrCaps that the back-end must do without
};
struct GrCmdGetDescription : GrCommandOf<GrOp::kGetDescription> {
    uint32_t* isUsable;
    char16_t* text;  // receives the name of the adapter's family
    uint32_t capacity;
};
struct GrCmdGetWindow : GrCommandOf<GrOp::kGetWindow> {
    HostWindow** window;
};
struct GrCmdSetHaze : GrCommandOf<GrOp::kSetHaze> {
    GrArgb color;
    float start, end;
    uint32_t isFrameOpen;
};
struct GrCmdSetHazeHeight : GrCommandOf<GrOp::kSetHazeHeight> {
    float low, high;
    uint32_t isFrameOpen;
};
struct GrCmdIme : GrCommandOf<GrOp::kIme> {
    GrImeOperation operation;
    UserWord first, second;  // `first` isn't used; GrImeOperation explains `second`
};
struct GrCmdCreateDevice : GrCommandOf<GrOp::kCreateDevice> {
    uint32_t adapter;
    const struct GrDdiCallbacks* callbacks;
};
struct GrCmdResetDevice : GrCommandOf<GrOp::kResetDevice> {};
struct GrCmdPerfHud : GrCommandOf<GrOp::kPerfHud> {
    uint32_t isOn;
};
struct GrCmdEndFrame : GrCommandOf<GrOp::kEndFrame> {
    uint32_t skipPresent;  // set for the frame after a reset, which isn't shown
};
struct GrPixels {
    void* data;  // null: the picture can't be read
    ImgFormat format;
    ImgSize size;
    uint32_t pitch;  // bytes from row to row
};
struct GrCmdReadBackBuffer : GrCommandOf<GrOp::kReadBackBuffer> {
    void (*copy)(const GrPixels& to, const GrPixels& from);
    GrPixels to;
};
struct GrCmdApplySettings : GrCommandOf<GrOp::kApplySettings> {
    uint32_t changed;  // GrDeviceDirtyFlags
};
struct GrCmdSetRenderTarget : GrCommandOf<GrOp::kSetRenderTarget> {
    GrTextureId texture;  // none: the back buffer
    uint32_t hasDepth;
};
struct GrCmdSetViewport : GrCommandOf<GrOp::kSetViewport> {
    GrRect fractions;  // of the target's size; y counts upward from its bottom edge
    uint32_t isFrameOpen;
};

// A batch: this header, then records of kinds 22 to 25.
struct GrCmdDrawBatch : GrCommandOf<GrOp::kDrawBatch> {
    uint32_t totalBytes;  // of the header and these records
};
struct GrCmdBatchTextureSet : GrCommandOf<GrOp::kBatchTextureSet> {
    GrTextureSetId set;
    float depth;  // where the nearest part with these textures is; 1: at the far plane
};
struct GrCmdBatchMaterial : GrCommandOf<GrOp::kBatchMaterial> {
    GrMaterialDescId material;
    uint32_t descFlags;  // GrMaterialDescFlags
};
struct GrDraw {
    GrModelId model;
    uint32_t part;
    GrViewId view;
    uint32_t materialFlags;  // GrMaterialFlags
    GrArgb color;
    uint32_t reorderGroup;  // within a group, the back-end may change the order of drawing
    uint32_t lightMask;     // a bit for each slot with a light that shines on the part
};
struct GrCmdBatchDrawDynamic : GrCommandOf<GrOp::kBatchDrawDynamic> {
    GrDraw draw;
    GrDynGeometryId geometry;
};
struct GrCmdBatchDrawGeoset : GrCommandOf<GrOp::kBatchDrawGeoset> {
    GrDraw draw;
    GrGeosetId geoset;
    GrVerticesId vertices;
};

// GrCmdQueryAdapter and GrCmdEnumMode need no device.
struct GrCmdQueryAdapter : GrCommandOf<GrOp::kQueryAdapter> {
    uint32_t adapter;
    uint32_t capacity;
    char16_t* description;  // `description`, `caps` and `videoMemory` may each be null
    uint32_t* caps;
    uint32_t* videoMemory;
};
struct GrCmdEnumMode : GrCommandOf<GrOp::kEnumMode> {
    uint32_t adapter;
    uint32_t index;
    GrDisplayMode* mode;
};

struct GrCmdReleaseObject : GrCommandOf<GrOp::kReleaseObject> {
    GrIdType type;
    uint32_t id;
};
struct GrBgr {
    float b, g, r;
};
struct GrCmdSetLight : GrCommandOf<GrOp::kSetLight> {
    uint32_t slot;
    uint32_t isPoint;
    GrBgr diffuse;
    GrBgr ambient;
    Vec3 place;  // position of a point light, direction of a directional light
    float nearRange, farRange;
};
struct GrCmdPerfSample : GrCommandOf<GrOp::kPerfSample> {
    GrPerfGraphId graph;
    uint32_t count;  // how many floats follow
};
struct GrCmdPrepareMaterial : GrCommandOf<GrOp::kPrepareMaterial> {
    GrMaterialDescId material;
};
struct GrCmdMarkTextures : GrCommandOf<GrOp::kMarkTextures> {
    uint32_t count;  // how many words follow; together they have a bit for each texture id
};
struct GrCmdUpdateTexture : GrCommandOf<GrOp::kUpdateTexture> {
    GrTextureId texture;
    int32_t left, top, right, bottom;
};

// The data that follows a record of variable length.
template <class T, class Command>
T* GrTail(Command& command) {
    return reinterpret_cast<T*>(&command + 1);
}
template <class T, class Command>
const T* GrTail(const Command& command) {
    return reinterpret_cast<const T*>(&command + 1);
}

// Writes a buffer. To change a record later, keep its Offset, because the next Add may move the records.
class GrCommandBuffer {
public:
    template <class Command>
    Command& Add(size_t tailBytes = 0) {
        uint32_t size = uint32_t((sizeof(Command) + tailBytes + 7) & ~size_t{7});
        uint32_t offset = m_bytes.Count();
        m_bytes.SetCount(offset + size);
        auto* command = new (m_bytes.Data() + offset) Command{};
        command->size = size;
        command->op = Command::kOp;
        return *command;
    }
    // Adds a command that was filled in elsewhere. Its size and kind needn't be set.
    template <class Command>
    void AddCopy(const Command& filled) {
        auto& command = Add<Command>();
        const GrCommand head = command;
        command = filled;
        static_cast<GrCommand&>(command) = head;
    }
    void Append(std::span<const uint8_t> records) { m_bytes.Append(records); }
    uint32_t Offset() const { return m_bytes.Count(); }
    template <class Command>
    Command& At(uint32_t offset) {
        return *reinterpret_cast<Command*>(&m_bytes[offset]);
    }
    void Clear() { m_bytes.Clear(); }
    std::span<const uint8_t> Bytes() const { return {m_bytes.Data(), m_bytes.Count()}; }

private:
    Array<uint8_t> m_bytes = Array<uint8_t>(65536);
};

// The function that a back-end registers: runs a buffer for a device, and returns the result of the last record.
using GrDdiExecute = GrDdiResult (*)(GrDeviceId device, std::span<const uint8_t> commands);

// Casts a record to the type `Command`, and checks that it has this type.
template <class Command>
const Command& GrAs(const GrCommand& command) {
    EdCheck(command.op == Command::kOp && command.size >= sizeof(Command));
    return static_cast<const Command&>(command);
}
