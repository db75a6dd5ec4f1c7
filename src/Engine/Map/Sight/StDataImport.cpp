// Sight.h: reads the expanded layer.
#include "Engine/Map/Sight/Sight.h"
#include "Engine/Map/Sight/StFormat.h"
#include "Engine/Services/MsChunk.h"

namespace {

// A record whose parts are found by offsets. Together, the parts may not be longer than the record, so that a small
// file can't expand into a huge layer.
class Blob {
public:
    explicit Blob(ByteCursor bytes) : m_bytes(bytes), m_budget(bytes.size()) {}

    MsReader At(uint32_t offset) const { return MsReader(m_bytes.subspan(std::min<size_t>(offset, m_bytes.size()))); }
    // Pays for the bytes that `reader` has read since `offset`. Returns false if they cost too much, or are damaged.
    bool SpendBudget(uint32_t offset, const MsReader& reader) {
        if (!reader.Ok()) return false;
        const size_t size = m_bytes.size() - offset - reader.Rest().size();
        if (size > m_budget) return false;
        m_budget -= size;
        return true;
    }

private:
    ByteCursor m_bytes;
    size_t m_budget;  // how many more bytes all parts together may take
};

bool ReadHulls(Blob& blob, uint32_t offset, SightHulls& hulls) {
    MsReader list = blob.At(offset);
    const std::vector<uint32_t> offsets = list.Many<uint32_t>(list.U32());
    if (!blob.SpendBudget(offset, list)) return false;
    for (uint32_t at : offsets) {
        MsReader in = blob.At(at);
        const uint32_t flags = in.U32();
        hulls.push_back({flags, in.Many<Vec4>(in.U32())});
        if (!blob.SpendBudget(at, in)) return false;
    }
    return true;
}

bool ReadBlockers(ByteCursor records, Blob hulls, SightLayer& layer) {
    if (records.size() % sizeof(StBlockerRecord)) return false;
    std::unordered_map<uint32_t, uint32_t> modelAt;
    for (StBlockerRecord record; ByteCursorTake(records, record);) {
        const auto [found, isNew] = modelAt.emplace(record.hullsOffset, uint32_t(layer.models.size()));
        if (isNew && !ReadHulls(hulls, record.hullsOffset, layer.models.emplace_back())) return false;
        if (record.id != kSightNoId) layer.blockerOfId.emplace(record.id, uint32_t(layer.blockers.size()));
        layer.blockers.push_back({found->second, {record.toModel[0], record.toModel[1], record.toModel[2]}});
    }
    return true;
}

bool ReadNode(Blob& tree, uint32_t offset, uint32_t depth, SightLayer& layer) {
    constexpr uint32_t kDeepest = 4 * kStMaxDepth;  // files from other tools may have deeper trees
    MsReader in = tree.At(offset);
    const auto record = in.Get<StNodeRecord>();
    std::vector<uint32_t> blockers = in.Many<uint32_t>(record.blockerCount);
    if (!tree.SpendBudget(offset, in) || depth > kDeepest) return false;
    if (std::ranges::any_of(blockers, [&](uint32_t blocker) { return blocker >= layer.blockers.size(); })) return false;

    const size_t index = layer.nodes.size();
    layer.nodes.push_back({{0, 0}, record.split, std::move(blockers)});
    for (int side : {0, 1}) {
        if (record.childOffsets[side] == 0) continue;
        layer.nodes[index].children[side] = uint32_t(layer.nodes.size());  // where ReadNode adds it
        if (record.childOffsets[side] <= offset)
            return false;  // children come after their parent, so there are no loops
        if (!ReadNode(tree, record.childOffsets[side], depth + 1, layer)) return false;
    }
    return true;
}

}  // namespace

std::unique_ptr<SightLayer> SightCreate() { return std::make_unique<SightLayer>(); }

std::unique_ptr<SightLayer> SightImport(ByteCursor expanded) {
    MsReader in(expanded, MsForm::kBloated);
    in.Require(in.U32() == kStMagic && in.U32() == kStVersion);
    const ByteCursor nodes = in.Record(kStTagTree).Rest(), blockers = in.Record(kStTagBlockers).Rest();
    const Blob hulls(in.Record(kStTagHulls).Rest());
    Blob tree(nodes);
    auto layer = SightCreate();
    if (!in.ExpectTag(kMsTagEnd) || !ReadBlockers(blockers, hulls, *layer)) return nullptr;
    if (!nodes.empty() && !ReadNode(tree, 0, 0, *layer)) return nullptr;
    return layer;
}
