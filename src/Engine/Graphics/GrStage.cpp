// The planner, which decides which layers of a material go into which pass. Each call plans the earlier passes again,
// so that nothing has to be kept between calls.
#include "Engine/Graphics/GrStage.h"

#include <bit>

#include "Engine/Graphics/GrMaterial.h"

namespace {

constexpr uint32_t kMaxLayers = 32;
constexpr uint32_t kNone = 24;  // no operation has this number
// Operations without a name in GrBlend. Only content uses them.
constexpr uint32_t kAddSmoothly = 6, kByColor = 9, kByInvertedColor = 10;

// Several layers in a row with the same operation form a run. kLeads has the operations that can begin a run, and
// kFollows those that can continue it. A tinted or lit layer has to come first, so two layers may have to be swapped:
// `kSwapped` has the operation that then gives the same result. Its numbers from 17 on are
// kGrStageLowestEarlierAlphaOp to kGrStageHighestEarlierAlphaOp.
constexpr uint32_t kLeads = 1u << kGrBlendAdd | 1u << kGrBlendModulate;
constexpr uint32_t kFollows =
    1u << kGrBlendAdd | 1u << kGrBlendAddByAlpha | 1u << kAddSmoothly | 1u << kGrBlendModulate;
constexpr uint8_t kSwapped[16] = {0, 18, 17, 3, 20, 19, 6, 22, 21, 10, 9, 12, 11, 13, 14, kNone};

bool IsOpaque(uint32_t op) { return op <= 2; }  // kGrBlendReplace and its two variants
bool CanLead(uint32_t op) { return kLeads >> op & 1; }
bool CanFollow(uint32_t op) { return kFollows >> op & 1; }
// Returns true for operations that need no alpha, so that the stages don't have to combine it. kGrBlendDarken needs
// none either, but isn't among them.
bool IgnoresAlpha(uint32_t op) {
    constexpr uint32_t kIgnoring = 1u << kGrBlendReplace | 1u << kGrBlendAdd | 1u << kAddSmoothly | 1u << kByColor |
                                   1u << kByInvertedColor | 1u << kGrBlendModulate | 1u << kGrBlendModulateTwice;
    return kIgnoring >> op & 1;
}

// Returns the operation that applies the tint or the light to a layer.
uint32_t TintOpOf(uint32_t flags) {
    if (flags & kGrStageAdds) return kGrBlendAdd;
    if (flags & kGrStageOverBlack) return kGrBlendByAlpha;
    if (flags & kGrStageModulates) return kGrBlendModulate;
    return flags & kGrStageModulatesTwice ? uint32_t(kGrBlendModulateTwice) : kNone;
}

class Planner {
public:
    Planner(const GrStageLayers& layers, uint32_t wantedPass, uint32_t* counts, GrStageRecord* records)
        : m_layers(layers), m_wantedPass(wantedPass), m_counts(counts), m_records(records) {}

    bool Run(bool& isLast) {
        isLast = false;
        while (Scan()) {
            if (m_stages == 0) m_passOp = Op(0);
            m_swappedOp = 0;
            while (m_textured | m_tintOnly | m_tinted | m_first) {
                uint32_t before = m_stages;
                if (!AddFirst() || !AddLayer() || !AddTint()) return false;
                if (m_stages != before && HasMore()) continue;
                if (!EndPass(isLast)) return false;
                if (isLast || m_pass > m_wantedPass) return true;
            }
            m_start += m_length;
        }
        return false;
    }

private:
    uint32_t Op(uint32_t layer) const { return m_layers.ops[m_start + layer]; }
    uint32_t Flags(uint32_t layer) const { return m_layers.flags[m_start + layer]; }
    // The pass also needs room for the record that ends it.
    bool IsFull() const { return m_stages + 1 == m_counts[m_pass]; }
    bool IsLastRun() const { return m_start + m_length == m_layers.count; }

