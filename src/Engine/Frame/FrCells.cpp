// Children in cells of their parent, or beside one another.

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <vector>

#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrLayout.h"
#include "Engine/Frame/FrText.h"

namespace {

struct Entry {
    int32_t childId;
    uint32_t flags;
    int32_t otherId;
};
std::map<HFrame, std::vector<Entry>> s_entries;  // by parent

// The rules are the same in both directions. So a rectangle is treated as two spans: from left to right, and from
// bottom to top.
struct Direction {           // the FrCellFlags for one direction
    uint32_t after, before;  // these place the child next to another child
    uint32_t start, end;
    uint32_t full, none;
};
constexpr Direction kDirections[2] = {
    {kFrCellRightOf, kFrCellLeftOf, kFrCellLeft, kFrCellRight, kFrCellFullWidth, kFrCellNoWidth},
    {kFrCellAbove, kFrCellBelow, kFrCellBottom, kFrCellTop, kFrCellFullHeight, kFrCellNoHeight}};
constexpr uint32_t kBoth[] = {0, 1};

struct Span {
    float start, end;
    float Length() const { return end - start; }
    float Middle() const { return (start + end) / 2; }
    void Include(Span other) { *this = {std::min(start, other.start), std::max(end, other.end)}; }
};
using Rect = std::array<Span, 2>;
using Size = std::array<float, 2>;

enum Place : uint32_t { kStart, kMiddle, kEnd, kPlaces };  // in halves of the parent's length
using Cell = std::array<Place, 2>;
Cell CellOf(uint32_t flags) {
    auto place = [=](const Direction& d) { return flags & d.start ? kStart : flags & d.end ? kEnd : kMiddle; };
    return {place(kDirections[0]), place(kDirections[1])};
}

struct Placed {
    int32_t childId;
    Rect rect;
    Cell cell;
};

// Goes through the entries of a parent once, to place its children or to measure them.
class Run {
public:
    enum Purpose { kArrange, kMeasure };
    Run(HFrame parent, Vec2 size, Purpose purpose)
        : m_parent(parent), m_size{size.x, size.y}, m_gap(FrameFontGetHeight(0)), m_isArranging(purpose == kArrange) {
        for (uint32_t x = 0; x < kPlaces; ++x)
            for (uint32_t y = 0; y < kPlaces; ++y) {
                const float left = m_size[0] * float(x) / 2, bottom = m_size[1] * float(y) / 2;
                m_extents[x][y] = {Span{left, left}, Span{bottom, bottom}};
            }
    }

    void Add(const Entry& entry) {
        const HFrame child = FrameGetChild(m_parent, entry.childId);
        const bool isTopLevel = child && FrameGetStyle(child, kFrTopLevel);
        if (isTopLevel && !m_isArranging) return;  // takes no space in the parent

        // GetSize and GetStart refer to these members.
        m_flags = entry.flags;
        m_other = FindOther(entry.otherId);
        m_isBeside = m_other && !(m_flags & kFrCellInParent);

        Cell cell = {kMiddle, kMiddle};  // for an entry whose other child is missing
        if (m_isBeside)
            cell = m_other->cell;
        else if (m_flags & kFrCellInParent)
            cell = CellOf(m_flags);
        Placed placed = {entry.childId, {}, cell};
        if (m_other && m_flags & kFrCellWholeBand) WidenToBand(*m_other);

        const bool isLeftOut = child && m_flags & kFrCellHiddenIsEmpty && IFrameGetRecord(child).state & kFrUnseen;
        const bool takesSpace = child && !isLeftOut;
        const Size size = takesSpace ? GetSize(child, isTopLevel) : Size{};
        for (uint32_t d : kBoth) {
            float start = GetStart(d, placed.cell[d], size[d]);
            // The place of a child that doesn't exist isn't limited.
            if (child && !isTopLevel) start = std::max(std::min(start, m_size[d] - size[d]), 0.0f);
            placed.rect[d] = {start, start + size[d]};
            ExtentOf(placed.cell)[d].Include(placed.rect[d]);
        }
        m_placed.push_back(placed);
        if (m_isArranging && child && FrameIsValid(child))
            FrameSetRect(child, {placed.rect[0].start, placed.rect[1].start}, {size[0], size[1]});
    }

