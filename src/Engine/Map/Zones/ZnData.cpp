// Reads and expands the zones layer. The layer comes from a server, so it is refused if a single value is invalid.
#include <memory>

#include "Base/rtl/Log.h"
#include "Engine/Map/Zones/ZnLayer.h"
#include "Engine/Services/MsChunk.h"

using namespace IZones;

namespace {

constexpr size_t kGroupSize = 25, kPlantKindSize = 8;  // bytes in the file

// The file has the groups field by field: the first field of all groups, then the second, and so on.
std::vector<Group> ReadGroups(MsReader& in) {
    uint64_t groupCount = in.U32(), kindCount = in.U32();
    if (!in.RequireRest(groupCount * kGroupSize + kindCount * kPlantKindSize, 1)) return {};
    std::vector<Group> groups(groupCount);
    for (Group& group : groups) group.fadeClass = in.U32();
    for (float Group::*field : {&Group::size, &Group::clearance, &Group::density, &Group::scaleVariation})
        for (Group& group : groups) group.*field = in.F32();
    for (Group& group : groups) group.distribution = in.Get<Distribution>();
    for (Group& group : groups) {
        uint32_t count = in.U32();
        if (!in.Require(count <= kMostPlantKinds && count <= kindCount && group.size >= 0 &&
                        group.scaleVariation >= 0 && group.scaleVariation <= 0.5f &&
                        group.distribution <= Distribution::kRows))
            return {};
        group.plantKinds.resize(count);
        kindCount -= count;
    }
    in.Require(kindCount == 0);
    for (Group& group : groups)
        for (PlantKind& kind : group.plantKinds) kind.threshold = in.F32();
    for (Group& group : groups)
        for (PlantKind& kind : group.plantKinds) kind.flags = in.U32();
    return groups;
}

bool IsOnMap(float at) { return std::abs(at) <= kMapMaxCoordinate; }

// Reads a polygon. Too many corners aren't an error, because the zone is then left out.
std::vector<Vec2> ReadCorners(MsReader& in) {
    std::vector<Vec2> corners = in.Many<Vec2>(in.U32());
    if (corners.size() > kMostCorners) return corners;
    auto isOnMap = [](Vec2 corner) { return IsOnMap(corner.x) && IsOnMap(corner.y); };
    in.Require(corners.size() >= 3 && std::ranges::all_of(corners, isOnMap));
    return corners;
}

class LayerReader {
public:
    LayerReader(ByteCursor data, MapFileList files, ZnLayer& layer)
        : m_in(data, MsForm::kBloated), m_files(files), m_layer(layer) {}

    bool Read() {
        m_in.Require(m_in.U32() == kMagic && m_in.U32() == kVersion);
        ReadEach(kTagDefinitions, &LayerReader::ReadDefinition);
        ReadSlots();
        ReadEach(kTagZones, &LayerReader::ReadZone);
        ByteCursor coverage = m_in.Record(kTagCoverage).Rest();
        m_layer.coverage.assign(coverage.begin(), coverage.end());
        for (const Zone& zone : m_layer.zones) m_in.Require(zone.coverage.FitsInto(coverage.size()));
        return m_in.ExpectTag(kMsTagEnd);
    }

private:
    // Relies on the number of records, because some files state too short a length for them.
    void ReadEach(Tag tag, void (LayerReader::*readOne)()) {
        m_in.ExpectTag(tag);
        for (uint32_t count = m_in.U32(); count > 0 && m_in.Ok(); --count) (this->*readOne)();
    }

    ModelInfo* TakeModel() {
        if (!m_in.Require(m_taken.size() < m_files.size())) return nullptr;
        const std::u16string& name = m_files[m_taken.size()];
        std::u16string key = name;
        for (char16_t& letter : key)
            if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
        ModelInfo& model = m_layer.models.try_emplace(key, ModelInfo{name}).first->second;
        m_taken.push_back(&model);
        return &model;
    }

    void ReadDefinition() {
        uint32_t id = m_in.U32();
        Definition definition = {ReadGroups(m_in)};
        size_t takenBefore = m_taken.size();
        for (Group& group : definition.groups) {
            group.level = LevelOfRadius(group.size);
            uint32_t reach = m_layer.reach.Distance(group.level);
            uint32_t fadeLength = group.fadeClass == 0 ? 500 : group.fadeClass == 2 ? 2000 : 1000;
            uint32_t longestFade = reach - reach / 2;
            group.fadeStart = float(reach - std::min(fadeLength, longestFade));
            for (PlantKind& kind : group.plantKinds) kind.model = TakeModel();
        }
        if (m_in.Ok() && m_taken.size() == takenBefore) LogPrintf(kLogNotice, "Zones: Zone id #%d has zero models", id);
        auto& all = m_layer.definitions;
        if (id == 0) id = all.empty() ? 1 : all.rbegin()->first + 1;  // the next free id
        m_in.Require(id != 0 && all.try_emplace(id, std::move(definition)).second);
    }

