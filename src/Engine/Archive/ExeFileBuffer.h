// File contents in memory. All who read, write or keep them share one buffer, and hold references to it.
#pragma once

#include <atomic>
#include <utility>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Mem.h"

constexpr uint32_t kExeFileMostBytes = 0x7FFF0000;  // about the largest block that the heap gives out

// A reference to an object that counts its references. The last reference deletes the object.
template <class T>
class ExeFileRef {
public:
    ExeFileRef() = default;
    ExeFileRef(T* object) : m_object(object) {
        if (object) ++object->references;
    }
    ExeFileRef(const ExeFileRef& other) : ExeFileRef(other.m_object) {}
    ExeFileRef(ExeFileRef&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    ExeFileRef& operator=(ExeFileRef other) noexcept {
        std::swap(m_object, other.m_object);
        return *this;
    }
    ~ExeFileRef() {
        if (m_object && --m_object->references == 0) delete m_object;
    }

    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    T* Get() const { return m_object; }
    explicit operator bool() const { return m_object != nullptr; }

private:
    T* m_object = nullptr;
};

struct alignas(std::max_align_t) ExeFileBuffer {
    static ExeFileRef<ExeFileBuffer> Create(uint32_t length, uint32_t tailRecordsLength = 0) {
        return new (length) ExeFileBuffer(length, tailRecordsLength);
    }
    static ExeFileRef<ExeFileBuffer> CreateCopy(const void* data, uint32_t length) {
        ExeFileRef<ExeFileBuffer> buffer = Create(length);
        MemCopy(buffer->Data(), data, length);
        return buffer;
    }
    // Returns the buffer to which a pointer from Data belongs.
    static ExeFileBuffer* Of(const void* data) {
        auto* buffer = static_cast<ExeFileBuffer*>(const_cast<void*>(data)) - 1;
        EdCheck(data && buffer->mark == kMark && buffer->references > 0);
        return buffer;
    }

    uint8_t* Data() { return reinterpret_cast<uint8_t*>(this + 1); }  // two zero bytes follow, to end a text

    // Marks the contents as damaged, and empties them.
    void EmptyAndFail() {
        hasFailed = true;
        length = tailRecordsLength = 0;
        MemZero(Data(), sizeof(char16_t));
    }

    static void operator delete(void* block) { MemFree(block); }

    std::atomic<uint32_t> references = 0;
    uint32_t length;
    uint32_t tailRecordsLength;  // how many of the bytes are an archive's tail records (ArchiveFormat.h)
    bool hasFailed = false;
    uint32_t readKey = 0;        // the request that is reading the contents; 0: none
    uint32_t expectedCheck = 0;  // the CRC-32 that the contents should have; 0: not known

private:
    static constexpr uint32_t kMark = 0x46427546;  // tells Of that a pointer belongs to a buffer

    ExeFileBuffer(uint32_t length, uint32_t tailRecordsLength) : length(length), tailRecordsLength(tailRecordsLength) {
        MemZero(Data() + length, sizeof(char16_t));
    }
    static void* operator new(size_t size, uint32_t length) { return MemAlloc(size + length + sizeof(char16_t)); }

    uint32_t mark = kMark;
};
