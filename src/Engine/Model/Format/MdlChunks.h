// The chunks of a model file, which stay readable as long as the MdlChunks object exists. There are none if the file is
// of another kind.
#pragma once

#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Riff.h"
#include "Engine/Archive/File.h"
#include "Engine/Model/Format/MdlFormat.h"

// The contents of a file, for as long as this object exists. They are empty if there is no file.
class MdlFileContents {
public:
    explicit MdlFileContents(HFile file)
        : m_file(HandleDuplicate(file)), m_data(file ? FileGetData(file, m_size) : nullptr) {}
    MdlFileContents(const MdlFileContents&) = delete;
    ~MdlFileContents() {
        if (m_file) FileReleaseData(m_file, m_data);
        HandleCloseSafe(m_file);
    }
    ByteCursor Bytes() const { return {static_cast<const uint8_t*>(m_data), m_data ? m_size : 0}; }

private:
    HFile m_file;
    uint32_t m_size = 0;
    const void* m_data;
};

class MdlChunks {
public:
    explicit MdlChunks(HFile file) : m_contents(file) { Open(m_contents.Bytes()); }
    explicit MdlChunks(ByteCursor bytes) : m_contents(nullptr) { Open(bytes); }  // `bytes` must outlive this object
    MdlChunks(const MdlChunks&) = delete;
    ~MdlChunks() { HandleCloseSafe(m_riff); }

    bool IsFileEmpty() const { return m_isFileEmpty; }
    bool IsModelFile() const { return m_riff; }
    uint32_t FileType() const { return m_fileType; }
    ByteCursor operator[](MdlChunk id) const { return m_riff ? RiffGetChunk(m_riff, id) : ByteCursor(); }

private:
    void Open(ByteCursor bytes) {
        m_isFileEmpty = bytes.empty();
        m_fileType = RiffGetType(bytes);
        if (m_fileType == kRiffModel || m_fileType == kRiffModelWithImpostor) m_riff = RiffOpen(kRiffInPlace, bytes);
    }

    MdlFileContents m_contents;
    bool m_isFileEmpty;
    uint32_t m_fileType;
    HRiff m_riff = nullptr;
};
