// A message in a UiFrameQueue. It fades in when its text has arrived and its turn has come, stays for a while, and
// fades out.
#pragma once

#include "Ui/Game/Common/GmParts.h"
#include "Ui/Widgets/UiFrameQueue.h"

// Asks the queue that `child` is in, and returns its answer.
inline bool GmGetQueueAnswer(HFrame child, UiQueuedNotify question) {
    uint32_t answer = 0;
    FrameNotifyParent(child, question, nullptr, &answer);
    return answer;
}

template <class Window = GmStackedWindow>
class GmMessageInQueue : public Window {
protected:
    using Window::Frame;
    virtual float Begin(float readingSeconds) = 0;  // returns how many seconds the message stays

    void ShowWhenTurnComes(float readingSeconds) {
        if (m_readingSeconds) return;  // only the language has changed
        m_readingSeconds = readingSeconds;
        if (GmGetQueueAnswer(Frame(), kUiQueuedAsksTurn)) Show();
    }
    void End() {
        FadeOut();
        FrameNotifyParent(Frame(), kUiQueuedMakesRoom);
    }
    bool OnMessage(uint32_t code, void*, void* result) override {
        if (code == UiQueuedShow && m_readingSeconds) Show();
        if (code == kUiQueuedRemove) {
            FrameData<uint32_t>(result) = 0;  // the queue doesn't have to destroy it
            FadeOut();
        }
        return true;
    }
    void OnTimer(const FrTimer&) override { End(); }

private:
    static constexpr float kFadeSeconds = 1;

    void Show() {
        FrameFadeIn(Frame(), kFadeSeconds);
        GmRestartTimer(Frame(), 0, Begin(m_readingSeconds));
    }
    void FadeOut() const {
        FrameKillTimer(Frame(), 0);
        FrameFadeOutAndDestroy(Frame(), kFadeSeconds);
    }

    float m_readingSeconds = 0;
};
