#include "test/scene/Reference.h"

#include <cstdio>

#include "Engine/Graphics/GrDevice.h"

namespace {

Array<uint8_t> ReadFile(const char* path) {
    Array<uint8_t> bytes;
    if (std::FILE* file = std::fopen(path, "rb")) {
        for (int byte; (byte = std::fgetc(file)) != EOF;) bytes.Add(uint8_t(byte));
        std::fclose(file);
    }
    return bytes;
}
bool WriteFile(const char* path, const Array<uint8_t>& bytes) {
    std::FILE* file = std::fopen(path, "wb");
    if (!file) return false;
    const bool isWritten = std::fwrite(bytes.Data(), 1, bytes.Count(), file) == bytes.Count();
    return std::fclose(file) == 0 && isWritten;
}

bool ReadPacked(const char* path, const TestImage& picture) {
    const Array<uint8_t> file = ReadFile(path);
    ImgFileInfo info;
    const ImgBytes bytes = {file.Data(), file.Count()};
    if (!ImgDdsProbe(bytes, info) || info.size != picture.size) return false;
    TestImage packed(info.format, info.size, 1);
    if (!ImgDdsRead(bytes, packed)) return false;
    ImgBltConvert(picture, packed);
    return true;
}

ImgSize SmallSizeOf(const TestImage& picture) { return ImgCalcLevelSize(picture.size, kReferenceLevels - 1); }
void Shrink(TestImage& picture, const TestImage& small) {
    ImgMipGenerate(picture, 1, kReferenceLevels);
    std::memcpy(small.levels[0], picture.levels[kReferenceLevels - 1], small.Bytes(0));
}

// Compares the mean colours of small squares. They may differ a little, because devices round differently.
bool IsLike(const TestImage& small, const TestImage& good) {
    constexpr uint32_t kSquare = 10;
    constexpr int kTolerance = 12;
    uint32_t differences = 0;
    for (uint32_t top = 0; top < small.size.height; top += kSquare)
        for (uint32_t left = 0; left < small.size.width; left += kSquare)
            for (uint32_t shift = 0; shift < 24; shift += 8) {
                int difference = 0;
                for (uint32_t i = 0; i < kSquare * kSquare; ++i) {
                    const uint32_t x = left + i % kSquare, y = top + i / kSquare;
                    difference += int(small.At(x, y) >> shift & 0xFF) - int(good.At(x, y) >> shift & 0xFF);
                }
                if (std::abs(difference) <= kTolerance * int(kSquare * kSquare)) continue;
                if (!differences++)
                    std::printf("First difference at %u, %u\n", left << (kReferenceLevels - 1),
                                top << (kReferenceLevels - 1));
            }
    std::printf("%u differences\n", differences);
    return differences == 0;
}

}  // namespace

void ReferenceTake(TestImage& sheet, uint32_t index, ImgSize size) {
    TestImage picture(kImgArgb8888, size, 1);
    GrDeviceReadBackBuffer(nullptr, kImgArgb8888, size, picture.levels[0]);
    const uint32_t columns = sheet.size.width / size.width, pitch = sheet.size.width * 4;
    auto* to = reinterpret_cast<uint8_t*>(&sheet.At(index % columns * size.width, index / columns * size.height));
    ImgBltConvert({kImgXrgb8888, size, 1, &to, nullptr, &pitch}, picture);
}

bool ReferenceKeep(TestImage& picture, const char* path, const char* good) {
    TestImage small(kImgArgb8888, SmallSizeOf(picture), 1);
    Shrink(picture, small);
    Array<uint8_t> file;
    if (std::string_view(path).ends_with(".dds")) {
        TestImage packed(kImgDxt1, small.size, 1);
        ImgBltConvert(packed, small);
        ImgDdsWrite(packed, file);
    } else {
        ImgTgaWrite({picture.format, picture.size, 1, picture.levels}, file);
    }
    if (!WriteFile(path, file)) {
        std::perror(path);
        return false;
    }
    if (!good) return true;
    TestImage kept(kImgArgb8888, small.size, 1);
    return ReadPacked(good, kept) && IsLike(small, kept);
}

bool ReferenceIsLike(TestImage& picture, TestImage& other) {
    TestImage small(kImgArgb8888, SmallSizeOf(picture), 1), smallOther(kImgArgb8888, small.size, 1);
    Shrink(picture, small);
    Shrink(other, smallOther);
    return IsLike(small, smallOther);
}