    // Returns the size that all entries need together.
    Vec2 Measure(const std::vector<Entry>& entries) const {
        Size size = {};
        for (uint32_t d : kBoth)
            for (uint32_t line = 0; line < kPlaces; ++line) size[d] = std::max(size[d], MeasureLine(d, line));
        for (const Entry& entry : entries) MakeRoom(entry, size);
        return {size[0], size[1]};
    }

private:
    const Rect& ExtentOf(Cell cell) const { return m_extents[cell[0]][cell[1]]; }
    Rect& ExtentOf(Cell cell) { return m_extents[cell[0]][cell[1]]; }
    // Returns the cell at `place` in direction `d`, and at `across` in the other direction.
    static Cell CellAt(uint32_t d, uint32_t place, uint32_t across) {
        return d == 0 ? Cell{Place(place), Place(across)} : Cell{Place(across), Place(place)};
    }
    float GetGap(uint32_t flags) const { return flags & kFrCellGap ? m_gap : 0; }

    // Returns a copy, which WidenToBand may change.
    std::optional<Placed> FindOther(int32_t id) const {
        for (size_t i = m_placed.size(); i--;)
            if (id == kFrCellPrevious || m_placed[i].childId == id) return m_placed[i];
        return {};
    }

    // The extent of everything in one column or row of cells.
    Span GetBand(uint32_t d, uint32_t place) const {
        Span band = ExtentOf(CellAt(d, place, 0))[d];
        for (uint32_t i = 1; i < kPlaces; ++i) band.Include(ExtentOf(CellAt(d, place, i))[d]);
        return band;
    }
    void WidenToBand(Placed& other) const {
        for (uint32_t d : kBoth) {
            const Span band = GetBand(d, other.cell[d]);
            if (m_flags & kDirections[d].after)
                other.rect[d].end = band.end;
            else if (m_flags & kDirections[d].before)
                other.rect[d].start = band.start;
        }
    }

    float GetRoom(uint32_t d) const {
        const Direction& direction = kDirections[d];
        const float all = m_size[d];
        if (!m_isBeside) return all;
        const Span other = m_other->rect[d];
        float room = all;
        if (m_flags & direction.after)
            room = all - other.end - GetGap(m_flags);
        else if (m_flags & direction.before)
            room = other.start - GetGap(m_flags);
        else if (m_flags & direction.start)
            room = all - other.start;
        else if (m_flags & kFrCellCentered)
            room = 2 * std::min(other.Middle(), all - other.Middle());
        else if (m_flags & direction.end)
            room = other.end;
        return std::min(room, all);
    }

    Size GetSize(HFrame child, bool isTopLevel) const {
        Size size = {};      // 0: not decided yet
        Size room = {1, 1};  // this stays for top-level children, which are asked for their smallest size
        Size least = {};
        for (uint32_t d : kBoth) {
            const Direction& direction = kDirections[d];
            const Direction& across = kDirections[1 - d];
            if (!isTopLevel) room[d] = GetRoom(d);
            if (m_isArranging && m_flags & direction.full) size[d] = room[d];
            // The size rules are for the height if the two are side by side, and for the width if one is above the
            // other.
            if (!m_other || !(m_flags & (across.after | across.before))) continue;
            const float other = m_other->rect[d].Length();
            if (m_flags & kFrCellNotLarger) room[d] = std::min(room[d], other);
            if (m_flags & kFrCellNotSmaller) {
                least[d] = other;
                room[d] = std::max(room[d], other);
            }
            if (m_flags & kFrCellSameSize) size[d] = other;
        }
        if (!size[0] || !size[1]) {
            const Vec2 measured = FrameMeasure(child, {size[0] ? size[0] : room[0], size[1] ? size[1] : room[1]});
            if (!size[0]) size[0] = measured.x;
            if (!size[1]) size[1] = measured.y;
        }
        for (uint32_t d : kBoth) {
            size[d] = std::max(size[d], least[d]);
            if (!m_isArranging && m_flags & kDirections[d].none) size[d] = 0;
        }
        return size;
    }

    float GetStart(uint32_t d, Place place, float size) const {
        const Direction& direction = kDirections[d];
        if (m_isBeside) {
            const Span other = m_other->rect[d];
            if (m_flags & direction.after) return other.end + GetGap(m_flags);
            if (m_flags & direction.before) return other.start - size - GetGap(m_flags);
            if (m_flags & direction.start) return other.start;
            if (m_flags & kFrCellCentered) return other.Middle() - size / 2;
            if (m_flags & direction.end) return other.end - size;
        }
        return (m_size[d] - size) * float(place) / 2;
    }

