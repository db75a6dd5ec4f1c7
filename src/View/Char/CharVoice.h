// What a character says. The sound goes where it goes, and may move its lips.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Sound/Sound.h"
#include "View/Char/CharTriggers.h"

class CharVoice {
public:
    explicit CharVoice(AvCharView& view) : m_view(view) {}

    void Say(uint32_t file, uint32_t soundFlags);  // unless it is still speaking. With kSndMetered its lips move
    void AttachSpeech(HSound sound);               // it takes a handle of its own
    void DetachSpeech();                           // and silences it
    void Update();

private:
    AvCharView& m_view;
    Owned<HSound> m_sound, m_speech;
};