    // Finds the next run of layers that can share passes. Returns false if no layers are left, or if they can't be
    // combined.
    bool Scan() {
        uint32_t left = m_layers.count - m_start;
        m_textured = m_tintOnly = m_tinted = m_first = 0;
        m_isBroken = false;
        if (!left) return false;
        m_startsOpaque = IsOpaque(Op(0));
        const uint32_t leader = m_startsOpaque ? 1 : 0;  // the layer whose operation the run repeats
        uint32_t i = 0;
        for (bool hasFirst = false; i < left; ++i) {
            const uint32_t flags = Flags(i), tintOp = TintOpOf(flags);
            if (i > 0 && flags & kGrStageWireframe) {
                m_isBroken = true;
                break;
            }
            bool comesFirst = false;
            // If a layer's tint can't continue the run, this layer has to come first. Only one can.
            const bool tintFollows = leader < left && tintOp == Op(leader) && CanFollow(tintOp);
            if (tintOp != kNone && !tintFollows) {
                if (hasFirst || (i > 0 && kSwapped[Op(i)] == kNone)) break;
                hasFirst = comesFirst = true;
            }
            if (i > leader) {
                const bool follows = Op(i) == Op(leader) && CanFollow(Op(i)) && (m_startsOpaque || CanLead(Op(i)));
                if (!follows) break;
            }
            uint32_t bit = 1u << i;
            if (flags & kGrStageHidesTexture) {
                if (tintOp == kNone) return false;
                m_tintOnly |= bit;
                continue;
            }
            m_textured |= bit;
            if (tintOp != kNone) m_tinted |= bit;
            if (comesFirst) m_first |= bit;
        }
        m_length = i;
        return i > 0;
    }

    static constexpr bool kWithTexture = true, kWithTint = true;

    // Writes a record for a layer: for its texture, its tint, or both.
    bool Emit(uint32_t colorOp, uint32_t alphaOp, uint32_t flags, uint32_t layer, bool hasTexture, bool hasTint) {
        if (m_stages >= m_counts[m_pass]) return false;
        if (m_pass == m_wantedPass)
            m_records[m_stages] = {.inputs = 0,
                                   .colorOp = colorOp,
                                   .alphaOp = alphaOp,
                                   .flags = flags | m_carriedFlags,
                                   .texture = hasTexture ? int32_t(m_start + layer) : -1,
                                   .coordSet = 0,
                                   .transform = -1};
        ++m_stages;
        m_carriedFlags |= flags & (kGrStageLit | kGrStageWireframe);
        uint32_t others = ~(1u << layer);
        if (hasTexture)
            m_textured &= others;
        else
            m_tintOnly &= others;
        if (hasTint) {
            m_tinted &= others;
            m_first &= others;
        }
        return true;
    }

    // AddFirst, AddLayer and AddTint add a stage if there is one for them to add. They return false only if the layers
    // can't be planned.

    // The first stage of a pass can combine a layer's texture and its tint.
    bool AddFirst() {
        const uint32_t open = m_textured & m_tinted;
        if (m_stages || !open) return true;
        if (m_first && (!std::has_single_bit(m_first) || !(m_first & m_textured))) return false;
        uint32_t layer = uint32_t(std::countr_zero(m_first ? m_first : open));
        bool isSwapped = false;
        if (layer && m_startsOpaque) {
            uint32_t swapped = kSwapped[Op(layer)];
            if (swapped == kNone) return false;
            const bool readsEarlierAlpha = swapped >= kGrStageLowestEarlierAlphaOp;
            if (readsEarlierAlpha && m_counts[m_pass] < 2) return true;  // no room for an earlier stage
            m_swappedOp = swapped;
            isSwapped = true;
        }
        uint32_t tintOp = TintOpOf(Flags(layer));
        bool ignoresAlpha = IgnoresAlpha(m_passOp) && (!isSwapped || IgnoresAlpha(m_swappedOp));
        return Emit(tintOp, ignoresAlpha ? kGrStageKeep : tintOp, Flags(layer), layer, kWithTexture, kWithTint);
    }

