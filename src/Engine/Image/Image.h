// Pictures in memory: 23 pixel formats, images with their mip levels, conversion between any two formats, smaller
// levels, scaling, recolouring, and the files that pictures come in.
//
// Everything works on plain memory and keeps no state, so any thread may call it. The calls trust their caller: a
// format or size that an operation doesn't take is fatal. Files are different: they come from outside, and whatever
// they hold ends in a picture or in `false`.
#pragma once

#include <array>
#include <span>

#include "Base/rtl/Array.h"

// Formats. Colours are ARGB 8888 numbers wherever a single colour is meant.

enum ImgFormat : uint32_t {
    kImgArgb8888,
    kImgXrgb8888,
    kImgArgb4444,
    kImgArgb1555,
    kImgRgb888,
    kImgRgb565,
    kImgRgb555,
    kImgR32F,
    kImgAl88,
    kImgAl44,
    kImgAl8,
    kImgL8,
    kImgA8,
    kImgP8,    // indices into a palette of 256 colours
    kImgVu88,  // two signed bytes, for bump maps
    kImgDxt1,  // from here on: blocks of 4 x 4 pixels
    kImgDxt2,
    kImgDxt3,
    kImgDxt4,
    kImgDxt5,
    kImgDxtA,  // alpha over white
    kImgDxtL,  // colour times a finer brightness, opaque
    kImgDxtN,  // red at the precision of an alpha, for normal maps
    kImgNoFormat,
};

enum ImgFmtFlags : uint32_t {
    kImgFmtBlocks = 0x001,
    kImgFmtBitFields = 0x002,
    kImgFmtLuminance = 0x004,
    kImgFmtPalette = 0x008,
    kImgFmtColor = 0x010,
    kImgFmtAlpha = 0x020,
    kImgFmtAlphaBit = 0x040,   // either clear or opaque
    kImgFmtAlphaBits = 0x080,  // in several steps
    kImgFmtOneChannel = 0x100,
    kImgFmtRedAsAlpha = 0x200,
    kImgFmtSigned = 0x400,
};

struct ImgSize {
    uint32_t width = 0;
    uint32_t height = 0;
    bool operator==(const ImgSize&) const = default;
};

struct ImgChannelMasks {
    uint32_t blue, green, red, alpha;
    bool operator==(const ImgChannelMasks&) const = default;
};

uint32_t ImgFmtGetFlags(ImgFormat format);
uint32_t ImgFmtGetBitsPerPixel(ImgFormat format);
uint32_t ImgFmtGetAlphaBits(ImgFormat format);
ImgSize ImgFmtGetBlockSize(ImgFormat format);  // 4 x 4, or 1 x 1 without blocks
const char16_t* ImgFmtGetName(ImgFormat format);
ImgChannelMasks ImgFmtGetChannelMasks(ImgFormat format);
ImgFormat ImgFmtFindByMasks(const ImgChannelMasks& masks, bool isLuminance);
// One pixel's value in another format; neither may have blocks or a palette.
uint32_t ImgFmtConvertPixel(ImgFormat to, ImgFormat from, uint32_t pixel);

// Images. An image with its levels is one heap block that starts with the table of their addresses, level 0 first;
// MemFree of the table frees it all. Each level has half the sides of the one before, down to 1 x 1.

using ImgImage = uint8_t**;
using ImgLevelList = uint8_t* const*;

constexpr uint32_t kImgMaxSide = 65535;
constexpr uint32_t kImgMaxLevels = 17;

uint32_t ImgCalcLevelCount(ImgSize size);
ImgSize ImgCalcLevelSize(ImgSize size, uint32_t level);
uint64_t ImgCalcLevelBytes(ImgFormat format, ImgSize size, uint32_t level);

// A level limit of 0 takes the whole chain. `palette` receives the address of the image's own palette, null for
// formats without one. The pixels are not cleared.
ImgImage ImgMemAlloc(ImgFormat format, ImgSize size, uint32_t levelLimit = 0, uint32_t** palette = nullptr);
// Puts a larger level before the present ones, for the caller to fill, or drops the largest. The image may move.
ImgImage ImgMemResize(ImgImage image, ImgFormat format, ImgSize newSize, uint32_t levelLimit = 0);
// Whether a heap block is exactly what ImgMemAlloc makes for these arguments, and so may be taken over.
bool ImgMemValidate(ImgImage image, ImgFormat format, ImgSize size, uint32_t levelLimit = 0, bool hasPalette = false);

