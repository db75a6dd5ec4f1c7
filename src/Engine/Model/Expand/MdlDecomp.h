// The steps of a model's expansion. Each function reads a part of the compact form and appends the expanded form. If
// the data isn't valid, the reader fails, and the output can't be used.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "Engine/Model/Format/MdlSource.h"
#include "Engine/Services/MsChunk.h"

void MdlExpandGeometry(MsReader& in, Array<uint8_t>& out);
void MdlExpandMesh(MsReader& in, const MdlGeometryHeader& header, MsWriter& out);
void MdlExpandCloth(MsReader& in, MsWriter& out);  // all pieces of cloth

// Checks a coarse mesh of cloth, whose pinned vertices come first. The mesh must use all of these, and each edge must
// be connected to a pinned vertex, directly or through other edges.
bool MdlClothValidate(uint32_t vertices, std::span<const uint16_t> indices, uint32_t pinned);

// The sequences of a model, to which those of other files can be added.
struct MdlSequenceTable {
    std::vector<MdlSequenceRecord> sequences;
    std::vector<int32_t> cueTimes;
    std::vector<uint8_t> cueValues;
};
struct MdlSequenceMerge {
    ByteCursor list;              // the chunk that names the files whose sequences are added
    std::vector<uint32_t> chain;  // the files that wait for this one, then this file itself
    // For kMdlMergedNamesChunk: the names of the files whose sequences were added, and of missing files.
    std::vector<std::u16string> mergedNames = {};
};
void MdlExpandAnim(MsReader& in, MdlSequenceMerge& merge, Array<uint8_t>& out);
// Adds the sequences of the files in `merge.list` to `table`, and the files' names to `merge.mergedNames`. Files that
// don't fit are left out. Returns false if the list or a sequence isn't valid.
bool MdlAddMergedSequences(const MdlAnimHeader& header, MdlSequenceMerge& merge, MdlSequenceTable& table);

// Does the first step of MdlBloat. `waitingFiles` are being expanded, too, and need the sequences of this file.
bool MdlBloatWithoutPictures(uint32_t id, ByteCursor source, std::vector<uint32_t> waitingFiles = {});

// Decoding numbers of variable length: times are stored as deltas of deltas, angles as deltas.
uint32_t ExpandUnsignedDeltaDeltaVLEToDword(MsReader& in, uint32_t last, uint32_t beforeLast);
uint16_t ExpandSignedDeltaVLEToWord(MsReader& in, uint16_t last);

constexpr uint32_t kMdlNoLimit = 0xFFFFFFFF;  // for MdlTakeCount
// Reads a count. If it isn't between `least` and `most`, the reader fails.
inline uint32_t MdlTakeCount(MsReader& in, uint32_t least, uint32_t most) {
    const uint32_t count = in.U32();
    return in.Require(count >= least && count <= most) ? count : 0;
}
// Reads only the first `storedSize` bytes of a header, because the compact form lacks the rest.
template <class Header>
Header MdlTakePartialHeader(MsReader& in, size_t storedSize) {
    Header header = {};
    std::ranges::copy(in.Take(storedSize), reinterpret_cast<uint8_t*>(&header));
    return header;
}
