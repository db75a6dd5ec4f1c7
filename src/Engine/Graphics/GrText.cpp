// Makes models of lines of text. The letters are drawn into pages, the pages are packed into textures that texts share,
// and quads show them.

#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Engine/Graphics/GrFontData.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModelData.h"
#include "Engine/Graphics/GrPerf.h"
#include "Engine/Graphics/GrTextureSheet.h"

namespace {

constexpr ImgFormat kFormat = kImgArgb4444;
constexpr uint32_t kBytesPerPixel = 2;
constexpr uint32_t kTextStatsLayer = 6;

std::vector<GrRef<GrTextureSheet>> s_sheets;

// Counts the texts that are made. A program that makes all of them again in every frame has a fault, which is logged.
constexpr uint32_t kManyInFrame = 50;   // texts in one frame
constexpr uint32_t kTooMany = 800;      // texts in a short time
constexpr uint32_t kLongFrameMs = 100;  // after a frame that took longer, the count begins again
struct {
    uint32_t inFrame = 0;
    uint32_t busyFrames = 0;  // falls again with each calm frame
    uint32_t total = 0;       // falls by 1 in each frame
} s_textCounts;
uint32_t s_frameTime;

// Draws a text band by band.
class BandPainter {
public:
    BandPainter(const CIGrFont& font, std::u16string_view text, uint32_t flags, const FntBandLayout& layout,
                uint32_t width)
        : m_font(font), m_flags(flags), m_seen(layout.seen), m_width(int32_t(width)), m_next(font, text, flags) {
        m_coverage.resize(layout.buffer.width * size_t(layout.buffer.height));
    }

    // Draws a band. Bands must be drawn in order.
    const uint8_t* Paint(const FntBand& band) {
        std::ranges::fill(m_coverage, 0);
        m_band = band;
        GrTextLine line = m_next, before = line;
        GrTextLine::Step step;
        for (bool hasNextStart = false; line.Next(step) && int32_t(step.x) < band.right; before = line) {
            int32_t end = int32_t(step.x + m_font.metrics.maxGlyphWidth);
            if (end >= band.right && !hasNextStart) {  // this letter may reach into the next band
                m_next = before;
                hasNextStart = true;
            }
            if (step.letter.glyph && end > band.left) Draw(step);
        }
        uint32_t lineHeight = m_font.metrics.lineHeight;
        if (m_flags & kGrTextUnderline) Rule(lineHeight - 1, 0, m_width);
        if (m_flags & kGrTextStrike) Rule(lineHeight / 2, 0, m_width);
        return m_coverage.data();
    }

private:
    void Draw(const GrTextLine::Step& step) {
        auto x = int32_t(step.x);
        uint32_t hidden = uint32_t(std::max(m_band.left - x, 0));
        uint32_t bottom = std::min(m_seen.bottom, m_font.metrics.lineHeight);
        const ImgRect visible = {hidden, m_seen.top, uint32_t(m_band.right - x), bottom};
        uint8_t* to = &m_coverage[size_t(std::max(x - m_band.left, 0))];
        FntGlyphBlit(*step.letter.glyph, step.letter.pictures, to, m_band.buffer.width, visible);
        // Underlines a shortcut's letter.
        if (step.isUnderlined) Rule(m_font.metrics.lineHeight - 1, x, x + int32_t(step.letter.glyph->size.width));
    }
    // Draws a horizontal line.
    void Rule(uint32_t row, int32_t left, int32_t right) {
        left = std::max(left, m_band.left);
        right = std::min(right, m_band.right);
        if (row < m_seen.top || row >= m_seen.bottom || left >= right) return;
        auto start = m_coverage.begin() + (row - m_seen.top) * m_band.buffer.width + (left - m_band.left);
        std::fill(start, start + (right - left), 255);
    }

    const CIGrFont& m_font;
    uint32_t m_flags;
    ImgRect m_seen;
    int32_t m_width;
    GrTextLine m_next;  // stands before the first letter of the next band
    FntBand m_band;
    std::vector<uint8_t> m_coverage;
};

GrRef<CIGrTexture> PutIntoSheet(const ImgPicture& page, ImgSize size, ImgRect& rect) {
    for (const GrRef<GrTextureSheet>& sheet : s_sheets)
        if (GrRef<CIGrTexture> texture = sheet->AllocImage(page, size, rect)) return texture;
    constexpr ImgSize kSheetSize = {kFntPageSide, kFntPageSide};
    return s_sheets.emplace_back(new GrTextureSheet(kSheetSize, kFormat, kGrTextureHasOneLevel))
        ->AllocImage(page, size, rect);
}

HGrMaterial MakeMaterial(const GrRef<CIGrTexture>& texture) {
    HGrTexture handle = GrTextureToHandle(texture);
    constexpr uint32_t kFlags =
        kGrStageModulates | kGrStageColorFromTint | kGrStageAlphaFromTint | kGrStageClampU | kGrStageClampV;
    const GrMaterialStage stage = {.texture = handle, .op = kGrBlendByAlpha, .flags = kFlags};
    HGrMaterial material = GrMaterialCreate({&stage, 1}, kGrMaterialOnScreen);
    HandleClose(handle);
    return material;
}

// Makes the quads of one page. `rect` is the page's area in its sheet.
HGrGeoset MakeGeoset(const GrTextPicture& text, uint32_t page, const ImgRect& rect, float z) {
    struct Vertex {
        Vec3 place;
        Vec2 texture;
    };
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    ImgSize size = text.pages[page].size;
    constexpr float kSide = kFntPageSide, kHalfTexel = 0.5f / kSide;
    for (const FntBandQuad& quad : text.quads) {
        if (quad.page != page) continue;
        auto [left, top, right, bottom] = quad.place;
        // The left and right edges move inward by half a texel, but the top and bottom ones both move down.
        float u0 = (float(size.width) * quad.texture.left + float(rect.left)) / kSide + kHalfTexel;
        float u1 = (float(size.width) * quad.texture.right + float(rect.left)) / kSide - kHalfTexel;
        float v0 = (float(size.height) * quad.texture.top + float(rect.top)) / kSide + kHalfTexel;
        float v1 = (float(size.height) * quad.texture.bottom + float(rect.top)) / kSide + kHalfTexel;
        for (int corner : {0, 1, 2, 2, 1, 3}) indices.push_back(uint16_t(vertices.size() + size_t(corner)));
        vertices.insert(vertices.end(), {{{left, top, z}, {u0, v0}},
                                         {{right, top, z}, {u1, v0}},
                                         {{left, bottom, z}, {u0, v1}},
                                         {{right, bottom, z}, {u1, v1}}});
    }
    return GrGeosetCreate(kGrFvfPosition | kGrFvfTexture0, uint32_t(vertices.size()), vertices.data(), indices);
}

}  // namespace