// An image, or the part of one that an operation is to work on. Without pitches, rows follow one another directly.
struct ImgView {
    ImgFormat format = kImgNoFormat;
    ImgSize size;  // of level 0
    uint32_t levelCount = 0;
    ImgLevelList levels = nullptr;
    uint32_t* palette = nullptr;        // 256 colours, for P 8 alone
    const uint32_t* pitches = nullptr;  // per level, the bytes from one row of pixels or of blocks to the next
};

// One of its levels as an image of its own, or with `count`, several.
ImgView ImgGetLevel(const ImgView& image, uint32_t level, uint32_t count = 1);

// An image that frees itself. `levelCount` tells how many levels hold something; there may be room for more.
class ImgPicture : public ImgView {
public:
    ImgPicture() = default;
    ImgPicture(ImgFormat pixelFormat, ImgSize levelSize, uint32_t levelLimit = 0);  // as ImgMemAlloc
    ImgPicture(ImgPicture&& other) noexcept : ImgView(std::exchange(static_cast<ImgView&>(other), {})) {}
    ImgPicture& operator=(ImgPicture other) noexcept {
        std::swap(static_cast<ImgView&>(*this), static_cast<ImgView&>(other));
        return *this;
    }
    ~ImgPicture() { MemFree(Image()); }

    explicit operator bool() const { return levels != nullptr; }
    ImgImage Image() const { return const_cast<ImgImage>(levels); }
    void Clear();                        // every level that there is room for
    void KeepLevels(uint32_t maxCount);  // forgets the smaller ones
    void RemoveLargestLevel();
};
using ImgCube = std::array<ImgPicture, 6>;  // +x, -x, +y, -y, +z, -z

// Conversion.

enum ImgBltFlags : uint32_t {
    kImgBltBlend = 1,      // draw over the target by the source's alpha
    kImgBltKeepAlpha = 2,  // write colour alone
    kImgBltKeepColor = 4,  // write alpha alone
};

// How a conversion went: the detour through ARGB 8888 costs more, which is worth a note to the developer.
enum ImgBltPath : uint32_t { kImgBltDirect = 1, kImgBltDetour = 2 };

struct ImgPoint {
    uint32_t x = 0;
    uint32_t y = 0;
};
struct ImgRect {
    uint32_t left = 0;
    uint32_t top = 0;
    uint32_t right = 0;
    uint32_t bottom = 0;
};

bool ImgBltIsPossible(ImgFormat to, ImgFormat from, uint32_t flags = 0);
// Converts all levels that both have; they are of one size.
ImgBltPath ImgBltConvert(const ImgView& to, const ImgView& from, uint32_t flags = 0);
// Converts a rectangle to a place in another image, on all of that one's levels: what the source's levels can't give
// there is made anew from the larger ones. Sides are powers of two; in formats with blocks, the place and the edges
// are multiples of 4.
ImgBltPath ImgBltConvertRect(const ImgView& to, ImgPoint place, const ImgView& from, const ImgRect& rect,
                             uint32_t flags = 0);
bool ImgBltRectIsPossible(const ImgView& to, ImgPoint place, const ImgView& from, const ImgRect& rect,
                          uint32_t flags = 0);

bool ImgPalHasAlpha(const uint32_t* palette);

// Changes in place. Which formats each one takes, its own question answers.

// Makes the levels from `start` to before `end`, each from the one before it.
bool ImgMipIsPossible(ImgFormat format);
void ImgMipGenerate(const ImgView& image, uint32_t start, uint32_t end);

// Stretches half of the alpha range over the whole: a texture can so hold two pictures of alpha, one in each half.
enum ImgUnpackHalf : uint32_t { kImgUnpackUpper, kImgUnpackLower };
bool ImgUnpackIsPossible(ImgFormat format);
void ImgUnpackLevels(const ImgView& image, ImgUnpackHalf half);

