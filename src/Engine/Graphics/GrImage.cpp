#include "Engine/Graphics/GrImage.h"

#include "Base/rtl/Log.h"
#include "Engine/Archive/File.h"
#include "Platform/Path.h"

namespace {

struct Writer {
    const char16_t* extension;
    ImgWriter* write;
};
constexpr Writer kWriters[] = {
    {u"vtex", ImgVtexWrite}, {u"vttx", ImgVttxWrite},  {u"bmp", ImgBmpWrite}, {u"dcx", ImgDcxWrite},
    {u"dds", ImgDdsWrite},   {u"jpg", ImgJpegWrite},   {u"pcx", ImgPcxWrite}, {u"psd", ImgPsdWrite},
    {u"raw", ImgRawWrite},   {u"rle", ImgBmpWriteRle}, {u"tga", ImgTgaWrite},
};

ImgReader* FindReader(ImgBytes file, ImgFileInfo& info) {
    for (const auto& format : kImgFileFormats)
        if (format.probe(file, info)) return format.read;
    return nullptr;
}

void Depalettize(ImgPicture& picture) {
    ImgPicture colors(ImgPalHasAlpha(picture.palette) ? kImgArgb8888 : kImgRgb888, picture.size);
    colors.levelCount = picture.levelCount;
    if (ImgBltConvert(colors, picture) != kImgBltDirect)
        GrReportMissingBlitter("Depalettize()", colors.format, picture.format);
    picture = std::move(colors);
}

}  // namespace

bool GrImageProbeMemory(ImgBytes file, ImgFileInfo& info) { return FindReader(file, info) != nullptr; }

bool GrImageLoadMemory(ImgBytes file, ImgPicture& picture, bool keepPalette) {
    picture = {};
    ImgFileInfo info;
    ImgReader* read = FindReader(file, info);
    if (!read) return false;
    ImgPicture loaded(info.format, info.size);
    // Clears the levels that the file lacks. The table of levels ends with null.
    for (uint32_t level = info.levelCount; loaded.levels[level]; ++level)
        MemZero(loaded.levels[level], ImgCalcLevelBytes(info.format, info.size, level));
    loaded.levelCount = info.levelCount;
    if (!read(file, loaded)) return false;
    if (loaded.palette && !keepPalette) Depalettize(loaded);
    picture = std::move(loaded);
    return true;
}

bool GrImageLoadCubeMemory(ImgBytes file, ImgCube& cube) {
    ImgFileInfo info;
    if (!ImgDdsProbe(file, info) || info.kind != kImgFileCube) return false;
    for (ImgPicture& face : cube) {
        face = ImgPicture(info.format, info.size);
        face.levelCount = info.levelCount;
    }
    return ImgDdsReadCube(file, cube);
}

bool GrImageLoadFile(const char16_t* name, ImgPicture& picture, bool keepPalette) {
    picture = {};
    HFile file = FileOpen(name, kFileRead);
    if (!file) return false;
    uint32_t size;
    const void* data = FileGetData(file, size);
    bool isLoaded = GrImageLoadMemory({static_cast<const uint8_t*>(data), size}, picture, keepPalette);
    FileReleaseData(file, data);
    HandleClose(file);
    return isLoaded;
}

bool GrImageSaveMemory(Array<uint8_t>& file, const char16_t* extension, const ImgView& picture) {
    for (const Writer& writer : kWriters)
        if (StrCmpIW(writer.extension, extension) == 0) return writer.write(picture, file);
    return false;
}

bool GrImageSaveFile(const char16_t* name, const ImgView& picture) {
    std::u16string_view extension = OsPathExtension(name);
    Array<uint8_t> contents(65536);
    if (extension.empty()) return false;
    const char16_t* withoutDot = extension.data() + 1;  // ends with the name, so a 0 follows
    if (!GrImageSaveMemory(contents, withoutDot, picture)) return false;
    return FileSave(name, contents.Data(), contents.Count());
}

