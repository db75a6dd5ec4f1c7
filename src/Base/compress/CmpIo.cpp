#include "Base/compress/CmpIo.h"

#include <algorithm>

#include "Base/compress/CmpDict.h"
#include "Base/compress/CmpHuff.h"
#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Log.h"

namespace {

using Bytes = std::span<const uint8_t>;

void CheckApart(Bytes a, Bytes b) {
    EdCheck(a.empty() || b.empty() || a.data() + a.size() <= b.data() || b.data() + b.size() <= a.data());
}

uint32_t ReadNumber(CmpReader& reader, const CmpClass& type) { return type.base + reader.Read(type.extraBits); }

// `from` may be less than `length` bytes before `out`. The copy then repeats what it has just written.
uint8_t* CopyMatch(uint8_t* out, const uint8_t* end, const uint8_t* from, uint32_t length) {
    // Copies 8 bytes at a time, if there is room for the surplus. Later symbols overwrite it.
    if (out - from >= 8 && end - out >= length + 8) {
        uint8_t* stop = out + length;
        for (; out < stop; out += 8, from += 8) memcpy(out, from, 8);
        return stop;
    }
    for (; length; --length) *out++ = *from++;
    return out;
}

template <bool HasReference>
bool Decode(CmpReader reader, std::span<uint8_t> to, Bytes reference) {
    uint8_t* out = to.data();
    uint8_t* const end = out + to.size();
    const uint32_t minLength = reader.Read(4) + 1;
    const uint32_t minReferenceLength = HasReference ? reader.Read(4) + 1 : 0;
    CmpReferencePredictor predictor(minReferenceLength);

    while (out < end) {
        const CmpDecoder symbols(reader);
        const CmpDecoder distances(reader);
        const CmpDecoder offsets = HasReference ? CmpDecoder(reader) : CmpDecoder(std::span<const uint8_t>());
        uint32_t symbolsLeft = (reader.Read(4) + 1) * kCmpSymbolsPerUnit;
        CmpReader bits = reader;  // only inline functions use this copy, so it can stay in registers
        for (; symbolsLeft && out < end; --symbolsLeft) {
            uint32_t symbol = symbols.Read(bits);
            if (symbol < kCmpFirstMatchSymbol) {
                *out++ = uint8_t(symbol);
                predictor.Advance(1);
            } else if (symbol < kCmpFirstReferenceMatchSymbol) {
                uint32_t length = ReadNumber(bits, kCmpLengths[symbol - kCmpFirstMatchSymbol]) + minLength;
                uint32_t distanceSymbol = distances.Read(bits);
                if (distanceSymbol >= kCmpDistanceCount) return false;
                uint32_t distance = ReadNumber(bits, kCmpMagnitudes[distanceSymbol]) + 1;
                if (length > end - out || distance > out - to.data()) return false;
                out = CopyMatch(out, end, out - distance, length);
                predictor.Advance(length);
            } else if (HasReference && symbol < kCmpSymbolCount) {
                uint32_t length =
                    ReadNumber(bits, kCmpLengths[symbol - kCmpFirstReferenceMatchSymbol]) + minReferenceLength;
                uint32_t offsetSymbol = offsets.Read(bits);
                if (offsetSymbol >= kCmpOffsetCount) return false;
                int64_t offset = ReadNumber(bits, kCmpMagnitudes[offsetSymbol / 2]);
                if (offsetSymbol % 2) offset = -offset;  // the second symbol of its class
                int64_t position = predictor.PredictedPosition() + offset;
                if (length > end - out || position < 0 || position + length > int64_t(reference.size())) return false;
                memcpy(out, &reference[position], length);
                out += length;
                predictor.LearnFromMatch(position, length);
            } else {
                return false;
            }
        }
        reader = bits;
    }
    return true;
}

bool Decode(std::span<uint8_t> to, Bytes from, Bytes reference) {
    if (from.size() > to.size()) return false;
    CmpReader reader(from);
    switch (reader.Read(4)) {
        case kCmpPlain: return Decode<false>(reader, to, {});
        case kCmpWithReference: return Decode<true>(reader, to, reference);
        default: return false;
    }
}

}  // namespace

uint32_t CmpCompress(std::span<uint8_t> to, Bytes from, Bytes reference) {
    EdCheck(to.size() >= from.size());
    CheckApart(to, from);
    CheckApart(to, reference);
    CheckApart(from, reference);

    CmpWriter writer(to.first(from.size()));
    // Ignores a reference of a very different size, because it wouldn't help.
    if (2 * reference.size() < from.size() || 2 * from.size() < reference.size()) reference = {};
    writer.Write(reference.empty() ? kCmpPlain : kCmpWithReference, 4);
    CmpEncode(writer, from, reference);
    writer.Finish();
    if (!writer.IsFull()) return uint32_t(writer.BytesWritten());
    std::ranges::copy(from, to.begin());
    return uint32_t(from.size());
}

bool CmpDecompress(std::span<uint8_t> to, Bytes from, Bytes reference) {
    CheckApart(to, from);
    CheckApart(to, reference);
    CheckApart(from, reference);
    if (from.size() == to.size()) {
        std::ranges::copy(from, to.begin());
        return true;
    }
    if (Decode(to, from, reference)) return true;
    LogPrintf(kLogProblem, "CmpDecompress(): corrupt data");
    return false;
}
