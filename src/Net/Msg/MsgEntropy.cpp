#include "Net/Msg/MsgEntropy.h"

#include <algorithm>
#include <bit>
#include <mutex>

#include "Base/crypt/Cpt.h"
#include "Base/rtl/Time.h"
#include "Host/HostSystem.h"

namespace {

std::mutex s_lock;
CptDigest s_pool;
bool s_isFilled = false;

uint32_t SystemRandom() {
    uint32_t value;
    HostRandomBytes(&value, sizeof value);
    return value;
}

// XORs `from` into `into`. The shorter one is repeated until the longer one ends.
void Mix(std::span<uint8_t> into, std::span<const uint8_t> from) {
    for (size_t i = 0; i < std::max(into.size(), from.size()); ++i) into[i % into.size()] ^= from[i % from.size()];
}

std::span<uint8_t> Bytes(CptDigest& words) { return {reinterpret_cast<uint8_t*>(words.data()), sizeof words}; }

}  // namespace

void MsgEntropyGather(std::span<uint8_t> bytes) {
    EdCheck(!bytes.empty() && bytes.size() <= sizeof s_pool);
    std::lock_guard hold(s_lock);
    CptDigest& w = s_pool;
    if (!s_isFilled) HostRandomBytes(w.data(), sizeof w);
    s_isFilled = true;

    Mix(Bytes(w), bytes);
    // Stirs the clocks and new random numbers into some words of the pool. The hash spreads them over all words.
    w[0] ^= ExeTimeMs();
    w[1] ^= std::rotl(w[0], 1);
    w[2] ^= uint32_t(ExeTimeFileTime());
    w[3] ^= std::rotl(w[0], 1);
    w[0] ^= SystemRandom();
    w[1] ^= std::rotl(w[0], 1);
    w[2] ^= SystemRandom();
    w[3] ^= std::rotl(w[0], 1);

    CptDigest digest = CptHashBuffer(w.data(), sizeof w);
    Mix(bytes, Bytes(digest));
    for (size_t i = 0; i < w.size(); ++i) w[i] ^= digest[i];
}
