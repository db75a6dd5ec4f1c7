// MP3 files for tests and benchmarks, and what our decoder and libmpg123 make of them.
#pragma once

#include <mpg123.h>

#include <cmath>
#include <random>

#include "Engine/Sound/Mp3/Mp3Api.h"
#include "sample/pack/Sound.h"

using Mp3Bytes = std::vector<uint8_t>;

// Tones, noise and sudden bursts, partly the same in both channels, so that the encoder needs every kind of block.
inline Mp3Bytes Mp3MakeMusic(const SoundEncoding& encoding, uint32_t frames) {
    std::minstd_rand random;
    std::vector<float> samples;
    for (uint32_t i = 0; i < frames; ++i)
        for (uint32_t channel = 0; channel < encoding.channels; ++channel) {
            const double noise = double(random() % 2001) / 1000 - 1, burst = std::exp(-double(i % 5000) / 150);
            const double own = i / 7000 % 2 * std::sin(i * (0.31 + channel) + 1e-5 * i * i);
            samples.push_back(
                float(0.3 * std::sin(i * 0.05) + 0.1 * own + noise * (0.5 * burst + 0.004 * (i / 3000 % 3))));
        }
    const std::string bytes = SoundEncode(samples, encoding).bytes;
    return {bytes.begin(), bytes.end()};
}

// Mp3DecodeOurs and Mp3DecodeTheirs return the number of values that they have written.
inline size_t Mp3DecodeOurs(ByteCursor file, std::span<int16_t> out) {
    Mp3State state;
    std::span room(reinterpret_cast<uint8_t*>(out.data()), out.size_bytes());
    if (Mp3Open(state, file))
        while (Mp3Decode(state, room) == Mp3Result::kDecoded) continue;
    return out.size() - room.size() / sizeof(int16_t);
}

inline size_t Mp3DecodeTheirs(ByteCursor file, std::span<int16_t> out) {
    mpg123_handle* decoder = mpg123_new(nullptr, nullptr);
    mpg123_param(decoder, MPG123_ADD_FLAGS, MPG123_QUIET, 0);
    mpg123_open_feed(decoder);
    size_t done = 0;
    mpg123_decode(decoder, file.data(), file.size(), nullptr, 0, &done);  // stops to report the format
    mpg123_decode(decoder, nullptr, 0, out.data(), out.size_bytes(), &done);
    mpg123_delete(decoder);
    return done / sizeof(int16_t);
}
