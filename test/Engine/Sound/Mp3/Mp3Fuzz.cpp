// Decodes arbitrary bytes, both as they are and inside frames of every kind. Random bytes seldom form a frame.

#include <vector>

#include "Base/rtl/EdAssert.h"
#include "Engine/Sound/Mp3/Mp3Api.h"

namespace {

void DecodeAll(ByteCursor file) {
    Mp3State state;
    const std::optional<Mp3Format> format = Mp3Open(state, file);
    if (!format) return;
    std::vector<uint8_t> out(Mp3FrameBytes(format->rate, format->channels));
    for (std::span<uint8_t> room = out; Mp3Decode(state, room) == Mp3Result::kDecoded; room = out)
        EdCheck(room.empty());
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    DecodeAll({data, size});
    if (size < 4) return 0;
    std::vector<uint8_t> file;
    for (size_t frame = 0; frame < 3; ++frame) {
        file.insert(file.end(), {0xFF, uint8_t((data[0] & 0x19) | 0xE2), data[1], data[2]});
        if (frame == 0) file.push_back(0);  // the first frame's main data begins in the frame itself
        for (size_t i = 0; i < 700; ++i) file.push_back(data[3 + (i + frame) % (size - 3)] & 0xFE);
    }
    DecodeAll(file);
    return 0;
}
