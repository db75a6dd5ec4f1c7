#include "Engine/Image/TextBand.h"

#include <bit>
#include <cmath>

namespace {

constexpr uint32_t kLeastSide = 4;
constexpr uint32_t kMaxWidthPerHeight = 8;  // every device supports textures up to 8 times as wide as high

uint32_t TextureSide(uint32_t pixels) { return std::max(std::bit_ceil(pixels), kLeastSide); }

// Returns the size of the text's visible part, with its margin: a column on either side, and a row below.
ImgSize WithMargin(const FntBandLayout& layout) {
    return {layout.seen.right - layout.seen.left + 2, layout.seen.bottom - layout.seen.top + 1};
}

uint32_t BandsPerPage(const FntBandLayout& layout) { return kFntPageSide / layout.buffer.height; }

ImgRect FindSeen(const FntTextPlace& place) {
    uint32_t width = place.text.width, height = place.text.height;
    if (!width || !height || !(place.height > 0)) return {};
    float screenWidth = float(width) * place.height / float(height);
    if (!(screenWidth > 0)) return {};

    // Convert a length on the screen, measured from one end of the text, to columns or rows of the text.
    auto columns = [&](float length) { return std::clamp(length * float(width) / screenWidth, 0.f, float(width)); };
    auto rows = [&](float length) { return std::clamp(length * float(height) / place.height, 0.f, float(height)); };
    ImgRect seen = {
        uint32_t(columns(place.clip.left - place.lowerLeft.x)),
        uint32_t(rows(place.lowerLeft.y + place.height - place.clip.top)),
        uint32_t(std::ceil(columns(place.clip.right - place.lowerLeft.x))),
        height - uint32_t(rows(place.clip.bottom - place.lowerLeft.y)),
    };
    return seen.left < seen.right && seen.top < seen.bottom ? seen : ImgRect{};
}

}  // namespace

FntBandLayout FntBandLayoutInit(const FntTextPlace& place) {
    FntBandLayout layout = {FindSeen(place), {}};
    auto [width, height] = WithMargin(layout);
    layout.buffer = {TextureSide(std::min(width, kFntPageSide)), TextureSide(std::min(height, kFntPageSide))};
    return layout;
}

uint32_t FntBandLayoutGetCount(const FntBandLayout& layout) {
    uint32_t step = layout.buffer.width - 1;        // neighbouring bands share a column
    uint32_t width = WithMargin(layout).width - 1;  // without the last column, which isn't shared
    return (width + step - 1) / step;
}

FntBand FntBandLayoutGetBand(const FntBandLayout& layout, uint32_t band) {
    auto left = int32_t(layout.seen.left + band * (layout.buffer.width - 1)) - 1;
    int32_t right = std::min(left + int32_t(layout.buffer.width), int32_t(layout.seen.right) + 1);
    return {{TextureSide(uint32_t(right - left)), layout.buffer.height}, left, right};
}

FntPages FntBandLayoutGetPages(const FntBandLayout& layout) {
    uint32_t count = FntBandLayoutGetCount(layout), perPage = BandsPerPage(layout);
    uint32_t bandsOnLast = (count - 1) % perPage + 1;
    FntPages pages = {(count - 1) / perPage + 1, {kFntPageSide, kFntPageSide}, {}};
    uint32_t height = layout.buffer.height;
    if (bandsOnLast == 1)  // the page is as narrow as its band, but never higher than wide
        pages.lastSize = {std::max(FntBandLayoutGetBand(layout, count - 1).buffer.width, height), height};
    else
        pages.lastSize = {kFntPageSide, TextureSide(height * bandsOnLast)};
    pages.lastSize.height = std::max(pages.lastSize.height, pages.lastSize.width / kMaxWidthPerHeight);
    return pages;
}

FntSlot FntBandLayoutGetSlot(const FntBandLayout& layout, uint32_t band) {
    uint32_t perPage = BandsPerPage(layout);
    return {band / perPage, band % perPage * layout.buffer.height};
}

std::vector<FntBandQuad> FntGeoBuild(const FntBandLayout& layout, const FntTextPlace& place) {
    std::vector<FntBandQuad> quads(FntBandLayoutGetCount(layout));
    FntPages pages = FntBandLayoutGetPages(layout);
    float scale = place.height / float(place.text.height);
    float height = float(layout.seen.bottom - layout.seen.top);
    float x = std::max(place.lowerLeft.x, place.clip.left), y = std::max(place.lowerLeft.y, place.clip.bottom);
    for (uint32_t i = 0; i < quads.size(); ++i) {
        FntBand band = FntBandLayoutGetBand(layout, i);
        FntSlot slot = FntBandLayoutGetSlot(layout, i);
        ImgSize page = pages.Size(slot.page);
        auto width = float(band.right - band.left);
        float right = x + (width - 1) * scale;  // the middle of the last column, where the next band begins
        quads[i] = {slot.page,
                    {x, y + height * scale, right, y},
                    {0, float(slot.top) / float(page.height), width / float(page.width),
                     (float(slot.top) + height) / float(page.height)}};
        x = right;
    }
    return quads;
}

uint32_t FntPen::Place(const FntGlyphProfile& profile, uint32_t gapBefore, bool mayOverlap) {
    if (!profile.isKerned && !mayOverlap) {
        m_x = std::max(m_x, m_edges[0]) + gapBefore;  // after a kerned glyph, only the top stripe counts
        return m_x;
    }

    uint32_t inkEnd = 0;
    for (uint32_t i = 0; i < kFntKerningStripes; ++i) {
        if (!profile.width[i]) continue;
        // Ink that begins beyond the edge gets no overlap, as the difference would be below 0.
        uint32_t overlap = profile.start[i] <= m_edges[i] ? profile.start[i] : 0;
        m_x = std::max(m_x, m_edges[i] - overlap);
        inkEnd = std::max(inkEnd, profile.start[i] + profile.width[i]);
    }
    m_x += gapBefore;
    // A letter never overlaps the ones before it by more than a third of its width.
    uint32_t maxOverlap = inkEnd / 3;
    for (uint32_t edge : m_edges)
        if (edge >= maxOverlap) m_x = std::max(m_x, edge - maxOverlap);
    return m_x;
}

uint32_t FntPen::AdvanceAndGetWidth(const FntGlyphProfile& profile, uint32_t gapAfter) {
    m_x += gapAfter;
    uint32_t end = m_x;
    if (profile.isKerned) {
        for (uint32_t i = 0; i < kFntKerningStripes; ++i) {
            uint32_t ink = profile.width[i] ? profile.start[i] + profile.width[i] : 0;
            m_edges[i] = std::max(m_x + ink, m_edges[i] + gapAfter);
            end = std::max(end, m_edges[i]);
        }
    } else {
        // Only the top stripe of the glyphs before this one counts.
        end = std::max(m_x + profile.width[0], m_edges[0] + gapAfter);
        std::fill_n(m_edges, kFntKerningStripes, end);
    }
    return end;
}

uint32_t FntPen::PlaceSpace(uint32_t width) {
    uint32_t start = std::max(m_x, *std::max_element(m_edges, m_edges + kFntKerningStripes));
    m_x = start + width;
    std::fill_n(m_edges, kFntKerningStripes, m_x);
    return start;
}
