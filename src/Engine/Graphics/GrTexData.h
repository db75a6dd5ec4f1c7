// A texture consists of data, which back-ends refer to by id, and texture objects, which handles point to. Several
// objects can share the same data. Before an object is edited, it gets its own copy of the data.
#pragma once

#include <memory>
#include <vector>

#include "Engine/Graphics/GrCommand.h"
#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrTexture.h"

class CIGrTexture;
class GrTextureFile;

enum class GrTextureKind : uint32_t { kFlat, kCube };

struct GrTextureLayout {
    ImgSize size;
    uint32_t levels;
    uint32_t flags;
};

class CIGrTextureData final : public GrIdObject {
public:
    CIGrTextureData(GrTextureKind kind, uint32_t flags);
    ~CIGrTextureData() override;

    // For back-ends. A texture without pixels looks like a small transparent one.
    GrTextureLayout Describe();  // first waits for the file, and for pending edits
    GrTextureKind GetKind() const { return m_kind; }
    uint32_t GetFlags() const { return m_flags; }
    ImgFormat GetFormat();
    void CopyLevelTo(uint32_t face, uint32_t level, const GrPixels& to);
    void CopyRectTo(std::span<const GrPixels> levels, const int32_t (&rect)[4]);  // `rect` is in pixels of level 0
    void DiscardImages();                                                         // called when the back-end has a copy
    bool SaveFile(const char16_t* name) const;                                    // only for textures with pixels

    bool HasArrived() const { return m_hasArrived; }                // pixels, or at least a layout
    bool IsLoaded() const { return m_hasArrived && !edits.count; }  // no edits are pending
    void EnsureLoaded();
    bool IsTarget() const { return m_flags & kGrTextureIsTarget; }

    // For texture objects. AttachHandle and DetachHandle are called when an object starts or stops using this data.
    void AttachHandle(CIGrTexture* texture, bool isPrimary = false);
    void DetachHandle(CIGrTexture* texture);
    bool IsUsedByTextures() const { return m_objects > 0; }
    // The object that every load of the file returns, unless it asks for a writable texture; null: none.
    CIGrTexture* Primary() const { return m_primary; }
    bool PrepareUnique();  // true: the data isn't shared, so it can be edited
    GrRef<CIGrTextureData> Clone();

    // Loading from files.
    void Load(std::unique_ptr<GrTextureFile> file);
    void OnRequestedAgain(uint32_t flags);                  // with the flags of the new load
    void ReadFile(GrWait wait, uint32_t* bytes = nullptr);  // adds the file's size to `bytes`
    void WaitForFile();                                     // only if it is being read
    void RestorePixels(GrWait wait);                        // reads discarded pixels again
    const char* TakeFile(ImgBytes file);                    // returns null, or what is wrong with the file
    void SetUnusable();                                     // for good: it stays transparent and ignores edits

    // Takes one picture, or six of the same size and format for a cube. Missing levels are made.
    void SetPictures(std::vector<ImgPicture> faces);
    // Sets everything but the pixels. `levelCount` only matters with kGrTextureHasOwnLevels; 0: as many as usual.
    void SetLayout(ImgFormat format, ImgSize size, uint32_t levelCount);

    // Edits, carried out immediately. Those that the textures' formats don't allow are logged and skipped.
    void ProcessBlt(ImgPoint place, CIGrTextureData& from, const ImgRect& rect, uint32_t level, uint32_t flags);
    void Draw(ImgPoint place, const ImgView& picture, ImgRect rect, uint32_t flags = 0);
    void ProcessAdjustColor(const GrColorChange& change);
    void ProcessRemoveLevel();
    void ProcessStretchAlpha(ImgAlphaRange half);
    void ProcessCopy(CIGrTextureData& from);
    uint32_t SampleAlpha(Vec2 coordinates, uint32_t level);

    // Pending edits. GrTextureEdit.cpp keeps these counts.
    struct {
        int32_t count = 0;             // edits that involve this texture
        int32_t readingEditCount = 0;  // edits that only read this texture
        uint32_t neededIn = 0;         // the last run of edits that needed this texture
        uint32_t blockedIn = 0;        // the last run of edits that left an edit of this texture pending
    } edits;

    void MarkChanged();  // back-ends load the whole texture again
    void SendChanges();

private:
    void MarkChanged(const ImgRect& rect);
    bool LacksPixels() const { return m_faces.empty() && !IsTarget(); }  // looks transparent, for lack of pixels
    void AddTransparentPixelsIfNone();
    bool CanEdit() const;
    ImgRect Whole() const { return {0, 0, m_size.width, m_size.height}; }

    const GrTextureKind m_kind;
    uint32_t m_flags;
    ImgFormat m_format = kImgNoFormat;
    ImgSize m_size;
    uint32_t m_levelCount = 0;
    std::vector<ImgPicture> m_faces;  // empty: no pixels in the game's memory
    bool m_hasArrived = false;
    bool m_isUsable = true;
    std::unique_ptr<GrTextureFile> m_file;

    uint32_t m_objects = 0;  // how many texture objects use this data
    CIGrTexture* m_primary = nullptr;

    bool m_isWhollyChanged = false;  // since a back-end last called Describe
    ImgRect m_changed;               // since the last submit; `right` is 0 if nothing has changed
};

class CIGrTexture : public HandleObject {
public:
    explicit CIGrTexture(GrRef<CIGrTextureData> data, bool isPrimary = false);
    ~CIGrTexture() override;

    void MakeUnique();  // call this before an edit: copies data that is shared

    CIGrTextureData& Data() const { return *m_data; }
    GrTextureId Id() const { return {m_data->Id()}; }

private:
    GrRef<CIGrTextureData> m_data;
};

GrRef<CIGrTexture> IGrTextureCreate(ImgPicture picture, uint32_t flags = 0);
GrRef<CIGrTexture> GrTextureFromHandle(HGrTexture texture);
HGrTexture GrTextureToHandle(const GrRef<CIGrTexture>& texture);

// Changes whenever a texture object gets different data. Code that keeps the ids of textures must then ask for them
// again.
uint32_t GrTextureIdsVersion();

const char* GrTextureFindFault(GrTextureKind kind, ImgSize size);  // null: the size is allowed

// The format to use if a device doesn't support `format`. Attempt 0 gives the format itself, and each further attempt
// the next substitute.
ImgFormat GrTextureFallback(ImgFormat format, uint32_t attempt);  // kImgNoFormat: nothing is left
