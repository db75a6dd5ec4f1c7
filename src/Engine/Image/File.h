// Helpers for picture files. Files aren't trusted: nothing is read beyond their end, and no size is used before it is
// checked.
#pragma once

#include "Engine/Image/Blitter.h"

constexpr bool ImgFileHas(ImgBytes file, uint64_t offset, uint64_t size) {
    return offset <= file.size() && size <= file.size() - offset;
}

// Returns the value at `offset`. Bytes beyond the end of the file count as 0.
template <class T>
T ImgReadAt(ImgBytes file, uint64_t offset) {
    T value = {};
    if (ImgFileHas(file, offset, sizeof value))
        value = ImgLoad<T>(file.data() + offset);
    else if (offset < file.size())
        std::memcpy(&value, file.data() + offset, file.size() - offset);
    return value;
}

// Reads coded pixels byte by byte. If they end early, it returns zeros.
class ImgByteReader {
public:
    explicit ImgByteReader(ImgBytes bytes) : m_at(bytes.data()), m_end(m_at + bytes.size()) {}
    uint8_t Read() { return m_at < m_end ? *m_at++ : 0; }
    void Read(uint8_t* to, size_t count) {
        size_t present = std::min(count, size_t(m_end - m_at));
        MemCopy(to, m_at, present);
        MemZero(to + present, count - present);
        m_at += present;
    }
    void Skip(size_t count) { m_at += std::min(count, size_t(m_end - m_at)); }

private:
    const uint8_t* m_at;
    const uint8_t* m_end;
};

// Whether a picture of this size can be loaded. It must have pixels, and all its levels must fit into memory, even
// after a conversion.
bool ImgFileAcceptsSize(ImgSize size);

// Texture files name each format with blocks by four letters, from "DXT1" to "DXTN". These are the last letters, in the
// order of ImgFormat.
constexpr char kDxtLetters[] = "12345ALN";
ImgFormat ImgFileFindDxt(uint32_t name);  // kImgNoFormat: there is none
constexpr uint32_t ImgFileDxtName(ImgFormat format) {
    return 'D' | 'X' << 8 | 'T' << 16 | uint32_t(kDxtLetters[format - kImgDxt1]) << 24;
}

template <class T>
void ImgAppend(Array<uint8_t>& file, T value) {
    uint8_t bytes[sizeof value];
    ImgStore(bytes, value);
    file.Append(bytes, sizeof value);
}
