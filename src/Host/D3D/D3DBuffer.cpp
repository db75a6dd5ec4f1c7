#include "Host/D3D/D3DBuffer.h"

#include <cstring>
#include <utility>

D3DResult D3DBuffer::Create(uint32_t size, D3DPool pool, D3DRef<D3DBuffer>& buffer) {
    if (!size) return D3DERR_INVALIDCALL;
    D3DGlForgetErrors();
    auto made = D3DRef<D3DBuffer>::Take(new D3DBuffer(size, pool));
    if (glGetError() != GL_NO_ERROR) return E_OUTOFMEMORY;  // the game can't go on without its buffers, and ends
    buffer = std::move(made);
    return D3D_OK;
}

D3DBuffer::D3DBuffer(uint32_t size, D3DPool pool) : m_size(size), m_videoMemory(pool) {
    glGenBuffers(1, &m_name);
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_name);
    glBufferData(GL_COPY_WRITE_BUFFER, size, nullptr, GL_DYNAMIC_DRAW);
}

D3DBuffer::~D3DBuffer() { D3DGlDeleteBuffer(m_name); }

D3DResult D3DBuffer::Lock(uint32_t offset, uint32_t size, void*& bytes, uint32_t flags) {
    if (size == 0) size = m_size - std::min(offset, m_size);
    if (offset > m_size || size > m_size - offset) return D3DERR_INVALIDCALL;
    if (!m_waiting) m_waiting = std::make_unique_for_overwrite<uint8_t[]>(m_size);
    if (flags & D3DLOCK_DISCARD) m_isDiscarded = true;
    if (!(flags & (D3DLOCK_DISCARD | D3DLOCK_NOOVERWRITE))) m_waitsForDraws = true;
    if (!m_dirtyRanges.empty() && m_dirtyRanges.back().end == offset)
        m_dirtyRanges.back().end += size;
    else
        m_dirtyRanges.push_back({offset, offset + size});
    bytes = m_waiting.get() + offset;
    return D3D_OK;
}

GLuint D3DBuffer::UploadAndGetName() {
    if (!m_dirtyRanges.empty()) Upload();
    return m_name;
}

void D3DBuffer::Upload() {
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_name);
    // New memory for the buffer; earlier draws keep the old.
    if (std::exchange(m_isDiscarded, false)) glBufferData(GL_COPY_WRITE_BUFFER, m_size, nullptr, GL_DYNAMIC_DRAW);
    GLbitfield access = GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_RANGE_BIT;
    if (!m_waitsForDraws) access |= GL_MAP_UNSYNCHRONIZED_BIT;
    m_waitsForDraws = false;
    for (const Range& range : m_dirtyRanges) {
        GLsizeiptr size = range.end - range.start;
        void* mapped = glMapBufferRange(GL_COPY_WRITE_BUFFER, range.start, size, access);
        if (!mapped) continue;  // out of memory: this part keeps its old content
        std::memcpy(mapped, m_waiting.get() + range.start, size_t(size));
        glUnmapBuffer(GL_COPY_WRITE_BUFFER);
    }
    m_dirtyRanges.clear();
    m_waiting.reset();
}
