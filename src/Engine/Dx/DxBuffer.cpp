#include "Engine/Dx/DxBuffer.h"

#include "Engine/Dx/DxDev.h"

namespace {

constexpr uint32_t kIdleFrames = 600;  // a block that is unused for longer is destroyed

DxBufferBlock* CreateBlock(DxDevice& device, uint32_t size, bool isIndices, bool isPerFrame) {
    IDirect3DDevice& direct3D = *device.direct3D;
    uint32_t usage = D3DUSAGE_WRITEONLY | D3DUSAGE_DYNAMIC;
    if (device.hasSoftwareVertices) usage |= D3DUSAGE_SOFTWAREPROCESSING;
    IDirect3DBuffer* buffer = nullptr;
    D3DResult result = E_FAIL;
    // Tries video memory twice: after a failure, EvictManagedResources makes room there.
    for (D3DPool pool : {D3DPOOL_DEFAULT, D3DPOOL_DEFAULT, D3DPOOL_SYSTEMMEM}) {
        result = isIndices ? direct3D.CreateIndexBuffer(size, usage, pool, buffer)
                           : direct3D.CreateVertexBuffer(size, usage, pool, buffer);
        if (!D3DFailed(result) || result == D3DERR_DRIVERINTERNALERROR) break;
        direct3D.EvictManagedResources();
    }
    if (result == E_OUTOFMEMORY) MemOutOfMemory(__FILE__, __LINE__);
    if (result == D3DERR_DRIVERINTERNALERROR) DxDeviceRequestReset(device);
    if (D3DFailed(result)) return nullptr;
    auto* block = new DxBufferBlock(D3DPtr<IDirect3DBuffer>(buffer), size, isIndices, isPerFrame);
    block->lastUse = device.buffers.allocator->frame;
    device.buffers.allocator->blocks.InsertLast(block);
    return block;
}

void OrphanAllocs(DxBufferBlock& block) {
    for (DxBufferAlloc* alloc : block.allocs) alloc->owner = nullptr;
    block.allocs.Clear();
    block.filled = block.liveBytes = 0;
}

void DestroyBlock(DxBufferBlock* block) {
    OrphanAllocs(*block);
    delete block;
}

// The gap before the next allocation, which must start at a multiple of its stride.
uint32_t PaddingFor(const DxBufferBlock& block, uint32_t stride) { return (stride - block.filled % stride) % stride; }

DxBufferBlock* FindBlock(DxDevice& device, const DxBufferAlloc& wanted, bool isPerFrame) {
    const bool isIndices = wanted.format == 0;
    const uint32_t sharedSize = device.backEnd.sharedBufferSize;
    // Large allocations get a block of their own, because they would leave little of a shared one.
    if (wanted.size >= sharedSize * 2 / 3) return CreateBlock(device, wanted.size, isIndices, isPerFrame);
    DxBufferAllocator& allocator = *device.buffers.allocator;
    auto& shared = isIndices ? allocator.sharedIndices : allocator.sharedVertices;
    for (DxBufferBlock* block : shared)
        if (block->isPerFrame == isPerFrame &&
            block->size - block->filled >= wanted.size + PaddingFor(*block, wanted.stride))
            return block;
    DxBufferBlock* block = CreateBlock(device, sharedSize, isIndices, isPerFrame);
    if (block) shared.InsertFirst(block);
    return block;
}

DxBufferAlloc* Alloc(DxDevice& device, DxFvf format, uint32_t stride, uint32_t count, bool isPerFrame) {
    DxBuffers& buffers = device.buffers;
    if (!buffers.allocator) buffers.allocator = std::make_unique<DxBufferAllocator>();
    DxBufferAlloc* alloc = buffers.allocator->pool.Alloc();
    alloc->format = format;
    alloc->stride = stride;
    alloc->size = count * stride;
    DxBufferBlock* block = FindBlock(device, *alloc, isPerFrame);
    if (!block) {
        buffers.allocator->pool.Free(alloc);
        return nullptr;
    }
    uint32_t padding = PaddingFor(*block, stride);
    alloc->owner = block;
    alloc->offset = block->filled + padding;
    alloc->span = padding + alloc->size;
    block->filled += alloc->span;
    block->liveBytes += alloc->span;
    block->allocs.InsertLast(alloc);
    if (isPerFrame) buffers.allocator->releases.InsertLast(alloc);
    return alloc;
}

void FreeAlloc(DxBufferAllocator& allocator, DxBufferAlloc* alloc) {
    if (DxBufferBlock* block = alloc->owner) {
        const bool isShared = block->inShared.IsLinked();
        if (isShared)
            block->liveBytes -= alloc->span;  // the space is free again once the whole block is emptied
        else
            DestroyBlock(block);
    }
    allocator.pool.Free(alloc);
}

// Whether a block is nearly full, but most of its allocations no longer exist.
bool IsSparse(const DxBufferBlock& block) {
    return block.filled > 3 * (block.size / 4) && block.liveBytes < block.size / 4;
}

}  // namespace

