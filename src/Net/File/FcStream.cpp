#include "Net/File/FcStream.h"

#include <cstddef>

#include "Platform/ExeSocket.h"

namespace {

constexpr uint32_t kMaxMessage = sizeof(FcMessageHeader) + 32768;
constexpr uint32_t kMaxInPlace = kSocketPacketBytes;  // longer messages may not fit into the socket's buffer
constexpr uint32_t kMaxFile = 63 << 20;

}  // namespace

FcStream::Event FcStream::Next(ByteCursor& data, FcMessage& message) {
    if (m_largeMessageSize == 0) {
        FcMessageHeader header;
        ByteCursor rest = data;
        if (!ByteCursorTake(rest, header)) return Event::kNeedsMore;
        if (header.sequence == uint8_t(m_sequence + 1)) {
            ++m_sequence;
            return Event::kSequenceAnswered;  // the next call returns the message itself
        }
        if (header.sequence != m_sequence) return Event::kBroken;
        if (header.size < sizeof header || header.size > kMaxMessage) return Event::kBroken;
        if (header.size <= kMaxInPlace) {
            if (data.size() < header.size) return Event::kNeedsMore;
            message = {header.type, data.subspan(sizeof header, header.size - sizeof header)};
            data = data.subspan(header.size);
            return Event::kMessage;
        }
        m_largeMessageSize = header.size;
        m_large.Clear();
        m_large.Reserve(kMaxMessage);  // also for later messages
    }
    size_t added = std::min<size_t>(data.size(), m_largeMessageSize - m_large.Count());
    m_large.Append(data.first(added));
    data = data.subspan(added);
    if (m_large.Count() < m_largeMessageSize) return Event::kNeedsMore;
    m_largeMessageSize = 0;
    ByteCursor whole = {m_large.Data(), m_large.Count()};
    message = {whole[offsetof(FcMessageHeader, type)], whole.subspan(sizeof(FcMessageHeader))};
    return Event::kMessage;
}

bool FcDownload::IsPlausible() const {
    return fileId && size > 0 && size <= kMaxFile && packedSize > 0 && packedSize <= kMaxFile;
}

bool FcDownload::Start(ByteCursor body) {
    for (uint32_t* field : {&fileId, &size, &packedSize, &checksum})
        if (!ByteCursorTake(body, *field)) return false;
    if (!IsPlausible()) return false;
    data.Free();
    data.Reserve(packedSize);
    return true;
}

bool FcDownload::Add(ByteCursor body) {
    if (body.empty() || body.size() > packedSize - data.Count()) return false;
    data.Append(body);
    return true;
}
