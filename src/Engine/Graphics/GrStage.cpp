// The planner, which decides which layers of a material go into which pass. Each call plans the earlier passes again,
// so that nothing has to be kept between calls.
#include "Engine/Graphics/GrStage.h"

#include <bit>

namespace {

constexpr uint32_t kMaxLayers = 32;
constexpr uint32_t kNoKind = 24;

// Several layers in a row with the same operation form a run. kLeads has the operations that can begin a run, and
// kFollows those that can continue it. A tinted or lit layer has to come first, so two layers may have to be swapped:
// `kPaired` has the operation that then gives the same result.
constexpr uint32_t kLeads = 1u << 3 | 1u << 13;
constexpr uint32_t kFollows = 1u << 3 | 1u << 4 | 1u << 6 | 1u << 13;
constexpr uint8_t kPaired[23] = {0,  18, 17, 3,  20, 19, 6,  22, 21, 10, 9, 12,
                                 11, 13, 14, 24, 21, 22, 26, 25, 20, 23, 24};

bool IsPlain(uint32_t op) { return op < 16 && kPaired[op] < 16 && op != 11 && op != 12; }

uint32_t KindOf(uint32_t flags) {
    if (flags & kGrStageAdds) return 3;
    if (flags & kGrStageTintIsSecond) return 7;
    if (flags & kGrStageModulates) return 13;
    return flags & kGrStageModulatesTwice ? 14 : kNoKind;
}

class Planner {
public:
    Planner(const GrStageLayers& layers, uint32_t wanted, uint32_t* counts, GrStageRecord* records)
        : m_layers(layers), m_wanted(wanted), m_counts(counts), m_records(records) {}

