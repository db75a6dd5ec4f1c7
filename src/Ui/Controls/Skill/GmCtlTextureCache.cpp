#include "Ui/Controls/Skill/GmCtlTextureCache.h"

#include "Engine/Archive/File.h"

GmCtlTextureCache::~GmCtlTextureCache() {
    for (const Entry& entry : m_entries) EdCheck(!entry.uses);
}

GmCtlTextureCache::Entry& GmCtlTextureCache::FindOrLoad(uint32_t file) {
    constexpr uint32_t kFlags = kGrTextureHasFullDetail | kGrTextureHasOneLevel;
    if (const auto known = m_byFile.find(file); known != m_byFile.end()) return *known->second;
    Owned texture(GrTextureLoad(FileIdToName(file), kFlags));
    if (m_format) {
        Owned converted(GrTextureCreateEmpty(m_format->format, m_format->size, 0, kFlags | kGrTextureIsWritable));
        GrTextureBltAll(converted, {0, 0}, texture);
        texture = std::move(converted);
    }
    m_entries.push_back({file, std::move(texture)});
    m_byFile[file] = std::prev(m_entries.end());
    return m_entries.back();
}

GmCtlTextureCache::Entries::iterator GmCtlTextureCache::FindAcquired(uint32_t file) {
    const auto known = m_byFile.find(file);
    EdCheck(known != m_byFile.end() && known->second->uses);
    return known->second;
}

Owned<HGrTexture> GmCtlTextureCache::Get(uint32_t file) {
    m_entries.splice(m_entries.end(), m_entries, FindAcquired(file));
    return Owned(HandleDuplicate(m_entries.back().texture.Get()));
}

void GmCtlTextureCache::Release(uint32_t file) { --FindAcquired(file)->uses; }

void GmCtlTextureCache::Trim(size_t limit) {
    for (auto entry = m_entries.begin(); entry != m_entries.end() && m_entries.size() > limit;) {
        if (entry->uses) {
            ++entry;
            continue;
        }
        m_byFile.erase(entry->file);
        entry = m_entries.erase(entry);
    }
}

namespace {

GmCtlTextureCache* s_shared;
uint32_t s_holders;

GmCtlTextureCache& Shared() {
    EdCheck(s_holders);
    return *s_shared;
}

}  // namespace

GmCtlTextureCache& SkImageCacheAddRef() {
    if (!s_holders++) s_shared = new GmCtlTextureCache;
    return *s_shared;
}

void SkImageCacheRelease() {
    EdCheck(s_holders);
    if (!--s_holders) delete std::exchange(s_shared, nullptr);
}

void SkImageCachePreload(std::span<const uint32_t> files) {
    for (const uint32_t file : files) Shared().Preload(file);
}

void SkImageCacheTrim() {
    constexpr size_t kKept = 100;
    Shared().Trim(kKept);
}
