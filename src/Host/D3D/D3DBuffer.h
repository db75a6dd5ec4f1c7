// Vertex and index buffers. New data waits in memory until the buffer is needed for drawing, because the game writes
// many small parts before it draws the first of them.
#pragma once

#include <memory>
#include <vector>

#include "Host/D3D/D3D9.h"
#include "Host/D3D/D3DCounted.h"

class D3DBuffer final : public D3DCounted<IDirect3DBuffer> {
public:
    static D3DResult Create(uint32_t size, D3DPool pool, D3DRef<D3DBuffer>& buffer);

    D3DResult Lock(uint32_t offset, uint32_t size, void*& bytes, uint32_t flags) override;
    D3DResult Unlock() override { return D3D_OK; }

    GLuint UploadAndGetName();

private:
    struct Range {
        uint32_t start, end;
    };

    D3DBuffer(uint32_t size, D3DPool pool);
    ~D3DBuffer() override;
    void Upload();

    uint32_t m_size;
    D3DVideoMemory m_videoMemory;
    GLuint m_name = 0;
    std::unique_ptr<uint8_t[]> m_waiting;  // as large as the buffer, but only m_dirtyRanges have data
    std::vector<Range> m_dirtyRanges;
    bool m_isDiscarded = false;    // the old content isn't needed any more
    bool m_waitsForDraws = false;  // earlier draws may still be reading the parts that we write
};
