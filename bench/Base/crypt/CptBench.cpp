// Compares our cipher with OpenSSL's, which is written in assembly.
#define OPENSSL_SUPPRESS_DEPRECATED  // OpenSSL has deprecated RC4
#include <openssl/rc4.h>

#include <vector>

#include "Base/crypt/Cpt.h"
#include "bench/Compare.h"

namespace {

void Rc4(benchmark::State& state) {
    const uint8_t key[20] = {1, 2, 3};
    std::vector<uint8_t> data(1 << 20);
    CptRc4 ours(key);
    RC4_KEY theirs;
    RC4_set_key(&theirs, sizeof key, key);
    Compare(
        state, [&] { ours.Apply(data, data.data()); }, [&] { RC4(&theirs, data.size(), data.data(), data.data()); });
}
BENCHMARK(Rc4)->Unit(benchmark::kMillisecond)->MinTime(2);

}  // namespace