void GrReportMissingBlitter(const char* where, ImgFormat to, ImgFormat from, uint32_t flags) {
    LogPrintfOnce(kLogTrace, __FILE__, __LINE__, "%s: No direct blitter for conversion from %s to %s%s%s%s", where,
                  ImgFmtGetName(from), ImgFmtGetName(to), flags & kImgBltBlend ? " (blending)" : "",
                  flags & kImgBltKeepColor ? " (preserve rgb)" : "",
                  flags & kImgBltKeepAlpha ? " (preserve alpha)" : "");
}

// The log calls both functions GrImageBlt().
void GrImageBlt(const ImgView& to, const ImgView& from, uint32_t flags) {
    if (ImgBltConvert(to, from, flags) != kImgBltDirect)
        GrReportMissingBlitter("GrImageBlt()", to.format, from.format, flags);
}

void GrImageBltRect(const ImgView& to, ImgPoint place, const ImgView& from, const ImgRect& rect, uint32_t flags) {
    if (ImgBltConvertRect(to, place, from, rect, flags) != kImgBltDirect)
        GrReportMissingBlitter("GrImageBlt()", to.format, from.format, flags);
}

void GrImageGenerateMips(const ImgView& picture, uint32_t first, float sharpness) {
    EdCheck(first > 0);
    if (first >= picture.levelCount) return;
    const uint32_t count = picture.levelCount - first;
    // The levels as ARGB, beginning with the one before `first`. Each is made from the one before it.
    const uint32_t source = first - 1, sourceCount = count + 1;
    ImgView colors = ImgGetLevel(picture, source, sourceCount);
    ImgPicture converted;
    if (picture.format != kImgArgb8888) {
        // `converted` gets all levels of the picture, even those that aren't needed. If it began with the first level
        // that is needed, it might have too few: if a side isn't a power of two, the last two levels can both be 1 x 1.
        converted = ImgPicture(kImgArgb8888, picture.size, picture.levelCount);
        ImgBltConvert(ImgGetLevel(converted, source), ImgGetLevel(colors, 0));
        colors = ImgGetLevel(converted, source, sourceCount);
    }
    for (uint32_t level = 1; level <= count; ++level) {
        ImgView to = ImgGetLevel(colors, level), from = ImgGetLevel(colors, level - 1);
        ImgScaleResample(to.levels[0], to.size, from.levels[0], from.size, sharpness);
    }
    if (converted) ImgBltConvert(ImgGetLevel(picture, first, count), ImgGetLevel(colors, 1, count));
}

void GrImageGenerateMipsFast(const ImgView& picture, uint32_t first) {
    if (first >= picture.levelCount) return;
    if (ImgMipIsPossible(picture.format))
        ImgMipGenerate(picture, first, picture.levelCount);
    else
        GrImageGenerateMips(picture, first);
}

void GrImageScale(const ImgView& to, const ImgView& from, float sharpness) {
    // Returns the image's own pixels if they can be scaled. Otherwise creates `colors`, and returns its pixels.
    auto colorsOf = [](const ImgView& image, ImgPicture& colors) {
        if (image.format == kImgArgb8888) return image.levels[0];
        colors = ImgPicture(kImgArgb8888, image.size, 1);
        return colors.levels[0];
    };
    ImgPicture toColors, fromColors;
    uint8_t* toPixels = colorsOf(to, toColors);
    uint8_t* fromPixels = colorsOf(from, fromColors);
    if (fromColors) ImgBltConvert(fromColors, from);
    ImgScaleResample(toPixels, to.size, fromPixels, from.size, sharpness);
    if (toColors) ImgBltConvert(to, toColors);
}

// A DnBloatExpander. If there is a `job`, each call does one step.
bool GrImageBloatTexture(uint32_t, ImgBytes file, Array<uint8_t>& expanded, void** job) {
    if (!job) return ImgVtexBloat(file, expanded, nullptr);
    auto* state = static_cast<ImgVtexBloatState*>(*job);
    bool isGood = ImgVtexBloat(file, expanded, &state);
    *job = state;
    return isGood;
}