// An affine change of colours: the rows give the new blue, green and red from the old three and an offset in 8-bit
// steps. Every function but the first adds its change after those that the matrix already holds.
struct ImgColorMatrix {
    float rows[3][4];
};
void ImgColorMatrixIdentity(ImgColorMatrix& matrix);
void ImgColorMatrixConcat(const ImgColorMatrix& change, ImgColorMatrix& matrix);
void ImgColorMatrixBrightnessContrast(ImgColorMatrix& matrix, float brightness, float contrast);
void ImgColorMatrixBrightnessContrastRgb(ImgColorMatrix& matrix, float blue, float green, float red, float contrast);
void ImgColorMatrixScale(ImgColorMatrix& matrix, float blue, float green, float red);
void ImgColorMatrixHsv(ImgColorMatrix& matrix, float hue, float saturation, float value);

bool ImgAdjustIsPossible(ImgFormat format);
void ImgAdjustColor(const ImgView& image, const ImgColorMatrix& matrix);

void ImgFlipImage(const ImgView& image, bool flipX, bool flipY);

// Single pieces.

// Resamples packed ARGB 8888 pixels; `sharpness` 1 is the usual one, 0.5 a softer one.
void ImgScaleResample(uint8_t* to, ImgSize toSize, const uint8_t* from, ImgSize fromSize, float sharpness = 1);

// The alpha of the pixel at (u, v), each from 0 to 1, of a DXT5 level.
uint32_t ImgSampleDxt5Alpha(const uint8_t* level, ImgFormat format, ImgSize levelSize, float u, float v);

// The 8 bytes of a block in one colour or one alpha, as a little-endian number.
uint64_t ImgDxtEncodeSolidColor(uint32_t color, bool allowThreeColors);
uint64_t ImgDxtEncodeSolidAlpha(uint32_t alpha);

// Picture files. A probe tells what a reader will make of a file, or that it isn't one of its kind; the caller then
// provides the levels, and a palette for P 8. Writers replace the bytes in `file`, and answer false for images that
// their kind of file can't hold.

using ImgBytes = std::span<const uint8_t>;

enum ImgFileKind : uint32_t { kImgFilePlain, kImgFileVolume, kImgFileCube };

struct ImgFileInfo {
    ImgFormat format = kImgNoFormat;
    ImgSize size;
    uint32_t levelCount = 0;
    ImgFileKind kind = kImgFilePlain;
};

using ImgProbe = bool(ImgBytes file, ImgFileInfo& info);
using ImgReader = bool(ImgBytes file, const ImgView& image);
using ImgWriter = bool(const ImgView& image, Array<uint8_t>& file);

ImgProbe ImgVtexProbe, ImgDdsProbe, ImgBmpProbe, ImgDcxProbe, ImgPcxProbe, ImgPsdProbe, ImgTgaProbe;
ImgReader ImgVtexRead, ImgDdsRead, ImgBmpRead, ImgDcxRead, ImgPcxRead, ImgPsdRead, ImgTgaRead;
ImgWriter ImgVtexWrite, ImgVttxWrite, ImgDdsWrite, ImgBmpWrite, ImgBmpWriteRle, ImgDcxWrite, ImgPcxWrite, ImgPsdWrite,
    ImgTgaWrite, ImgRawWrite, ImgJpegWrite;

// Everything that can be read, the surest signs first.
inline constexpr struct {
    ImgProbe* probe;
    ImgReader* read;
} kImgFileFormats[] = {
    {ImgVtexProbe, ImgVtexRead}, {ImgDdsProbe, ImgDdsRead}, {ImgBmpProbe, ImgBmpRead}, {ImgDcxProbe, ImgDcxRead},
    {ImgPcxProbe, ImgPcxRead},   {ImgPsdProbe, ImgPsdRead}, {ImgTgaProbe, ImgTgaRead},
};
bool ImgDdsReadCube(ImgBytes file, const ImgCube& cube);

// Expands a texture file that holds only its largest level to one with the whole chain. With a state, each call does
// one step and answers true, and the last one sets the state back to null; without, one call does it all.
struct ImgVtexBloatState;
bool ImgVtexBloat(ImgBytes file, Array<uint8_t>& expanded, ImgVtexBloatState** state = nullptr);
