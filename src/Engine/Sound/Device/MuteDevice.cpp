#include "Engine/Sound/Device/MuteDevice.h"

void MuteDevice::Shutdown() { m_scratch = std::vector<uint8_t>(); }

void MuteDevice::UpdateListener(const Vec3&, const Vec3&) {
    std::lock_guard hold(m_mutex);
    for (MuteVoice* voice : m_voices) {
        if (!voice->isPlaying) continue;
        voice->position += m_context.frameStep * voice->bytesPerSecond / 1000;
        if (voice->position < voice->size) continue;
        if (voice->isLooping) {
            voice->position %= voice->size;
        } else {
            voice->position = voice->size - 1;  // stays inside the buffer
            voice->isPlaying = false;
        }
    }
}

SndDeviceVoice MuteDevice::CreateSound(uint32_t, const SndFormat& format, uint32_t bytes, const void*) {
    EdCheck(bytes > 0);
    std::lock_guard hold(m_mutex);
    m_voices.InsertLast(new MuteVoice{format.bytesPerSecond, bytes});
    return reinterpret_cast<SndDeviceVoice>(m_voices.Last());
}

SndDeviceVoice MuteDevice::DuplicateVoice(SndDeviceVoice master) {
    AddRefVoice(master);
    return master;
}

void MuteDevice::AddRefVoice(SndDeviceVoice voice) {
    std::lock_guard hold(m_mutex);
    ++Of(voice).references;
}

int32_t MuteDevice::ReleaseVoice(SndDeviceVoice voice) {
    std::lock_guard hold(m_mutex);
    int32_t left = --Of(voice).references;
    if (!left) delete &Of(voice);
    return left;
}

bool MuteDevice::LockVoice(SndDeviceVoice, uint32_t, uint32_t bytes, SndLockedRange& range) {
    std::lock_guard hold(m_mutex);
    EdCheck(!m_isLocked);
    m_isLocked = true;
    if (m_scratch.size() < bytes) m_scratch.resize(bytes);
    range = {.first = {m_scratch.data(), bytes}};
    return true;
}

void MuteDevice::UnlockVoice(SndDeviceVoice, const SndLockedRange&) {
    std::lock_guard hold(m_mutex);
    EdCheck(m_isLocked);
    m_isLocked = false;
}

void MuteDevice::Play(const SndPlayParams& params, const SndFormat&, SndDeviceVoice voice) {
    std::lock_guard hold(m_mutex);
    Of(voice).position = 0;
    Of(voice).isPlaying = true;
    Of(voice).isLooping = params.flags & kSndDeviceLoops;
}

bool MuteDevice::IsPlaying(SndDeviceVoice voice) {
    std::lock_guard hold(m_mutex);
    return Of(voice).isPlaying;
}

bool MuteDevice::GetPlayPosition(SndDeviceVoice voice, uint32_t& bytes) {
    std::lock_guard hold(m_mutex);
    bytes = Of(voice).position;
    return true;
}

void MuteDevice::StopLooping(SndDeviceVoice voice) {
    std::lock_guard hold(m_mutex);
    Of(voice).isLooping = false;
}
