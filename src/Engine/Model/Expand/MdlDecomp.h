// The parts of a model's expansion. Each reads the compact form and appends the expanded one; what breaks a rule fails
// the reader, and what was appended is then of no use.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "Engine/Model/Format/MdlSource.h"
#include "Engine/Services/MsChunk.h"

void MdlExpandGeometry(MsReader& in, Array<uint8_t>& out);
void MdlExpandMesh(MsReader& in, const MdlGeometryHeader& header, MsWriter& out);
void MdlExpandCloth(MsReader& in, MsWriter& out);  // the whole section

// Whether a coarse mesh hangs on its pinned vertices, the first ones, with all of them and all of its edges.
bool MdlClothValidate(uint32_t vertices, std::span<const uint16_t> indices, uint32_t pinned);

// What the sequences of other files can be added to.
struct MdlSequenceTable {
    std::vector<MdlSequenceRecord> sequences;
    std::vector<int32_t> cueTimes;
    std::vector<uint8_t> cueValues;
};
struct MdlMerge {
    ByteCursor list;              // the chunk that names the files
    std::vector<uint32_t> chain;  // the files that wait for this one, and last itself
    std::vector<std::u16string> accepted = {};
};
void MdlExpandAnim(MsReader& in, MdlMerge& merge, Array<uint8_t>& out);
bool MdlMergeSequences(const MdlAnimHeader& header, MdlMerge& merge, MdlSequenceTable& table);

// As MdlBloat, for a file that others wait for.
bool MdlBloatFor(std::vector<uint32_t> waiting, uint32_t id, ByteCursor source);

// The codes of times, by how much the step differs from the last one, and of angles, by their step.
uint32_t ExpandUnsignedDeltaDeltaVLEToDword(MsReader& in, uint32_t last, uint32_t beforeLast);
uint16_t ExpandSignedDeltaVLEToWord(MsReader& in, uint16_t last);

// Takes a count that has to be in this range.
inline uint32_t MdlTakeCount(MsReader& in, uint32_t least, uint32_t most) {
    const uint32_t count = in.U32();
    return in.Require(count >= least && count <= most) ? count : 0;
}
template <class Header>
Header MdlTakeHeader(MsReader& in, size_t size) {  // the compact form has only its beginning
    Header header = {};
    std::ranges::copy(in.Take(size), reinterpret_cast<uint8_t*>(&header));
    return header;
}
