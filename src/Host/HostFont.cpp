#include "Host/HostFont.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "Base/rtl/StrUnicode.h"

namespace {

namespace fs = std::filesystem;

constexpr int kSteps = 4;  // a glyph can start at this many places within a pixel, for even spacing

// By HostFontFamily, then by HostFontWeight.
constexpr const char* kFiles[3][3] = {
    {"Inter-Regular.otf", "Inter-Medium.otf", "Inter-SemiBold.otf"},
    {"DejaVuSansMono.ttf", "DejaVuSansMono.ttf", "DejaVuSansMono-Bold.ttf"},
    {"InterDisplay-Light.otf", "InterDisplay-Regular.otf", "InterDisplay-Medium.otf"},
};
constexpr const char* kFallbacks[] = {"DejaVuSans.ttf", "DroidSansFallbackFull.ttf", "NanumGothic.ttf"};

// The installed font files by their names. Each Linux distribution has its own folders for fonts.
const std::map<std::string, fs::path>& InstalledFiles() {
    static const std::map s_installed = [] {
        std::map<std::string, fs::path> files;
        for (const char* folder : {"/usr/local/share/fonts", "/usr/share/fonts"}) {
            std::error_code error;
            fs::recursive_directory_iterator file(folder, fs::directory_options::skip_permission_denied, error);
            for (; !error && file != end(file); file.increment(error)) files.emplace(file->path().filename(), *file);
        }
        return files;
    }();
    return s_installed;
}

// Returns the path of an installed font file, or an empty one.
fs::path FindFile(const std::string& name) {
    const auto found = InstalledFiles().find(name);
    return found == InstalledFiles().end() ? fs::path() : found->second;
}

struct Glyph {
    float advance;
    int32_t left, top;  // the bitmap's corner: from the pen to the right, and from the baseline up
    int32_t width, height;
    std::vector<uint8_t> coverage;
};

FT_Library Library() {
    static FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    return library;
}

// Returns whether the file is a font that can show texts. Fonts of symbols may have a few letters, but no umlauts.
bool HasLetters(const fs::path& path) {
    FT_Face face;
    if (FT_New_Face(Library(), path.c_str(), 0, &face) != 0) return false;
    const bool hasLetters = FT_IS_SCALABLE(face) && FT_Get_Char_Index(face, U'A') && FT_Get_Char_Index(face, U'\u00E4');
    FT_Done_Face(face);
    return hasLetters;
}

// Returns the name of an installed font file for systems that have none of the fonts above: if possible, a sans-serif
// in its regular style. Empty: no installed font has letters.
const std::string& SubstituteFile() {
    static const std::string s_name = [] {
        constexpr struct {
            const char *family, *style;
        } kWishes[] = {{"Sans", "Regular"}, {"Sans", ""}, {"", "Regular"}, {"", ""}};
        for (const auto& [family, style] : kWishes)
            for (const auto& [name, path] : InstalledFiles())
                if (name.find(family) != name.npos && name.find(style) != name.npos && HasLetters(path)) return name;
        return std::string();
    }();
    return s_name;
}

char32_t Next(std::string_view& text) {
    // StrReadCharacter reads as many bytes as the first one demands, even beyond the end of the text. So it gets a copy
    // that is followed by zeros.
    char bytes[5] = {};
    text.copy(bytes, 4);
    const char* at = bytes;
    char32_t character = StrReadCharacter(at);
    text.remove_prefix(size_t(at - bytes));
    return character;
}

}  // namespace

struct HostFont {
    // The first face that has the character, or null. Faces are opened as they are needed.
    FT_Face FaceOf(char32_t character) {
        for (size_t i = 0; i < files.size(); ++i) {
            if (i == faces.size()) {
                FT_Face face = nullptr;
                if (FT_New_Face(Library(), FindFile(files[i]).c_str(), 0, &face) == 0)
                    // FreeType counts in 64ths of a point. At 72 dpi, a point is a pixel.
                    FT_Set_Char_Size(face, 0, FT_F26Dot6(std::lround(size * 64)), 72, 72);
                faces.push_back(face);
            }
            if (faces[i] && FT_Get_Char_Index(faces[i], character)) return faces[i];
        }
        return nullptr;
    }

    const Glyph& GlyphOf(char32_t character, int step) {
        auto [found, isNew] = glyphs.try_emplace(character * kSteps + uint32_t(step));
        Glyph& glyph = found->second;
        if (!isNew) return glyph;
        FT_Face face = FaceOf(character);
        if (!face) face = faces.front();
        if (!face || FT_Load_Char(face, character, loadFlags | FT_LOAD_NO_BITMAP) != 0) return glyph;
        FT_GlyphSlot slot = face->glyph;
        glyph.advance = float(slot->linearHoriAdvance) / 65536;  // FreeType counts in 65536ths of a pixel here
        if (slot->format == FT_GLYPH_FORMAT_OUTLINE) FT_Outline_Translate(&slot->outline, step * 64 / kSteps, 0);
        if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL) != 0) return glyph;
        glyph.left = slot->bitmap_left;
        glyph.top = slot->bitmap_top;
        glyph.width = int32_t(slot->bitmap.width);
        glyph.height = int32_t(slot->bitmap.rows);
        for (int32_t row = 0; row < glyph.height; ++row) {
            const uint8_t* pixels = slot->bitmap.buffer + row * slot->bitmap.pitch;
            glyph.coverage.insert(glyph.coverage.end(), pixels, pixels + glyph.width);
        }
        return glyph;
    }

    std::vector<std::string> files;
    std::vector<FT_Face> faces;
    float size;
    int32_t loadFlags;                           // FreeType's flags for loading a glyph
    std::unordered_map<uint32_t, Glyph> glyphs;  // by character * kSteps + step
};

