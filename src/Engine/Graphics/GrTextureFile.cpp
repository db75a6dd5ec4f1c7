#include "Engine/Graphics/GrTextureFile.h"

#include <map>

#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"

constexpr uint32_t kPollFrames = 10;       // frames between two attempts to read a file
constexpr uint32_t kBytesPerPoll = 65536;  // when a frame has read this much, it starts no further file

struct GrTextureFiles {
    std::map<GrTextureFile::Key, CIGrTextureData*> byName;
    List<GrTextureFile, &GrTextureFile::m_pending> pending;  // least recently polled first
    uint32_t poll = 0;
};

namespace {

// These lists are never destroyed: textures may live to the end of the process.
GrTextureFiles& s_files = *new GrTextureFiles;

}  // namespace

GrTextureFile::Key GrTextureFile::MakeKey(const char16_t* name, uint32_t textureFlags, GrTextureKind kind) {
    return {name, !(textureFlags & kGrTextureHasOneLevel), kind};
}

CIGrTextureData* GrTextureFile::Find(const Key& key) {
    auto found = s_files.byName.find(key);
    return found == s_files.byName.end() ? nullptr : found->second;
}

GrTextureFile::GrTextureFile(Key key, CIGrTextureData& texture)
    : m_key(std::move(key)), m_texture(texture), m_lastPoll(s_files.poll) {
    s_files.byName[m_key] = &m_texture;
    s_files.pending.InsertLast(this);
}

GrTextureFile::~GrTextureFile() {
    RemoveFromNameTable();
    HandleCloseSafe(m_file);
}

void GrTextureFile::RemoveFromNameTable() {
    if (Find(m_key) == &m_texture) s_files.byName.erase(m_key);
}

void GrTextureFile::Requeue() { s_files.pending.InsertLast(this); }

bool GrTextureFile::Read(GrWait wait, uint32_t* bytes) {
    if (!IsPending()) return true;
    if (!m_file) {
        const std::u16string& name = std::get<0>(m_key);
        m_file = FileOpen(name.c_str(), kFileRead);
        if (!m_file) {
            if (FileNameGetId(name.c_str())) return true;  // still pending: the archive may receive the file later
            MarkUnusable("file not found");
            return false;
        }
        s_files.pending.InsertLast(this);  // behind the files that were opened earlier
    }
    if (wait == GrWait::kNever && !FileIsReady(m_file)) return true;

    uint32_t size;
    const void* data = FileGetData(m_file, size);
    if (bytes) *bytes += size;
    m_pending.Unlink();
    const char* fault = m_texture.TakeFile({static_cast<const uint8_t*>(data), size});
    FileReleaseData(m_file, data);
    HandleClose(std::exchange(m_file, nullptr));
    if (fault) MarkUnusable(fault);
    return true;
}

void GrTextureFile::MarkUnusable(const char* fault) const {
    const auto& [name, hasLevels, kind] = m_key;
    LogPrintf(kLogProblem, "%s '%s' %s", kind == GrTextureKind::kCube ? "Cube texture" : "Texture",
              FileNameForLog(name.c_str()).c_str(), fault);
    m_texture.SetUnusable();
}

void GrTextureFile::PollAll() {
    ++s_files.poll;
    uint32_t bytes = 0;
    while (GrTextureFile* file = s_files.pending.First()) {
        if (bytes >= kBytesPerPoll || s_files.poll - file->m_lastPoll < kPollFrames) break;
        file->m_lastPoll = s_files.poll;
        file->Requeue();  // moves it to the end of the list
        file->m_texture.ReadFile(GrWait::kNever, &bytes);
    }
}

void GrTextureFile::WaitBrieflyForAll() {
    constexpr uint32_t kMostMs = 100;
    const uint32_t start = TimeGetRealMs();
    for (GrTextureFile* file : s_files.pending) {
        file->m_texture.ReadFile(GrWait::kForFile);
        if (TimeGetRealMs() - start >= kMostMs) break;
    }
}
