// Makes sounds and music from notes, envelopes and noise. Times are in seconds. Pitches are in Hz, or names such as A4,
// Fs3 (sharp) and Bb2.
//
//     format 22050 1 48   the sample rate, the number of channels, and the bit rate in kbit/s
//     length 1.5
//     loop                what rings on after the end is heard at the beginning. Other sounds fade out
//     stream              a loop that is played while it is decoded. SoundEncodeLoop says which lengths it can have
//
// Settings of the following sounds:
//     tone 1 1  2 0.3     partials: multiples of the pitch, each with a level. High ones fade faster
//     shape 0.01 0.8      the time to rise, and the time to fall by 60 dB
//     level 0.2
//     pan -0.5
//     at 0.25             when the next sound begins
//     beat 0.5            the length of each step of "notes"
//
// The sounds:
//     notes C4 E4+G4 -    '+' forms a chord, '-' is a rest
//     glide 200 60        a tone from one pitch to another
//     noise 300 2000      between two pitches
//     scatter 20          repeats the next glide or noise this many times, at random times, each slightly different
//     bed 100 900 2 0.5   noise for the whole length, which swells twice and ebbs by half
//     echo 0.3 0.35       of everything so far: its delay and its level. It alternates between left and right
#pragma once

#include <cstdint>
#include <span>
#include <string>

std::string SoundSynthesize(const std::string& source);

// MP3 without tags. A decoder returns kSoundEncoderDelay frames of padding first.
struct SoundEncoding {
    enum RateMode { kConstant, kAverage, kVariable };
    uint32_t rate = 44100;                 // samples per second
    uint32_t channels = 1, kilobits = 64;  // kilobits per second
    RateMode rateMode = kConstant;
    bool isJoint = true;  // joint stereo
    bool hasCrc = false;
    bool hasReservoir = true;  // MP3 frames may store data in earlier ones that have room left
};
constexpr uint32_t kSoundEncoderDelay = 1105;
struct SoundEncoded {
    std::string bytes;
    uint32_t frames;  // sample frames, including the padding
};
SoundEncoded SoundEncode(std::span<const float> interleaved, const SoundEncoding& encoding);  // samples from -1 to 1

// Encodes a loop without padding: a decoder that continues from the last frame with the first plays no gap. The samples
// must fill whole MP3 frames of 1,152 samples (576 below 32 kHz), and all frames need the same size, as with 320 kbit/s
// at 48 kHz.
std::string SoundEncodeLoop(std::span<const float> interleaved, SoundEncoding encoding);
