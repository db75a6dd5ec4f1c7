#include "bench/Compare.h"
#include "test/Engine/Sound/Mp3/Mp3Sample.h"

// Decodes ten seconds of music at 128 kbit/s into samples of 16 bits.
static void DecodeAgainstLibmpg123(benchmark::State& state) {
    const Mp3Bytes file = Mp3MakeMusic({44100, 2, 128}, 441000);
    std::vector<int16_t> samples(900000);
    Compare(
        state, [&] { Mp3DecodeOurs(file, samples); }, [&] { Mp3DecodeTheirs(file, samples); });
}
BENCHMARK(DecodeAgainstLibmpg123)->Unit(benchmark::kMillisecond);