HostFont* HostFontOpen(HostFontFamily family, HostFontWeight weight, float size, HostFontStems stems) {
    const int32_t loadFlags =
        stems == HostFontStems::kSharp ? FT_LOAD_TARGET_NORMAL | FT_LOAD_FORCE_AUTOHINT : FT_LOAD_TARGET_LIGHT;
    auto* font = new HostFont{
        .files = {kFiles[int(family)][int(weight)]}, .faces = {}, .size = size, .loadFlags = loadFlags, .glyphs = {}};
    font->files.insert(font->files.end(), std::begin(kFallbacks), std::end(kFallbacks));
    // Opens the first file now, instead of when a text is measured or drawn.
    const bool hasLetters = font->FaceOf(U'A');
    if (!hasLetters) font->files.push_back(SubstituteFile());
    return font;
}

std::string HostFontFindMissingFile(const HostFont* font) {
    for (const std::string& file : font->files)
        if (FindFile(file).empty()) return file;
    return {};
}

bool HostFontHas(HostFont* font, char32_t character) { return font->FaceOf(character); }

void HostFontClose(HostFont* font) {
    for (FT_Face face : font->faces)
        if (face) FT_Done_Face(face);
    delete font;
}

// All fonts have the same line height and the same baseline, so that text doesn't move if a fallback font draws it.
// Capitals, whose height is about 0.72 of the size, are in the middle of the line.
int32_t HostFontHeight(const HostFont* font) { return int32_t(std::lround(font->size * 1.4f)); }
int32_t HostFontAscent(const HostFont* font) { return int32_t(std::lround(font->size * 1.06f)); }

float HostFontMeasure(HostFont* font, std::string_view text) {
    float width = 0;
    while (!text.empty()) width += font->GlyphOf(Next(text), 0).advance;
    return width;
}

size_t HostFontFit(HostFont* font, std::string_view text, float width) {
    std::string_view rest = text;
    while (!rest.empty()) {
        std::string_view after = rest;
        width -= font->GlyphOf(Next(after), 0).advance;
        if (width < 0) break;
        rest = after;
    }
    return text.size() - rest.size();
}

size_t HostFontWrap(HostFont* font, std::string_view text, float width, size_t& next) {
    std::string_view line = text.substr(0, text.find('\n'));
    size_t end = HostFontFit(font, line, width);
    const bool cutsWord = end < line.size() && line[end] != ' ';
    if (cutsWord) {
        size_t space = line.substr(0, end).rfind(' ');
        if (space != line.npos && space > 0) end = space;
        if (end == 0) {  // not even one character fits
            std::string_view rest = line;
            Next(rest);
            end = line.size() - rest.size();
        }
    }
    next = std::min(line.find_first_not_of(' ', end), line.size());
    if (next == line.size() && next < text.size()) ++next;  // skips the line feed
    return end;
}

void HostFontDraw(HostFont* font, const HostSurface& surface, const HostRect& clip, float x, int32_t y, uint32_t color,
                  std::string_view text) {
    int32_t left = std::max(clip.x, 0), right = std::min(clip.x + clip.width, surface.width);
    int32_t top = std::max(clip.y, 0), bottom = std::min(clip.y + clip.height, surface.height);
    int32_t baseline = y + HostFontAscent(font);
    uint32_t opacity = color >> 24;
    while (!text.empty()) {
        const int32_t xInSteps = int32_t(std::lround(x * kSteps));
        const int32_t step = xInSteps & (kSteps - 1);  // within the pixel
        const Glyph& glyph = font->GlyphOf(Next(text), step);
        x += glyph.advance;
        int32_t glyphX = (xInSteps - step) / kSteps + glyph.left, glyphY = baseline - glyph.top;
        for (int32_t row = std::max(glyphY, top); row < std::min(glyphY + glyph.height, bottom); ++row) {
            // Moved left by glyphX, so that the surface's columns are its indices.
            const uint8_t* coverage = glyph.coverage.data() + (row - glyphY) * glyph.width - glyphX;
            uint32_t* pixels = surface.Row(row);
            for (int32_t column = std::max(glyphX, left); column < std::min(glyphX + glyph.width, right); ++column)
                pixels[column] = HostBlend(pixels[column], color, coverage[column] * opacity / 255);
        }
    }
}
