// A texture has two levels: the data, which back-ends reach by id, and the texture objects that handles point to.
// Several can share one data; who edits shared data copies it first.
#pragma once

#include "Engine/Graphics/GrId.h"
#include "Engine/Image/Image.h"

class CIGrTexture;

enum class GrTextureKind : uint32_t { kFlat = 0, kCube = 2 };

struct GrTextureLayout {
    ImgSize size;
    uint32_t levels;
    uint32_t flags;
};

class CIGrTextureData : public GrIdObject {
public:
    CIGrTextureData() : GrIdObject(GrIdType::kTexture) {}

    virtual void AttachHandle(CIGrTexture* texture, bool isPrimary) = 0;
    virtual void DetachHandle(CIGrTexture* texture) = 0;
    virtual void DiscardImages() {}  // the back-end holds them now
    virtual GrRef<CIGrTextureData> Clone(uint32_t flags) = 0;
    virtual void EnsureLoaded() {}
    virtual GrTextureLayout Describe() = 0;
    virtual uint32_t GetFlags() const = 0;
    virtual ImgFormat GetFormat() const = 0;
    virtual GrTextureKind GetKind() const = 0;
    virtual bool IsLoaded() const = 0;
    virtual bool PrepareUnique() { return false; }  // true: the caller may edit the data where it is
};

class CIGrTexture : public HandleObject {
public:
    CIGrTexture(GrRef<CIGrTextureData> data, bool isPrimary);
    ~CIGrTexture() override;

    using ReleaseCallback = void (*)(CIGrTexture* texture, UserWord user);
    void SetReleaseCallback(ReleaseCallback callback, UserWord user);
    void MakeUnique();  // before an edit: copies data that others share

    CIGrTextureData& Data() const { return *m_data; }
    GrTextureId Id() const { return {m_data->Id()}; }

private:
    GrRef<CIGrTextureData> m_data;
    ReleaseCallback m_release = nullptr;
    UserWord m_user = 0;
};

// Grows whenever a texture gets other data: who keeps texture ids reads them again.
uint32_t GrTextureGeneration();
