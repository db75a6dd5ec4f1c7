#include "Net/File/FcConnection.h"

#include <algorithm>
#include <utility>

#include "Base/rtl/Assign.h"
#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Time.h"

namespace {

enum MessageType : uint8_t { kRequest = 3, kReceived = 7, kKeepAlive = 8, kCancelMarker = 15, kWindow = 16 };

constexpr uint32_t kMinWindow = 512;
constexpr uint32_t kMaxWindow = 32768;
constexpr uint32_t kWindowSetting = 4;  // begins every kWindow message
constexpr uint32_t kAnswersInARow = 4;

void Append(Array<uint8_t>& out, uint8_t sequence, MessageType type, std::span<const uint32_t> words) {
    FcMessageHeader header = {sequence, type, uint16_t(sizeof header + words.size_bytes())};
    out.Append(ByteCursorOf(header));
    out.Append(reinterpret_cast<const uint8_t*>(words.data()), uint32_t(words.size_bytes()));
}

void Send(ExeSocket* socket, uint8_t sequence, MessageType type, std::initializer_list<uint32_t> words) {
    Array<uint8_t> out;
    Append(out, sequence, type, words);
    SocketSend(socket, out.Data(), out.Count());
}

}  // namespace

void FcReceiveWindow::OnAnswer(uint32_t ms) {
    bool isFast = ms <= m_targetMs;
    bool isSlow = ms >= 2 * m_targetMs;
    const bool isInBetween = !isFast && !isSlow;
    const bool endsRow = isFast ? m_slowInARow > 0 : m_fastInARow > 0;
    if (isInBetween || endsRow) {
        m_fastInARow = m_slowInARow = 0;  // this answer doesn't begin the next row
        return;
    }
    uint32_t& inARow = isFast ? m_fastInARow : m_slowInARow;
    if (++inARow < kAnswersInARow) return;
    m_size = isFast ? std::min(2 * m_size, kMaxWindow) : std::max(m_size / 2, kMinWindow);
    m_fastInARow = m_slowInARow = 0;
}

FcConnection::FcConnection(ExeSocket* socket) : socket(socket), lastReceived(ExeTimeMs()), lastActive(lastReceived) {}

void FcConnection::SendRequests(std::span<const FcFileRequest> files) {
    AdvanceSequenceIfAnswered();
    Array<uint8_t> out;
    if (uint32_t size = std::exchange(m_unconfirmed, 0)) Append(out, m_sequence, kReceived, {&size, 1});
    Array<uint32_t> words;
    for (const FcFileRequest& file : files) {
        words.Add(file.fileId);
        words.Add(file.olderId);
    }
    Append(out, m_sequence, kRequest, {words.Data(), words.Count()});
    SocketSend(socket, out.Data(), out.Count());
}

void FcConnection::SendCancelMarker() { Send(socket, m_sequence, kCancelMarker, {}); }

void FcConnection::SendKeepAlive() {
    Send(socket, m_sequence, kKeepAlive, {});
    lastActive = ExeTimeMs();
}

void FcConnection::SetMode(bool sparesLine) {
    m_sparesLine = sparesLine;
    AnnounceWindow();
}

void FcConnection::AdjustWindow() {
    Window().OnAnswer(ExeTimeMs() - m_sequenceTime);
    AnnounceWindow();
}

void FcConnection::ConfirmIfNeeded(bool hasAllFiles) {
    if (!hasAllFiles) {
        if (m_unconfirmed < Window().Size()) return;
        AdvanceSequenceIfAnswered();  // measures how soon more data comes; after the last file, there is none
    }
    const uint32_t received = std::exchange(m_unconfirmed, 0);
    Send(socket, m_sequence, kReceived, {received});
}

// Begins a new sequence number, unless the server hasn't answered the latest one yet.
void FcConnection::AdvanceSequenceIfAnswered() {
    if (m_sequence != stream.AnsweredSequence()) return;
    ++m_sequence;
    m_sequenceTime = ExeTimeMs();
}

void FcConnection::AnnounceWindow() {
    uint32_t size = Window().Size();
    if (Assign(m_announcedWindow, size)) Send(socket, m_sequence, kWindow, {kWindowSetting, size});
}
