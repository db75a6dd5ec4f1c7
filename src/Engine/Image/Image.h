// Pictures in memory: 23 pixel formats, images with their mip levels, conversion between any two formats, scaling,
// recolouring, and picture files.
//
// Everything works on plain memory and keeps no state, so any thread may call it. Callers are trusted: a format or size
// that a function doesn't support is fatal. Files aren't: whatever they contain, reading them gives a picture or
// returns false.
#pragma once

#include <array>
#include <span>

#include "Base/rtl/Array.h"

// Pixel formats. Functions that take or return a single colour use an ARGB 8888 number.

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
    kImgAl8,  // one byte is both the alpha and the luminance
    kImgL8,
    kImgA8,
    kImgP8,    // indices into a palette of 256 colours
    kImgVu88,  // two signed bytes, for bump maps
    kImgDxt1,  // from here on: blocks of 4 x 4 pixels
    kImgDxt2,
    kImgDxt3,
    kImgDxt4,
    kImgDxt5,
    kImgDxtA,  // only alpha; the colour is white
    kImgDxtL,  // a colour times a brightness of higher precision; opaque
    kImgDxtN,  // for normal maps: red has the precision of an alpha
    kImgNoFormat,
};

enum ImgFmtFlags : uint32_t {
    kImgFmtBlocks = 0x001,
    kImgFmtBitFields = 0x002,  // red, green, blue and alpha have bits of their own
    kImgFmtLuminance = 0x004,
    kImgFmtPalette = 0x008,
    kImgFmtColor = 0x010,
    kImgFmtAlpha = 0x020,
    kImgFmtAlphaBit = 0x040,    // a single bit: transparent or opaque
    kImgFmtAlphaBits = 0x080,   // an alpha of several bits
    kImgFmtOneChannel = 0x100,  // a single channel for the colour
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
ImgFormat ImgFmtFindByMasks(const ImgChannelMasks& masks, bool isLuminance = false);
// Converts the value of one pixel to another format. Neither format may have blocks or a palette.
uint32_t ImgFmtConvertPixel(ImgFormat to, ImgFormat from, uint32_t pixel);

// Images. An image with all its levels is one heap block. The block begins with a table of the levels' addresses, level
// 0 first, and MemFree of the table frees everything. Each level has half the width and height of the level before,
// down to 1 x 1.

using ImgImage = uint8_t**;
using ImgLevelList = uint8_t* const*;

constexpr uint32_t kImgMaxSide = 65535;
constexpr uint32_t kImgMaxLevels = 17;  // a side of 65535 has as many levels as 65536 would have

uint32_t ImgCalcLevelCount(ImgSize size);
ImgSize ImgCalcLevelSize(ImgSize size, uint32_t level);
uint64_t ImgCalcLevelBytes(ImgFormat format, ImgSize size, uint32_t level);

// With a `levelLimit` of 0, the image gets all its levels. `palette` receives the address of the image's own palette,
// or null for formats without one. The pixels are not cleared.
ImgImage ImgMemAlloc(ImgFormat format, ImgSize size, uint32_t levelLimit = 0, uint32_t** palette = nullptr);
// Adds larger levels, which the caller has to fill, or removes the largest ones. Returns the image, which may have
// moved.
ImgImage ImgMemResize(ImgImage image, ImgFormat format, ImgSize newSize, uint32_t levelLimit = 0);
// Whether a heap block is exactly what ImgMemAlloc makes for these arguments, and so can be used as an image.
bool ImgMemValidate(ImgImage image, ImgFormat format, ImgSize size, uint32_t levelLimit = 0, bool hasPalette = false);

// An image, or a part of one. Without `pitches`, there are no gaps between rows.
struct ImgView {
    ImgFormat format = kImgNoFormat;
    ImgSize size;  // the size of level 0
    uint32_t levelCount = 0;
    ImgLevelList levels = nullptr;
    uint32_t* palette = nullptr;        // 256 colours, only for P 8
    const uint32_t* pitches = nullptr;  // for each level, the bytes from one row of pixels or of blocks to the next
};

// Returns `count` levels as an image of their own.
ImgView ImgGetLevel(const ImgView& image, uint32_t level, uint32_t count = 1);

// An image that owns its memory. `levelCount` is the number of levels in use; there may be room for more.
class ImgPicture : public ImgView {
public:
    ImgPicture() = default;
    // Takes the same arguments as ImgMemAlloc.
    ImgPicture(ImgFormat pixelFormat, ImgSize imageSize, uint32_t levelLimit = 0);
    ImgPicture(ImgPicture&& other) noexcept : ImgView(std::exchange(static_cast<ImgView&>(other), {})) {}
    ImgPicture& operator=(ImgPicture other) noexcept {
        std::swap(static_cast<ImgView&>(*this), static_cast<ImgView&>(other));
        return *this;
    }
    ~ImgPicture() { MemFree(GetHeapBlock()); }

