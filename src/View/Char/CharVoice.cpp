#include "View/Char/CharVoice.h"

#include "Engine/Archive/File.h"
#include "View/Char/AvChar.h"

namespace {

constexpr uint32_t kLips = 866041874;  // a bone sequence in which the mouth opens

}  // namespace

void CharVoice::SayUnlessSpeaking(uint32_t file, uint32_t soundFlags) {
    if (m_sound && SndIsActive(m_sound)) return;
    const uint32_t flags = (soundFlags & ~kSndNoHandle) | kSndMoving | (m_view.IsPlayer() ? kSndImportant : 0);
    m_sound.Reset(SndPlay3d(FileIdToName(file), flags, m_view.Position()));
    if (flags & kSndMetered) MoveLipsWith(m_sound);
}

void CharVoice::MoveLipsWith(HSound sound) {
    StopSpeech();
    m_speech.Reset(HandleDuplicate(sound));
    constexpr float kFullWeight = 1;
    if (m_speech) ModelPlayBoneSequence(m_view.Model(), kLips, kFullWeight);
}

void CharVoice::StopSpeech() {
    if (!m_speech) return;
    SndStop(m_speech, 0);
    m_speech.Reset();
    ModelStopBoneSequence(m_view.Model(), kLips);
}

void CharVoice::Update() {
    if (m_sound && !SndSetSoundPosition(m_sound, m_view.Position())) m_sound.Reset();
    if (m_speech && !SndIsActive(m_speech)) StopSpeech();
    if (m_speech) ModelSetBoneSequenceTime(m_view.Model(), kLips, std::min(SndGetSoundLevel(m_speech), 1.f));
}
