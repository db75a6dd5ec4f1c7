// What a character says. The sound follows the character, and may move its lips.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Sound/Sound.h"
#include "View/Char/CharTimers.h"

class CharVoice {
public:
    explicit CharVoice(AvCharView& view) : m_view(view) {}

    // Does nothing while the character is still speaking. With kSndMetered, its lips move.
    void SayUnlessSpeaking(uint32_t file, uint32_t soundFlags);
    void MoveLipsWith(HSound sound);  // the caller still owns `sound`
    void StopSpeech();                // also stops the sound
    void Update();

private:
    AvCharView& m_view;
    Owned<HSound> m_sound;   // from SayUnlessSpeaking
    Owned<HSound> m_speech;  // the sound that moves the lips; may be the same
};