    // Adds the next layer, but not its tint.
    bool AddLayer() {
        uint32_t open = (m_textured | m_tintOnly) & ~m_first;
        if (IsFull() || !open) return true;
        uint32_t layer = uint32_t(std::countr_zero(open)), op = kGrBlendReplace;
        if (m_stages) {
            op = Op(layer);
            // After a layer that was swapped, the opaque layer below it comes next, and is combined by `m_swappedOp`.
            if (!IsOpaque(op) && m_stages == 1 && m_swappedOp) return false;
            if (op == kGrBlendReplace && m_swappedOp) op = m_swappedOp;
        }
        uint32_t alphaOp = m_stages || IgnoresAlpha(m_passOp) ? kGrStageKeep : op;
        return Emit(op, alphaOp, Flags(layer), layer, m_textured >> layer & 1, !kWithTint);
    }

    // Adds the next tint on its own, after the textures of all layers.
    bool AddTint() {
        uint32_t open = m_tinted & ~m_first;
        const bool needsLayer = m_swappedOp && m_stages == 1;  // see AddLayer
        if (IsFull() || m_textured & ~m_first || !open || needsLayer) return true;
        uint32_t layer = uint32_t(std::countr_zero(open)), tintOp = TintOpOf(Flags(layer));
        if (m_stages) return Emit(tintOp, kGrStageKeep, Flags(layer), layer, !kWithTexture, kWithTint);
        m_passOp = tintOp;
        return Emit(kGrBlendReplace, IgnoresAlpha(tintOp) ? kGrStageKeep : uint32_t(kGrBlendReplace), Flags(layer),
                    layer, !kWithTexture, kWithTint);
    }

    // Whether the pass has room for more stages, and there is something that can go into them. `m_tintOnly` doesn't
    // count, neither here nor for `isLast`.
    bool HasMore() const {
        uint32_t open = m_textured | m_tinted;
        if (IsFull() || (m_first && !(open & ~m_first))) return false;
        if (!IsOpaque(m_passOp) && !(CanLead(m_passOp) && open)) return false;
        return !(m_carriedFlags & kGrStageWireframe) && (open || (!IsLastRun() && !m_isBroken));
    }

    bool EndPass(bool& isLast) {
        // This also takes the run's first layer out of `m_tintOnly`.
        if (!Emit(m_passOp, kGrStagePassEnd, 0, 0, !kWithTexture, !kWithTint)) return false;
        // An earlier pass must get as many records as in the call that planned it.
        if (m_pass < m_wantedPass && m_stages != m_counts[m_pass]) return false;
        if (m_pass == m_wantedPass) m_counts[m_pass] = m_stages;
        m_stages = 0;
        m_passOp = Op(m_length - 1);  // the operation that the run repeats
        m_swappedOp = 0;
        m_carriedFlags &= ~uint32_t(kGrStageWireframe);
        m_isBroken = false;
        isLast = !(m_textured | m_tinted) && IsLastRun();
        ++m_pass;
        return true;
    }

    const GrStageLayers& m_layers;
    uint32_t m_wantedPass;
    uint32_t* m_counts;
    GrStageRecord* m_records;

    uint32_t m_pass = 0, m_stages = 0;
    uint32_t m_passOp = 0;        // how the pass is blended with the picture
    uint32_t m_swappedOp = 0;     // from `kSwapped`, if the pass begins with a layer that had to be swapped; 0: none
    uint32_t m_carriedFlags = 0;  // flags of earlier stages that later ones get, too

    // The run of layers that is being turned into stages.
    uint32_t m_start = 0, m_length = 0;
    bool m_startsOpaque = false;
    bool m_isBroken = false;  // ends before a layer that needs a pass of its own (kGrStageWireframe)
    // Masks of the run's layers that still need a stage.
    uint32_t m_textured = 0;  // for their texture
    uint32_t m_tintOnly = 0;  // for the tint or light of layers that don't show their texture (kGrStageHidesTexture)
    uint32_t m_tinted = 0;    // for their tint or light
    uint32_t m_first = 0;     // the layer that has to come first because of its tint
};

}  // namespace

bool GrStagePlan(const GrStageLayers& layers, uint32_t pass, uint32_t* counts, GrStageRecord* records, bool& isLast) {
    if (!layers.count || layers.count > kMaxLayers) return false;
    return Planner(layers, pass, counts, records).Run(isLast);
}
