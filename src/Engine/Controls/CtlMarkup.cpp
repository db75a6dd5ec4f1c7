#include "Engine/Controls/CtlMarkup.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlMarkupTag.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrText.h"
#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"

namespace {

using Params = CtlMarkupParams;
using Tag = CtlMarkupTag;

constexpr float kLineSpacing = 2;  // after lines of text, and before images; tags such as <br> don't add it
constexpr float kIndentWidth = 3, kBulletEnd = 2.5f;  // in line heights
constexpr uint32_t kImageStageFlags =
    kGrStageModulates | kGrStageColorFromTint | kGrStageAlphaFromTint | kGrStageClampU | kGrStageClampV;
constexpr uint32_t kBulletStageFlags = kGrStageModulates | kGrStageAlphaFromTint;

struct Bullet {
    HGrMaterial material = nullptr;
    Vec2 artSize, partPlace, partSize, offset;
};
Bullet s_bullet;

HGrMaterial LoadImage(const char16_t* name, uint32_t stageFlags) {
    HGrTexture texture = GrTextureLoad(name, kGrTextureHasFullDetail | kGrTextureHasOneLevel);
    const GrMaterialStage stage = {.texture = texture, .op = kGrBlendByAlpha, .flags = stageFlags};
    HGrMaterial material = GrMaterialCreate({&stage, 1}, kGrMaterialOnScreen);
    HandleClose(texture);
    return material;
}

GrArgb Lighten(GrArgb color) {
    constexpr uint32_t kStep = 30;
    GrArgb result = color & 0xFF000000;
    for (uint32_t shift : {0, 8, 16}) result |= std::min((color >> shift & 0xFF) + kStep, 255u) << shift;
    return result;
}

bool IsEmpty(const FrRect& r) { return !(r.Width() > 0 && r.Height() > 0); }
void Include(FrRect& bounds, const FrRect& r) {
    if (IsEmpty(r)) return;
    bounds = IsEmpty(bounds) ? r
                             : FrRect{std::min(bounds.x0, r.x0), std::min(bounds.y0, r.y0), std::max(bounds.x1, r.x1),
                                      std::max(bounds.y1, r.y1)};
}

class Walk {
public:
    Walk(const char16_t* text, const CtlTextMlLayOutInput& input)
        : m_text(text), m_input(input), m_style(input.style), m_area(input.rect) {}

    FrRect Run() {
        while (*m_text && !m_isFull) {
            m_height = GetLineHeight();
            m_step = {};
            if (m_isStyleOld) UpdateStyle();
            if (*m_text == u'<' && !m_quoted)
                PlaceTag();
            else
                PlaceText();
            Include(m_bounds, m_step);
        }
        return m_bounds;
    }

private:
    float GetLineHeight() const {
        return m_style.font == -1 ? m_input.frameFontHeight : FrameFontGetHeight(uint32_t(m_style.font));
    }
    float GetIndent() const { return float(m_style.indent) * kIndentWidth * m_input.frameFontHeight; }

    // Begins a new line, `height` below the pen.
    void EndLine(float height) {
        m_area.y1 += m_pen.y - height;
        m_pen = {};
    }

    void UpdateStyle() {
        m_isStyleOld = false;
        const float oldIndent = GetIndent();
        m_style = m_input.style;
        for (const Tag& tag : m_open) Apply(tag);
        if (const float height = GetLineHeight(); height != m_height) {  // such a font begins a new line
            EndLine(m_height);
            m_height = height;
        }
        m_area.x0 += GetIndent() - oldIndent;
    }

    void Apply(const Tag& tag) {
        const Params& params = tag.params;
        switch (tag.code) {
            case Tag::kLink:
                m_style.isInLink = true;
                m_style.link = params.Get(Params::kValue, CtlTextMlStyle::kUnnumberedLink);
                if (params.Has(Params::kColor)) {
                    m_style.linkColor = params.numbers[Params::kColor];
                    m_style.linkHoverColor = Lighten(m_style.linkColor);
                }
                m_style.linkHoverColor = params.Get(Params::kHoverColor, m_style.linkHoverColor);
                break;
            case Tag::kBold: m_style.glyphFlags |= kGrTextBold; break;
            case Tag::kUnderline: m_style.glyphFlags |= kGrTextUnderline; break;
            case Tag::kStrike: m_style.glyphFlags |= kGrTextStrike; break;
            case Tag::kColor: m_style.color = params.Get(Params::kValue, 0xFFFFFFFF); break;
            case Tag::kFont: m_style.font = int32_t(params.Get(Params::kValue, uint32_t(-1))); break;
            default: ++m_style.indent;  // kIndent or kListItem
        }
    }