DxBufferAllocator::~DxBufferAllocator() {
    while (DxBufferBlock* block = blocks.First()) DestroyBlock(block);
}

DxBufferAlloc* DxBufferAllocIndices(DxDevice& device, uint32_t count, bool isPerFrame) {
    return Alloc(device, 0, sizeof(uint16_t), count, isPerFrame);
}
DxBufferAlloc* DxBufferAllocVertices(DxDevice& device, DxFvf format, uint32_t stride, uint32_t count, bool isPerFrame) {
    EdCheck(format != 0);
    return Alloc(device, format, stride, count, isPerFrame);
}

void* DxBufferLock(DxDevice& device, DxBufferAlloc& alloc) {
    DxBufferBlock& block = *alloc.owner;
    const uint32_t frame = device.buffers.allocator->frame;
    // For the first lock in a frame, the driver may provide new memory, while the old one is still being drawn.
    const bool isRefilled = block.isPerFrame && block.lastLock != frame;
    uint32_t flags = 0;
    if (!(device.adapter.quirks & kDxPlainLocks))
        flags = D3DLOCK_NOSYSLOCK | (isRefilled ? D3DLOCK_DISCARD : D3DLOCK_NOOVERWRITE);
    void* bytes = nullptr;
    D3DResult result = block.buffer->Lock(alloc.offset, alloc.size, bytes, flags);
    if (result == D3DERR_DRIVERINTERNALERROR) DxDeviceRequestReset(device);
    if (D3DFailed(result)) return nullptr;
    block.lastLock = frame;
    return bytes;
}
void DxBufferUnlock(DxBufferAlloc& alloc) { alloc.owner->buffer->Unlock(); }

void DxBufferReleaseAfterFrame(DxDevice& device, DxBufferAlloc& alloc) {
    device.buffers.allocator->releases.InsertLast(&alloc);
}

DxBufferRange DxBufferGetRange(const DxBufferAlloc& alloc) {
    EdCheck(alloc.offset % alloc.stride == 0 && alloc.size % alloc.stride == 0);
    return {alloc.offset / alloc.stride, alloc.size / alloc.stride};
}

void DxBufferTouch(DxDevice& device, DxBufferBlock& block) {
    DxBufferAllocator& allocator = *device.buffers.allocator;
    block.lastUse = allocator.frame;
    allocator.blocks.InsertLast(&block);
}

void DxBufferBindVertices(DxDevice& device, DxBufferAlloc& alloc) {
    DxBuffers& buffers = device.buffers;
    EdCheck(alloc.owner && alloc.format);
    DxBufferTouch(device, *alloc.owner);
    if (buffers.boundVertices == alloc.owner && buffers.boundStride == alloc.stride) return;
    DxAssertOk(device.direct3D->SetStreamSource(alloc.owner->buffer.get(), alloc.stride));
    buffers.boundVertices = alloc.owner;
    buffers.boundStride = alloc.stride;
}

void DxBufferUnbindVertices(DxDevice& device) {
    DxAssertOk(device.direct3D->SetStreamSource(nullptr, 0));
    device.buffers.boundVertices = nullptr;
    device.buffers.boundStride = 0;
}

void DxBufferEndFrame(DxDevice& device) {
    DxBufferAllocator* allocator = device.buffers.allocator.get();
    if (!allocator) return;
    while (DxBufferAlloc* alloc = allocator->releases.First()) FreeAlloc(*allocator, alloc);
    for (DxBufferBlock* block : allocator->blocks) {
        if (allocator->frame - block->lastUse > kIdleFrames) {
            DestroyBlock(block);
        } else if (block->isPerFrame) {
            block->filled = block->liveBytes = 0;
        } else if (IsSparse(*block)) {
            // Empties a block that is mostly unused. Geometry that is still needed is uploaded again when it is next
            // drawn.
            OrphanAllocs(*block);
            void* bytes;  // not written: the lock only tells the device that the old content isn't needed
            if (!D3DFailed(block->buffer->Lock(0, 0, bytes, D3DLOCK_DISCARD))) block->buffer->Unlock();
        }
    }
    if (++allocator->frame == 0) allocator->frame = 1;
}

void DxBufferDestroyAll(DxDevice& device) {
    EdCheck(!device.batchView.isInBatch);
    device.buffers = {};
}
