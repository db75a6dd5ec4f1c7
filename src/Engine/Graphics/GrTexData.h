// A texture has two levels: the data, which back-ends reach by id, and the texture objects that handles point to.
// Several can share one data; who edits shared data copies it first.
#pragma once

#include <memory>
#include <vector>

#include "Engine/Graphics/GrCommand.h"
#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrTexture.h"

class CIGrTexture;
class GrTextureFile;

enum class GrTextureKind : uint32_t { kFlat = 0, kCube = 2 };

struct GrTextureLayout {
    ImgSize size;
    uint32_t levels;
    uint32_t flags;
};

class CIGrTextureData final : public GrIdObject {
public:
    CIGrTextureData(GrTextureKind kind, uint32_t flags);
    ~CIGrTextureData() override;

    // For back-ends. Without pixels, a texture is a small clear one.
    GrTextureLayout Describe();  // reads its file and makes its edits first
    GrTextureKind GetKind() const { return m_kind; }
    uint32_t GetFlags() const { return m_flags; }
    ImgFormat GetFormat();
    void Blt(uint32_t face, uint32_t level, const GrPixels& to);
    void BltRect(std::span<const GrPixels> levels, const int32_t (&rect)[4]);  // of level 0, to the same place
    void DiscardImages();                                                      // the back-end holds them now
    bool SaveFile(const char16_t* name) const;                                 // it must have pixels

    bool HasData() const { return m_hasData; }                   // pixels, or a layout without any
    bool IsLoaded() const { return m_hasData && !edits.count; }  // and every edit is made
    void EnsureLoaded();
    bool IsTarget() const { return m_flags & kGrTextureIsTarget; }

    // For texture objects.
    void AttachHandle(CIGrTexture* texture, bool isPrimary);
    void DetachHandle(CIGrTexture* texture);
    bool HasHandles() const { return m_handles > 0; }
    CIGrTexture* Primary() const { return m_primary; }  // which all loads share that don't edit
    bool PrepareUnique();                               // true: the caller may edit the data where it is
    GrRef<CIGrTextureData> Clone();

    // For files.
    void Load(const char16_t* name);
    void ShareWith(uint32_t flags);  // another load of the same file, with flags of its own
    void ReadFile(bool wait, uint32_t* bytes = nullptr);
    void FinishFile();                    // if it is being read
    void RestorePixels(bool wait);        // which were discarded
    const char* TakeFile(ImgBytes file);  // null, or what is wrong with it
    void SetUnusable();                   // for good: it stays clear and ignores edits

    // Six pictures of one size and format for a cube, or one. Levels that they lack are made.
    void SetPictures(std::vector<ImgPicture> faces);
    void SetLayout(ImgFormat format, ImgSize size, uint32_t levelCount);  // without pixels

    // Edits, at once. What the textures' formats don't allow is logged and left out.
    void ProcessBlt(ImgPoint place, CIGrTextureData& from, const ImgRect& rect, uint32_t level, uint32_t flags);
    void Draw(ImgPoint place, const ImgView& picture, ImgRect rect, uint32_t flags = 0);
    void ProcessAdjustColor(const GrColorChange& change);
    void ProcessRemoveLevel();
    void ProcessUnpack(ImgUnpackHalf half);
    void ProcessCopy(CIGrTextureData& from);
    uint32_t SampleAlpha(Vec2 coordinates, uint32_t level);

    // What waits to be edited, kept by GrTextureEdit.cpp.
    struct {
        int32_t count = 0;    // edits that concern this texture,
        int32_t readers = 0;  // and those among them that only read it
        uint32_t neededIn = 0;
        uint32_t blockedIn = 0;
    } edits;

    void MarkChanged();  // back-ends take the whole texture anew
    void SendChanges();

private:
    void MarkChanged(const ImgRect& rect);
    void NeedPixels();  // clear ones, if there are none yet
    bool CanEdit() const;
    ImgRect Whole() const { return {0, 0, m_size.width, m_size.height}; }

    const GrTextureKind m_kind;
    uint32_t m_flags;
    ImgFormat m_format = kImgNoFormat;
    ImgSize m_size;
    uint32_t m_levelCount = 0;
    std::vector<ImgPicture> m_faces;  // none: no pixels here
    bool m_hasData = false;
    bool m_isUsable = true;
    std::unique_ptr<GrTextureFile> m_file;

    uint32_t m_handles = 0;
    CIGrTexture* m_primary = nullptr;

    bool m_isWhollyChanged = false;  // since a back-end asked for the layout
    ImgRect m_changed;               // since the last submit
};

class CIGrTexture : public HandleObject {
public:
    CIGrTexture(GrRef<CIGrTextureData> data, bool isPrimary);
    ~CIGrTexture() override;

    void MakeUnique();  // before an edit: copies data that others share

    CIGrTextureData& Data() const { return *m_data; }
    GrTextureId Id() const { return {m_data->Id()}; }

private:
    GrRef<CIGrTextureData> m_data;
};

GrRef<CIGrTexture> IGrTextureCreate(ImgPicture picture, uint32_t flags = 0);
GrRef<CIGrTexture> GrTextureFromHandle(HGrTexture texture);
HGrTexture GrTextureToHandle(const GrRef<CIGrTexture>& texture);

// Grows whenever a texture gets other data: who keeps texture ids reads them again.
uint32_t GrTextureGeneration();

const char* GrTextureFindFault(GrTextureKind kind, ImgSize size);  // null: a texture can have this size

// What a device that can't take a format is offered instead, attempt by attempt; attempt 0 is the format itself.
ImgFormat GrTextureFallback(ImgFormat format, uint32_t attempt);  // kImgNoFormat: nothing is left