    void ReadSlots() {
        m_in.ExpectTag(kTagSlots);
        auto names = m_in.Many<uint32_t>(m_in.U8());
        ByteCursor classes = m_in.Take((names.size() + 1) / 2);  // two in each byte
        for (size_t i = 0; i < names.size(); ++i) {
            if (!m_in.Require(names[i] < m_taken.size())) return;
            ModelInfo& model = *m_taken[names[i]];
            if (model.atlasSlot) continue;
            m_layer.slots.push_back({model.name, uint32_t(classes[i / 2] >> i % 2 * 4 & 15)});
            model.atlasSlot = uint32_t(m_layer.slots.size());
        }
    }

    void ReadZone() {
        auto definition = m_layer.definitions.find(m_in.U32());
        uint32_t seed = m_in.U8();
        auto height = m_in.Get<float>();
        std::vector<Vec2> corners = ReadCorners(m_in);
        auto coverage = m_in.Get<CoverageMap>();
        if (corners.size() > kMostCorners) return LogPrintf(kLogProblem, "Zone vertex count exceeded 100");
        if (!m_in.Require(definition != m_layer.definitions.end() && IsOnMap(height))) return;

        Zone& zone = m_layer.zones.emplace_back(
            Zone{&definition->second, seed, MathRound(height), ZoneShape(corners), coverage});
        m_layer.partition.Update(&zone, BoundsOf(corners));
        if (std::exchange(definition->second.isUsed, true)) return;
        for (const Group& group : zone.definition->groups)
            for (const PlantKind& kind : group.plantKinds)
                if (group.level == 0 && kind.model->atlasSlot) m_layer.slots[kind.model->atlasSlot - 1].isUsed = true;
    }

    MsReader m_in;
    MapFileList m_files;
    ZnLayer& m_layer;
    std::vector<ModelInfo*> m_taken;  // the models that definitions have used so far, in the order of m_files
};
static_assert(sizeof(CoverageMap) == 20);

void BloatDefinition(MsReader& in, MsWriter& out) {
    out.U32(in.U32());
    while (in.U16()) {  // skips the definition's name
    }
    ByteCursor start = in.Rest();
    ReadGroups(in);  // checks the groups, and finds their end
    out.Bytes(in.Since(start));
}

void BloatZone(MsReader& in, MsWriter& out, const Vec4& mapRect, std::vector<uint8_t>& coverage) {
    out.U32(in.U32());
    out.U8(in.U8());
    out.F32(float(in.U16()) * kHeightPerCode + kHeightOfCode0);
    std::vector<Vec2> corners = ReadCorners(in);
    out.U32(corners.size()).PutEach(corners);
    bool isKept = in.Ok() && corners.size() <= kMostCorners;
    out.Put(isKept ? CoverageAppend(corners, mapRect, coverage) : CoverageMap{uint32_t(coverage.size())});
}

}  // namespace

ZnLayer* ZnImport(const MapParams& params, ByteCursor expanded, MapFileList files) {
    auto layer = std::make_unique<ZnLayer>(params);
    return LayerReader(expanded, files, *layer).Read() ? layer.release() : nullptr;
}

bool ZnBloat(const MapParams& params, ByteCursor delivered, Array<uint8_t>& bytes) {
    MsReader in(delivered);
    MsWriter out(bytes, MsForm::kBloated);
    auto convertEach = [&](Tag tag, auto convertOne) {
        in.ExpectTag(tag);
        out.Record(tag, [&] {
            uint32_t count = in.U32();
            out.U32(count);
            for (; count > 0 && in.Ok(); --count) convertOne();
        });
    };
    auto copyRecord = [&] {
        uint8_t tag = in.U8();
        out.Record(tag, [&] { out.Bytes(in.Take(in.U32())); });
    };
    std::vector<uint8_t> coverage;
    in.Require(in.U32() == kMagic && in.U8() == kVersion);
    out.U32(kMagic).U32(kVersion);
    convertEach(kTagDefinitions, [&] { BloatDefinition(in, out); });
    copyRecord();  // the slots
    convertEach(kTagZones, [&] { BloatZone(in, out, params.rect, coverage); });
    out.Record(kTagCoverage, [&] { out.Bytes(coverage); });
    copyRecord();  // the end
    return in.Ok();
}
