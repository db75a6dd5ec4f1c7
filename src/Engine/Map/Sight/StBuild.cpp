// Sight.h: makes the expanded layer from the delivered one.
#include <cmath>
#include <cstring>
#include <deque>
#include <map>
#include <optional>

#include "Base/rtl/Str.h"
#include "Engine/Graphics/GrMatrix.h"
#include "Engine/Map/Sight/Sight.h"
#include "Engine/Map/Sight/StFormat.h"
#include "Engine/Services/MsChunk.h"

namespace {

struct Model {
    SightHulls hulls;
    std::vector<Vec3> corners;       // the corners of all hulls; empty: the model blocks nothing
    std::optional<uint32_t> offset;  // in the record of hulls, once they are written
};

struct Instance {
    Model* model;
    GrMatrix toModel;
    uint32_t id;
    Vec4 footprint;
    std::optional<uint32_t> number;  // in the record of blockers, once it is written
};

float Area(const Vec4& rect) { return (rect.z - rect.x) * (rect.w - rect.y); }
Vec3 NormalOf(const Vec4& plane) { return {plane.x, plane.y, plane.z}; }

// Appends the hull's corners. Returns false if the planes enclose nothing.
bool AddCorners(std::span<const Vec4> planes, std::vector<Vec3>& corners) {
    constexpr float kTolerance = 0.01f;
    const size_t before = corners.size();
    for (size_t i = 0; i < planes.size(); ++i)
        for (size_t j = i + 1; j < planes.size(); ++j)
            for (size_t k = j + 1; k < planes.size(); ++k) {
                const Vec3 a = NormalOf(planes[i]), b = NormalOf(planes[j]), c = NormalOf(planes[k]);
                // Finds the point where the three planes meet, by Cramer's rule.
                const float determinant = Vec3Dot(a, Vec3Cross(b, c));
                if (!(std::abs(determinant) >= kTolerance)) continue;  // almost parallel, or not a number
                Vec3 sum = Vec3Cross(b, c) * planes[i].w;
                sum += Vec3Cross(c, a) * planes[j].w;
                sum += Vec3Cross(a, b) * planes[k].w;
                const Vec3 point = Vec3DivScalar(sum, -determinant);
                auto isInside = [&](const Vec4& plane) {
                    return Vec3Dot(NormalOf(plane), point) + plane.w <= kTolerance;
                };
                if (std::ranges::all_of(planes, isInside)) corners.push_back(point);
            }
    return corners.size() > before;
}

Model MakeModel(SightHulls hulls) {
    Model model = {std::move(hulls)};
    for (SightHull& hull : model.hulls) {
        hull.flags &= kSightOnlyInState1 | kSightOnlyInState2 | kSightCamera | kSightSolid;
        if (!AddCorners(hull.planes, model.corners)) return {};  // drops the other hulls, too
    }
    return model;
}

std::optional<Instance> Place(Model& model, const SightPlacement& placement) {
    Instance instance = {&model, placement.toWorld, placement.id, {INFINITY, INFINITY, -INFINITY, -INFINITY}};
    GrMatrixInvert(instance.toModel);
    Vec4& rect = instance.footprint;
    for (const Vec3& corner : model.corners) {
        const Vec3 at = GrTransForwardPoint(placement.toWorld, corner);
        rect = {std::min(rect.x, at.x), std::min(rect.y, at.y), std::max(rect.z, at.x), std::max(rect.w, at.y)};
    }
    const float* row = instance.toModel.m[0];
    const bool hasInverse = Vec3LengthSquared({row[0], row[1], row[2]}) > 0;  // otherwise, the matrix is all zero
    // The footprint is infinite if the model has no corners.
    if (!hasInverse || !std::isfinite(Area(rect))) return std::nullopt;
    return instance;
}

class Node {
public:
    Node(const Vec4& rect, uint32_t depth) : m_rect(rect), m_depth(depth) {}

    // Puts the model into this node, or if the node is full, into its halves. A model that covers more than a quarter
    // of the node always stays here.
    void Insert(Instance* instance) {
        constexpr size_t kMostInLeaf = 5;
        const bool hasRoom = m_children.empty() && (instances.size() < kMostInLeaf || m_depth == kStMaxDepth);
        if (hasRoom || Area(instance->footprint) > Area(m_rect) / 4) return instances.push_back(instance);
        if (m_children.empty()) Divide();
        Distribute(instance);
    }