    // The middle cell stays centred, but its contents may reach farther from the middle on one side than on the other.
    // So it needs the greater distance on both sides.
    float MeasureCell(uint32_t d, Cell cell) const {
        const Rect& extent = ExtentOf(cell);
        if (extent[0].Length() <= 0 || extent[1].Length() <= 0) return 0;
        const float middle = m_size[d] / 2;
        if (cell[d] != kMiddle) return extent[d].Length();
        return 2 * std::max(middle - extent[d].start, extent[d].end - middle);
    }

    // Measures the three cells that lie one after another in direction `d`.
    float MeasureLine(uint32_t d, uint32_t line) const {
        float sizes[kPlaces];
        uint32_t count = 0;
        for (uint32_t i = 0; i < kPlaces; ++i) {
            sizes[i] = MeasureCell(d, CellAt(d, i, line));
            if (sizes[i] > 0) ++count;
        }
        if (!count) return 0;
        // Both sides of a middle cell get the same room, so that it stays centred.
        const float sides = sizes[kMiddle] ? 2 * std::max(sizes[kStart], sizes[kEnd]) : sizes[kStart] + sizes[kEnd];
        return sizes[kMiddle] + sides + float(count - 1) * m_gap;
    }

    // Enlarges `size` for an entry that has a cell of its own, but also has to be next to another child.
    void MakeRoom(const Entry& entry, Size& size) const {
        if (!(entry.flags & kFrCellInParent)) return;
        auto own = std::ranges::find(m_placed, entry.childId, &Placed::childId);
        if (own == m_placed.end()) return;
        auto other = own;
        if (entry.otherId != kFrCellPrevious)
            other = std::ranges::find(m_placed, entry.otherId, &Placed::childId);
        else if (own != m_placed.begin())
            --other;
        if (other == m_placed.end() || other == own) return;
        for (uint32_t d : kBoth) {
            if (!(entry.flags & (kDirections[d].after | kDirections[d].before))) continue;
            const float a = MeasureCell(d, own->cell), b = MeasureCell(d, other->cell), gap = GetGap(entry.flags);
            // What is beside a middle cell needs room on both sides of it.
            const float both = own->cell[d] == kMiddle     ? a + 2 * (b + gap)
                               : other->cell[d] == kMiddle ? b + 2 * (a + gap)
                                                           : a + b + gap;
            size[d] = std::max(size[d], both);
        }
    }

    HFrame m_parent;
    Size m_size;
    float m_gap;  // the height of a line of text
    bool m_isArranging;
    Rect m_extents[kPlaces][kPlaces];
    std::vector<Placed> m_placed;

    // The current entry.
    uint32_t m_flags = 0;
    std::optional<Placed> m_other;
    bool m_isBeside = false;  // next to the other child, not in a cell of its own
};

// Returns a copy, because measuring the children may change the list.
std::vector<Entry> GetEntries(HFrame parent) {
    auto found = s_entries.find(parent);
    return found == s_entries.end() ? std::vector<Entry>() : found->second;
}

}  // namespace

void FrameSetLayout(HFrame frame, int32_t childId, uint32_t flags, int32_t otherId) {
    EdCheck(FrameIsValid(frame));
    std::vector<Entry>& entries = s_entries[frame];
    if (entries.empty()) flags |= kFrCellInParent;  // there is no other child yet to place it next to
    entries.push_back({childId, flags, otherId});
    FrQueueToBePlaced(frame);
}

void FrCellsRelease(HFrame frame) { s_entries.erase(frame); }

void FrCellsArrange(HFrame parent, Vec2 clientSize) {
    const std::vector<Entry> entries = GetEntries(parent);
    if (entries.empty()) return;
    Run run(parent, clientSize, Run::kArrange);
    for (const Entry& entry : entries) {
        run.Add(entry);
        if (!FrameIsValid(parent)) return;
    }
}

Vec2 FrCellsMeasure(HFrame parent, Vec2 available) {
    const std::vector<Entry> entries = GetEntries(parent);
    if (entries.empty()) return {};
    Run run(parent, available, Run::kMeasure);
    for (const Entry& entry : entries) {
        run.Add(entry);
        if (!FrameIsValid(parent)) return {};
    }
    return run.Measure(entries);
}
