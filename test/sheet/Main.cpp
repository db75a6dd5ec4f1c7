// Draws one picture in every pixel format, with its mip levels, and text in every effect. The chequered ground shows
// through transparent places. Look at the sheet after changing a conversion or a letter: ContactSheet sheet.tga

#include <cstdio>

#include "Engine/Graphics/GrFontData.h"
#include "test/Engine/Image/TestImage.h"

namespace {

constexpr uint32_t kPicture = 128;
constexpr uint32_t kCellWidth = kPicture + kPicture / 2 + 12;
constexpr uint32_t kCellHeight = kPicture + 34;
constexpr uint32_t kColumns = 6;

constexpr uint32_t kTextHeight = 21;
constexpr uint32_t kParagraphHeight = 96;

// Draws a line of text with its top at `y`, as a texture would show it.
void Write(const TestImage& sheet, HGrFont font, uint32_t x, uint32_t y, std::u16string_view text,
           GrArgb color = 0xFFFFFFFF, uint32_t flags = 0) {
    constexpr GrRect kEverywhere = {0, 10000, 10000, 0};
    GrTextPicture picture = GrTextDraw(GrFontGet(font), text, kTextHeight, {0, 0}, kEverywhere, color, flags);
    for (const FntBandQuad& quad : picture.quads) {
        const ImgPicture& page = picture.pages[quad.page];
        uint32_t fromPitch = page.size.width * 2, toPitch = sheet.size.width * 4;
        auto row = uint32_t(quad.texture.top * float(page.size.height));
        uint8_t* from = page.levels[0] + row * fromPitch;
        uint8_t* to = reinterpret_cast<uint8_t*>(&sheet.At(x + uint32_t(quad.place.left), y));
        ImgSize size = {uint32_t(quad.place.right - quad.place.left), kTextHeight};
        ImgBltConvert({kImgArgb8888, size, 1, &to, nullptr, &toPitch},
                      {page.format, size, 1, &from, nullptr, &fromPitch}, kImgBltBlend);
    }
}

void DrawParagraph(const TestImage& sheet, HGrFont font, uint32_t x, uint32_t y, std::u16string_view name,
                   uint32_t flags) {
    constexpr std::u16string_view kLines[] = {u"\"Stay close!\" the old guide whispered. Beyond the gate",
                                              u"lay 1,684 steps, a frozen quay & two very wary yaks."};
    Write(sheet, font, x, y, name, 0xFFFFD070, flags);
    for (std::u16string_view line : kLines) {
        y += kTextHeight + 2;
        Write(sheet, font, x, y, line, 0xFFF0F0F0, flags);
    }
}

// Fills the palette with 6 x 7 x 6 evenly spaced colours. The last four entries are transparent.
void FillPalette(uint32_t* palette) {
    for (uint32_t i = 0; i < 256; ++i) {
        uint32_t red = i / 42 * 51, green = i / 6 % 7 * 255 / 6, blue = i % 6 * 51;
        palette[i] = i < 252 ? 0xFF000000 | red << 16 | green << 8 | blue : 0;
    }
}

// Converts the picture to a format, and back to colours.
void PassThrough(ImgFormat format, const TestImage& picture, const TestImage& result) {
    TestImage image(format, picture.size);
    if (image.palette) FillPalette(image.palette);
    if (format == kImgR32F) {
        for (uint32_t level = 0; level < image.levelCount; ++level)
            for (uint32_t i = 0; i < image.Bytes(level) / 4; ++i) {
                float green = float((&picture.At(0, 0, level))[i] >> 8 & 0xFF) / 255;
                std::memcpy(image.levels[level] + i * 4, &green, 4);
            }
    } else {
        ImgBltConvert(image, picture);
        if (ImgMipIsPossible(format)) ImgMipGenerate(image, 1, image.levelCount);
    }
    ImgBltConvert(result, image);
}

void DrawCell(const TestImage& sheet, HGrFont font, ImgFormat format, const TestImage& picture) {
    uint32_t left = format % kColumns * kCellWidth + 6;
    uint32_t top = format / kColumns * kCellHeight + 26;
    TestImage result(kImgArgb8888, picture.size);
    PassThrough(format, picture, result);
    Write(sheet, font, left, top - 22, ImgFmtGetName(format));

    uint32_t x = left, y = top;
    for (uint32_t level = 0; level < result.levelCount; ++level) {
        uint32_t side = kPicture >> level;
        uint8_t* to = reinterpret_cast<uint8_t*>(&sheet.At(x, y));
        uint32_t pitch = sheet.size.width * 4;
        ImgBltConvert({kImgArgb8888, {side, side}, 1, &to, nullptr, &pitch},
                      {kImgArgb8888, {side, side}, 1, result.levels + level}, kImgBltBlend);
        if (level == 0)
            x += side + 2;
        else
            y += side + 2;
    }
}

}  // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount != 2) {
        std::fprintf(stderr, "Usage: ContactSheet FILE.tga\n");
        return 1;
    }
    TestImage picture(kImgArgb8888, {kPicture, kPicture});
    DrawPicture(picture, true);
    ImgMipGenerate(picture, 1, picture.levelCount);

    uint32_t rows = (kImgNoFormat + kColumns - 1) / kColumns;
    constexpr struct {
        const char16_t* name;
        uint32_t flags;
    } kEffects[] = {
        {u"Plain", 0},
        {u"Bold", kGrTextBold},
        {u"Shadow", kGrTextShadow},
        {u"Shadow up", kGrTextShadowUp},
        {u"Outline", kGrTextOutline},
        {u"Glow", kGrTextGlow},
        {u"Inverse", kGrTextInverse},
        {u"Underlined, struck out", kGrTextUnderline | kGrTextStrike},
    };
    uint32_t textTop = rows * kCellHeight + 10;
    uint32_t textRows = std::size(kEffects) / 2;
    TestImage sheet(kImgArgb8888, {kColumns * kCellWidth, textTop + textRows * kParagraphHeight}, 1);
    for (uint32_t y = 0; y < sheet.size.height; ++y)
        for (uint32_t x = 0; x < sheet.size.width; ++x) sheet.At(x, y) = (x / 8 + y / 8) % 2 ? 0xFF505058 : 0xFF3C3C44;

    HGrFont font = GrFontCreateBuiltin();
    for (uint32_t format = 0; format < kImgNoFormat; ++format) DrawCell(sheet, font, ImgFormat(format), picture);
    for (uint32_t i = 0; i < std::size(kEffects); ++i)
        DrawParagraph(sheet, font, i % 2 * sheet.size.width / 2 + 6, textTop + i / 2 * kParagraphHeight,
                      kEffects[i].name, kEffects[i].flags);
    HandleClose(font);

    Array<uint8_t> file;
    if (!ImgTgaWrite(sheet, file)) return 1;
    std::FILE* out = std::fopen(arguments[1], "wb");
    if (!out) {
        std::perror(arguments[1]);
        return 1;
    }
    bool isWritten = std::fwrite(file.Data(), 1, file.Count(), out) == file.Count();
    return std::fclose(out) == 0 && isWritten ? 0 : 1;
}
