// Material files: chunks with a header, the texture stages, and whatever a back-end reads for itself. They come from
// the file servers; a chunk that doesn't hold what it says counts as missing.
#pragma once

#include <optional>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrMaterialDesc.h"

class GrMaterialFile : public HandleObject, public GrInterned<GrMaterialFile> {
public:
    explicit GrMaterialFile(const char16_t* fileName);  // read in the background
    explicit GrMaterialFile(std::span<const uint8_t> data);
    ~GrMaterialFile() override;

    // True: nothing is left to read. Waiting, it always is.
    bool Read(bool wait);
    std::span<const uint8_t> FindChunk(uint32_t tag) const;  // without its head; empty when there is none

    struct Header {
        uint32_t coordSets, textures, transforms;
        uint32_t sortOrder;
        uint32_t descFlags;
        uint32_t textureKinds;   // a bit for each cube texture
        uint32_t textureUse[4];  // for each level of shader quality, the textures that it needs
    };
    struct Stages {
        GrOpsStages layers;
        std::vector<int32_t> textures;
    };
    std::optional<Header> GetHeader() const;
    const Stages* GetStages();  // null: none that make sense

    std::u16string name;  // empty: it was given in memory

private:
    HFile m_open = nullptr;
    std::vector<uint8_t> m_bytes;
    std::optional<Stages> m_stages;
};
