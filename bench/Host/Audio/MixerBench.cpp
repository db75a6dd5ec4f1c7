#include <benchmark/benchmark.h>

#include <deque>

#include "Host/Audio/Mixer.h"

// Mixes 64 voices: in the open or, with the argument 1, behind walls in a hall. "load" is the time that the mixing
// takes, as a share of the time that the voices play.
static void MixOneSecond(benchmark::State& state) {
    const auto buffer = MixerBuffer::Create(HostWaveFormat::Pcm16(1, 22050), 100000);
    for (size_t i = 0; i < buffer->samples.size(); ++i) buffer->samples[i] = int16_t(i * i);
    std::deque<MixerVoice> voices;
    for (int i = 0; i < 64; ++i) {
        MixerVoice& voice = voices.emplace_back(buffer);
        voice.rate += float(100 * i);
        voice.passesLeft = kMixerForEver;
        voice.place = {.position = {float(100 * i - 3000), 500, 0}, .minDistance = 324, .maxDistance = 108000};
        if (state.range(0)) voice.paths = {.directLow = 0.8f, .directHigh = 0.3f, .roomLow = 0.3f, .roomHigh = 0.1f};
        Mixer::Get().Play(voice);
    }
    Mixer::Get().reverb.SetRoom({.level = float(state.range(0)), .decayTime = 3, .earlyLevel = 0.2f, .lateLevel = 1});
    for (auto _ : state) benchmark::DoNotOptimize(HostAudioRender(kHostAudioRate));
    state.counters["load"] = {1, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert};
}
BENCHMARK(MixOneSecond)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
