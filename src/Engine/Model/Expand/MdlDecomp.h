// The parts of a model's expansion. Each function reads the compact form and appends the expanded one. If the data
// isn't valid, the reader fails, and the output can't be used.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "Engine/Model/Format/MdlSource.h"
#include "Engine/Services/MsChunk.h"

void MdlExpandGeometry(MsReader& in, Array<uint8_t>& out);
void MdlExpandMesh(MsReader& in, const MdlGeometryHeader& header, MsWriter& out);
void MdlExpandCloth(MsReader& in, MsWriter& out);  // the whole section

// Whether a coarse mesh uses all of its pinned vertices, which are the first ones, and each of its edges is connected
// to one of them.
bool MdlClothValidate(uint32_t vertices, std::span<const uint16_t> indices, uint32_t pinned);

// The sequences of a model. Those of other files can be added.
struct MdlSequenceTable {
    std::vector<MdlSequenceRecord> sequences;
    std::vector<int32_t> cueTimes;
    std::vector<uint8_t> cueValues;
};
struct MdlMerge {
    ByteCursor list;                            // the chunk that names the files
    std::vector<uint32_t> chain;                // the files that wait for this one, then this file itself
    std::vector<std::u16string> accepted = {};  // names of the files whose sequences were added
};
void MdlExpandAnim(MsReader& in, MdlMerge& merge, Array<uint8_t>& out);
bool MdlMergeSequences(const MdlAnimHeader& header, MdlMerge& merge, MdlSequenceTable& table);

// Like MdlBloat, for a file whose sequences the `waiting` files need.
bool MdlBloatFor(std::vector<uint32_t> waiting, uint32_t id, ByteCursor source);

// Decode numbers of variable length. Times are stored as deltas of deltas, angles as deltas.
uint32_t ExpandUnsignedDeltaDeltaVLEToDword(MsReader& in, uint32_t last, uint32_t beforeLast);
uint16_t ExpandSignedDeltaVLEToWord(MsReader& in, uint16_t last);

// Reads a count. If it isn't between `least` and `most`, the reader fails.
inline uint32_t MdlTakeCount(MsReader& in, uint32_t least, uint32_t most) {
    const uint32_t count = in.U32();
    return in.Require(count >= least && count <= most) ? count : 0;
}
template <class Header>
Header MdlTakeHeader(MsReader& in, size_t size) {  // the compact form has only the beginning of it
    Header header = {};
    std::ranges::copy(in.Take(size), reinterpret_cast<uint8_t*>(&header));
    return header;
}
