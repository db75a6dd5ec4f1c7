#include "Host/Audio/HostAudio.h"

#include <SDL.h>

#include <cstdio>
#include <cstdlib>
#include <utility>

#include "Base/rtl/StartOnNewThread.h"
#include "Host/Audio/Mixer.h"

namespace {

constexpr uint16_t kCallbackFrames = 1024;

bool s_isManual;
uint32_t s_outputs;
SDL_AudioDeviceID s_device;
bool s_isStuck;  // a device takes no more samples, and can't be closed

// A program writes out all open files when it ends. If a device is stuck while it writes to a file, that would take for
// ever, so this handler ends the program first. It is registered early, and so runs after all others.
[[maybe_unused]] const int s_atEnd = on_exit(
    [](int code, void*) {
        if (s_isStuck) std::_Exit(code);
    },
    nullptr);

// These variables are protected by the mixer's lock.
FILE* s_capture;
uint32_t s_capturedBytes;

void WriteWaveHeader() {
    constexpr HostWaveFormat kFormat = HostWaveFormat::Pcm16(2, kHostAudioRate);
    constexpr uint32_t kFormatBytes = offsetof(HostWaveFormat, extraSize);
    constexpr uint32_t kTagBytes = 20;  // the tags and sizes after the file's own size
    auto writeChunk = [](const char* tags, uint32_t size) {
        std::fputs(tags, s_capture);
        std::fwrite(&size, sizeof size, 1, s_capture);
    };
    std::rewind(s_capture);
    writeChunk("RIFF", kTagBytes + kFormatBytes + s_capturedBytes);
    writeChunk("WAVEfmt ", kFormatBytes);
    std::fwrite(&kFormat, kFormatBytes, 1, s_capture);
    writeChunk("data", s_capturedBytes);
}

void MixAndCapture(std::span<int16_t> out) {
    auto hold = Mixer::Get().Lock();
    Mixer::Get().Mix(out);
    if (s_capture) s_capturedBytes += uint32_t(std::fwrite(out.data(), 1, out.size_bytes(), s_capture));
}

bool OpenDevice() {
    SDL_AudioSpec wanted = {.freq = kHostAudioRate, .format = AUDIO_S16SYS, .channels = 2, .samples = kCallbackFrames};
    wanted.callback = [](void*, Uint8* bytes, int size) {
        MixAndCapture({reinterpret_cast<int16_t*>(bytes), size / sizeof(int16_t)});
    };
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return false;
    s_device = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (s_device)
        SDL_PauseAudioDevice(s_device, 0);  // 0: start
    else
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return s_device != 0;
}

// Without a sound card, uses SDL's dummy driver. It asks for samples in real time, so sounds still end.
void OpenAnyDevice() {
    if (OpenDevice()) return;
    SDL_SetHintWithPriority(SDL_HINT_AUDIODRIVER, "dummy", SDL_HINT_OVERRIDE);
    OpenDevice();
    SDL_ResetHint(SDL_HINT_AUDIODRIVER);
}

// Returns false if the device is stuck, and doesn't even take the last samples.
bool CloseDevice(SDL_AudioDeviceID device) {
    constexpr std::chrono::seconds kPatience(1);
    auto close = [device] {
        SDL_CloseAudioDevice(device);
        SDL_TLSCleanup();  // frees what SDL keeps for this thread
    };
    return StartOnNewThread(close).wait_for(kPatience) == std::future_status::ready;
}

}  // namespace

MixerOutput::MixerOutput() {
    if (s_outputs++) return;
    {
        auto hold = Mixer::Get().Lock();
        Mixer::Get().listener = {};
        Mixer::Get().reverb.SetRoom({});
    }
    if (!s_isManual) OpenAnyDevice();
}

MixerOutput::~MixerOutput() {
    if (--s_outputs || !s_device) return;
    if (CloseDevice(std::exchange(s_device, 0)))
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    else
        s_isStuck = true;
}

std::string MixerDriverName() {
    const char* driver = s_device ? SDL_GetCurrentAudioDriver() : nullptr;
    return std::string("SDL ") + (driver ? driver : "mixer");
}

void HostAudioSetManual(bool isManual) { s_isManual = isManual; }

std::vector<int16_t> HostAudioRender(uint32_t frames) {
    std::vector<int16_t> samples(2 * size_t(frames));
    MixAndCapture(samples);
    return samples;
}

bool HostAudioCaptureTo(const char* path) {
    auto hold = Mixer::Get().Lock();
    bool isWritten = true;
    if (s_capture) {
        WriteWaveHeader();  // again, now that the size is known
        const bool hasFailed = std::ferror(s_capture);
        isWritten = std::fclose(s_capture) == 0 && !hasFailed;
        s_capture = nullptr;
    }
    if (!path) return isWritten;
    s_capturedBytes = 0;
    s_capture = std::fopen(path, "wb");
    if (s_capture) WriteWaveHeader();
    return s_capture != nullptr;
}