    // Visits the nodes in the order of the file: the upper half before the lower one.
    template <class Visit>
    void ForEach(const Visit& visit) {
        visit(*this);
        for (size_t side = m_children.size(); side-- > 0;) m_children[side].ForEach(visit);
    }

    StNodeRecord Record() const {
        StNodeRecord record = {{0, 0}, Split(), uint32_t(instances.size())};
        for (size_t side = 0; side < m_children.size(); ++side) record.childOffsets[side] = m_children[side].offset;
        return record;
    }

    std::vector<Instance*> instances;
    uint32_t offset = 0;  // in the record of the tree

private:
    float Low(const Vec4& rect) const { return m_depth % 2 ? rect.y : rect.x; }
    float High(const Vec4& rect) const { return m_depth % 2 ? rect.w : rect.z; }
    float Split() const { return (Low(m_rect) + High(m_rect)) / 2; }

    void Divide() {
        Vec4 lower = m_rect, upper = m_rect;
        if (m_depth % 2)
            lower.w = upper.y = Split();
        else
            lower.z = upper.x = Split();
        m_children = {Node(lower, m_depth + 1), Node(upper, m_depth + 1)};
        for (Instance* instance : std::exchange(instances, {})) Distribute(instance);
    }

    void Distribute(Instance* instance) {
        const bool isAbove = Low(instance->footprint) >= Split();
        if (!isAbove) m_children[0].Insert(instance);
        if (isAbove || High(instance->footprint) > Split()) m_children[1].Insert(instance);
    }

    Vec4 m_rect;
    uint32_t m_depth;
    std::vector<Node> m_children;
};

void WriteHulls(Model& model, Array<uint8_t>& blob) {
    MsWriter out(blob);
    model.offset = blob.Count();
    out.U32(model.hulls.size());
    size_t next = blob.Count() + model.hulls.size() * sizeof(uint32_t);
    for (const SightHull& hull : model.hulls) {
        out.U32(next);
        next += 2 * sizeof(uint32_t) + hull.planes.size() * sizeof(Vec4);
    }
    for (const SightHull& hull : model.hulls) out.U32(hull.flags).U32(hull.planes.size()).PutEach(hull.planes);
}

void Write(Node& root, MsWriter& out) {
    Array<uint8_t> hulls;
    std::vector<StBlockerRecord> blockers;
    size_t treeSize = 0;
    root.ForEach([&](Node& node) {
        node.offset = uint32_t(treeSize);
        treeSize += sizeof(StNodeRecord) + node.instances.size() * sizeof(uint32_t);
        for (Instance* instance : node.instances) {
            if (instance->number) continue;
            if (!instance->model->offset) WriteHulls(*instance->model, hulls);
            instance->number = uint32_t(blockers.size());
            blockers.push_back({.hullsOffset = *instance->model->offset, .id = instance->id});
            std::memcpy(blockers.back().toModel, instance->toModel.m, sizeof instance->toModel.m);
        }
    });
    out.Record(kStTagTree, [&] {
        root.ForEach([&](Node& node) {
            out.Put(node.Record());
            for (Instance* instance : node.instances) out.U32(*instance->number);
        });
    });
    out.Record(kStTagBlockers, [&] { out.PutEach(blockers); });
    out.Record(kStTagHulls, [&] { out.Bytes({hulls.Data(), hulls.Count()}); });
}

struct IgnoringCase {
    bool operator()(const std::u16string& a, const std::u16string& b) const {
        return StrCmpIW(a.c_str(), b.c_str()) < 0;
    }
};

}  // namespace

bool SightBloat(ByteCursor delivered, const Vec4& rect, std::span<const SightPlacement> placements,
                const SightHullSource& hullsOf, Array<uint8_t>& expanded) {
    MsReader in(delivered);
    if (in.U32() != kStMagic || in.U32() != kStVersion || !in.ExpectTag(kMsTagEnd)) return false;

    std::map<std::u16string, Model, IgnoringCase> models;
    std::deque<Instance> instances;  // the tree has pointers to them
    Node root(rect, 0);
    for (const SightPlacement& placement : placements) {
        const auto [found, isNew] = models.try_emplace(placement.model);
        Model& model = found->second;
        if (isNew) model = MakeModel(hullsOf(placement.model.c_str()));
        if (const auto instance = Place(model, placement)) root.Insert(&instances.emplace_back(*instance));
    }

    MsWriter out(expanded, MsForm::kBloated);
    out.U32(kStMagic).U32(kStVersion);
    Write(root, out);
    out.EmptyRecord(kMsTagEnd);
    return true;
}
