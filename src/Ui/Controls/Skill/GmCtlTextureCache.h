// The pictures of skills, one texture for each file. They stay after their last use, until the cache is trimmed.
#pragma once

#include <list>
#include <optional>
#include <span>
#include <unordered_map>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrTexture.h"

class GmCtlTextureCache {
public:
    struct Format {
        ImgFormat format;
        ImgSize size;
    };

    ~GmCtlTextureCache();
    void SetFormat(std::optional<Format> format) { m_format = format; }  // for textures that are loaded from now on

    void Preload(uint32_t file) { FindOrLoad(file); }
    void Acquire(uint32_t file) { ++FindOrLoad(file).uses; }
    Owned<HGrTexture> Get(uint32_t file);  // the file must be acquired; it becomes the most recently used
    void Release(uint32_t file);
    void Trim(size_t limit);  // keeps textures that are in use, however many they are

    bool Has(uint32_t file) const { return m_byFile.contains(file); }
    size_t Count() const { return m_entries.size(); }

private:
    struct Entry {
        uint32_t file;
        Owned<HGrTexture> texture;
        uint32_t uses = 0;
    };
    using Entries = std::list<Entry>;
    Entry& FindOrLoad(uint32_t file);
    Entries::iterator FindAcquired(uint32_t file);

    Entries m_entries;  // the most recently used is last
    std::unordered_map<uint32_t, Entries::iterator> m_byFile;
    std::optional<Format> m_format;
};

// The cache that all skill images share. It exists as long as anybody holds a reference.
GmCtlTextureCache& SkImageCacheAddRef();
void SkImageCacheRelease();
void SkImageCachePreload(std::span<const uint32_t> files);
void SkImageCacheTrim();
