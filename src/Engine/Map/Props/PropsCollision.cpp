// Places the models' outlines in the world. The result is part of the path maps' checksum, which must match the
// server's, so every rounding counts.
#include <cmath>

#include "Base/rtl/Log.h"
#include "Base/rtl/Owned.h"
#include "Engine/Map/Props/Props.h"
#include "Engine/Map/Props/PropsFormat.h"
#include "Engine/Model/ModelCollision.h"

namespace {

struct Shape {
    std::vector<ModelOutlinePoint> outline;
    float radius = 0;
};

bool IsNearLine(const Vec3& point, const Vec3& from, const Vec3& to) {
    constexpr float kStraightEnough = 2;  // units beside the line
    Vec2 along = {to.x - from.x, to.y - from.y}, aside = {point.x - from.x, point.y - from.y};
    return std::abs(Vec2Cross(along, aside)) < kStraightEnough * Vec2Length(along);
}

// Leaves out corners that are almost straight.
std::vector<ModelOutlinePoint> Simplify(std::span<const ModelOutlinePoint> points) {
    std::vector<ModelOutlinePoint> kept;
    for (size_t i = 0; i < points.size();) {
        const ModelOutlinePoint& from = kept.emplace_back(points[i++]);
        if (from.flags & (kModelOutlineAlone | kModelOutlineEnds)) continue;
        auto isAlike = [&](const ModelOutlinePoint& point) {
            return point.flags == from.flags && point.plane == from.plane && point.link == from.link;
        };
        while (i + 1 < points.size() && isAlike(points[i]) &&
               IsNearLine(points[i].position, from.position, points[i + 1].position))
            ++i;
    }
    return kept;
}

Shape ReadShape(const char16_t* name) {
    if (uint32_t id = FileNameGetId(name); id && !FileExists(id)) LogPrintf(kLogProblem, "Prop FileExists: %08x", id);
    ModelExtras extras = ModelFileReadExtras(Owned(ModelOpenCollision(name)));
    Shape shape = {Simplify(extras.outline)};
    for (const ModelKindOfBounds& stated : extras.bounds) {  // takes those of kind 0, or else the last
        shape.radius = stated.bounds.radius;
        if (stated.kind == 0) break;
    }
    if (!MapIsInRange(shape.radius)) shape.radius = 0;  // a damaged file
    return shape;
}

class Builder {
public:
    void AddFootprint(std::span<const Vec2> footprint) {
        for (Vec2 corner : footprint) m_ground.push_back({{corner.x, corner.y, 0}});
        if (!footprint.empty()) m_ground.back().flags = kPathingLast;
    }

    bool AddOutline(std::span<const ModelOutlinePoint> outline, const PropRecord& prop, uint16_t number) {
        // Numbers a model's planes and links after those of earlier props. 0 still means the ground, or no link.
        auto after = [](uint32_t used, uint8_t own) { return uint16_t(own ? used + own : 0); };
        std::optional<PropOutlineRecord> last;
        uint8_t planes = 0, links = 0;
        for (const ModelOutlinePoint& point : outline) {
            Vec3 at = Place(point.position, prop);
            if (!MapIsInRange(at)) return false;
            // Like the server, rounds only x and y. The exact z decides below whether a corner is repeated.
            PropOutlineRecord record = {{MathRound(at.x), MathRound(at.y), at.z},
                                        after(m_usedPlanes, point.plane),
                                        uint32_t(point.flags | (point.link ? kPathingPortal : 0)),
                                        after(m_usedLinks, point.link),
                                        after(m_usedPlanes, point.linkedPlane)};
            // Leaves out a repeated corner, unless it begins a new line.
            if (last && last->position == record.position && last->plane == record.plane &&
                !(last->flags & kPathingLast))
                continue;
            (record.plane ? m_above : m_ground).push_back(record);
            last = record;
            planes = std::max(planes, point.plane);
            links = std::max(links, point.link);
        }
        m_usedLinks += links;
        if (planes) {
            m_usedPlanes += planes;
            if (m_owners.empty()) m_owners.push_back(0);  // for the ground
            m_owners.resize(m_usedPlanes + 1, number);
        }
        return m_usedPlanes <= INT16_MAX && m_usedLinks <= INT16_MAX;
    }

    PropsPathTables Finish() {
        PropsPathTables tables = {std::move(m_ground), std::move(m_owners)};
        std::vector<PropOutlineRecord>& outlines = tables.outlines;
        // Only links on the ground get ends, because the path map uses these to keep the terrain between them walkable.
        for (size_t i = 0; i + 1 < outlines.size(); ++i)
            if (outlines[i].flags & kPathingPortal)
                for (size_t end : {i, i + 1})
                    tables.linkEnds.push_back({outlines[end].position.x, outlines[end].position.y});
        outlines.insert(outlines.end(), m_above.begin(), m_above.end());
        return tables;
    }

private:
    // Turns the outline only by the prop's heading: it stays level even if the prop leans.
    static Vec3 Place(const Vec3& point, const PropRecord& prop) {
        const Vec3& forward = prop.forward;
        Vec3 turned = {point.x * forward.y + point.y * forward.x, point.y * forward.y - point.x * forward.x, point.z};
        return turned * prop.scale + prop.position;
    }

    std::vector<PropOutlineRecord> m_ground, m_above;
    std::vector<uint16_t> m_owners;
    uint32_t m_usedPlanes = 0, m_usedLinks = 0;  // the numbers that the props so far have used
};

}  // namespace

bool PropsCollisionBuild(std::span<PropRecord> props, MapFileList files, MsProgress& progress,
                         PropsPathTables& tables) {
    std::vector<std::optional<Shape>> shapes(files.size());
    Builder builder;
    for (size_t number = 0; number < props.size(); ++number) {
        PropRecord& prop = props[number];
        std::optional<Shape>& shape = shapes[prop.file];
        if (!shape) shape = ReadShape(files[prop.file].c_str());
        prop.radius = prop.scale * shape->radius;
        builder.AddFootprint(prop.footprint);
        if (!(prop.flags & kPropHasNoCollision) && !builder.AddOutline(shape->outline, prop, uint16_t(number)))
            return false;
        MsProgressSetInRange(progress, float(number + 1) / float(props.size()));
    }
    tables = builder.Finish();
    return true;
}
