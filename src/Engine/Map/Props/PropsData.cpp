// Props.h: reads the props' chunk, and expands the chunk of delivered maps.
#include <memory>
#include <numbers>

#include "Engine/Map/Props/PropsLayer.h"
#include "Engine/Services/MsChunk.h"

namespace {

constexpr float kUnknownRadius = 200;
constexpr float kLargestScale = 10000;

struct IdEntry {
    uint16_t id, prop;
};
struct TextureEntry {
    uint16_t prop, file;
};

void ReadHeader(MsReader& in) {
    uint32_t magic = in.U32(), version = in.U8();
    in.Require(magic == kPropsMagic && version >= kPropsVersion && version <= kPropsNewestVersion);
}

PropRecord ReadDelivered(MsReader& in) {
    PropRecord prop = {in.U16(), in.Point3()};
    auto angle = [&] {
        float radians = float(in.U8()) * 2 * std::numbers::pi_v<float> / 256;
        return std::pair(std::sin(radians), std::cos(radians));
    };
    auto [sinPitch, cosPitch] = angle();
    auto [sinRoll, cosRoll] = angle();
    auto [sinHeading, cosHeading] = angle();
    // If all angles are 0, the prop stands upright and faces north.
    prop.forward = {sinHeading * cosRoll - cosHeading * sinRoll * sinPitch, cosHeading * cosPitch,
                    -sinHeading * sinRoll - cosHeading * cosRoll * sinPitch};
    prop.up = {-sinRoll * cosPitch, -sinPitch, -cosPitch * cosRoll};
    prop.scale = kPropLeastScale + float(in.U8()) * kPropScaleStep;
    prop.flags = in.U8();
    prop.footprint.resize(in.U8());
    for (Vec2& corner : prop.footprint) corner = {prop.position.x + float(in.I16()), prop.position.y + float(in.I16())};
    return prop;
}

PropRecord ReadExpanded(MsReader& in) {
    PropRecord prop = {in.U16(), in.Point3(), in.Point3(), in.Point3(), in.F32(), in.F32(), in.U8()};
    prop.footprint = in.Many<Vec2>(in.U8());
    return prop;
}

void WriteExpanded(MsWriter& out, const PropRecord& prop) {
    out.U16(prop.file).Put(prop.position).Put(prop.up).Put(prop.forward).F32(prop.scale).F32(prop.radius);
    out.U8(prop.flags).U8(prop.footprint.size()).PutEach(prop.footprint);
}

std::vector<PropRecord> ReadProps(MsReader& in, PropRecord (*read)(MsReader&), size_t fileCount) {
    std::vector<PropRecord> props;
    in.ExpectTag(kPropsTagProps);
    for (uint32_t count = in.U16(); count-- && in.Ok();) {
        const PropRecord& prop = props.emplace_back(read(in));
        in.Require(prop.file < fileCount && MapIsInRange(prop.position) && prop.scale > 0 &&
                   prop.scale < kLargestScale);
    }
    return props;
}

// The records after the props, which are the same in both forms.
struct Tail {
    Tail(MsReader& in, size_t propCount) {
        in.ExpectTag(kPropsTagIds);
        ids = in.Many<IdEntry>(in.U16());
        for (IdEntry entry : ids) in.Require(entry.prop < propCount);
        if (in.NextIs(kPropsTagTextures)) {
            in.ExpectTag(kPropsTagTextures);
            in.Require(in.U8() == 0);  // reserved
            textures = in.Many<TextureEntry>(in.U16());
            for (TextureEntry entry : *textures) in.Require(entry.prop < propCount);
        }
        in.ExpectTag(kMsTagEnd);
    }

    std::vector<IdEntry> ids;
    std::optional<std::vector<TextureEntry>> textures;  // null: the file doesn't have this record
};

template <class T>
void ReadTable(MsReader& in, PropsTag tag, bool isKept, std::vector<T>& table) {
    in.ExpectTag(tag);
    uint64_t count = in.U32();
    if (isKept)
        table = in.Many<T>(count);
    else
        in.Take(count * sizeof(T));
}

template <class T>
void WriteTable(MsWriter& out, PropsTag tag, const std::vector<T>& table) {
    out.Record(tag, [&] { out.U32(table.size()).PutEach(table); });
}

void AddProp(PropsLayer& layer, const PropRecord& record) {
    PropModelFile& file = layer.files[record.file];
    Prop& prop = layer.props.emplace_back();
    prop.placement = {file.name.c_str(), record.position, record.forward, record.up,
                      record.scale,      kPropNoId,       record.flags};
    prop.file = &file;
    if (record.flags & kPropIsAlwaysVisible)
        layer.alwaysVisible.push_back(&prop);
    else
        layer.partition.UpdateCircle(&prop, {record.position.x, record.position.y},
                                     record.radius ? record.radius : kUnknownRadius);
}

}  // namespace

bool PropsBloat(ByteCursor delivered, MapFileList files, MsProgress& progress, Array<uint8_t>& bytes) {
    MsReader in(delivered, MsForm::kStripped);
    ReadHeader(in);
    std::vector<PropRecord> props = ReadProps(in, ReadDelivered, files.size());
    const Tail tail(in, props.size());
    PropsPathTables tables;
    if (!in.Ok() || !PropsCollisionBuild(props, files, progress, tables)) return false;

    MsWriter out(bytes, MsForm::kBloated);
    out.U32(kPropsMagic).U8(kPropsVersion);
    out.Record(kPropsTagProps, [&] {
        out.U16(props.size());
        for (const PropRecord& prop : props) WriteExpanded(out, prop);
    });
    WriteTable(out, kPropsTagOutlines, tables.outlines);
    WriteTable(out, kPropsTagPlaneOwners, tables.planeOwners);
    WriteTable(out, kPropsTagLinks, tables.linkEnds);
    out.Record(kPropsTagIds, [&] { out.U16(tail.ids.size()).PutEach(tail.ids); });
    if (tail.textures)
        out.Record(kPropsTagTextures, [&] { out.U8(0).U16(tail.textures->size()).PutEach(*tail.textures); });
    out.EmptyRecord(kMsTagEnd);
    return true;
}

PropsLayer* PropsImport(const Vec4& rect, ByteCursor expanded, MapFileList files, bool keepPathTables) {
    auto layer = std::make_unique<PropsLayer>(rect);
    MsReader in(expanded, MsForm::kBloated);
    ReadHeader(in);
    const std::vector<PropRecord> records = ReadProps(in, ReadExpanded, files.size());
    ReadTable(in, kPropsTagOutlines, keepPathTables, layer->pathTables.outlines);
    ReadTable(in, kPropsTagPlaneOwners, keepPathTables, layer->pathTables.planeOwners);
    ReadTable(in, kPropsTagLinks, keepPathTables, layer->pathTables.linkEnds);
    const Tail tail(in, records.size());
    if (!in.Ok()) return nullptr;

    for (const std::u16string& name : files) layer->files.push_back({name});
    layer->props.reserve(records.size());
    for (const PropRecord& record : records) AddProp(*layer, record);
    for (auto [id, number] : tail.ids) {
        PropPlacement& placement = layer->props[number].placement;
        layer->numberOfId[id] = number;
        placement.id = id;
        if (!(placement.flags & kPropKeepsImpostor)) placement.flags |= kPropHasNoImpostor;
    }
    // If the number of a texture is wrong, the model keeps its own texture.
    if (tail.textures)
        for (auto [number, file] : *tail.textures)
            layer->props[number].textureName = file < files.size() ? layer->files[file].name.c_str() : nullptr;
    return layer.release();
}