GrTextPicture GrTextDraw(CIGrFont& font, std::u16string_view text, float height, Vec2 corner, const GrRect& clip,
                         GrArgb color, uint32_t flags) {
    font.LoadGlyphsFor(text);
    GrTextLine whole(font, text, flags);
    for (GrTextLine::Step step; whole.Next(step);) continue;  // measures the text
    FntTextPlace place = {
        {whole.Width(), font.metrics.lineHeight}, corner, height, {clip.left, clip.top, clip.right, clip.bottom}};
    FntBandLayout layout = FntBandLayoutInit(place);

    GrTextPicture picture;
    FntPages pages = FntBandLayoutGetPages(layout);
    for (uint32_t page = 0; page < pages.count; ++page)
        picture.pages.emplace_back(kFormat, pages.Size(page), 1).ZeroPixels();
    const FntColorTable& colors = FntColorRampGet(kFormat, color, font.CoverageThresholds());
    BandPainter painter(font, text, flags, layout, whole.Width());
    for (uint32_t i = 0; i < FntBandLayoutGetCount(layout); ++i) {
        FntBand band = FntBandLayoutGetBand(layout, i);
        FntSlot slot = FntBandLayoutGetSlot(layout, i);
        const ImgPicture& page = picture.pages[slot.page];
        FontConvert(page.levels[0] + slot.top * page.size.width * kBytesPerPixel, page.size.width, kBytesPerPixel,
                    painter.Paint(band), band.buffer, flags, colors);
    }
    picture.quads = FntGeoBuild(layout, place);
    picture.used = picture.pages[0].size;
    // Leaves out the empty rows below the text and its effects. The height stays a multiple of 4, with at least one row
    // to spare.
    if (picture.quads.size() == 1)
        picture.used.height = std::min((layout.seen.bottom - layout.seen.top + 4) & ~3u, picture.used.height);
    return picture;
}

HGrModel GrFontBuildModel(HGrFont font, std::u16string_view text, float height, const Vec3& place, const GrRect& clip,
                          GrArgb color, uint32_t flags) {
    EdCheck(PropIsInteractive() && height > 0);
    ++s_textCounts.inFrame;
    GrTextPicture picture = GrTextDraw(GrFontGet(font), text, height, {place.x, place.y}, clip, color, flags);
    std::vector<GrModelPartDesc> parts;
    for (uint32_t page = 0; page < picture.pages.size(); ++page) {
        ImgRect rect;
        const ImgPicture& pixels = picture.pages[page];
        const ImgSize used = page == 0 ? picture.used : pixels.size;
        GrRef<CIGrTexture> texture = PutIntoSheet(pixels, used, rect);
        parts.push_back({MakeGeoset(picture, page, rect, place.z), MakeMaterial(texture)});
    }
    HGrModel model = GrModelCreate(parts);
    GrModelSetLayer(model, kTextStatsLayer);
    GrMatrix identity;
    GrMatrixIdentity(identity);
    GrModelGet(model).combiner.SetSlot(0, identity);  // the vertices are already in place
    for (const GrModelPartDesc& part : parts) {
        HandleClose(part.geometry);
        HandleClose(part.material);
    }
    return model;
}

uint32_t GrLastFrameEndMs() { return s_frameTime; }
void GrTextReleaseSheets() { s_sheets.clear(); }

void IGrFontEndFrame() {
    GrPerfAddCount(kGrPerfGlyphPages, uint32_t(s_sheets.size()));
    const uint32_t made = std::exchange(s_textCounts.inFrame, 0);
    if (made > kManyInFrame) {
        const bool isFirst = s_textCounts.busyFrames == 0;
        if (!isFirst) s_textCounts.total += made;  // a single busy frame is normal: a window has opened
        ++s_textCounts.busyFrames;
    } else {
        s_textCounts.total += made;
        if (s_textCounts.busyFrames) --s_textCounts.busyFrames;
    }

    uint32_t now = TimeGetMs();
    if (s_textCounts.total >= kTooMany) {
        LogPrintf(kLogTrace, "GrFontBuildModel(): Extremely frequent calls. %u pages allocated.", s_sheets.size());
        s_textCounts.total = 0;
    } else if (s_frameTime && now - s_frameTime > kLongFrameMs) {
        s_textCounts.total = 0;
    } else if (s_textCounts.total) {
        --s_textCounts.total;
    }
    s_frameTime = now;
    GrFontAgeRanges();
}
