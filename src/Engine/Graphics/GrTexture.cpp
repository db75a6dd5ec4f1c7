#include "Engine/Graphics/GrTexture.h"

#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrTextureFile.h"

namespace {

constexpr uint32_t kKey = HandleKey("grtx");

uint32_t s_idsVersion = 1;

HGrTexture MakeHandle(CIGrTexture* texture) { return GrTextureToHandle(GrRef(texture)); }
HGrTextureCube MakeCubeHandle(CIGrTexture* texture) {
    return HandleCreate<HGrTextureCube>(texture, "HGrTextureCube", kKey);
}

// Makes a texture object. Later loads of the same file get this object, too, unless it is writable.
CIGrTexture* MakeObject(const GrRef<CIGrTextureData>& data) {
    return new CIGrTexture(data, !(data->GetFlags() & kGrTextureIsWritable));
}

CIGrTexture* MakeFromFaces(GrTextureKind kind, std::vector<ImgPicture> faces, uint32_t flags) {
    EdCheck(!GrTextureFindFault(kind, faces[0].size));
    GrRef data(new CIGrTextureData(kind, flags));
    data->SetPictures(std::move(faces));
    return MakeObject(data);
}

ImgPicture CopyOf(const ImgView& picture, uint32_t flags) {
    ImgPicture copy(picture.format, picture.size, flags & kGrTextureHasOneLevel ? 1 : 0);
    copy.levelCount = std::min(copy.levelCount, picture.levelCount);  // the others are made later
    ImgBltConvert(copy, picture);
    return copy;
}

template <class Faces>
std::vector<ImgPicture> MoveAll(Faces& faces) {
    return {std::move_iterator(faces.begin()), std::move_iterator(faces.end())};
}

CIGrTexture* Load(GrTextureKind kind, const char16_t* name, uint32_t flags) {
    EdCheck(name && PropIsInteractive());
    const GrTextureFile::Key key = GrTextureFile::MakeKey(name, flags, kind);
    GrRef data(GrTextureFile::Find(key));
    if (data) {
        data->OnRequestedAgain(flags);
    } else {
        data = GrRef(new CIGrTextureData(kind, flags));
        data->Load(std::make_unique<GrTextureFile>(key, *data));
    }
    constexpr bool kIsPrimary = true;
    if (flags & kGrTextureIsWritable) return new CIGrTexture(data);
    return data->Primary() ? data->Primary() : new CIGrTexture(data, kIsPrimary);
}

HGrTexture MakeTarget(ImgSize size, ImgFormat format, uint32_t flags) {
    EdCheck(PropIsInteractive() && size.width && size.height);
    GrRef data(new CIGrTextureData(GrTextureKind::kFlat, kGrTextureIsTarget | kGrTextureHasOwnLevels | flags));
    data->SetLayout(format, size, 1);
    return MakeHandle(MakeObject(data));
}

}  // namespace

CIGrTexture::CIGrTexture(GrRef<CIGrTextureData> data, bool isPrimary) : m_data(std::move(data)) {
    m_data->AttachHandle(this, isPrimary);
}
CIGrTexture::~CIGrTexture() { m_data->DetachHandle(this); }

void CIGrTexture::MakeUnique() {
    if (m_data->PrepareUnique()) return;
    GrRef<CIGrTextureData> shared = m_data;
    m_data = shared->Clone();
    m_data->AttachHandle(this);
    shared->DetachHandle(this);
    ++s_idsVersion;
}

uint32_t GrTextureIdsVersion() { return s_idsVersion; }

GrRef<CIGrTexture> GrTextureFromHandle(HGrTexture texture) { return GrRef(HandleGet<CIGrTexture>(texture, kKey)); }
HGrTexture GrTextureToHandle(const GrRef<CIGrTexture>& texture) {
    return HandleCreate<HGrTexture>(texture.get(), "HGrTexture", kKey);
}

GrRef<CIGrTexture> IGrTextureCreate(ImgPicture picture, uint32_t flags) {
    std::vector<ImgPicture> faces;
    faces.push_back(std::move(picture));
    return GrRef(MakeFromFaces(GrTextureKind::kFlat, std::move(faces), flags));
}

HGrTexture GrTextureCreate(const ImgView& picture, uint32_t flags) {
    return GrTextureCreate(CopyOf(picture, flags), flags);
}

HGrTexture GrTextureCreate(ImgPicture&& picture, uint32_t flags) {
    EdCheck(PropIsInteractive());
    return GrTextureToHandle(IGrTextureCreate(std::move(picture), flags));
}

HGrTexture GrTextureCreateEmpty(ImgFormat format, ImgSize size, uint32_t levelCount, uint32_t flags) {
    EdCheck(PropIsInteractive() && !(ImgFmtGetFlags(format) & kImgFmtPalette));
    EdCheck(!GrTextureFindFault(GrTextureKind::kFlat, size) && (!levelCount || flags & kGrTextureHasOwnLevels));
    GrRef data(new CIGrTextureData(GrTextureKind::kFlat, flags | kGrTextureIsWritable));
    data->SetLayout(format, size, levelCount);
    return MakeHandle(MakeObject(data));
}

HGrTexture GrTextureDuplicate(HGrTexture handle) {
    EdCheck(PropIsInteractive());
    GrRef<CIGrTexture> texture = GrTextureFromHandle(handle);
    EdCheck(bool(texture));
    bool isWritable = texture->Data().GetFlags() & kGrTextureIsWritable;
    return MakeHandle(isWritable ? new CIGrTexture(GrRef(&texture->Data())) : texture.get());
}

HGrTexture GrTextureLoad(const char16_t* name, uint32_t flags) {
    return MakeHandle(Load(GrTextureKind::kFlat, name, flags));
}

HGrTexture GrTextureCreateRenderTarget(ImgSize size, bool hasAlpha) {
    return MakeTarget(size, hasAlpha ? kImgArgb8888 : kImgXrgb8888, 0);
}

HGrTexture GrTextureCreateRenderTargetEx(ImgSize size, ImgFormat format, bool hasDepth) {
    return MakeTarget(size, format, hasDepth ? uint32_t(kGrTextureHasDepth) : 0);
}

void GrTextureResizeRenderTarget(HGrTexture texture, ImgSize size, ImgFormat format) {
    CIGrTextureData& data = GrTextureFromHandle(texture)->Data();
    EdCheck(data.IsTarget() && size.width && size.height);
    data.SetLayout(format, size, 1);
}

uint32_t GrTextureSampleAlpha(HGrTexture texture, Vec2 coordinates, uint32_t level) {
    return GrTextureFromHandle(texture)->Data().SampleAlpha(coordinates, level);
}

HGrTextureCube GrTextureCubeCreate(std::span<const ImgView, 6> faces, uint32_t flags) {
    ImgCube copies;
    std::ranges::transform(faces, copies.begin(), [=](const ImgView& face) { return CopyOf(face, flags); });
    return GrTextureCubeCreate(std::move(copies), flags);
}

HGrTextureCube GrTextureCubeCreate(ImgCube&& faces, uint32_t flags) {
    EdCheck(PropIsInteractive() && !(flags & kGrTextureIsWritable));
    return MakeCubeHandle(MakeFromFaces(GrTextureKind::kCube, MoveAll(faces), flags));
}

HGrTextureCube GrTextureCubeLoad(const char16_t* name, uint32_t flags) {
    EdCheck(!(flags & (kGrTextureIsWritable | kGrTextureIsCursor)));
    return MakeCubeHandle(Load(GrTextureKind::kCube, name, flags));
}
