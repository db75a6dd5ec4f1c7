// Loads the pictures for the interface that content tools store in model files.
#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrTexData.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Model/Expand/MdlBloat.h"
#include "Engine/Model/Format/MdlChunks.h"
#include "Engine/Model/MdlMaterialSet.h"

namespace {

// Returns the image file in a chunk, without the header before it.
std::optional<ByteCursor> PictureIn(ByteCursor chunk) {
    MdlPictureRecord record;
    ByteCursor rest = chunk;
    if (!ByteCursorTake(rest, record) || record.version != kMdlListVersion || record.pictures != 1 ||
        record.offset < sizeof record || record.offset > chunk.size())
        return {};
    return chunk.subspan(record.offset);
}

HGrTexture Decode(std::optional<ByteCursor> file, uint32_t flags) {
    if (!file) return nullptr;
    ImgPicture picture;
    if (!GrImageLoadMemory(*file, picture) || GrTextureFindFault(GrTextureKind::kFlat, picture.size))
        return MdlCreatePlaceholderTexture(kGrTextureIsWritable);
    return GrTextureCreate(std::move(picture), flags);
}

}  // namespace

ModelUiPictures ModelUiImpostorLoad(const char16_t* fileName, std::optional<uint32_t> imageFlags,
                                    std::optional<uint32_t> maskFlags) {
    ModelUiPictures pictures;
    const uint32_t id = FileNameGetId(fileName);
    if (!id) {
        if (!imageFlags) return pictures;  // only files in the archive have masks
        const Owned file(FileOpen(fileName, kFileRead));
        const MdlChunks chunks(file);
        pictures.image = Decode(PictureIn(chunks[kMdlUiImageChunk]), *imageFlags);
        return pictures;
    }
    const bool hasPictures = FileArchiveHasStream(nullptr, id, kMdlStreamUiImpostor) || IMdlDecompUnpackUiImpostor(id);
    if (!hasPictures) return pictures;
    if (imageFlags) {
        const std::vector<uint8_t> image = FileLoad(FileIdStreamToName(id, kMdlStreamUiImpostor));
        pictures.image = Decode(PictureIn(image), *imageFlags);
    }
    if (maskFlags) {
        const std::vector<uint8_t> mask = FileLoad(FileIdStreamToName(id, kMdlStreamUiImpostorMask));
        // Some masks are plain image files, without the header.
        if (!mask.empty()) pictures.mask = Decode(PictureIn(mask).value_or(mask), *maskFlags);
    }
    return pictures;
}
