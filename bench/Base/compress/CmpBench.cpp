// Our compression beside zlib's on the same data, in turns. The counter "speed" tells how many times as fast ours is.
#include <benchmark/benchmark.h>
#include <zlib.h>

#include <chrono>
#include <fstream>
#include <iterator>
#include <vector>

#include "Base/compress/CmpIo.h"

namespace {

using Bytes = std::vector<uint8_t>;

// This program itself: code, tables and texts.
const Bytes& Data() {
    static const Bytes s_data = [] {
        std::ifstream file("/proc/self/exe", std::ios::binary);
        return Bytes(std::istreambuf_iterator<char>(file), {});
    }();
    return s_data;
}

template <class Ours, class Theirs>
void Compare(benchmark::State& state, Ours ours, Theirs theirs) {
    using Clock = std::chrono::steady_clock;
    Clock::duration ourTime{}, theirTime{};
    for (auto _ : state) {
        Clock::time_point start = Clock::now();
        ours();
        Clock::time_point middle = Clock::now();
        theirs();
        ourTime += middle - start;
        theirTime += Clock::now() - middle;
    }
    state.counters["speed"] = double(theirTime.count()) / double(ourTime.count());
}

void Compress(benchmark::State& state) {
    Bytes ours(Data().size()), theirs(compressBound(Data().size()));
    Compare(
        state, [&] { CmpCompress(ours, Data()); },
        [&] {
            uLongf size = theirs.size();
            compress2(theirs.data(), &size, Data().data(), Data().size(), 6);
        });
}
BENCHMARK(Compress)->Unit(benchmark::kMillisecond)->MinTime(2);

void Decompress(benchmark::State& state) {
    Bytes ours(Data().size()), theirs(compressBound(Data().size())), result(Data().size());
    ours.resize(CmpCompress(ours, Data()));
    uLongf packedSize = theirs.size();
    compress2(theirs.data(), &packedSize, Data().data(), Data().size(), 6);
    Compare(
        state, [&] { CmpDecompress(result, ours); },
        [&] {
            uLongf size = result.size();
            uncompress(result.data(), &size, theirs.data(), packedSize);
        });
}
BENCHMARK(Decompress)->Unit(benchmark::kMillisecond)->MinTime(2);

}  // namespace