    void PlaceTag() {
        const char16_t* const start = m_text;
        const Tag tag = CtlMarkupReadTag(m_text);
        switch (tag.code) {
            case Tag::kInvalid: return;
            case Tag::kBreak: return EndLine(m_height);
            case Tag::kBreakAndHalf: return EndLine(FrameSnapToPixel(1.5f * m_height));
            case Tag::kParagraph: return EndLine(2 * m_height);
            case Tag::kQuote: m_quoted = tag.params.Get(Params::kValue, kToTheEnd); return;
            case Tag::kImage:
                if (m_input.onImage) PlaceImage(tag.params, start);
                return;
            default: break;
        }
        m_isStyleOld = true;
        if (!tag.isClosing) {
            if (tag.code == Tag::kListItem) PlaceBullet(tag.params);
            m_open.push_back(tag);
            return;
        }
        auto last = std::ranges::find(m_open.rbegin(), m_open.rend(), tag.code, &Tag::code);
        if (last != m_open.rend()) m_open.erase(std::next(last).base());
    }

    void PlaceBullet(const Params& params) {
        EndLine(m_height);
        if (!m_input.onImage || !s_bullet.material) return;
        const Vec2 size = params.Get(Params::kSize, s_bullet.partSize);
        const Vec2 place = {m_area.x0 + kBulletEnd * m_input.frameFontHeight - size.x + s_bullet.offset.x,
                            m_area.y1 - size.y + s_bullet.offset.y};
        m_input.onImage(
            {m_style, s_bullet.material, place, size, s_bullet.artSize, s_bullet.partPlace, s_bullet.partSize});
    }

    void PlaceText() {
        const float pitch = m_height + kLineSpacing;
        std::u16string_view text = m_text;
        text = text.substr(0, m_quoted ? m_quoted : text.find(u'<'));

        // Adds up to one line, so that the height is a whole number of lines. The last one may extend below the area.
        FrRect rect = m_area;
        const float lines = rect.Height() / pitch;
        rect.y0 -= pitch * (1 - (lines - std::floor(lines)));
        const uint32_t count = m_input.onRun({m_style, rect, text, m_pen, m_step});
        EdCheck(count <= text.size());
        const bool isWhole = count == text.size();
        const bool endsBelowArea = !IsEmpty(m_step) && m_step.y0 + m_height <= m_area.y0;
        if (!isWhole || endsBelowArea) EndFloats();
        if (count) {
            m_hasText = true;
            if (text[count - 1] == u'\n') {  // the callback leaves the pen on the line that this ends
                m_pen.x = 0;
                m_area.y1 -= pitch;
                m_step.y0 -= pitch;
            }
        }
        m_text += count;
        if (m_quoted != kToTheEnd && m_quoted) m_quoted -= count;
        // If the space has only ended at an image, the text goes on below it.
        m_isFull = !isWhole && (rect.y0 <= m_input.rect.y0 || !count);
    }

    // An image on one side, with text flowing around it.
    struct Float {
        bool returnsSpace;  // to the text below the image
        FrRect rect;
    };

    // Once the text has reached the lower edges of images, it gets back the space that they took from its lines.
    void EndFloats() {
        bool isWider = false;
        const size_t ended = std::erase_if(m_floats, [&](const Float& image) {
            if (image.rect.y0 < m_area.y0) return false;
            if (image.returnsSpace) {
                if (image.rect.x0 < m_area.x0) m_area.x0 = m_input.rect.x0 + GetIndent();
                if (image.rect.x1 > m_area.x1) m_area.x1 = m_input.rect.x1;
                isWider = true;
            }
            return true;
        });
        if (!ended) return;
        m_area.y0 = m_input.rect.y0;
        if (isWider) EndLine(m_height + kLineSpacing);  // the current line is still narrow
        for (const Float& image : m_floats) m_area.y0 = std::max(m_area.y0, image.rect.y0);
    }

    void PlaceImage(const Params& params, const char16_t* tag);
    HGrMaterial OpenImage(const Params& params, const char16_t* tag) const;

    static constexpr uint32_t kToTheEnd = 0xFFFFFFFF;

    const char16_t* m_text;
    const CtlTextMlLayOutInput& m_input;
    CtlTextMlStyle m_style;
    std::vector<Tag> m_open;
    bool m_isStyleOld = false;
    uint32_t m_quoted = 0;  // how many of the next characters aren't markup
    bool m_hasText = false;
    bool m_isFull = false;

