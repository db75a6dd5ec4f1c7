// Material files consist of chunks: a header, the texture stages, and chunks that only back-ends read. The files come
// from outside, so a malformed chunk counts as missing.
#pragma once

#include <optional>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrMaterialDesc.h"

class GrMaterialFile : public HandleObject, public GrInterned<GrMaterialFile> {
public:
    explicit GrMaterialFile(const char16_t* fileName);  // read in the background
    explicit GrMaterialFile(std::span<const uint8_t> data);
    ~GrMaterialFile() override;

    // Reads the file if it has arrived; with GrWait::kForFile, waits for that. Returns false if it has to be called
    // again later.
    bool Read(GrWait wait);
    std::span<const uint8_t> FindChunk(uint32_t tag) const;  // without the chunk's header; empty: no such chunk

    struct Header {
        uint32_t coordSets, textures, transforms;  // how many of each the material needs
        uint32_t sortOrder;
        uint32_t descFlags;
        uint32_t cubeMask;                        // a bit for each cube texture
        uint32_t neededTexturesByShaderLevel[4];  // for each shader level, a bit for each texture that it needs
    };
    struct Stages {
        GrOpsStages layers;
        std::vector<int32_t> textures;  // for each layer, the index of its texture
    };
    std::optional<Header> GetHeader() const;
    const Stages* ReadStages();  // null: the stages are missing or malformed

    std::u16string name;  // empty: the data came from memory

private:
    HFile m_open = nullptr;
    std::vector<uint8_t> m_bytes;
    std::optional<Stages> m_stages;
};
