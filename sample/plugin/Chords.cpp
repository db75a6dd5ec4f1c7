// A sample music plug-in. It plays four slow chords, in a minor key during a fight. To install it, name its folder in
// the player's registry file, which ./play keeps as build/play/player1/settings/quellmark/registry:
//
//     [Software/MusicPlugIn]
//     MusicPath="/where/it/was/built"

#include <cmath>
#include <cstring>
#include <numbers>

#include "Engine/Sound/SndPlugin.h"

namespace {

constexpr SndFormat kFormat = SndFormat::Pcm16(2, 44100);
constexpr uint32_t kChordFrames = 4 * kFormat.rate;
constexpr int32_t kBattleMode = 2;

// Semitones above A3.
using Progression = int[4][3];
constexpr Progression kPeace = {{3, 7, 10}, {0, 3, 7}, {0, 3, 8}, {2, 5, 10}};
constexpr Progression kBattle = {{0, 3, 7}, {0, 5, 8}, {-1, 2, 7}, {0, 3, 7}};

const Progression* s_progression = &kPeace;
uint64_t s_frame;

// Each chord swells from silence and fades back into it. Its low note is on the left, and its high one on the right.
void NextFrame(int16_t (&frame)[2]) {
    const auto& chord = (*s_progression)[s_frame / kChordFrames % std::size(kPeace)];
    const auto elapsed = double(s_frame % kChordFrames);  // frames since the chord began
    ++s_frame;
    constexpr double kPi = std::numbers::pi, kA3 = 220;
    double notes[3];
    for (int i = 0; i < 3; ++i)
        notes[i] = std::sin(2 * kPi * elapsed * kA3 * std::exp2(chord[i] / 12.0) / kFormat.rate);
    constexpr double kLoudest = 3000;  // three notes together stay far below the limit of 32767
    const double level = kLoudest * std::sin(kPi * elapsed / kChordFrames);
    frame[0] = int16_t(level * (notes[0] + 0.7 * notes[1] + 0.4 * notes[2]));
    frame[1] = int16_t(level * (notes[2] + 0.7 * notes[1] + 0.4 * notes[0]));
}

}  // namespace

int32_t ArtistryInitialize() { return 1; }
void ArtistryDestroy() {}
void ArtistrySetLogging(int32_t) {}
void ArtistryStop() {}
int32_t ArtistryGetVolume() { return -200; }  // in hundredths of a decibel

int32_t ArtistryStart(const SndMusicState* state) {
    s_progression = state->mode == kBattleMode ? &kBattle : &kPeace;
    s_frame = 0;
    return 1;
}

int32_t ArtistryGetFormat(SndFormat* format) {
    *format = kFormat;
    return 1;
}

uint32_t ArtistryGetData(void* samples, uint32_t bytes) {
    uint32_t written = 0;
    for (int16_t frame[2]; written + sizeof frame <= bytes; written += sizeof frame) {
        NextFrame(frame);
        std::memcpy(static_cast<char*>(samples) + written, frame, sizeof frame);
    }
    return written;
}
