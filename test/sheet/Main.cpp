// Draws one picture through every pixel format, with its mip levels, over a chequered ground that shows where it is
// clear. Look at it after changing a conversion: ContactSheet sheet.tga

#include <cstdio>

#include "test/Engine/Image/TestImage.h"

namespace {

constexpr uint32_t kPicture = 128;
constexpr uint32_t kCellWidth = kPicture + kPicture / 2 + 12;
constexpr uint32_t kCellHeight = kPicture + 32;
constexpr uint32_t kColumns = 6;

// Letters of 3 x 5 pixels, row by row, for the names of the formats.
uint32_t Letter(char16_t c) {
    switch (c) {
        case '0': return 075557;
        case '1': return 026227;
        case '2': return 071747;
        case '3': return 071717;
        case '4': return 055711;
        case '5': return 074717;
        case '6': return 074757;
        case '8': return 075757;
        case 'A': return 025755;
        case 'B': return 065656;
        case 'D': return 065556;
        case 'F': return 074644;
        case 'G': return 034553;
        case 'L': return 044447;
        case 'N': return 057775;
        case 'P': return 065644;
        case 'R': return 065655;
        case 'T': return 072222;
        case 'U': return 055557;
        case 'V': return 055552;
        case 'X': return 055255;
        default: return 0;
    }
}

void Write(const TestImage& sheet, uint32_t x, uint32_t y, const char16_t* text) {
    constexpr uint32_t kScale = 2;
    for (; *text; ++text, x += 4 * kScale)
        for (uint32_t i = 0; i < 15 * kScale * kScale; ++i) {
            uint32_t column = i % (3 * kScale), row = i / (3 * kScale);
            if (Letter(*text) >> (14 - row / kScale * 3 - column / kScale) & 1)
                sheet.At(x + column, y + row) = 0xFFFFFFFF;
        }
}

// A cube of 6 x 7 x 6 colours, and clear entries.
void FillPalette(uint32_t* palette) {
    for (uint32_t i = 0; i < 256; ++i) {
        uint32_t red = i / 42 * 51, green = i / 6 % 7 * 255 / 6, blue = i % 6 * 51;
        palette[i] = i < 252 ? 0xFF000000 | red << 16 | green << 8 | blue : 0;
    }
}

// The picture in a format, and back to colours.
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

void DrawCell(const TestImage& sheet, ImgFormat format, const TestImage& picture) {
    uint32_t left = format % kColumns * kCellWidth + 6;
    uint32_t top = format / kColumns * kCellHeight + 18;
    TestImage result(kImgArgb8888, picture.size);
    PassThrough(format, picture, result);
    Write(sheet, left, top - 13, ImgFmtGetName(format));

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
    TestImage sheet(kImgArgb8888, {kColumns * kCellWidth, rows * kCellHeight}, 1);
    for (uint32_t y = 0; y < sheet.size.height; ++y)
        for (uint32_t x = 0; x < sheet.size.width; ++x) sheet.At(x, y) = (x / 8 + y / 8) % 2 ? 0xFF505058 : 0xFF3C3C44;
    for (uint32_t format = 0; format < kImgNoFormat; ++format) DrawCell(sheet, ImgFormat(format), picture);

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