    bool Run(bool& isLast) {
        isLast = false;
        while (Scan()) {
            if (m_stages == 0) m_passOp = m_layers.ops[m_start];
            m_pairOp = 0;
            while (m_main | m_second | m_kinds | m_paired) {
                uint32_t before = m_stages;
                if (!AddFirst() || !AddLayer() || !AddKind()) return false;
                if (m_stages != before && GoesOn()) continue;
                if (!EndPass(isLast)) return false;
                if (isLast || m_pass > m_wanted) return true;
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
    bool IsChunkLast() const { return m_start + m_length == m_layers.count; }

    // Finds the next run of layers that can share passes. Returns false if no layers are left, or if they can't be
    // combined.
    bool Scan() {
        uint32_t left = m_layers.count - m_start;
        m_main = m_second = m_kinds = m_paired = 0;
        m_isBroken = false;
        if (!left) return false;
        m_isColorLed = Op(0) <= 2;
        uint32_t pairing = m_isColorLed ? 1 : 0, i = 0;
        for (bool seen = false; i < left; ++i) {
            uint32_t flags = Flags(i), kind = KindOf(flags);
            if (i > 0 && flags & kGrStageSplit) {
                m_isBroken = true;
                break;
            }
            bool isPaired = false;
            if (kind != kNoKind && (pairing >= left || kind != Op(pairing) || !(kFollows >> kind & 1))) {
                if (seen || (i > 0 && kPaired[Op(i)] == kNoKind)) break;
                seen = isPaired = true;
            }
            if (pairing < i &&
                (Op(i) != Op(pairing) || !(kFollows >> Op(i) & 1) || (!m_isColorLed && !(kLeads >> Op(i) & 1))))
                break;
            uint32_t bit = 1u << i;
            if (flags & kGrStageSecondSet) {
                if (kind == kNoKind) return false;
                m_second |= bit;
                continue;
            }
            m_main |= bit;
            if (kind != kNoKind) m_kinds |= bit;
            if (isPaired) m_paired |= bit;
        }
        m_length = i;
        return i > 0;
    }

    bool Emit(uint32_t colorOp, uint32_t alphaOp, uint32_t flags, uint32_t layer, bool isMain, bool isBoth) {
        if (m_stages >= m_counts[m_pass]) return false;
        if (m_pass == m_wanted)
            m_records[m_stages] = {.inputs = 0,
                                   .colorOp = colorOp,
                                   .alphaOp = alphaOp,
                                   .flags = flags | m_marks,
                                   .texture = isMain ? int32_t(m_start + layer) : -1,
                                   .coordSet = 0,
                                   .transform = -1};
        ++m_stages;
        m_marks |= flags & (kGrStageLit | kGrStageSplit);
        uint32_t others = ~(1u << layer);
        if (isMain)
            m_main &= others;
        else
            m_second &= others;
        if (isBoth) {
            m_kinds &= others;
            m_paired &= others;
        }
        return true;
    }

    bool AddFirst() {
        if (m_stages || !(m_main & m_kinds)) return true;
        if (m_paired && (!std::has_single_bit(m_paired) || !(m_paired & m_main))) return false;
        uint32_t layer = uint32_t(std::countr_zero(m_paired ? m_paired : m_main & m_kinds));
        bool isPairing = false;
        if (layer && m_isColorLed) {
            uint32_t paired = kPaired[Op(layer)];
            if (paired == kNoKind) return false;
            if (paired > 15 && m_counts[m_pass] < 2) return true;
            m_pairOp = paired;
            isPairing = true;
        }
        uint32_t kind = KindOf(Flags(layer));
        bool isPlain = IsPlain(m_passOp) && (!isPairing || IsPlain(m_pairOp));
        return Emit(kind, isPlain ? kGrStageKeep : kind, Flags(layer), layer, true, true);
    }

    bool AddLayer() {
        uint32_t open = (m_main | m_second) & ~m_paired;
        if (IsFull() || !open) return true;
        uint32_t layer = uint32_t(std::countr_zero(open)), op = m_stages ? Op(layer) : 0;
        if (m_stages && op > 2 && m_stages == 1 && m_pairOp) return false;
        if (m_stages && op == 0) op = m_pairOp;
        uint32_t alphaOp = m_stages || IsPlain(m_passOp) ? kGrStageKeep : op;
        return Emit(op, alphaOp, Flags(layer), layer, m_main >> layer & 1, false);
    }

    bool AddKind() {
        uint32_t open = m_kinds & ~m_paired;
        if (IsFull() || m_main & ~m_paired || !open || (m_pairOp && m_stages == 1)) return true;
        uint32_t layer = uint32_t(std::countr_zero(open)), kind = KindOf(Flags(layer));
        if (m_stages) return Emit(kind, kGrStageKeep, Flags(layer), layer, false, true);
        if (kind == kNoKind) return false;
        m_passOp = kind;
        return Emit(0, IsPlain(kind) ? kGrStageKeep : 0, Flags(layer), layer, false, true);
    }

    bool GoesOn() const {
        uint32_t open = m_main | m_kinds;
        if (IsFull() || (m_paired && !(open & ~m_paired))) return false;
        if (m_passOp > 2 && !(kLeads >> m_passOp & 1 && open)) return false;
        return !(m_marks & kGrStageSplit) && (open || (!IsChunkLast() && !m_isBroken));
    }

    bool EndPass(bool& isLast) {
        if (!Emit(m_passOp, kGrStagePassEnd, 0, 0, false, false)) return false;
        if (m_pass < m_wanted && m_stages != m_counts[m_pass]) return false;
        if (m_pass == m_wanted) m_counts[m_pass] = m_stages;
        m_stages = 0;
        m_passOp = Op(m_length - 1);
        m_pairOp = 0;
        m_marks &= ~uint32_t(kGrStageSplit);
        m_isBroken = false;
        isLast = !(m_main | m_kinds) && IsChunkLast();
        ++m_pass;
        return true;
    }

    const GrStageLayers& m_layers;
    uint32_t m_wanted;
    uint32_t* m_counts;
    GrStageRecord* m_records;

    uint32_t m_pass = 0, m_stages = 0;
    uint32_t m_passOp = 0, m_pairOp = 0;
    uint32_t m_marks = 0;

    // The run of layers that is being turned into stages, and masks of its layers that don't have one yet.
    uint32_t m_start = 0, m_length = 0;
    uint32_t m_main = 0, m_second = 0, m_kinds = 0, m_paired = 0;
    bool m_isColorLed = false, m_isBroken = false;
};

}  // namespace

bool GrStagePlan(const GrStageLayers& layers, uint32_t pass, uint32_t* counts, GrStageRecord* records, bool& isLast) {
    if (!layers.count || layers.count > kMaxLayers) return false;
    return Planner(layers, pass, counts, records).Run(isLast);
}
