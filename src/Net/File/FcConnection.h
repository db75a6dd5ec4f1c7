// An open connection to a file server: what we send over it, and how much the server may send.
#pragma once

#include <span>

#include "Net/File/FcStream.h"
#include "Platform/ExeSocket.h"

// How many bytes of files a server may send before we confirm them. Four quick answers in a row double the window, four
// slow ones halve it.
class FcReceiveWindow {
public:
    FcReceiveWindow(uint32_t size, uint32_t targetMs) : m_size(size), m_targetMs(targetMs) {}
    void OnAnswer(uint32_t ms);
    uint32_t Size() const { return m_size; }

private:
    uint32_t m_size;
    uint32_t m_targetMs;
    uint32_t m_fastInARow = 0;
    uint32_t m_slowInARow = 0;
};

struct FcFileRequest {
    uint32_t fileId;
    uint32_t olderId;  // an older version in our archive, so that the server may send only the difference; 0: none
};

class FcConnection {
public:
    explicit FcConnection(ExeSocket* socket);

    void SendRequests(std::span<const FcFileRequest> files);
    void SendCancelMarker();  // cancels all earlier requests, except for the file that is being sent
    void SendKeepAlive();
    void SetMode(bool sparesLine);  // also tells the server how many unconfirmed bytes it may send
    void AdjustWindow();            // call this when the server has answered our latest sequence number
    // Received bytes are confirmed together with the next request. ConfirmIfNeeded does it earlier if the server has
    // used up its window, or if no more files are expected (`hasAllFiles`).
    void AddUnconfirmed(uint32_t size) { m_unconfirmed += size; }
    void ConfirmIfNeeded(bool hasAllFiles);

    ExeSocket* const socket;
    FcStream stream;
    bool isClosing = false;
    uint32_t clientProgramId = 0;
    uint32_t dependencyListId = 0;
    // Times in ms, from ExeTimeMs.
    uint32_t lastReceived;
    uint32_t lastActive;  // when something was received, or a keep-alive was sent

private:
    void AdvanceSequenceIfAnswered();
    void AnnounceWindow();
    FcReceiveWindow& Window() { return m_sparesLine ? m_sparingWindow : m_normalWindow; }

    // The server assumes this size until we announce another one.
    static constexpr uint32_t kDefaultWindow = 16384;

    uint8_t m_sequence = kFcFirstSequence;  // the sequence number of our messages
    uint32_t m_sequenceTime = 0;
    uint32_t m_unconfirmed = 0;
    FcReceiveWindow m_normalWindow{kDefaultWindow, 10000};
    FcReceiveWindow m_sparingWindow{512, 500};  // leaves most of the line to the game
    bool m_sparesLine = false;
    uint32_t m_announcedWindow = kDefaultWindow;
};
