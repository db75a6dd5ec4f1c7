#include "Net/Client/GcMotd.h"

#include "Base/compress/CmpIo.h"
#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"
#include "Engine/Archive/File.h"
#include "Net/Client/GcLogin.h"
#include "Net/Client/GcTransaction.h"

namespace {

constexpr uint32_t kFile = 10;
constexpr uint32_t kMaxSize = 0x8000;

struct Header {
    uint32_t size;
    uint32_t crc;
};

HFile s_file = nullptr;  // opened at the start, and closed when its checksum is known
uint32_t s_crc = 0;
int32_t s_state = -1;  // see GcGetMotdState

bool Store(ByteCursor packed) {
    Header header;
    if (!ByteCursorTake(packed, header) || header.size > kMaxSize) return false;
    Array<uint8_t> text;
    text.SetCount(header.size);
    if (!CmpDecompress({text.Data(), text.Count()}, packed) || CrcCompute(0, text.Data(), text.Count()) != header.crc)
        return false;

    if (text.IsEmpty())
        FileArchiveRemoveId(nullptr, kFile);
    else
        FileSave(FileIdToName(kFile), text.Data(), text.Count());
    s_crc = header.crc;
    return true;
}

}  // namespace

void GcMotdOpenFile() { s_file = FileOpenId(kFile, kFileRead); }
void GcMotdCloseFile() {
    HandleCloseSafe(s_file);
    s_file = nullptr;
}

uint32_t GcMotdGetCrc() {
    if (s_file) {
        uint32_t size;
        const void* data = FileGetData(s_file, size);
        s_crc = CrcCompute(0, data, size);
        FileReleaseData(s_file, data);
        GcMotdCloseFile();
    }
    return s_crc;
}

int32_t GcGetMotdState() { return s_state; }

void GcMotd::AddOrFinish(std::span<const uint8_t> piece) {
    if (!piece.empty()) {
        // The limit for unpacked data applies here, too, because packed data is never larger.
        if (m_packed.Count() + piece.size() > sizeof(Header) + kMaxSize) m_isTooLong = true;
        if (!m_isTooLong) m_packed.Append(piece);
        return;
    }
    bool isDamaged = m_isTooLong;
    // Without any data, the stored message is still the latest.
    if (!isDamaged && !m_packed.IsEmpty()) isDamaged = !Store({m_packed.Data(), m_packed.Count()});
    if (isDamaged) LogPrintf(kLogProblem, "The message of the day is damaged");
    m_packed.Free();
    m_isTooLong = false;
    s_state = 0;
    GcPostEvent(GcPosted::kMotdChanged, nullptr, 0);
}