    explicit operator bool() const { return levels != nullptr; }
    ImgImage GetHeapBlock() const { return const_cast<ImgImage>(levels); }
    void ZeroPixels();  // in all levels, even those that aren't in use
    void KeepLargestLevels(uint32_t maxCount);
    void RemoveLargestLevel();
};
using ImgCube = std::array<ImgPicture, 6>;  // +x, -x, +y, -y, +z, -z

// Conversion.

enum ImgBltFlags : uint32_t {
    kImgBltBlend = 1,      // draws over the target by the source's alpha
    kImgBltKeepAlpha = 2,  // writes only the colour
    kImgBltKeepColor = 4,  // writes only the alpha
};

// How an image was converted. kImgBltDetour means through ARGB 8888, which is slower; callers can warn the developer.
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
// Converts all levels that both images have. The images must have the same size.
ImgBltPath ImgBltConvert(const ImgView& to, const ImgView& from, uint32_t flags = 0);
// Converts a rectangle to `place` in another image, in all levels of that image. What the levels of `from` can't
// provide is made from the next larger level of `to`. The sides of both images must be powers of two. In formats with
// blocks, `place` and the rectangle's edges must be multiples of 4.
ImgBltPath ImgBltConvertRect(const ImgView& to, ImgPoint place, const ImgView& from, const ImgRect& rect,
                             uint32_t flags = 0);
bool ImgBltRectIsPossible(const ImgView& to, ImgPoint place, const ImgView& from, const ImgRect& rect,
                          uint32_t flags = 0);

bool ImgPalHasAlpha(const uint32_t* palette);

// Changing images in place. The functions that end in IsPossible say which formats are supported.

// Makes the levels from `start` up to `end`, which isn't included. Each is made from the next larger one.
bool ImgMipIsPossible(ImgFormat format);
void ImgMipGenerate(const ImgView& image, uint32_t start, uint32_t end);

// Stretches one half of the alpha range to the whole range. So a texture can contain two alpha masks, one in each half.
enum ImgAlphaRange : uint32_t { kImgUnpackUpper, kImgUnpackLower };
bool ImgUnpackAlphaIsPossible(ImgFormat format);
void ImgUnpackLevels(const ImgView& image, ImgAlphaRange range);

// An affine transform of colours. The rows give the new blue, green and red. Each has factors for the old blue, green
// and red, and an offset in 8-bit steps. All functions except ImgColorMatrixIdentity add their change after those that
// are already in the matrix.
struct ImgColorMatrix {
    float rows[3][4];
};
void ImgColorMatrixIdentity(ImgColorMatrix& matrix);
void ImgColorMatrixConcat(const ImgColorMatrix& change, ImgColorMatrix& matrix);
// A brightness of 0 and a contrast of 1 change nothing.
void ImgColorMatrixBrightnessContrast(ImgColorMatrix& matrix, float brightness, float contrast);
void ImgColorMatrixBrightnessContrastRgb(ImgColorMatrix& matrix, float blue, float green, float red, float contrast);
void ImgColorMatrixScale(ImgColorMatrix& matrix, float blue, float green, float red);
// `hue` is an angle in radians. `saturation` and `value` are factors.
void ImgColorMatrixHsv(ImgColorMatrix& matrix, float hue, float saturation, float value);

bool ImgAdjustIsPossible(ImgFormat format);
void ImgAdjustColor(const ImgView& image, const ImgColorMatrix& matrix);

void ImgFlipImage(const ImgView& image, bool flipX, bool flipY);

// Resamples ARGB 8888 pixels without gaps between rows. The usual `sharpness` is 1; 0.5 gives a softer picture.
void ImgScaleResample(uint8_t* to, ImgSize toSize, const uint8_t* from, ImgSize fromSize, float sharpness = 1);

// Returns the alpha of one pixel of a DXT5 level; any other `format` is fatal. `u` and `v` are from 0 to 1.
uint32_t ImgSampleDxt5Alpha(const uint8_t* level, ImgFormat format, ImgSize levelSize, float u, float v);

// Returns the half of a block in which all pixels have this colour or alpha, as a little-endian number. Only DXT1
// allows halves with three colours (Dxt.h).
uint64_t ImgDxtEncodeSolidColor(uint32_t color, bool allowThreeColors);
uint64_t ImgDxtEncodeSolidAlpha(uint32_t alpha);

// Picture files. A probe finds out the format and size that a reader will produce, or returns false if the file is of
// another kind. The caller of the reader then provides the levels, and for P 8 a palette. A writer replaces the
// contents of `file`, or returns false if this kind of file can't hold the image.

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

// All kinds of files that can be read, in the order in which to try them: the most reliable probes are first.
inline constexpr struct {
    ImgProbe* probe;
    ImgReader* read;
} kImgFileFormats[] = {
    {ImgVtexProbe, ImgVtexRead}, {ImgDdsProbe, ImgDdsRead}, {ImgBmpProbe, ImgBmpRead}, {ImgDcxProbe, ImgDcxRead},
    {ImgPcxProbe, ImgPcxRead},   {ImgPsdProbe, ImgPsdRead}, {ImgTgaProbe, ImgTgaRead},
};
bool ImgDdsReadCube(ImgBytes file, const ImgCube& cube);

// Expands a texture file that has only its largest level to one with all levels. With `state`, each call does one step
// and returns true, until the last one sets the state back to null. Without it, one call does everything. Returns
// false if the file can't be expanded.
struct ImgVtexBloatState;
bool ImgVtexBloat(ImgBytes file, Array<uint8_t>& expanded, ImgVtexBloatState** state = nullptr);
