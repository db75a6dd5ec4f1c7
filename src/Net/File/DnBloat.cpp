#include "Net/File/DnBloat.h"

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Riff.h"

namespace {

constinit DnBloatExpander s_expanders[uint32_t(DnBloatKind::kTerrainTexture) + 1] = {};

DnBloatKind GetKind(DnBloatBytes data) {
    switch (RiffGetType(data)) {
        case 0: break;  // not a chunk file
        case kRiffModel:
        case kRiffModelWithImpostor: return DnBloatKind::kModel;
        case kRiffMap: return DnBloatKind::kMap;
        default: return DnBloatKind::kNone;
    }
    uint32_t tag = 0;
    ByteCursorTake(data, tag);
    if (tag == ByteCursorTag("VTEX")) return DnBloatKind::kTexture;
    if (tag == ByteCursorTag("VTTX")) return DnBloatKind::kTerrainTexture;
    return DnBloatKind::kNone;
}

}  // namespace

void DnBloatSetExpander(DnBloatKind kind, DnBloatExpander expander) { s_expanders[uint32_t(kind)] = expander; }

uint32_t DnBloatNeedsMainThread(DnBloatBytes data) {
    return GetKind(data) == DnBloatKind::kMap ? kDnBloatMainThread | kDnBloatHeavy : 0;
}

bool DnBloatFile(uint32_t fileId, DnBloatBytes data, Array<uint8_t>& out, DnBloatJob* job) {
    DnBloatKind kind = GetKind(data);
    const uint32_t type = RiffGetType(data);
    const bool isExpected = !type || type == kRiffSound || kind != DnBloatKind::kNone;  // sounds stay as they are
    if (!isExpected) LogPrintf(kLogProblem, "Unexpected content %#x type %u", fileId, type);
    DnBloatExpander expander = s_expanders[uint32_t(kind)];
    if (!expander) return true;

    bool success = expander(fileId, data, out, job);
    if (job && *job) return true;                               // there are more steps
    if (!success) return kind == DnBloatKind::kTerrainTexture;  // terrain textures can be used unexpanded
    // Expanding appends to a file, so the result should begin with the bytes that arrived.
    if (!out.IsEmpty() && (out.Count() < data.size() || MemCompare(out.Data(), data.data(), data.size()) != 0))
        LogPrintf(kLogProblem, "Bloating mismatch %#x type %u", fileId, uint32_t(kind));
    return true;
}
