// Vertices and indices on the device, in a few large buffers. Geosets are written once and kept; dynamic geometry is
// written again for each frame.
#pragma once

#include <memory>

#include "Base/rtl/List.h"
#include "Base/rtl/Pool.h"
#include "Engine/Dx/DxFvf.h"
#include "Engine/Graphics/GrCommand.h"
#include "Host/D3D/Direct3D.h"

struct DxDevice;
struct DxBufferBlock;

// A part of a buffer, for one run of vertices or of indices.
struct DxBufferAlloc {
    DxBufferBlock* owner = nullptr;  // null: the content is lost and has to be written again
    DxFvf format = 0;                // 0: indices
    uint32_t offset = 0, size = 0;   // in bytes
    uint32_t span = 0;               // size, plus the gap in front that aligns the offset to the stride
    uint32_t stride = 0;
    Link<DxBufferAlloc> inBlock, inReleases;
};

struct DxBufferBlock {
    DxBufferBlock(D3DPtr<IDirect3DBuffer> made, uint32_t bytes, bool isIndices, bool isForFrame)
        : buffer(std::move(made)), size(bytes), holdsIndices(isIndices), isPerFrame(isForFrame) {}

    D3DPtr<IDirect3DBuffer> buffer;
    uint32_t size;
    bool holdsIndices;
    bool isPerFrame;
    uint32_t filled = 0;                 // where the free part of the block begins, in bytes
    uint32_t liveBytes = 0;              // of the filled part, what belongs to allocations that still exist
    uint32_t lastUse = 0, lastLock = 0;  // frame numbers
    List<DxBufferAlloc, &DxBufferAlloc::inBlock> allocs;
    Link<DxBufferBlock> inAll, inShared;
};

struct DxBufferAllocator {
    ~DxBufferAllocator();

    Pool<DxBufferAlloc> pool;
    List<DxBufferAlloc, &DxBufferAlloc::inReleases> releases;  // freed at the end of the frame
    List<DxBufferBlock, &DxBufferBlock::inAll> blocks;         // the least recently used first
    // Blocks that hold several allocations.
    List<DxBufferBlock, &DxBufferBlock::inShared> sharedVertices, sharedIndices;
    uint32_t frame = 1;  // never 0, which means "not locked yet"
};

// The device's copies of the graphics layer's geosets, by id.
struct DxBuffers {
    struct Indices {
        DxBufferAlloc* alloc;
        uint32_t vertexCount;
    };
    struct Vertices {
        GrFvf sourceFormat;  // of the geoset's own vertices; 0: not known yet
        struct Copy {
            GrFvf format;
            DxBufferAlloc* alloc;
        };
        Array<Copy> copies;  // a copy in each vertex format that a material has needed
    };
    std::unique_ptr<DxBufferAllocator> allocator;
    Array<Indices> indices = Array<Indices>(64);
    Array<Vertices> vertices = Array<Vertices>(64);
    DxBufferBlock* boundVertices = nullptr;
    uint32_t boundStride = 0;
};

// Both functions return null if the driver can't create a buffer. They are called again when the geometry is next
// drawn.
DxBufferAlloc* DxBufferAllocIndices(DxDevice& device, uint32_t count, bool isPerFrame);
DxBufferAlloc* DxBufferAllocVertices(DxDevice& device, DxFvf format, uint32_t stride, uint32_t count, bool isPerFrame);
void* DxBufferLock(DxDevice& device, DxBufferAlloc& alloc);  // null: the driver failed
void DxBufferUnlock(DxBufferAlloc& alloc);
// Releases the allocation at the end of the frame, because the device may still draw from it until then.
void DxBufferReleaseAfterFrame(DxDevice& device, DxBufferAlloc& alloc);

struct DxBufferRange {
    uint32_t first, count;
};
DxBufferRange DxBufferGetRange(const DxBufferAlloc& alloc);
void DxBufferBindVertices(DxDevice& device, DxBufferAlloc& alloc);
void DxBufferUnbindVertices(DxDevice& device);
void DxBufferTouch(DxDevice& device, DxBufferBlock& block);  // marks the block as used in this frame

// A draw record's geometry, ready on the device.
struct DxGeometry {
    DxBufferAlloc* vertices = nullptr;  // null: the geometry can't be drawn now
    DxBufferAlloc* indices = nullptr;   // null: every three vertices are a triangle
    uint32_t vertexCount = 0;
    DxFvf format = 0;
    bool isInWorldSpace = false;  // the vertices are already transformed by the model's matrices
};
DxGeometry DxBufferUploadGeoset(DxDevice& device, uint32_t descFlags, const GrCmdBatchDrawGeoset& command);
DxGeometry DxBufferUploadDynamic(DxDevice& device, const GrCmdBatchDrawDynamic& command);
void DxBufferReleaseIndices(DxDevice& device, uint32_t geosetId);
void DxBufferReleaseVertices(DxDevice& device, uint32_t verticesId);

void DxBufferEndFrame(DxDevice& device);
void DxBufferDestroyAll(DxDevice& device);
