// Sounds and music from notes, envelopes and noise. Times are seconds, pitches Hz or names like A4, Fs3 (sharp) and
// Bb2.
//
//     format 22050 1 48   the rate, the channels and the kilobits a second
//     length 1.5
//     loop                what rings beyond the end is heard at the beginning. Else it fades out there
//     stream              a loop that is played as it is decoded. Its length is bound: see SoundEncodeLoop
//
// How the following sound, until it is said again:
//     tone 1 1  2 0.3     partials, each a multiple of the pitch and a level. High ones die sooner
//     shape 0.01 0.8      the time to rise, and that to fall by 60 dB
//     level 0.2
//     pan -0.5
//     at 0.25             when the next one begins
//     beat 0.5            how far each step of "notes" moves on from there
//
// The sounds:
//     notes C4 E4+G4 -    '+' joins a chord, '-' is a rest
//     glide 200 60        a tone from one pitch to another
//     noise 300 2000      between two pitches
//     scatter 20          the next glide or noise comes so many times, anywhere, each a little different
//     bed 100 900 2 0.5   noise for the whole length, which swells twice and ebbs by half
//     echo 0.3 0.35       of all so far: its delay and its level. It passes from side to side
#pragma once

#include <cstdint>
#include <span>
#include <string>

std::string SoundCompile(const std::string& source);

// MP3 without any tag. A decoder gives kSoundEncoderDelay frames of padding first.
struct SoundEncoding {
    enum Rate { kConstant, kAverage, kVariable };
    uint32_t rate = 44100, channels = 1, kilobits = 64;
    Rate kind = kConstant;
    bool isJoint = true, hasCrc = false, hasReservoir = true;
};
constexpr uint32_t kSoundEncoderDelay = 1105;
struct SoundEncoded {
    std::string bytes;
    uint32_t frames;  // of samples, with the padding
};
SoundEncoded SoundEncode(std::span<const float> interleaved, const SoundEncoding& encoding);  // from -1 to 1

// Without padding: a decoder that goes on from the last frame to the first gives no seam. The samples must fill frames
// of 1,152, below 32 kHz of 576, and these be of one size, as with 320 kilobits at 48 kHz.
std::string SoundEncodeLoop(std::span<const float> interleaved, SoundEncoding encoding);