    // The free space. Its upper edge is that of the current line. Beside an image, it ends at the image's lower edge.
    FrRect m_area;
    Vec2 m_pen{};
    float m_height = 0;  // the height of a line
    std::vector<Float> m_floats;
    FrRect m_step{};    // the space of what was placed last
    FrRect m_bounds{};  // the space of everything so far
};

// Returns the image, or logs why there is none and returns null.
HGrMaterial Walk::OpenImage(const Params& params, const char16_t* tag) const {
    if (params.Has(Params::kValue)) {
        const uint32_t index = params.numbers[Params::kValue], count = uint32_t(m_input.images.size());
        if (index < count) return HandleDuplicate(m_input.images[index]);
        CtlMarkupLog(
            u"CtlTextMl::MarkupTagImage() ERROR: The image index of an image tag is %u, but only %u image filenames "
            u"have been specified (max image index = %u). Context: \"%s\".",
            index, count, count ? count - 1 : 0, tag);
        return nullptr;
    }
    if (!params.Has(Params::kFileId)) {
        CtlMarkupLog(
            u"CtlTextMl::MarkupTagImage() ERROR: Either the image index or file ID of an image tag must be specified. "
            u"Examples: \"img=3\" or \"img fileId=1337\". Context: \"%s\".",
            tag);
        return nullptr;
    }
    const uint32_t file = params.numbers[Params::kFileId];
    if (FileExists(file)) return CtlTextMlLoadImage(FileIdToName(file));
    CtlMarkupLog(
        u"CtlTextMl::MarkupTagImage() ERROR: The image file specified using file ID %u does not exist in this client's "
        u"archive. Context: \"%s\".",
        file, tag);
    return nullptr;
}

void Walk::PlaceImage(const Params& params, const char16_t* tag) {
    // Once there has been any text, every image begins a new line, even directly after another image.
    if (m_hasText) EndLine(m_height + kLineSpacing);
    if (params.Has(Params::kViewSize) && !params.Has(Params::kArtSize))
        CtlMarkupLog(
            u"CtlTextMl::MarkupTagImage() WARNING: It does not make sense to specify a view size without also "
            u"specifying the artwork size. Context: \"%s\".",
            tag);
    if (params.Has(Params::kValue) && params.Has(Params::kFileId))
        CtlMarkupLog(
            u"CtlTextMl::MarkupTagImage() WARNING: It does not make sense to specify both an image index and a file "
            u"ID. Only one will be used. Context: \"%s\".",
            tag);
    HGrMaterial material = OpenImage(params, tag);
    if (!material) return;

    const Vec2 size = params.Get(Params::kSize, Vec2{});
    const Vec2 artSize = params.Get(Params::kArtSize, size), partSize = params.Get(Params::kViewSize, size);
    const bool isSized = std::ranges::all_of(std::initializer_list<Vec2>{size, artSize, partSize},
                                             [](Vec2 v) { return v.x > 0 && v.y > 0; });
    if (!params.Has(Params::kSize)) {
        CtlMarkupLog(
            u"CtlTextMl::MarkupTagImage() ERROR: The placement size of an image tag must be specified. Example: "
            u"\"size=(32,32)\" Context: \"%s\".",
            tag);
    } else if (!isSized) {
        CtlMarkupLog(
            u"CtlTextMl::MarkupTagImage() ERROR: All size parameters must have dimensions greater than zero. Context: "
            u"\"%s\".",
            tag);
    } else {
        const uint32_t align = params.Get(Params::kAlign, kCtlMarkupLeft);
        const float x = align == kCtlMarkupCenter ? (m_area.x0 + m_area.x1 - size.x) / 2
                        : align == kCtlMarkupLeft ? m_area.x0
                                                  : m_area.x1 - size.x;
        m_step = {x, m_area.y1 - size.y, x + size.x, m_area.y1};
        m_input.onImage({m_style,
                         material,
                         {m_step.x0, m_step.y0},
                         size,
                         artSize,
                         params.Get(Params::kViewPlace, Vec2{}),
                         partSize});

        FrRect beside = m_area;
        beside.y0 = m_step.y0;
        if (align == kCtlMarkupLeft)
            beside.x0 = m_step.x1;
        else
            beside.x1 = m_step.x0;
        if (align == kCtlMarkupCenter || params.Get(Params::kConsumesHeight, 0u) || IsEmpty(beside)) {
            m_area.y1 = m_step.y0;
        } else {
            beside.y0 = std::max(beside.y0, m_area.y0);
            m_area = beside;
            m_floats.push_back({params.Get(Params::kTextFlow, 1u) != 0, m_step});
        }
    }
    HandleClose(material);
}

}  // namespace

FrRect CtlTextMlLayOut(const char16_t* text, const CtlTextMlLayOutInput& input) {
    return text ? Walk(text, input).Run() : FrRect{};
}

HGrMaterial CtlTextMlLoadImage(const char16_t* texture) { return LoadImage(texture, kImageStageFlags); }

void CtlTextMlSetBullet(const char16_t* texture, Vec2 artSize, Vec2 partPlace, Vec2 partSize, Vec2 offset) {
    HandleCloseSafe(s_bullet.material);
    s_bullet = texture ? Bullet{LoadImage(texture, kBulletStageFlags), artSize, partPlace, partSize, offset} : Bullet{};
}

std::u16string CtlTextMlQuote(std::u16string_view words) {
    char16_t tag[32];
    StrPrintfW(tag, std::size(tag), u"<quote=%u>", uint32_t(words.size()));
    return tag + std::u16string(words);
}
