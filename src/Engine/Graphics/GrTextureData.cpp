// The pixels of textures: how they are loaded, and how back-ends read them and learn of changes.

#include <bit>

#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrTextureEdit.h"
#include "Engine/Graphics/GrTextureFile.h"

namespace {

constexpr ImgSize kCursorSize = {32, 32};

// Replaces missing pixels: one block, fully transparent.
constexpr ImgSize kClearSize = {4, 4};
constexpr uint8_t kClearBlock[8] = {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
constexpr const uint8_t* kClearLevel = kClearBlock;
ImgView ClearPicture(uint32_t level) {
    return {kImgDxt1, ImgCalcLevelSize(kClearSize, level), 1, const_cast<ImgLevelList>(&kClearLevel)};
}

std::vector<GrTextureId> s_changed;

uint32_t WithImpliedFlags(uint32_t flags) {
    if (flags & (kGrTextureIsCursor | kGrTextureIsTarget)) flags |= kGrTextureHasOneLevel;
    if (flags & kGrTextureHasOneLevel) flags |= kGrTextureHasFullDetail;
    if (flags & kGrTextureIsWritable) flags |= kGrTextureKeepsPixels;
    return flags;
}

// Gives the picture this number of levels, and fills those that it didn't have.
void Fit(ImgPicture& picture, uint32_t levelCount) {
    uint32_t present = std::min(picture.levelCount, levelCount);
    // The picture's memory may have been made for all levels, or for exactly this number.
    bool hasRoom = ImgMemValidate(picture.GetHeapBlock(), picture.format, picture.size) ||
                   ImgMemValidate(picture.GetHeapBlock(), picture.format, picture.size, levelCount);
    if (hasRoom) {
        picture.KeepLargestLevels(levelCount);
    } else {
        ImgPicture larger(picture.format, picture.size, levelCount);
        ImgBltConvert(larger, picture);
        picture = std::move(larger);
    }
    picture.levelCount = levelCount;
    GrImageGenerateMipsFast(picture, present);
}

}  // namespace

const char* GrTextureFindFault(GrTextureKind kind, ImgSize size) {
    if (size.width < 4 || size.height < 4) return "dimensions too small";
    if (!std::has_single_bit(size.width) || !std::has_single_bit(size.height)) return "dimensions not a power of two";
    if (kind == GrTextureKind::kCube && size.width != size.height) return "dimensions not square";
    return nullptr;
}

CIGrTextureData::CIGrTextureData(GrTextureKind kind, uint32_t flags)
    : GrIdObject(GrIdType::kTexture), m_kind(kind), m_flags(WithImpliedFlags(flags)) {}
CIGrTextureData::~CIGrTextureData() { EdCheck(!m_objects && !edits.count); }

void CIGrTextureData::AttachHandle(CIGrTexture* texture, bool isPrimary) {
    EdCheck(!m_objects || m_flags & kGrTextureIsWritable);
    EdCheck(!isPrimary || !m_primary);
    ++m_objects;
    if (isPrimary) m_primary = texture;
}

void CIGrTextureData::DetachHandle(CIGrTexture* texture) {
    EdCheck(m_objects > 0);
    if (m_primary == texture) m_primary = nullptr;
    // Without a texture object, nobody sees the results of the pending edits, so they are dropped. But they are needed
    // if another texture still has to copy from this one.
    if (--m_objects == 0 && edits.count && !edits.readingEditCount) GrTextureDropUselessEdits();
}

bool CIGrTextureData::PrepareUnique() {
    if (m_objects > 1) return false;
    // Once the texture is edited, it no longer shows what is in the file.
    if (m_file && m_file->IsPending())
        m_file->RemoveFromNameTable();
    else
        m_file = nullptr;
    return true;
}

GrRef<CIGrTextureData> CIGrTextureData::Clone() {
    EdCheck(m_kind == GrTextureKind::kFlat);
    GrRef clone(new CIGrTextureData(m_kind, m_flags));
    GrTextureCopy(clone, GrRef(this));
    return clone;
}

// Files.

void CIGrTextureData::Load(std::unique_ptr<GrTextureFile> file) {
    m_file = std::move(file);
    ReadFile(GrWait::kNever);
}

void CIGrTextureData::OnRequestedAgain(uint32_t flags) {
    if (flags & (kGrTextureKeepsPixels | kGrTextureIsWritable)) {
        RestorePixels(GrWait::kNever);
        m_flags &= ~kGrTextureIsDiscardable;  // `flags` may set it again, but kGrTextureKeepsPixels wins
    }
    m_flags |= WithImpliedFlags(flags);
}

void CIGrTextureData::ReadFile(GrWait wait, uint32_t* bytes) {
    if (m_file && !m_file->Read(wait, bytes)) m_file = nullptr;  // the next load of this name tries again
}

const char* CIGrTextureData::TakeFile(ImgBytes file) {
    std::vector<ImgPicture> faces;
    if (m_kind == GrTextureKind::kCube) {
        ImgCube cube;
        if (!GrImageLoadCubeMemory(file, cube)) return "format unrecognized";
        faces.assign(std::move_iterator(cube.begin()), std::move_iterator(cube.end()));
    } else if (!GrImageLoadMemory(file, faces.emplace_back())) {
        return "format unrecognized";
    }
    if (const char* fault = GrTextureFindFault(m_kind, faces[0].size)) return fault;
    SetPictures(std::move(faces));
    return nullptr;
}

void CIGrTextureData::SetUnusable() {
    m_isUsable = false;
    std::vector<ImgPicture> faces(m_kind == GrTextureKind::kCube ? 6 : 1);
    for (ImgPicture& face : faces) {
        face = ImgPicture(kImgDxt1, kClearSize, 1);
        ImgBltConvert(face, ClearPicture(0));
    }
    SetPictures(std::move(faces));
}

void CIGrTextureData::SetPictures(std::vector<ImgPicture> faces) {
    const ImgPicture& first = faces[0];
    EdCheck(m_faces.empty() && !(ImgFmtGetFlags(first.format) & kImgFmtPalette));
    if (m_flags & kGrTextureIsCursor && first.size != kCursorSize)  // only a warning
        LogPrintf(kLogProblem, "Cursor dimensions must be %ux%u", kCursorSize.width, kCursorSize.height);
    SetLayout(first.format, first.size, first.levelCount);
    for (ImgPicture& face : faces) Fit(face, m_levelCount);
    m_faces = std::move(faces);
}

void CIGrTextureData::SetLayout(ImgFormat format, ImgSize size, uint32_t levelCount) {
    bool hasOwnLevels = m_flags & kGrTextureHasOwnLevels && levelCount > 0;
    if (!hasOwnLevels) levelCount = m_flags & kGrTextureHasOneLevel ? 1 : ImgCalcLevelCount(size);
    // Reading discarded pixels again doesn't count as a change, because the back-end has just asked for them.
    bool isNewLayout = format != m_format || size != m_size || levelCount != m_levelCount;
    m_format = format;
    m_size = size;
    m_levelCount = levelCount;
    m_hasArrived = true;
    if (isNewLayout) MarkChanged();
}

void CIGrTextureData::WaitForFile() {
    if (m_file && m_file->IsOpen()) ReadFile(GrWait::kForFile);
}

void CIGrTextureData::EnsureLoaded() {
    WaitForFile();
    if (edits.count) GrTextureRunEditsFor(*this);
}

void CIGrTextureData::DiscardImages() {
    bool isDiscardable = m_flags & kGrTextureIsDiscardable && !(m_flags & kGrTextureKeepsPixels);
    if (isDiscardable && m_file && IsLoaded() && m_isUsable) m_faces.clear();
}

void CIGrTextureData::RestorePixels(GrWait wait) {
    if (!m_file || !m_hasArrived || !m_isUsable || !m_faces.empty()) return;
    m_hasArrived = false;
    m_file->Requeue();
    ReadFile(wait);
}

void CIGrTextureData::AddTransparentPixelsIfNone() {
    EdCheck(!IsTarget() && m_hasArrived);
    if (!m_faces.empty()) return;
    m_faces.emplace_back(m_format, m_size, m_levelCount).ZeroPixels();
    MarkChanged();
}

// For back-ends.

void CIGrTextureData::MarkChanged() {
    m_changed = {};
    if (std::exchange(m_isWhollyChanged, true)) return;
    GrIdInvalidate(GrIdType::kTexture, Id());
}

void CIGrTextureData::MarkChanged(const ImgRect& rect) {
    if (m_isWhollyChanged) return;
    if (m_changed.right) {
        m_changed = {std::min(m_changed.left, rect.left), std::min(m_changed.top, rect.top),
                     std::max(m_changed.right, rect.right), std::max(m_changed.bottom, rect.bottom)};
    } else {
        m_changed = rect;
        s_changed.push_back({Id()});
    }
}

void CIGrTextureData::SendChanges() {
    if (!m_changed.right) return;
    GrIdNotifyTexture(
        {Id()}, {int32_t(m_changed.left), int32_t(m_changed.top), int32_t(m_changed.right), int32_t(m_changed.bottom)});
    m_changed = {};
}

void GrTextureFlushChanged() {
    for (GrTextureId id : s_changed)
        if (GrIdExists(GrIdType::kTexture, id.value)) GrIdGet<CIGrTextureData>(id).SendChanges();
    s_changed.clear();
}

GrTextureLayout CIGrTextureData::Describe() {
    RestorePixels(GrWait::kForFile);
    if (!IsLoaded()) EnsureLoaded();
    m_isWhollyChanged = false;
    if (LacksPixels()) return {kClearSize, 1, m_flags};
    return {m_size, m_levelCount, m_flags};
}

ImgFormat CIGrTextureData::GetFormat() {
    RestorePixels(GrWait::kForFile);
    return LacksPixels() ? kImgDxt1 : m_format;
}

void CIGrTextureData::CopyLevelTo(uint32_t face, uint32_t level, const GrPixels& to) {
    EdCheck(!IsTarget());
    RestorePixels(GrWait::kForFile);
    ImgView from = m_faces.empty() ? ClearPicture(level) : ImgGetLevel(m_faces[face], level);
    auto* data = static_cast<uint8_t*>(to.data);
    if (ImgBltConvert({to.format, to.size, 1, &data, nullptr, &to.pitch}, from) != kImgBltDirect)
        GrReportMissingBlitter(GetKind() == GrTextureKind::kCube ? "DdiTextureCubeBlt()" : "DdiTextureBlt()", to.format,
                               from.format);
}

void CIGrTextureData::CopyRectTo(std::span<const GrPixels> levels, const int32_t (&rect)[4]) {
    if (m_faces.empty()) return;
    uint8_t* data[kImgMaxLevels];
    uint32_t pitches[kImgMaxLevels];
    EdCheck(!levels.empty() && levels.size() <= kImgMaxLevels);
    for (size_t i = 0; i < levels.size(); ++i) {
        data[i] = static_cast<uint8_t*>(levels[i].data);
        pitches[i] = levels[i].pitch;
    }
    const GrPixels& first = levels[0];
    ImgRect part = {uint32_t(rect[0]), uint32_t(rect[1]), uint32_t(rect[2]), uint32_t(rect[3])};
    ImgView to = {first.format, first.size, uint32_t(levels.size()), data, nullptr, pitches};
    bool isWhole = ImgSize{part.right - part.left, part.bottom - part.top} == m_size;
    ImgBltPath path =
        isWhole ? ImgBltConvert(to, m_faces[0]) : ImgBltConvertRect(to, {part.left, part.top}, m_faces[0], part);
    if (path != kImgBltDirect) GrReportMissingBlitter("DdiTextureBlt()", to.format, m_format);
}

bool CIGrTextureData::SaveFile(const char16_t* name) const {
    EdCheck(m_kind == GrTextureKind::kFlat && !m_faces.empty());
    return GrImageSaveFile(name, m_faces[0]);
}

ImgFormat GrTextureFallback(ImgFormat format, uint32_t attempt) {
    if (attempt == 0) return format;
    uint32_t flags = ImgFmtGetFlags(format);
    if (flags & kImgFmtSigned) return kImgNoFormat;
    bool hasAlpha = flags & kImgFmtAlpha;
    bool isRgb888 = format == kImgRgb888;

    // Most conditions only make sure that no format is given twice.
    const struct {
        ImgFormat to;
        bool fits;
    } steps[] = {
        {kImgAl88, bool(flags & kImgFmtLuminance)},
        {kImgArgb8888, isRgb888},
        {kImgArgb1555, format == kImgRgb555},
        {kImgDxt5, format == kImgDxtA},
        {kImgDxt3, format == kImgDxt1},
        {kImgRgb565, !hasAlpha && format != kImgRgb565},
        {kImgRgb555, !hasAlpha && format != kImgRgb555},
        {kImgArgb1555, !(flags & kImgFmtAlphaBits) && format != kImgRgb555 && format != kImgArgb1555},
        {kImgArgb4444, format != kImgArgb4444},
        {kImgRgb888, !hasAlpha && !isRgb888},
        {kImgXrgb8888, !hasAlpha && !isRgb888 && format != kImgXrgb8888},
        {kImgArgb8888, !isRgb888 && format != kImgArgb8888},
    };
    for (const auto& step : steps)
        if (step.fits && --attempt == 0) return step.to;
    return kImgNoFormat;
}
