// Reads damaged pictures and glyphs. The input serves as a file itself, and then says how to damage a good file. If a
// probe accepts a file, the file is read into an image of exactly the size that the probe reports, as in the game.

#include <vector>

#include "Engine/Image/Glyph.h"
#include "test/Engine/Image/TestImage.h"

namespace {

using File = std::vector<uint8_t>;

std::vector<File> MakeFiles() {
    ImgBytes glyphs = FntBuiltinGet().file;
    std::vector<File> files = {File(glyphs.begin(), glyphs.end())};
    for (ImgWriter* write : {ImgVtexWrite, ImgVttxWrite, ImgDdsWrite, ImgBmpWrite, ImgBmpWriteRle, ImgDcxWrite,
                             ImgPcxWrite, ImgPsdWrite, ImgTgaWrite})
        for (uint32_t format = 0; format < kImgNoFormat; ++format) {
            TestImage image(ImgFormat(format), {20, 12}, write == ImgVtexWrite || write == ImgDdsWrite ? 0 : 1);
            for (size_t i = 0; i < image.Bytes(0); ++i) image.levels[0][i] = uint8_t(i / 50 % 2 ? i * 7 : i / 50);
            for (int i = 0; image.palette && i < 256; ++i) image.palette[i] = 0xFF000000 + uint32_t(i);
            Array<uint8_t> file;
            if (write(image, file)) files.emplace_back(file.begin(), file.end());
        }
    return files;
}

void ReadGlyphs(ImgBytes file) {
    FntGlyph glyph;
    uint8_t line[32 * 24];
    for (uint32_t start = 0, end = 0; start < file.size() && FntGlyphInit(glyph, file, end); start = end) {
        FntGlyphCalcProfile(glyph, file, 21, 127, true);
        FntGlyphBlit(glyph, file, line, 32, {2, 3, 34, 27});
    }
}

void Read(ImgBytes file) {
    ReadGlyphs(file);
    constexpr uint64_t kMaxPixels = 1 << 16;  // larger pictures would only take longer
    for (const auto& format : kImgFileFormats) {
        ImgFileInfo info;
        if (!format.probe(file, info) || uint64_t(info.size.width) * info.size.height > kMaxPixels) continue;
        TestImage image(info.format, info.size);
        ImgView levels = image;
        levels.levelCount = info.levelCount;
        format.read(file, levels);
        if (info.kind == kImgFileCube) {
            ImgCube cube;
            for (ImgPicture& face : cube) face = ImgPicture(info.format, info.size, info.levelCount);
            ImgDdsReadCube(file, cube);
        }
        Array<uint8_t> expanded;
        if (format.read == ImgVtexRead && info.size.width * info.size.height < 1 << 12) ImgVtexBloat(file, expanded);
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const std::vector<File> s_files = MakeFiles();
    Read({data, size});
    if (size < 3) return 0;

    // The input chooses a file, how much of it is left, and which bytes change.
    File file = s_files[data[0] % s_files.size()];
    if (data[1]) file.resize(file.size() * data[1] / 256);
    for (size_t i = 2; i + 2 < size && !file.empty(); i += 3)
        file[(data[i] | data[i + 1] << 8) % file.size()] = data[i + 2];
    file.shrink_to_fit();  // so that reading past the end is detected
    Read(file);
    return 0;
}
