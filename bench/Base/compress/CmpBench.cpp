// Compares our compression with zlib's: packing at its usual level 6, and unpacking.
#include <zlib.h>

#include <fstream>
#include <iterator>
#include <vector>

#include "Base/compress/CmpIo.h"
#include "bench/Compare.h"

namespace {

using Bytes = std::vector<uint8_t>;

// The data to compress: the benchmark's own program file, with its code, tables and texts.
const Bytes& Data() {
    static const Bytes s_data = [] {
        std::ifstream file("/proc/self/exe", std::ios::binary);
        return Bytes(std::istreambuf_iterator<char>(file), {});
    }();
    return s_data;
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
