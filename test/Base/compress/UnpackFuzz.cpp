// Unpacks arbitrary bytes. The first two give the unpacked size. The third says how much of the rest is an earlier
// version of the file, from which the packed data may copy.

#include <vector>

#include "Base/compress/CmpIo.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size < 3) return 0;
    std::vector<uint8_t> result(data[0] | data[1] << 8);
    std::span<const uint8_t> rest(data + 3, size - 3);
    size_t referenceSize = rest.size() * data[2] / 512;
    CmpDecompress(result, rest.subspan(referenceSize), rest.first(referenceSize));
    return 0;
}
